/*
 * Hands out the bytes of sounds and brings new ones in from files or folders of the PC. Loading
 * looks on the PC first and downloads what is missing; importing checks the paths and the room,
 * passes the files on, and then notifies the sync. Both take the current connection at their start
 * and test it again after waiting, because the user may have switched meanwhile. The folder search
 * is a plain function that gathers paths and errors within fixed limits.
 */
import { opendir } from 'node:fs/promises';
import { basename, extname, isAbsolute, join } from 'node:path';
import type { ImportResult } from '../../../common/bridge.ts';
import { MIME } from '../../../common/room/audio-header.ts';
import { tr } from '../../../common/texts/i18n.ts';
import type { ShellWindow } from '../../shell/shell.ts';
import type { Bytes } from '../bytes.ts';
import type { ConnectionContext } from '../connection/connection-context.ts';
import type { Connections } from '../connection/connections.ts';
import { sourceFailure } from '../library/copy-audio.ts';
import { validCategory, validId } from '../library/ids.ts';
import type { LibrarySync } from './library-sync.ts';
import {
  assertAssetVisible,
  assertRoomOpen,
  assertSelectedRoomOpen,
  assetVisibility,
  findIn,
  isImported,
  LEFT_MEANWHILE,
  MISSING_IMPORT,
  readLibrary,
} from './library-view.ts';

const MAX_FILES = 500;
/**
 * Bounds the search itself: a huge folder with few sounds would never reach the limit on files.
 */
const MAX_ENTRIES = 20_000;
const MAX_DEPTH = 20;

/** The audio formats, as a file dialog takes them. */
export const audioFilters = () => [
  { name: tr('Âm thanh'), extensions: [...MIME.keys()].map((extension) => extension.slice(1)) },
];

/** A sound's bytes from this PC; downloaded when they were never here. */
export async function assetBytes(context: ConnectionContext, id: unknown): Promise<Bytes> {
  const assetId = validId(id);
  if (isImported(assetId)) {
    // An imported sound that is gone from the PC ends in an error here; no download is tried for
    // it.
    const bytes = await context.imports.readAsset(assetId);
    if (!bytes) throw new Error(MISSING_IMPORT);
    return bytes;
  }
  // Comes before the library is read, so a sound already stored needs neither the library nor the
  // server.
  const stored = await context.library.readAsset(assetId);
  if (stored) return stored;
  const asset = (await readLibrary(context))?.assets.find((candidate) => candidate.id === assetId);
  if (!asset) throw new Error('Âm thanh chưa được lưu trên PC. Kết nối máy chủ và đồng bộ phòng lần đầu.');
  try {
    return await context.library.cacheAsset(asset);
  } catch {
    throw new Error('Âm thanh này chưa có trên PC. Cần kết nối để tải lần đầu.');
  }
}

/** Gives the main window its sounds, and takes new ones from the PC's files. */
export class AudioLoading {
  readonly #connections: Connections;
  readonly #sync: LibrarySync;

  constructor(connections: Connections, sync: LibrarySync) {
    this.#connections = connections;
    this.#sync = sync;
  }

  /** Nothing is handed out once the room was locked, or another one chosen, while the sound loaded. */
  async loadAsset(id: unknown): Promise<Bytes> {
    const context = this.#connections.current;
    // Copied now, because the context is one object that changes in place; comparing it with
    // itself later would show nothing.
    const { accessGeneration, roomId } = context;
    const assertUnchanged = () => {
      this.#connections.assertCurrent(context);
      if (context.accessGeneration === accessGeneration && context.roomId === roomId) return;
      throw new Error(LEFT_MEANWHILE);
    };
    const library = await readLibrary(context);
    if (!library) throw new Error('Chưa có thư viện.');
    // Built as a function because it runs twice: the first call refuses before anything is
    // downloaded, the second catches a lock or a change of room during the wait.
    const assertAllowed = () => {
      assertUnchanged();
      // When the chosen room is not in the library, the first room is the one that must be open.
      assertRoomOpen(context, findIn(library, roomId) ?? library.rooms[0]);
      assertAssetVisible(context, library, validId(id));
    };
    assertAllowed();
    const bytes = await assetBytes(context, id);
    assertAllowed();
    return bytes;
  }

