import { readFile, rm } from 'node:fs/promises';
import { basename, join, resolve } from 'node:path';
import type { ImportResult } from '../../../common/bridge.ts';
import { Chain } from '../../../common/chain.ts';
import { errorMessage } from '../../../common/error-message.ts';
import { quietly } from '../../../common/quietly.ts';
import type { Asset, AssetCategory } from '../../../common/room/library.ts';
import { setAside } from '../../live/set-aside.ts';
import type { Bytes } from '../bytes.ts';
import { readJsonFile, UnusableFile, writeJsonFile } from '../json-file.ts';
import { copyAudio, sourceFailure } from './copy-audio.ts';
import { validCategory, validId } from './ids.ts';
import {
  assertNoClash,
  checkOverlayRoom,
  type ImportedAudio,
  type ImportIndex,
  MAX_IMPORTS,
  type OverlayRoom,
  readImportIndex,
} from './import-index.ts';
import { VerifiedFiles } from './verified-files.ts';

const MAX_BYTES = 32 * 1024 * 1024;
const INDEX_FILE = { maxBytes: MAX_BYTES, unusable: 'Chỉ mục thư viện cục bộ không hợp lệ.' };

/**
 * What exists only on this PC until it is shared: imported audio and edited rooms. A sound that is listed is never deleted,
 * only the new copy of one that is here already. A damaged sound is written over when its file is imported again, a damaged
 * index never: it is set aside, so that the user can still repair it.
 *
 * Answers are shared with the index: callers must not change them.
 */
export class LocalImports {
  readonly #rootDir: string;
  readonly #files = new VerifiedFiles();
  readonly #writes = new Chain();
  #index: ImportIndex = { assets: [], rooms: new Map() };
  #loading: Promise<void> | undefined;
  #setAside: string | undefined;

  constructor({ rootDir }: { rootDir: string }) {
    if (!rootDir) throw new Error('Cần thư mục lưu âm thanh cục bộ.');
    this.#rootDir = resolve(rootDir);
  }

  /** Where the index lies now, when it could not be read. */
  get setAside(): string | undefined {
    return this.#setAside;
  }

  /**
   * Copies files, given by their absolute paths, into the store. A file that fails doesn't stop the others. An effect that
   * is here already is answered as it is, unless `mayUse` refuses its id.
   */
  async importFiles(
    paths: readonly unknown[],
    category: AssetCategory = 'effect',
    mayUse: (id: string) => boolean = () => true,
  ): Promise<ImportResult> {
    if (!Array.isArray(paths) || paths.length > 500) throw new Error('Chọn tối đa 500 tệp mỗi lần nhập.');
    validCategory(category);
    await this.#load();
    const result: ImportResult = { assets: [], errors: [] };
    for (const path of paths) {
      try {
        const copy = await copyAudio(path, category, join(this.#rootDir, 'assets'));
        result.assets.push(await this.#writes.run(() => this.#add(copy, mayUse)));
      } catch (error) {
        const name = typeof path === 'string' ? basename(path) : '(đường dẫn không hợp lệ)';
        result.errors.push({ name, error: await sourceFailure(String(path), error) });
      }
    }
    return result;
  }

  /** Every imported file, in the order of the imports. */
  async listAssets(): Promise<Asset[]> {
    await this.#load();
    return this.#index.assets.map(({ asset }) => asset);
  }

  /** Null when the id isn't recorded, or its copy is missing or damaged. */
  async readAsset(id: string): Promise<Bytes | null> {
    const record = await this.#find(id);
    if (!record) return null;
    const file = await this.#files.read(this.#assetPath(id), record.asset.size);
    return file?.sha256 === record.sha256 ? file.bytes : null;
  }

  /** The SHA-256 of a copy that is intact, else null. */
  async assetDigest(id: string): Promise<string | null> {
    const record = await this.#find(id);
    if (!record) return null;
    const digest = await this.#files.digest(this.#assetPath(id), record.asset.size);
    return digest === record.sha256 ? digest : null;
  }

  /** What the server has called an imported file whenever it was sent there. */
  async sharedIds(id: string): Promise<string[]> {
    const file = await this.#find(id);
    const same = file ? this.#index.assets.filter((other) => other === file || isSameEffect(other, file)) : [];
    return same.flatMap(({ sharedId }) => sharedId ?? []);
  }

  async keepSharedId(id: string, sharedId: string): Promise<void> {
    validId(sharedId);
    await this.#load();
    await this.#writes.run(async () => {
      const assets = this.#index.assets.map((file) => (file.asset.id === id ? { ...file, sharedId } : file));
      await this.#commit({ ...this.#index, assets });
    });
  }

  /** Stores an edited room in place of its earlier one. */
  async saveRoom(room: OverlayRoom, baseRoomId = room.id): Promise<OverlayRoom> {
    checkOverlayRoom(room);
    validId(baseRoomId);
    await this.#load();
    await this.#writes.run(async () => {
      assertNoClash([room.id], this.#index.rooms.keys());
      const overlay = { baseRoomId, savedAt: new Date().toISOString(), room };
      await this.#commit({ ...this.#index, rooms: new Map(this.#index.rooms).set(room.id, overlay) });
    });
    return room;
  }

