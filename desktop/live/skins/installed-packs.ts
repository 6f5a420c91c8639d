/*
 * Answers what packs lie on the disk, with a summary of each, and which of their files may be
 * handed out. `load` is the centre: the list, the summary and the file lookup go through it, and
 * it reads a manifest again when its time or size differs from what the cache holds. A manifest
 * that fails to read or validate becomes an entry with an error instead of an exception.
 * `PackFolders` owns the folders and reports each move back here, so that the cached entry is
 * dropped.
 */
import { hash } from 'node:crypto';
import { lstatSync, readdirSync, readFileSync, type Stats } from 'node:fs';
import { extname, join } from 'node:path';
import { errorMessage } from '../../../common/error-message.ts';
import type { SkinManifest } from '../../../common/live/packs/manifest.ts';
import { validPackId } from '../../../common/live/packs/names.ts';
import type { SkinPackSummary } from '../../../common/live/packs/views.ts';
import { quietly } from '../../../common/quietly.ts';
import { isRecord, isWhole } from '../../../common/record-checks.ts';
import { cut, refuse } from '../checks.ts';
import { checkManifestSize, MANIFEST, parseManifest, validateInstalled } from './manifest.ts';
import { PackFolders } from './pack-folders.ts';
import { type PackViews, packViews } from './pack-views.ts';

/** What an import knew of a pack, so that listing it needn't look at every file. */
export const PACK_INFO = 'pack-info.json';

/**
 * `compare` is a getter that gives a function bound to its collator, so it can be passed around
 * alone.
 */
const byName = new Intl.Collator('vi').compare;

/** A broken pack has no manifest, and its summary says why. */
export type PackEntry = PackViews & ({ manifest: SkinManifest; manifestSha: string } | { manifest: null });

export interface PackFile {
  path: string;
  sha256: string;
  /** Media type. */
  type: string;
}

/** The packs as they stand on the disk. While a manifest is unchanged, a read costs two looks and opens nothing. */
export class InstalledPacks {
  readonly folders: PackFolders;
  readonly referenceHashes: ReadonlySet<string>;
  /**
   * By pack id, with the manifest's time and size when it was read. Broken packs are kept too, so
   * they aren't read again until their manifest changes.
   */
  readonly #cache = new Map<string, { entry: PackEntry; mtimeMs: number; size: number }>();

  constructor(dir: string, referenceHashes: ReadonlySet<string>) {
    // A swapped or removed pack must lose its entry, or `load` could answer with the old manifest.
    this.folders = new PackFolders(dir, (id) => this.forget(id));
    this.referenceHashes = referenceHashes;
  }

  load(id: string): PackEntry | null {
    // Asked first because `folder` refuses a bad id by throwing, while an unknown pack is simply
    // null here.
    if (!validPackId(id)) return null;
    const folder = this.folders.folder(id);
    if (!lookAt(folder)?.isDirectory()) {
      this.forget(id);
      return null;
    }
    const file = lookAt(join(folder, MANIFEST));
    const cached = this.#cache.get(id);
    // With no manifest on the disk the time is undefined and matches no cached one, so `file.size`
    // is not reached on null.
    if (cached && cached.mtimeMs === file?.mtimeMs && cached.size === file.size) return cached.entry;
    const entry = this.#read(id, folder, file);
    // Without a manifest there is no time or size to compare later, so such an entry is made anew
    // at each call.
    if (file) this.#cache.set(id, { entry, mtimeMs: file.mtimeMs, size: file.size });
    else this.forget(id);
    return entry;
  }

