/*
 * Builds the objects that sync, change, share, play and unlock rooms, all around one
 * `Connections`. They must work with the same `LibrarySync`, so it is made once and handed to each
 * of the others.
 */
import { OpenRooms } from '../access/open-rooms.ts';
import { RoomUnlocking } from '../access/room-unlocking.ts';
import type { Connections } from '../connection/connections.ts';
import { AudioLoading } from './audio-loading.ts';
import { LibrarySync, type LibrarySyncOptions } from './library-sync.ts';
import { RoomEdits } from './room-edits.ts';
import { Sharing } from './sharing.ts';

/** Everything that works with the rooms of the connected server. */
export interface RoomServices {
  connections: Connections;
  sync: LibrarySync;
  edits: RoomEdits;
  sharing: Sharing;
  audio: AudioLoading;
  unlocking: RoomUnlocking;
}

export function createRoomServices(options: Omit<LibrarySyncOptions, 'openRooms'>): RoomServices {
  const { connections } = options;
  const openRooms = new OpenRooms(connections);
  // Needs `openRooms` first. Unlocking gets the same instance, so both work from one record of
  // which rooms are open.
  const sync = new LibrarySync({ ...options, openRooms });
  return {
    connections,
    sync,
    edits: new RoomEdits(connections, sync),
    sharing: new Sharing(connections, sync),
    audio: new AudioLoading(connections, sync),
    unlocking: new RoomUnlocking(connections, openRooms, sync),
  };
}
