import type { Binding } from '../../../common/bridge.ts';
import {
  availableBindings,
  type CommandKeys,
  normalizeShortcut,
  shortcutsConflict,
} from '../../../common/keys/shortcut-settings.ts';
import type { Dancer, Room } from '../../../common/room/room.ts';
import { dancerTracks } from '../model/dancer-tracks.ts';

/** Stands before the audio id of a playlist track, whose key belongs to the file and not to a place in the list. */
export const TRACK_PREFIX = '__track_';

export interface RoomBindings {
  bindings: Binding[];
  /** Stored texts that name no key. They are left out, so that one of them never silences all the others. */
  unreadable: string[];
}

/** Every key that works in a room: its pads', its Dancers', its playlist's, then those of the commands. */
export function roomBindings(room: Room, commands: CommandKeys): RoomBindings {
  const items = [
    ...room.pads,
    ...dancerTracks(room).flatMap(({ dancer, track }) => (dancer.hidden ? [] : track)),
    ...[...new Set(room.playlist)].map((assetId) => ({
      id: TRACK_PREFIX + assetId,
      shortcut: room.trackSettings[assetId]?.shortcut ?? '',
    })),
  ];
  const commandEntries = Object.entries(commands);
  const unreadable = [...items.map(({ shortcut }) => shortcut), ...Object.values(commands)].filter(
    (shortcut) => !isReadable(shortcut),
  );
  return {
    bindings: availableBindings(
      items.filter(({ shortcut }) => isReadable(shortcut)),
      Object.fromEntries(commandEntries.map(([id, key]) => [id, isReadable(key) ? key : ''])),
    ),
    unreadable,
  };
}

function isReadable(shortcut: string): boolean {
  try {
    normalizeShortcut(shortcut);
    return true;
  } catch {
    return false;
  }
}

/** Raises when a Dancer's letter or the key of one of her tracks is taken by a command in one of the modes. */
export function checkDancerCommands(room: Room, dancers: readonly Dancer[], modes: readonly CommandKeys[]): void {
  const tracks = dancerTracks({ ...room, dancers: [...dancers] }).map(({ track }) => track.shortcut);
  const letters = dancers.flatMap(({ prefix }) => (prefix ? `${prefix}+1` : []));
  const shortcuts = [...tracks, ...letters].filter((shortcut) => shortcut && isReadable(shortcut));
  for (const commands of modes) {
    const { bindings } = roomBindings({ ...room, pads: [], dancers: [], playlist: [] }, commands);
    for (const shortcut of shortcuts) {
      const taken = bindings.find((binding) => shortcutsConflict(binding.shortcut, shortcut));
      if (!taken) continue;
      throw new Error(
        `Phím ${shortcut} trùng với phím chức năng ${taken.shortcut}. Hãy đổi chữ Dancer hoặc phím chức năng trong Cài đặt.`,
      );
    }
  }
}
