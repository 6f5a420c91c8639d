import { createHash } from 'node:crypto';
import { isRecord } from '../../../common/record-checks.ts';
import type { RoomPatch } from '../../../common/room/room.ts';

/** Names all that a share of a room can change; the order in which a record's members stand doesn't count. */
export function digestOf({ version: _, ...content }: RoomPatch): string {
  return createHash('sha256').update(JSON.stringify(content, inOrder)).digest('hex');
}

function inOrder(_key: string, value: unknown): unknown {
  return isRecord(value) ? Object.fromEntries(Object.entries(value).sort(([a], [b]) => (a < b ? -1 : 1))) : value;
}