  async listRooms(): Promise<OverlayRoom[]> {
    await this.#load();
    return [...this.#index.rooms.values()].map(({ room }) => room);
  }

  /**
   * Whether one of these rooms has changes here, and not only moved faders. A damaged index has none, and stays for whoever
   * works with it.
   */
  async hasChangesOf(rooms: readonly { id: string }[]): Promise<boolean> {
    const index = await readJsonFile(this.#indexPath, INDEX_FILE)
      .then(readImportIndex)
      .catch(() => null);
    const changes = rooms.flatMap(({ id }) => index?.rooms.get(id) ?? []);
    return changes.some(({ room }) => room.follows !== 'rest');
  }

  async readRoom(id: string): Promise<OverlayRoom | null> {
    validId(id);
    await this.#load();
    return this.#index.rooms.get(id)?.room ?? null;
  }

  /** False when the room had no changes. */
  async clearRoom(id: string): Promise<boolean> {
    validId(id);
    await this.#load();
    return this.#writes.run(async () => {
      const rooms = new Map(this.#index.rooms);
      if (!rooms.delete(id)) return false;
      await this.#commit({ ...this.#index, rooms });
      return true;
    });
  }

  get #indexPath(): string {
    return join(this.#rootDir, 'imports.json');
  }

  #assetPath(id: string): string {
    return join(this.#rootDir, 'assets', `${id}.audio`);
  }

  async #find(id: string): Promise<ImportedAudio | undefined> {
    validId(id);
    await this.#load();
    return this.#index.assets.find(({ asset }) => asset.id === id);
  }

  /** Answers the sound that stands for the copy from now on. */
  async #add(copy: ImportedAudio, mayUse: (id: string) => boolean): Promise<Asset> {
    const { assets } = this.#index;
    const path = this.#assetPath(copy.asset.id);
    const known = assets.find((other) => isSameEffect(other, copy) && mayUse(other.asset.id));
    // Whoever imports a file anew may do so because its copy is damaged, for all the lists that it is on.
    if (known && !(await this.assetDigest(known.asset.id))) {
      await this.#files.write(this.#assetPath(known.asset.id), await readFile(path), copy.sha256);
    }
    const isFull = assets.length >= MAX_IMPORTS;
    // One that a virus scanner holds stays, and is in nobody's way.
    if (known || isFull) await rm(path, { force: true }).catch(() => {});
    if (known) return known.asset;
    if (isFull) throw new Error('Thư viện đã có 10.000 tệp.');
    await this.#commit({ ...this.#index, assets: [...assets, copy] });
    return copy.asset;
  }

  async #commit(index: ImportIndex): Promise<void> {
    const stored = { formatVersion: 1, assets: index.assets, rooms: Object.fromEntries(index.rooms) };
    await writeJsonFile(this.#indexPath, stored, {
      maxBytes: MAX_BYTES,
      tooLarge: 'Chỉ mục thư viện vượt quá 32 MiB.',
    });
    this.#index = index;
  }

  #load(): Promise<void> {
    this.#loading ??= this.#readIndex();
    return this.#loading;
  }

  async #readIndex(): Promise<void> {
    try {
      const stored = await readJsonFile(this.#indexPath, INDEX_FILE);
      if (stored !== undefined) this.#index = readImportIndex(stored);
    } catch (error) {
      // What isn't a matter of its content, such as a lock, may be over by the next start.
      const isDamaged = !(error instanceof UnusableFile || (error instanceof Error && 'code' in error));
      const aside = isDamaged ? quietly(() => setAside(this.#indexPath)) : null;
      if (aside === null) throw new Error(`Không đọc được thư viện cục bộ: ${errorMessage(error)}`);
      this.#setAside = aside;
    }
  }
}

/**
 * Whether two effects are one sound: each pad and each list keeps its own name, trim and level. Those of a song in the
 * playlist are kept by the song's id, so music is never the same.
 */
function isSameEffect({ asset, sha256 }: ImportedAudio, other: ImportedAudio): boolean {
  const areEffects = asset.category === 'effect' && other.asset.category === 'effect';
  return areEffects && sha256 === other.sha256 && asset.name === other.asset.name;
}
