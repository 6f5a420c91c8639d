import type { AssetCategory } from '../../../common/room/library.ts';

/** Ids name files and folders on the PC, and Windows keeps these names for devices. */
const DEVICE_NAME = /^(con|prn|aux|nul|(com|lpt)[1-9])$/i;

export function isLocalId(value: unknown): value is string {
  return typeof value === 'string' && /^[A-Za-z0-9_-]{1,100}$/.test(value) && !DEVICE_NAME.test(value);
}

/** A room's or audio file's id, as every store on this PC takes it. */
export function validId(value: unknown): string {
  if (!isLocalId(value)) throw new Error('Mã phòng hoặc âm thanh không hợp lệ.');
  return value;
}

export function validCategory(value: unknown): AssetCategory {
  if (value !== 'effect' && value !== 'music') throw new Error('Loại âm thanh không hợp lệ.');
  return value;
}

/** Whether an id differs from a stored one only in letter case: Windows takes such names for the same. */
export function clashInCase(ids: readonly string[], stored: Iterable<string>): boolean {
  const names = new Map(ids.map((id) => [id.toLowerCase(), id]));
  for (const other of stored) if ((names.get(other.toLowerCase()) ?? other) !== other) return true;
  return false;
}