  async importPaths(paths: unknown, category: unknown): Promise<ImportResult> {
    const context = this.#connections.current;
    const kind = validCategory(category);
    const isValid =
      Array.isArray(paths) &&
      paths.length <= MAX_FILES &&
      paths.every((path) => typeof path === 'string' && isAbsolute(path));
    // One relative path or a 501st entry refuses the whole list; nothing is imported in part.
    if (!isValid) throw new Error('Chọn tối đa 500 tệp âm thanh hợp lệ.');
    await assertSelectedRoomOpen(context);
    const library = await readLibrary(context);
    // A sound that only a locked room uses can't be put into this one.
    const mayUse = library ? assetVisibility(context, library) : undefined;
    // Without a library there is no visibility to judge by, and undefined is passed on.
    const result = await context.imports.importFiles(paths, kind, mayUse);
    this.#connections.assertCurrent(context);
    await this.#sync.notify(context);
    return result;
  }

  async pickFiles(window: ShellWindow, category: unknown, folder: unknown): Promise<ImportResult> {
    const context = this.#connections.current;
    // Called for its check alone, so that a bad category fails before a dialog opens; importPaths
    // takes the value itself.
    validCategory(category);
    if (typeof folder !== 'boolean') throw new Error('Kiểu chọn tệp không hợp lệ.');
    await assertSelectedRoomOpen(context);
    if (!folder) {
      const title = tr('Nhập âm thanh vào PC');
      const paths = await window.pickFiles({ title, filters: audioFilters(), many: true });
      if (paths.length === 0) return { assets: [], errors: [] };
      // importPaths reads the current connection afresh. Without this check, files picked for one
      // connection would go to another that was chosen while the dialog stood open.
      this.#connections.assertCurrent(context);
      return this.importPaths(paths, category);
    }
    const chosen = await window.pickFolder({ title: tr('Nhập thư mục âm thanh vào PC') });
    if (!chosen) return { assets: [], errors: [] };
    const found = await findAudioFiles(chosen);
    this.#connections.assertCurrent(context);
    const { assets, errors } = await this.importPaths(found.paths, category);
    // Notices from the search come first, then those of the import, so a skipped subfolder is
    // reported beside the sounds that did arrive.
    return { assets, errors: [...found.errors, ...errors] };
  }
}

/** The audio files in a folder and below, up to the limits of one import. Links are not followed. */
export async function findAudioFiles(root: string): Promise<{ paths: string[]; errors: ImportResult['errors'] }> {
  const paths: string[] = [];
  const errors: ImportResult['errors'] = [];
  // Shared by all levels of the walk. Folders and files of other kinds count as well, so the
  // number differs from that of the paths.
  let entries = 0;
  let isFull = false;

  async function walk(folder: string, depth: number): Promise<void> {
    const report = (error: string) => errors.push({ name: basename(folder), error });
    if (depth > MAX_DEPTH) {
      report('Bỏ qua thư mục lồng quá 20 cấp.');
      return;
    }
    try {
      for await (const entry of await opendir(folder)) {
        // Set deeper down, the flag also ends the loops of the parent folders, which keeps the
        // notice to a single one.
        if (isFull) return;
        // A Mac leaves such a file beside each song on a stick, with the song's ending.
        if (entry.name.startsWith('._')) continue;
        // The 20,000th entry is still handled and the 20,001st stops the search. The check
        // precedes the push, so paths holds at most 500, which importPaths accepts.
        if (++entries > MAX_ENTRIES || paths.length >= MAX_FILES) {
          isFull = true;
          report('Đã chạm giới hạn 500 tệp hoặc 20.000 mục mỗi lần nhập. Hãy chọn thư mục nhỏ hơn cho phần còn lại.');
          return;
        }
        const path = join(folder, entry.name);
        // Awaited, so folders are walked one at a time and the counters stay exact. A link is
        // neither a directory nor a file to its entry, which is how it drops out.
        if (entry.isDirectory()) await walk(path, depth + 1);
        else if (entry.isFile() && MIME.has(extname(entry.name).toLowerCase())) paths.push(path);
      }
    } catch (error) {
      // A folder that can't be read costs its own remaining entries; the walk goes on with its
      // siblings.
      report(await sourceFailure(folder, error));
    }
  }

  await walk(root, 0);
  return { paths, errors };
}
