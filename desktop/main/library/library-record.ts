import { perRecord } from '../../../common/per-record.ts';
import { isRecord, isWhole } from '../../../common/record-checks.ts';
import { MAX_AUDIO } from '../../../common/room/audio-header.ts';
import { roomAssetIds, validateDancerOptions, validateDancers } from '../../../common/room/dancers.ts';
import type { Asset, LibrarySnapshot, PublicRoom, RoomAccess } from '../../../common/room/library.ts';
import { isLocalId, validId } from './ids.ts';

/** An audio record as a server describes it; some also tell the content's digest. */
export interface DescribedAsset extends Asset {
  sha256?: string;
}

/** One audio file stored on this PC. */
export interface AssetRecord {
  id: string;
  size: number;
  sha256: string;
  metadata: Asset;
}

/** A room whose audio files were all stored with it. */
export interface RoomManifest {
  formatVersion: 1;
  roomId: string;
  savedAt: string;
  room: PublicRoom;
  assets: Pick<AssetRecord, 'id' | 'size' | 'sha256'>[];
}

/** All that `state.json` holds. Records in it are shared and never changed in place. */
export interface LibraryCopy {
  state: LibrarySnapshot | null;
  assets: ReadonlyMap<string, AssetRecord>;
  rooms: ReadonlyMap<string, RoomManifest>;
}

export const EMPTY_COPY: LibraryCopy = { state: null, assets: new Map(), rooms: new Map() };

/** The newest of the given epochs. At equal versions the protected one counts, so that a tie fails closed. */
export function latestRoomAccess(...candidates: unknown[]): RoomAccess | null {
  let latest: RoomAccess | null = null;
  for (const candidate of candidates) {
    if (!isRoomAccess(candidate)) continue;
    const { protected: isProtected, version } = candidate;
    const isNewer = !latest || version > latest.version || (version === latest.version && isProtected);
    if (isNewer) latest = { protected: isProtected, version };
  }
  return latest;
}

export function isRoomAccess(value: unknown): value is RoomAccess {
  return isRecord(value) && typeof value.protected === 'boolean' && isAccessVersion(value.version);
}

export function isAccessVersion(value: unknown): value is number {
  return isWhole(value, 1, Number.MAX_SAFE_INTEGER);
}

/** The room with this epoch; the very same record when it has it already. */
export function withAccess(room: PublicRoom, access: RoomAccess | null): PublicRoom {
  if (!access) return room;
  const { protected: isProtected, version } = room.access ?? {};
  return isProtected === access.protected && version === access.version ? room : { ...room, access };
}

export function validateAsset(value: unknown): asserts value is DescribedAsset {
  if (!isRecord(value)) throw new Error('Thông tin âm thanh không hợp lệ.');
  validId(value.id);
  if (!isWhole(value.size, 1, MAX_AUDIO)) {
    throw new Error('Kích thước âm thanh phải từ 1 byte đến 100 MiB.');
  }
  if (value.sha256 !== undefined && !/^[0-9a-f]{64}$/i.test(String(value.sha256))) {
    throw new Error('Mã kiểm tra âm thanh không hợp lệ.');
  }
}

/** Checks a room, and answers its distinct audio ids in order of first appearance. */
export function roomRefs(room: unknown): readonly string[] {
  if (!isRecord(room)) throw new Error('Cấu hình phòng không hợp lệ.');
  return checkedRefs(room);
}

/** Each room is checked once: most of a library stays the same from one sync to the next. */
const checkedRefs = perRecord((room: Record<string, unknown>): readonly string[] => {
  validId(room.id);
  const { pads, playlist, dancerOptions, dancers, trackSettings } = room;
  if (!isShortList(pads) || !isShortList(playlist)) throw new Error('Danh sách âm thanh trong phòng không hợp lệ.');
  if (!pads.every(isRecord)) throw new Error('Nút hiệu ứng không hợp lệ.');
  for (const pad of pads) if (pad.assetId) validId(pad.assetId);
  playlist.forEach(validId);
  const refs = roomAssetIds(room).map(validId);
  checkDancerBoard({ dancerOptions, dancers, trackSettings }, pads, refs);
  return refs;
});