  /** By name, then by id. */
  all(): PackEntry[] {
    const ids = this.folders.ids();
    // Drops packs whose folders are gone. A Map may lose keys while it is walked.
    for (const id of this.#cache.keys()) if (!ids.includes(id)) this.forget(id);
    // Sorting is stable, so packs of equal name keep the id order of the first sort. A folder that
    // yields no entry falls out through the empty list.
    return ids
      .sort()
      .flatMap((id) => this.load(id) ?? [])
      .sort((a, b) => byName(a.summary.name, b.summary.name));
  }

  /** Of a pack that was just changed; it may have been removed meanwhile. */
  summary(id: string): SkinPackSummary {
    return this.load(id)?.summary ?? refuse('Không tìm thấy bộ hình này trên PC.');
  }

  file(id: string, name: string): PackFile | null {
    const entry = this.load(id);
    if (!entry?.manifest) return null;
    const { sha256 } = entry.manifest;
    // The manifest's own table decides which names may be joined to the folder's path.
    // `Object.hasOwn` keeps a name like `constructor` from being found on the prototype.
    const listed = Object.hasOwn(sha256, name) ? sha256[name] : undefined;
    if (!listed && name !== MANIFEST) return null;
    const path = join(this.folders.folder(id), name);
    if (!lookAt(path)?.isFile()) return null;
    // The type follows the extension: `sao.png` gives `image/png`.
    return listed
      ? { path, sha256: listed, type: `image/${extname(name).slice(1)}` }
      : { path, sha256: entry.manifestSha, type: 'application/json' };
  }

  /** After a change: a file's time may be too coarse to show it. */
  forget(id: string): void {
    this.#cache.delete(id);
  }

  #read(id: string, folder: string, file: Stats | null): PackEntry {
    // Lives outside the `try` so that a manifest that parsed but failed validation can still lend
    // its name and kind to the broken summary.
    let given: Record<string, unknown> = {};
    try {
      if (!file?.isFile()) refuse('Bộ hình thiếu tệp manifest.json.');
      checkManifestSize(file.size);
      const bytes = readFileSync(join(folder, MANIFEST));
      given = parseManifest(bytes);
      const manifest = validateInstalled(given, id);
      // The import noted the total, manifest included. Without a usable note, the same sum is made
      // from the manifest and the files it lists.
      const noted = readPackInfo(folder)?.bytes;
      const size = isWhole(noted, 0, Number.MAX_SAFE_INTEGER)
        ? noted
        : bytes.length + sizeOfFiles(folder, Object.keys(manifest.sha256));
      return { manifest, manifestSha: hash('sha256', bytes), ...packViews(manifest, size, this.referenceHashes) };
    } catch (error) {
      return { manifest: null, summary: brokenSummary(id, folder, given, errorMessage(error)) };
    }
  }
}

/**
 * Null when the file is missing, isn't a regular file, isn't JSON or holds something other than an
 * object; a pack without it still loads.
 */
export function readPackInfo(folder: string): Record<string, unknown> | null {
  const path = join(folder, PACK_INFO);
  const info: unknown = lookAt(path)?.isFile() && quietly(() => JSON.parse(readFileSync(path, 'utf8')));
  return isRecord(info) ? info : null;
}

/** It stays listed, so that the MC can see and remove it. */
function brokenSummary(id: string, folder: string, given: Record<string, unknown>, error: string): SkinPackSummary {
  // These values passed no check, so each is tested before use; a missing or blank name gives way
  // to the id.
  const { kind, name } = given;
  return {
    id,
    kind: kind === 'solo' || kind === 'frame' ? kind : null,
    name: (typeof name === 'string' && cut(name.trim(), 80)) || id,
    version: null,
    owner: null,
    license: null,
    author: null,
    files: 0,
    bytes: sizeOfFiles(folder, quietly(() => readdirSync(folder)) ?? []),
    reference: 0,
    error,
  };
}

function sizeOfFiles(folder: string, names: readonly string[]): number {
  // Folders, links and missing files count as 0.
  return names.reduce((sum, name) => {
    const file = lookAt(join(folder, name));
    return sum + (file?.isFile() ? file.size : 0);
  }, 0);
}

/** Follows no link. */
function lookAt(path: string): Stats | null {
  // A missing path gives undefined and other failures are swallowed; both end as null.
  return quietly(() => lstatSync(path, { throwIfNoEntry: false })) ?? null;
}
