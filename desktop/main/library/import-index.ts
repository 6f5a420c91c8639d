import type { ShownRoom } from '../../../common/bridge.ts';
import { isPlainText, isRecord, isWhole, isWithin } from '../../../common/record-checks.ts';
import { MAX_AUDIO, MIME } from '../../../common/room/audio-header.ts';
import { roomAssetIds } from '../../../common/room/dancers.ts';
import type { Asset } from '../../../common/room/library.ts';
import { clashInCase, isLocalId, validId } from './ids.ts';
import { checkDancerBoard, isShortList } from './library-record.ts';

const MAX_ROOM_BYTES = 2 * 1024 * 1024;
export const MAX_IMPORTS = 10_000;

export interface ImportedAudio {
  asset: Asset;
  sha256: string;
  /** What the server called it when it was last sent there. */
  sharedId?: string;
}

/** A room as edited on this PC and not shared yet. */
export interface OverlayRoom extends ShownRoom {
  /** The server's records of the audio it uses, in case the server stops listing them. */
  localAssetMetadata?: Asset[];
  /**
   * Digests of what the changes began with, and of what was sent last: when the server's room holds one of these, the
   * changes can take its place and nothing of anybody else's is lost.
   */
  mayReplace?: readonly string[];
  /** What nobody has changed here, and so follows the server: the mixer's levels, or all but them. */
  follows?: 'levels' | 'rest';
}

export interface RoomOverlay {
  baseRoomId: string;
  savedAt: string;
  room: OverlayRoom;
}

/** All that `imports.json` holds. Records in it are shared and never changed in place. */
export interface ImportIndex {
  assets: readonly ImportedAudio[];
  rooms: ReadonlyMap<string, RoomOverlay>;
}

/** Refuses a text that is blank, too long or holds control characters. */
export function checkLabel(value: unknown, name: string, maximum: number, { mayBeEmpty = false } = {}): void {
  if (!isPlainText(value, maximum) || !(mayBeEmpty || value.trim())) throw new Error(`${name} không hợp lệ.`);
}

export function readImportIndex(value: unknown): ImportIndex {
  const { formatVersion, assets, rooms } = isRecord(value) ? value : {};
  if (formatVersion !== 1 || !Array.isArray(assets) || assets.length > MAX_IMPORTS || !isRecord(rooms)) {
    throw new Error('Chỉ mục thư viện cục bộ không hợp lệ.');
  }
  const ids = new Set<string>();
  for (const record of assets) {
    checkImport(record);
    if (ids.has(record.asset.id)) throw new Error('Thông tin tệp cục bộ không hợp lệ.');
    ids.add(record.asset.id);
  }
  const overlays = Object.entries(rooms).map(([id, overlay]): [string, RoomOverlay] => {
    checkOverlay(id, overlay);
    return [id, overlay];
  });
  assertNoClash(Object.keys(rooms), Object.keys(rooms));
  return { assets, rooms: new Map(overlays) };
}

export function assertNoClash(roomIds: readonly string[], others: Iterable<string>): void {
  if (clashInCase(roomIds, others)) throw new Error('Mã phòng xung đột chữ hoa/chữ thường.');
}

function checkImport(value: unknown): asserts value is ImportedAudio {
  const { asset, sha256, sharedId } = isRecord(value) ? value : {};
  const { id, name, mime, size, category, createdAt, local } = isRecord(asset) ? asset : {};
  const isValid =
    /^local_[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/.test(String(id)) &&
    isWhole(size, 8, MAX_AUDIO) &&
    [...MIME.values()].some((type) => type === mime) &&
    (category === 'effect' || category === 'music') &&
    local === true &&
    !Number.isNaN(Date.parse(String(createdAt))) &&
    /^[0-9a-f]{64}$/.test(String(sha256)) &&
    (sharedId === undefined || isLocalId(sharedId));
  if (!isValid) throw new Error('Thông tin tệp cục bộ không hợp lệ.');
  checkLabel(name, 'Tên tệp', 255);
}

function checkOverlay(id: string, value: unknown): asserts value is RoomOverlay {
  const { baseRoomId, room } = isRecord(value) ? value : {};
  if (!isLocalId(id) || !isRecord(room) || room.id !== id) throw new Error('Bản lưu phòng cục bộ không hợp lệ.');
  validId(baseRoomId);
  checkOverlayRoom(room);
}

/** Guards the stored file; the rules of a room itself were applied when it was edited. */
export function checkOverlayRoom(value: unknown): asserts value is OverlayRoom {
  if (!isRecord(value)) throw new Error('Cấu hình phòng không hợp lệ.');
  const { id, name, pads, playlist, settings, categories } = value;
  validId(id);
  if (name !== undefined) checkLabel(name, 'Tên phòng', 160);
  if (!isShortList(pads) || !isShortList(playlist)) throw new Error('Danh sách âm thanh trong phòng không hợp lệ.');

  const padIds = new Set<string>();
  const records = pads.map((pad) => {
    if (!isRecord(pad)) throw new Error('Nút hiệu ứng không hợp lệ.');
    const padId = validId(pad.id);
    if (padIds.has(padId)) throw new Error('Mã nút hiệu ứng bị trùng.');
    padIds.add(padId);
    checkPad(pad);
    return pad;
  });
  playlist.forEach(validId);
  if (settings !== undefined && !isRecord(settings)) throw new Error('Thiết lập âm thanh không hợp lệ.');
  if (categories !== undefined) checkCategories(categories);
  checkDancerBoard(value, records, roomAssetIds(value).map(validId));
  // What this PC adds is no part of the room that the limit is for.
  const { localAssetMetadata: _, mayReplace: _known, ...room } = value;
  if (Buffer.byteLength(JSON.stringify(room)) > MAX_ROOM_BYTES) throw new Error('Cấu hình phòng vượt quá 2 MiB.');
}

function checkPad({ assetId, volume, label, shortcut, slot }: Record<string, unknown>): void {
  if (assetId) validId(assetId);
  if (volume !== undefined && !isWithin(volume, 0, 2)) throw new Error('Âm lượng nút hiệu ứng không hợp lệ.');
  if (label !== undefined) checkLabel(label, 'Tên hiệu ứng', 255, { mayBeEmpty: true });
  if (shortcut !== undefined) checkLabel(shortcut, 'Phím tắt', 80, { mayBeEmpty: true });
  if (slot !== undefined && !isWhole(slot, 0, 4095)) throw new Error('Vị trí nút hiệu ứng không hợp lệ.');
}

/** An older room names its categories, a newer one describes them. */
function checkCategories(value: unknown): void {
  const refusal = 'Danh mục không hợp lệ.';
  if (!Array.isArray(value) || value.length > 200) throw new Error(refusal);
  for (const category of value as unknown[]) {
    const described: unknown = typeof category === 'string' ? { name: category } : category;
    if (!isRecord(described)) throw new Error(refusal);
    if (described.id !== undefined) validId(described.id);
    if (described.name !== undefined) checkLabel(described.name, 'Tên danh mục', 160);
  }
}