/** The rules of the Dancer boards, against the room's own audio, pads and playlist settings. */
export function checkDancerBoard(
  room: { dancerOptions?: unknown; dancers?: unknown; trackSettings?: unknown },
  pads: readonly Record<string, unknown>[],
  assetIds: readonly string[],
): void {
  if (room.dancerOptions !== undefined) validateDancerOptions(room.dancerOptions);
  if (room.dancers === undefined) return;
  const tracks = isRecord(room.trackSettings) ? Object.values(room.trackSettings).filter(isRecord) : [];
  const text = (value: unknown) => (typeof value === 'string' ? value : '');
  const legacyBindings = [
    ...pads.map(({ id, shortcut }) => ({ id: text(id), shortcut: text(shortcut) })),
    ...tracks.map(({ shortcut }) => ({ shortcut: text(shortcut) })),
  ];
  validateDancers(room.dancers, assetIds, { legacyBindings });
}

/** Whether a room's list of pads or audio ids is of a length that any room may have. */
export function isShortList(value: unknown): value is unknown[] {
  return Array.isArray(value) && value.length <= 1000;
}

export function validateState(value: unknown): asserts value is LibrarySnapshot {
  const { assets, rooms } = isRecord(value) ? value : {};
  if (!Array.isArray(assets) || assets.length > 10_000 || !Array.isArray(rooms) || rooms.length > 1000) {
    throw new Error('Cấu hình thư viện không hợp lệ.');
  }
  const assetIds = new Set<string>();
  const lowerIds = new Set<string>();
  for (const asset of assets) {
    validateAsset(asset);
    assetIds.add(asset.id);
    lowerIds.add(asset.id.toLowerCase());
  }
  if (lowerIds.size < assets.length) throw new Error('Mã âm thanh bị trùng.');

  const roomIds = new Set<string>();
  for (const room of rooms) {
    const refs = roomRefs(room);
    roomIds.add(String(room.id).toLowerCase());
    if (!refs.every((id) => assetIds.has(id))) throw new Error('Phòng tham chiếu tệp chưa có trong thư viện.');
  }
  if (roomIds.size < rooms.length) throw new Error('Mã phòng bị trùng.');
}

/** Reads the content of a `state.json` of the current format; a copy that contradicts itself is refused. */
export function readLibraryCopy(value: Record<string, unknown>): LibraryCopy {
  const { state, assets, rooms } = value;
  if (!isRecord(assets) || !isRecord(rooms)) throw new Error('Bản lưu cục bộ không hợp lệ.');
  if (state !== null) validateState(state);

  const lowerIds = new Set<string>();
  const records = Object.entries(assets).map(([id, record]): [string, AssetRecord] => {
    validateAsset(record);
    const isIndexed = record.id === id && /^[0-9a-f]{64}$/.test(record.sha256 ?? '') && !lowerIds.has(id.toLowerCase());
    if (!isIndexed) throw new Error('Chỉ mục âm thanh không hợp lệ.');
    lowerIds.add(id.toLowerCase());
    const { size, sha256 = '', metadata }: DescribedAsset & { metadata?: unknown } = record;
    validateAsset(metadata);
    if (metadata.id !== id || metadata.size !== size) throw new Error('Thông tin âm thanh không khớp.');
    return [id, { id, size, sha256, metadata }];
  });
  const index = new Map(records);
  const manifests = Object.entries(rooms).map(([id, manifest]): [string, RoomManifest] => {
    checkManifest(id, manifest, index);
    return [id, manifest];
  });
  return { state, assets: index, rooms: new Map(manifests) };
}

function checkManifest(
  id: string,
  value: unknown,
  index: ReadonlyMap<string, AssetRecord>,
): asserts value is RoomManifest {
  const { roomId, room, assets } = isRecord(value) ? value : {};
  if (!isLocalId(id) || roomId !== id || !isRecord(room) || room.id !== id || !Array.isArray(assets)) {
    throw new Error('Bản lưu phòng không hợp lệ.');
  }
  const refs = roomRefs(room);
  if (refs.length !== assets.length) throw new Error('Bản lưu phòng thiếu âm thanh.');
  const entries = new Map(assets.filter(isRecord).map((entry) => [entry.id, entry]));
  if (entries.size !== assets.length) throw new Error('Bản lưu phòng bị trùng âm thanh.');
  const matches = refs.every((ref) => {
    const record = index.get(ref);
    const entry = entries.get(ref);
    return record && entry?.size === record.size && entry.sha256 === record.sha256;
  });
  if (!matches) throw new Error('Bản lưu phòng không khớp chỉ mục âm thanh.');
}
