import { lstat, mkdir, readFile } from 'node:fs/promises';
import { dirname, join, resolve } from 'node:path';
import { isDeepStrictEqual } from 'node:util';
import type { Asset, LibrarySnapshot, PublicRoom, RoomAccess } from '../../../common/library.ts';
import { replaceFile } from '../../../common/node/replace-file.ts';
import { isRecord } from '../../../common/record-checks.ts';
import { Chain } from '../chain.ts';
import { clashInCase, validId } from './ids.ts';
import {
  type AssetRecord,
  type DescribedAsset,
  EMPTY_COPY,
  isRoomAccess,
  type LibraryCopy,
  latestRoomAccess,
  type RoomManifest,
  readLibraryCopy,
  roomRefs,
  validateAsset,
  validateState,
  withAccess,
} from './library-record.ts';
import { type Bytes, isMissing, sha256Of, VerifiedFiles } from './verified-files.ts';

/** A company with dozens of rooms full of pictures needs some 50 MiB. */
const MAX_STATE_BYTES = 256 * 1024 * 1024;

export interface RoomStatus {
  ready: number;
  total: number;
  complete: boolean;
}

export interface LocalLibraryOptions {
  rootDir: string;
  /** The library folder of older versions, only read. */
  legacyDir?: string;
  /** Downloads an audio file. Without it only files on this PC can be used. */
  fetchAsset?: (asset: Asset) => Promise<Bytes>;
}

/**
 * This PC's lasting copy of one server's library: its rooms as last synced, and every audio file of the rooms opened
 * here. Nothing stored is ever removed. `state.json` is the one point of commit; all that it names is written before.
 *
 * Answers are shared with the copy: callers must not change them.
 */
export class LocalLibrary {
  readonly #rootDir: string;
  readonly #legacyDir: string | null;
  readonly #fetchAsset: LocalLibraryOptions['fetchAsset'];
  readonly #files = new VerifiedFiles();
  readonly #writes = new Chain();
  readonly #downloads = new Map<string, Promise<AssetRecord>>();
  /** Obtained files that no commit has recorded yet. */
  readonly #unrecorded = new Map<string, AssetRecord>();
  #copy = EMPTY_COPY;
  #loading: Promise<void> | undefined;

  constructor({ rootDir, legacyDir, fetchAsset }: LocalLibraryOptions) {
    if (!rootDir) throw new Error('Cần thư mục lưu thư viện.');
    this.#rootDir = resolve(rootDir);
    this.#legacyDir = legacyDir ? resolve(legacyDir) : null;
    this.#fetchAsset = fetchAsset;
  }

  /** Null before the first sync. */
  async readState(): Promise<LibrarySnapshot | null> {
    await this.#load();
    return this.#copy.state;
  }

  /** The bytes of a stored file; null when it isn't recorded, or its file is missing or damaged. */
  async readAsset(id: string): Promise<Bytes | null> {
    await this.#load();
    const record = this.#copy.assets.get(validId(id));
    if (!record) return null;
    const file = await this.#files.read(this.#assetPath(id), record.size);
    return file?.sha256 === record.sha256 ? file.bytes : null;
  }

