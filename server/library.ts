import { fail } from '../common/http-error.ts';
import type { Call } from './http.ts';
import type { MediaFolder } from './media-folder.ts';
import type { StoredRoom } from './room-access.ts';
import type { RoomSessions, RoomTokens } from './room-sessions.ts';
import type { StateStore } from './state-store.ts';

/** What the routes of a running server work on. */
export interface Library {
  readonly store: StateStore;
  readonly sessions: RoomSessions;
  readonly media: MediaFolder;
}

/** A request of a caller who has the connection token. */
export interface LibraryCall extends Call {
  /** The room or audio file that the path names; empty when it names none. */
  readonly id: string;
  readonly tokens: RoomTokens;
}

export interface Route {
  readonly method: string;
  readonly path: RegExp;
  readonly answer: (call: LibraryCall, library: Library) => void | Promise<void>;
}

/** `:id` in a path stands for the id of a room or audio file. */
export function route(method: string, path: string, answer: Route['answer']): Route {
  return { method, path: new RegExp(`^${path.replace(':id', '([A-Za-z0-9_-]{1,80})')}$`), answer };
}

export function findRoom(rooms: readonly StoredRoom[], id: string): StoredRoom {
  return rooms.find((room) => room.id === id) ?? fail(404, 'Room not found.');
}

export function replaceRoom(rooms: readonly StoredRoom[], changed: StoredRoom): StoredRoom[] {
  return rooms.map((room) => (room.id === changed.id ? changed : room));
}
