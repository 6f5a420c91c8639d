import { join, resolve } from 'node:path';
import { isDeepStrictEqual } from 'node:util';
import { Chain } from '../../../common/chain.ts';
import { errorMessage } from '../../../common/error-message.ts';
import { HttpError } from '../../../common/http-error.ts';
import { isRecord } from '../../../common/record-checks.ts';
import type { Asset, LibrarySnapshot, PublicRoom, RoomAccess } from '../../../common/room/library.ts';
import { type Bytes, sha256Of } from '../bytes.ts';
import { readJsonFile, UnusableFile, writeJsonFile } from '../json-file.ts';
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
import { StoredAudio } from './stored-audio.ts';

/** A company with dozens of rooms full of pictures needs some 50 MiB. */
const STATE_LIMIT = { maxBytes: 256 * 1024 * 1024, tooLarge: 'Cấu hình thư viện quá lớn.' };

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
  readonly #audio: StoredAudio;
  readonly #writes = new Chain();
  /** Obtained files that no commit has recorded yet. */
  readonly #unrecorded = new Map<string, AssetRecord>();
  #copy = EMPTY_COPY;
  #loading: Promise<void> | undefined;

  constructor({ rootDir, legacyDir, fetchAsset }: LocalLibraryOptions) {
    if (!rootDir) throw new Error('Cần thư mục lưu thư viện.');
    this.#rootDir = resolve(rootDir);
    this.#legacyDir = legacyDir ? resolve(legacyDir) : null;
    this.#audio = new StoredAudio({ rootDir: this.#rootDir, legacyDir: this.#legacyDir, fetchAsset });
  }

  /** Null before the first sync. */
  async readState(): Promise<LibrarySnapshot | null> {
    await this.#load();
    return this.#copy.state;
  }

  /** Whether one of these rooms was ever here. One that was opened is remembered also when the server has lost it. */
  async knowsAnyOf(rooms: readonly PublicRoom[]): Promise<boolean> {
    await this.#load();
    const known = new Set([...this.#copy.rooms.keys(), ...(this.#copy.state?.rooms ?? []).map(({ id }) => id)]);
    return rooms.some(({ id }) => known.has(id));
  }

  /** The bytes of a stored file; null when it isn't recorded, or its file is missing or damaged. */
  async readAsset(id: string): Promise<Bytes | null> {
    await this.#load();
    const record = this.#record(id);
    return record ? this.#audio.read(record) : null;
  }

  /** The SHA-256 of a file that is stored and intact, else null. */
  async assetDigest(id: string): Promise<string | null> {
    await this.#load();
    const record = this.#record(id);
    return record && (await this.#audio.isIntact(record)) ? record.sha256 : null;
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
    await this.download(assets);
    if (this.#unrecorded.size > 0) await this.#writes.run(() => this.#recordObtained());
  }

  /** Keeps the bytes of a sound that was sent to the server from here, so that it needn't come back. */
  async keepSent(asset: Asset, bytes: Bytes): Promise<void> {
    await this.#load();
    this.#unrecorded.set(asset.id, await this.#audio.keep(asset, { bytes, sha256: await sha256Of(bytes) }));
  }

  /** Makes files present, for a sync that follows and records them. */
  async download(assets: readonly Asset[]): Promise<void> {
    await this.#load();
    assets.forEach(validateAsset);
    for (const record of await this.#audio.obtain(assets, this.#copy.assets)) {
      if (!isDeepStrictEqual(record, this.#copy.assets.get(record.id))) this.#unrecorded.set(record.id, record);
    }
  }

  /**
   * Stores a server's library state. A room that is complete on this PC keeps the configuration that its audio belongs to;
   * the named one takes its new configuration when all of the audio is here. `missing` tells what isn't. A state that
   * changes nothing writes nothing.
   */
  async syncState(state: LibrarySnapshot, roomId: string): Promise<{ state: LibrarySnapshot; missing: Asset[] }> {
    validId(roomId);
    validateState(state);
    const room = state.rooms.find(({ id }) => id === roomId);
    if (!room) throw new Error('Không tìm thấy phòng cần lưu.');
    await this.#load();

    const wanted = room.locked ? [] : soundsOf(room, state);
    const found = await this.#audio.find(wanted, this.#copy.assets);
    const missing = wanted.filter((_, place) => !found[place]);
    const records = missing.length > 0 ? null : found.filter((record) => record !== null);
    return { state: await this.#writes.run(() => this.#storeState(state, room, records)), missing };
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
        throw new HttpError(409, 'Mật khẩu phòng đã được thay đổi. Hãy xác thực lại.');
      }
      const shown = state.rooms.map((room) => (room.id === roomId ? withAccess(room, access) : room));
      const manifest = rooms.get(roomId);
      const manifests = new Map(rooms);
      if (manifest) manifests.set(roomId, { ...manifest, room: withAccess(manifest.room, access) });
      const next = { ...rest, state: { ...state, rooms: shown }, rooms: manifests };
      if (!isDeepStrictEqual(next, this.#copy)) await this.#commit(next);
    });
  }

  /** How many of a room's audio files are here and intact. Only a room that was stored with all of them is complete. */
  async roomStatus(roomId: string): Promise<RoomStatus> {
    await this.#load();
    const manifest = this.#copy.rooms.get(validId(roomId));
    const entries = manifest?.assets ?? this.#describe(roomId);
    const intact = await Promise.all(entries.map((entry) => this.#audio.isIntact(entry)));
    const ready = intact.filter(Boolean).length;
    const total = entries.length;
    return { ready, total, complete: manifest !== undefined && ready === total };
  }

  /** The audio files of a room that was never stored with them, as well as they are known. */
  #describe(roomId: string): readonly Pick<DescribedAsset, 'id' | 'size' | 'sha256'>[] {
    const { state, assets } = this.#copy;
    const room = state?.rooms.find(({ id }) => id === roomId);
    return state && room ? soundsOf(room, state).map((asset) => assets.get(asset.id) ?? asset) : [];
  }

  #storedAccess(roomId: string): RoomAccess | null {
    const room = this.#copy.state?.rooms.find(({ id }) => id === roomId);
    return latestRoomAccess(this.#copy.rooms.get(roomId)?.room.access, room?.access);
  }

  #record(id: string): AssetRecord | undefined {
    return this.#unrecorded.get(validId(id)) ?? this.#copy.assets.get(id);
  }

  /** Takes every file obtained so far, so that a burst of first plays costs one or two commits. */
  async #recordObtained(): Promise<void> {
    if (this.#unrecorded.size > 0) await this.#commit(this.#copy);
  }

  /** `records`: all of the room's files; null while some of them are missing. */
  async #storeState(state: LibrarySnapshot, room: PublicRoom, records: AssetRecord[] | null): Promise<LibrarySnapshot> {
    const copy = this.#copy;
    if (clashInCase([room.id], copy.rooms.keys())) {
      throw new Error('Mã phòng xung đột chữ hoa/chữ thường trên Windows.');
    }
    const assets = new Map([...copy.assets, ...(records ?? []).map((record) => [record.id, record] as const)]);
    const manifests = new Map(copy.rooms);
    if (records && !room.locked) manifests.set(room.id, this.#makeManifest(room, records));

    const described = new Map(state.assets.map((asset) => [asset.id, asset]));
    const before = new Map(copy.state?.assets.map((asset) => [asset.id, asset]));
    const rooms = state.rooms.map((incoming) => {
      const manifest = manifests.get(incoming.id);
      if (!manifest) {
        // A locked room comes empty: what was known of it before is worth more, for when it is opened offline.
        const known = incoming.locked && copy.state?.rooms.find(({ id, locked }) => id === incoming.id && !locked);
        if (!known) return incoming;
        for (const id of roomRefs(known)) {
          const asset = before.get(id);
          if (asset && !described.has(id)) described.set(id, asset);
        }
        return withNews(known, incoming);
      }
      const stored = withNews(manifest.room, incoming);
      if (stored !== manifest.room) manifests.set(incoming.id, { ...manifest, room: stored });
      return stored;
    });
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
    await writeJsonFile(join(this.#rootDir, 'rooms', manifest.roomId, 'room.json'), manifest, STATE_LIMIT);
  }

  async #commit(copy: LibraryCopy): Promise<void> {
    const obtained = [...this.#unrecorded];
    const assets = new Map([...copy.assets, ...obtained]);
    const stored = {
      formatVersion: 1,
      state: copy.state,
      assets: Object.fromEntries(assets),
      rooms: Object.fromEntries(copy.rooms),
    };
    await writeJsonFile(join(this.#rootDir, 'state.json'), stored, STATE_LIMIT);
    this.#copy = { ...copy, assets };
    for (const [id, record] of obtained) if (this.#unrecorded.get(id) === record) this.#unrecorded.delete(id);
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
        console.warn('Bản lưu thư viện được tạo lại:', errorMessage(error));
      }
      return;
    }
    const folder = stored === null ? this.#legacyDir : this.#rootDir;
    const legacy = stored ?? (folder && (await readStateFile(folder)));
    if (folder && isLibraryState(legacy)) await this.#migrate(legacy, folder);
  }

  /** Takes over the library of an older version, as far as its audio files are intact. */
  async #migrate(state: LibrarySnapshot, folder: string): Promise<void> {
    const assets = new Map<string, AssetRecord>();
    for (const asset of state.assets) {
      const record = await this.#audio.takeOver(asset, folder);
      if (record) assets.set(record.id, record);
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

/** What is known of a room, with what the server tells of it even while it is locked. */
function withNews(known: PublicRoom, { locked, name, access }: PublicRoom): PublicRoom {
  return withAccess(locked && name !== known.name ? { ...known, name } : known, access);
}

/** The records of a room's audio files, in order of their first appearance. */
function soundsOf(room: PublicRoom, { assets }: LibrarySnapshot): Asset[] {
  const described = new Map(assets.map((asset) => [asset.id, asset]));
  return roomRefs(room).flatMap((id) => described.get(id) ?? []);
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
  try {
    const value = await readJsonFile(join(folder, 'state.json'), { ...STATE_LIMIT, unusable: STATE_LIMIT.tooLarge });
    return value ?? null;
  } catch (error) {
    if (error instanceof SyntaxError || error instanceof UnusableFile) return null;
    throw error;
  }
}