  /** The SHA-256 of a file that is stored and intact, else null. */
  async assetDigest(id: string): Promise<string | null> {
    await this.#load();
    const record = this.#copy.assets.get(validId(id));
    return record && (await this.#isIntact(record)) ? record.sha256 : null;
  }

  /** Makes a file present on this PC and answers its bytes. */
  async cacheAsset(asset: Asset): Promise<Bytes> {
    await this.cacheAssets([asset]);
    const bytes = await this.readAsset(asset.id);
    if (!bytes) throw new Error(`Mã kiểm tra âm thanh ${asset.id} không khớp.`);
    return bytes;
  }

  /** Makes files present on this PC; writes nothing when all of them are stored and intact. */
  async cacheAssets(assets: readonly Asset[]): Promise<void> {
    await this.#load();
    assets.forEach(validateAsset);
    for (const record of await this.#obtainAll(assets)) {
      if (!isDeepStrictEqual(record, this.#copy.assets.get(record.id))) this.#unrecorded.set(record.id, record);
    }
    if (this.#unrecorded.size > 0) await this.#writes.run(() => this.#recordObtained());
  }

  /**
   * Stores a server's library state and makes the named room complete on this PC. Other rooms keep the configuration
   * that their stored audio belongs to. A state that changes nothing writes nothing.
   */
  async syncState(
    state: LibrarySnapshot,
    roomId: string,
  ): Promise<{ state: LibrarySnapshot; ready: number; total: number }> {
    validId(roomId);
    validateState(state);
    const room = state.rooms.find(({ id }) => id === roomId);
    if (!room) throw new Error('Không tìm thấy phòng cần lưu.');
    await this.#load();

    const described = new Map(state.assets.map((asset) => [asset.id, asset]));
    const wanted = room.locked ? [] : roomRefs(room).flatMap((id) => described.get(id) ?? []);
    const obtained = await this.#obtainAll(wanted);
    const stored = await this.#writes.run(() => this.#storeState(state, room, obtained));
    return { state: stored, ready: obtained.length, total: obtained.length };
  }

  async storedRoomAccess(roomId: string): Promise<RoomAccess | null> {
    await this.#load();
    return this.#storedAccess(validId(roomId));
  }

  /** Records a room's newer password epoch; an older one is refused. */
  async setRoomAccess(roomId: string, access: RoomAccess): Promise<void> {
    validId(roomId);
    if (!isRoomAccess(access)) throw new Error('Quyền phòng không hợp lệ.');
    await this.#load();
    await this.#writes.run(async () => {
      const { state, rooms, ...rest } = this.#copy;
      if (!state) return;
      const latest = latestRoomAccess(this.#storedAccess(roomId), access);
      if (latest?.version !== access.version || latest.protected !== access.protected) {
        throw new Error('Mật khẩu phòng đã được thay đổi. Hãy xác thực lại.');
      }
      const shown = state.rooms.map((room) => (room.id === roomId ? withAccess(room, access) : room));
      const manifest = rooms.get(roomId);
      const manifests = new Map(rooms);
      if (manifest) manifests.set(roomId, { ...manifest, room: withAccess(manifest.room, access) });
      const next = { ...rest, state: { ...state, rooms: shown }, rooms: manifests };
      if (!isDeepStrictEqual(next, this.#copy)) await this.#commit(next);
    });
  }

  /** How many of a room's audio files are stored and intact. */
  async roomStatus(roomId: string): Promise<RoomStatus> {
    await this.#load();
    const manifest = this.#copy.rooms.get(validId(roomId));
    if (!manifest) {
      const room = this.#copy.state?.rooms.find(({ id }) => id === roomId);
      return { ready: 0, total: room ? roomRefs(room).length : 0, complete: false };
    }
    const intact = await Promise.all(manifest.assets.map((entry) => this.#isIntact(entry)));
    const ready = intact.filter(Boolean).length;
    const total = manifest.assets.length;
    return { ready, total, complete: ready === total };
  }

  #assetPath(id: string): string {
    return join(this.#rootDir, 'assets', `${id}.audio`);
  }

  async #isIntact({ id, size, sha256 }: Pick<AssetRecord, 'id' | 'size' | 'sha256'>): Promise<boolean> {
    return (await this.#files.digest(this.#assetPath(id), size)) === sha256;
  }

  #storedAccess(roomId: string): RoomAccess | null {
    const room = this.#copy.state?.rooms.find(({ id }) => id === roomId);
    return latestRoomAccess(this.#copy.rooms.get(roomId)?.room.access, room?.access);
  }

  /** Makes files present, the missing ones one after the other. Nothing is recorded yet. */
  async #obtainAll(assets: readonly DescribedAsset[]): Promise<AssetRecord[]> {
    const { assets: index } = this.#copy;
    const added = assets.flatMap(({ id }) => (index.has(id) ? [] : id));
    if (added.length > 0 && clashInCase(added, index.keys())) {
      throw new Error('Mã âm thanh xung đột chữ hoa/chữ thường trên Windows.');
    }
    const stored = await Promise.all(assets.map((asset) => this.#findStored(asset)));
    const records: AssetRecord[] = [];
    for (const [index, asset] of assets.entries()) records.push(stored[index] ?? (await this.#fetch(asset)));
    return records;
  }

  async #findStored(asset: DescribedAsset): Promise<AssetRecord | null> {
    const { id, size } = asset;
    const known = this.#copy.assets.get(id);
    if (known) assertSameContent(asset, known);
    const sha256 = await this.#files.digest(this.#assetPath(id), size);
    const isWhole = sha256 !== null && sha256 === (this.#expectedDigest(asset) ?? sha256);
    return isWhole ? { id, size, sha256, metadata: asset } : null;
  }

  /** Downloads a file at most once, however many ask for it. */
  async #fetch(asset: DescribedAsset): Promise<AssetRecord> {
    const download = this.#downloads.get(asset.id) ?? this.#placeFile(asset);
    this.#downloads.set(asset.id, download);
    try {
      const record = await download;
      assertSameContent(asset, record);
      return record;
    } finally {
      this.#downloads.delete(asset.id);
    }
  }

  async #placeFile(asset: DescribedAsset): Promise<AssetRecord> {
    const { id, size } = asset;
    const expected = this.#expectedDigest(asset);
    const legacy = this.#legacyDir && (await this.#files.read(join(this.#legacyDir, `${id}.audio`), size));
    const isUsable = legacy && legacy.sha256 === (expected ?? legacy.sha256);
    const bytes = isUsable ? legacy.bytes : await this.#download(asset);
    const sha256 = await sha256Of(bytes);
    if (expected && sha256 !== expected) throw new Error(`Mã kiểm tra âm thanh ${id} không khớp.`);
    await this.#files.write(this.#assetPath(id), bytes, sha256);
    return { id, size, sha256, metadata: asset };
  }

  #expectedDigest({ id, sha256 }: DescribedAsset): string | undefined {
    return this.#copy.assets.get(id)?.sha256 ?? sha256?.toLowerCase();
  }

  async #download(asset: Asset): Promise<Bytes> {
    if (!this.#fetchAsset) throw new Error('Âm thanh chưa có trên máy và chưa có kết nối để tải.');
    const bytes = await this.#fetchAsset(asset);
    if (bytes.length !== asset.size) {
      throw new Error(`Tải chưa đủ dữ liệu cho ${asset.id}: cần ${asset.size} byte, nhận ${bytes.length} byte.`);
    }
    return bytes;
  }

  /** Takes every file obtained so far, so that a burst of first plays costs one or two commits. */
  async #recordObtained(): Promise<void> {
    if (this.#unrecorded.size === 0) return;
    const taken = [...this.#unrecorded];
    await this.#commit({ ...this.#copy, assets: new Map([...this.#copy.assets, ...taken]) });
    for (const [id, record] of taken) if (this.#unrecorded.get(id) === record) this.#unrecorded.delete(id);
  }

  async #storeState(state: LibrarySnapshot, room: PublicRoom, obtained: AssetRecord[]): Promise<LibrarySnapshot> {
    const copy = this.#copy;
    if (clashInCase([room.id], copy.rooms.keys())) {
      throw new Error('Mã phòng xung đột chữ hoa/chữ thường trên Windows.');
    }
    const assets = new Map([...copy.assets, ...obtained.map((record) => [record.id, record] as const)]);
    const manifests = new Map(copy.rooms);
    if (!room.locked) manifests.set(room.id, this.#makeManifest(room, obtained));

    const rooms = state.rooms.map((incoming) => {
      const access = latestRoomAccess(this.#storedAccess(incoming.id), incoming.access);
      const manifest = manifests.get(incoming.id);
      if (!manifest) return withAccess(incoming, access);
      const stored = withAccess(manifest.room, access);
      if (stored !== manifest.room) manifests.set(incoming.id, { ...manifest, room: stored });
      return stored;
    });
    const described = new Map(state.assets.map((asset) => [asset.id, asset]));
    for (const { id } of rooms) {
      for (const entry of manifests.get(id)?.assets ?? []) {
        const record = assets.get(entry.id);
        if (record) described.set(entry.id, record.metadata);
      }
    }
    const next: LibraryCopy = {
      state: { ...state, rooms, assets: [...described.values()] },
      assets,
      rooms: manifests,
    };
    validateState(next.state);
    // Records that stayed the same are the same objects, so an unchanged library is recognised at a glance.
    if (isDeepStrictEqual(next, copy)) return copy.state ?? next.state;
    const manifest = manifests.get(room.id);
    if (manifest && manifest !== copy.rooms.get(room.id)) await this.#writeManifest(manifest);
    await this.#commit(next);
    return next.state;
  }

  /** The stored manifest itself when the room is still the same. */
  #makeManifest(room: PublicRoom, records: AssetRecord[]): RoomManifest {
    const stored = this.#copy.rooms.get(room.id);
    const assets = records.map(({ id, size, sha256 }) => ({ id, size, sha256 }));
    const isSame =
      stored &&
      isDeepStrictEqual(stored.assets, assets) &&
      isDeepStrictEqual(withAccess(stored.room, room.access), room);
    if (isSame) return stored;
    return { formatVersion: 1, roomId: room.id, savedAt: new Date().toISOString(), room, assets };
  }

  async #writeManifest(manifest: RoomManifest): Promise<void> {
    const path = join(this.#rootDir, 'rooms', manifest.roomId, 'room.json');
    await mkdir(dirname(path), { recursive: true });
    await replaceFile(path, JSON.stringify(manifest, null, 2), 0o600);
  }

  async #commit(copy: LibraryCopy): Promise<void> {
    const assets = Object.fromEntries(copy.assets);
    const rooms = Object.fromEntries(copy.rooms);
    const text = JSON.stringify({ formatVersion: 1, state: copy.state, assets, rooms }, null, 2);
    const bytes = Buffer.from(text);
    if (bytes.length > MAX_STATE_BYTES) throw new Error('Cấu hình thư viện quá lớn.');
    await mkdir(this.#rootDir, { recursive: true });
    await replaceFile(join(this.#rootDir, 'state.json'), bytes, 0o600);
    this.#copy = copy;
  }

  #load(): Promise<void> {
    this.#loading ??= this.#readCopy();
    return this.#loading;
  }

  async #readCopy(): Promise<void> {
    const stored = await readStateFile(this.#rootDir);
    if (isRecord(stored) && stored.formatVersion === 1) {
      try {
        this.#copy = readLibraryCopy(stored);
      } catch (error) {
        console.warn('Bản lưu thư viện được tạo lại:', error instanceof Error ? error.message : error);
      }
      return;
    }
    const legacyDir = stored === null ? this.#legacyDir : this.#rootDir;
    const legacy = stored ?? (legacyDir && (await readStateFile(legacyDir)));
    if (!legacyDir || !isLibraryState(legacy)) return;
    await this.#migrate(legacy, legacyDir);
  }

  /** Takes over the library of an older version, as far as its audio files are intact. */
  async #migrate(state: LibrarySnapshot, legacyDir: string): Promise<void> {
    const assets = new Map<string, AssetRecord>();
    for (const asset of state.assets) {
      const { id, size, sha256 }: DescribedAsset = asset;
      for (const path of [this.#assetPath(id), join(legacyDir, `${id}.audio`)]) {
        const file = await this.#files.read(path, size);
        if (!file || (sha256 && sha256.toLowerCase() !== file.sha256)) continue;
        await this.#files.write(this.#assetPath(id), file.bytes, file.sha256);
        assets.set(id, { id, size, sha256: file.sha256, metadata: asset });
        break;
      }
    }
    const rooms = new Map<string, RoomManifest>();
    for (const room of state.rooms) {
      const records = roomRefs(room).flatMap((id) => assets.get(id) ?? []);
      if (records.length < roomRefs(room).length) continue;
      const manifest = this.#makeManifest(room, records);
      rooms.set(room.id, manifest);
      await this.#writeManifest(manifest);
    }
    await this.#commit({ state, assets, rooms });
  }
}

/** An id stands for the same bytes for ever; the copy on this PC is worth more than a server that forgot that. */
function assertSameContent(asset: DescribedAsset, known: AssetRecord): void {
  const isSame = asset.size === known.size && (!asset.sha256 || asset.sha256.toLowerCase() === known.sha256);
  if (!isSame) {
    throw new Error('Nội dung âm thanh đã thay đổi dưới cùng mã. Hãy tải lên với mã mới; bản đã lưu được giữ nguyên.');
  }
}

function isLibraryState(value: unknown): value is LibrarySnapshot {
  try {
    validateState(value);
    return true;
  } catch {
    return false;
  }
}

/** The JSON value of a folder's `state.json`; null when there is none that can be used. */
async function readStateFile(folder: string): Promise<unknown> {
  const path = join(folder, 'state.json');
  try {
    const status = await lstat(path);
    if (!status.isFile() || status.size > MAX_STATE_BYTES) return null;
    return JSON.parse(await readFile(path, 'utf8'));
  } catch (error) {
    if (isMissing(error) || error instanceof SyntaxError) return null;
    throw error;
  }
}
