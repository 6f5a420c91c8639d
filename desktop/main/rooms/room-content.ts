import { createHash } from 'node:crypto';
import { perRecord } from '../../../common/per-record.ts';
import { isRecord } from '../../../common/record-checks.ts';
import type { PublicRoom } from '../../../common/room/library.ts';
import type { Room, RoomPatch } from '../../../common/room/room.ts';
import { mapRoomForPublish } from '../../../common/room/room-rules.ts';
import type { OverlayRoom } from '../library/import-index.ts';

/**
 * Names all that a share of a room can change but the levels, which everybody moves. The order in which a record's members
 * stand doesn't count.
 */
export function digestOf({ version: _, settings: _levels, ...content }: RoomPatch): string {
  return createHash('sha256').update(JSON.stringify(content, inOrder)).digest('hex');
}

function inOrder(_key: string, value: unknown): unknown {
  return isRecord(value) ? Object.fromEntries(Object.entries(value).sort(([a], [b]) => (a < b ? -1 : 1))) : value;
}

export const contentOf = perRecord((room: Room) => ({ digest: digestOf(mapRoomForPublish(room)) }));

/**
 * Whether the server's room is the one that this PC's changes began with, or what was sent of them last: they can take its
 * place, and nothing of anybody else's is lost. Versions don't tell: a server that was put back gives them out again.
 */
export function isBase({ follows, mayReplace, baseVersion }: OverlayRoom, room: PublicRoom): boolean {
  // Changes that an older version of the app has kept don't know what they began with.
  return follows === 'rest' || (mayReplace?.includes(contentOf(room).digest) ?? room.version === baseVersion);
}
