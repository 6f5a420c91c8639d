import { randomBytes } from 'node:crypto';
import { lstatSync, mkdirSync, readdirSync, renameSync, rmSync } from 'node:fs';
import { mkdir, mkdtemp, open, readdir, rm } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import { atOnce } from '../../../common/at-once.ts';
import { validPackId } from '../../../common/live/packs/names.ts';
import { patiently } from '../../../common/node/replace-file.ts';
import { quietly } from '../../../common/quietly.ts';
import { refuse } from '../checks.ts';
import { MANIFEST } from './manifest.ts';

const LEFTOVER_AGE_MS = 10 * 60_000;

/** A pack being built (`.tmp-`), a version set aside (`.old-`) or a pack being deleted (`.del-`). */
export function isLeftover(name: string): boolean {
  return /^\.(tmp|old|del)-/.test(name);
}

/**
 * The packs' folders: they come, change places and go only as a whole, by a rename. Those renames are synchronous, so
 * that no reader of this process ever looks between one and its record here.
 */
export class PackFolders {
  readonly #dir: string;
  readonly #onMoved: (id: string) => void;
  /** Packs that live in their `.old-` folder, while Windows holds the new version. */
  readonly #setAside = new Map<string, string>();

  constructor(dir: string, onMoved: (id: string) => void) {
    this.#dir = resolve(dir);
    this.#onMoved = onMoved;
    mkdirSync(this.#dir, { recursive: true });
    this.#tidy();
  }

  folder(id: string): string {
    if (!validPackId(id)) refuse('Mã bộ hình không hợp lệ.');
    return this.#setAside.get(id) ?? join(this.#dir, id);
  }

  /** What may be a pack. */
  ids(): string[] {
    return [...new Set([...this.#names().filter(validPackId), ...this.#setAside.keys()])];
  }

  /**
   * Builds a pack beside the installed one and swaps it in. `fill` answers false when there is nothing to install.
   * After a failure or a crash the installed pack is as it was.
   */
  async build(id: string, fill: (folder: string) => Promise<boolean>): Promise<void> {
    await mkdir(this.#dir, { recursive: true });
    const built = await mkdtemp(join(this.#dir, '.tmp-'));
    try {
      if (!(await fill(built))) return;
      await flushFolder(built);
      await this.#swap(id, built);
    } finally {
      await deleteFolder(built);
    }
  }

  /** The pack is gone at once; its files follow. False when there was none. */
  remove(id: string): boolean {
    const folder = this.folder(id);
    // First, or a later start would take one of them for the pack.
    for (const name of this.#names()) {
      const path = join(this.#dir, name);
      if (setAsideId(name) === id && path !== folder) quietly(() => this.#discard(id, path));
    }
    if (!exists(folder)) return false;
    try {
      this.#discard(id, folder);
      this.#setAside.delete(id);
      return true;
    } catch {
      return refuse('Không xóa được bộ hình (tệp đang được dùng). Thử lại sau.');
    } finally {
      this.#onMoved(id);
    }
  }

  async #swap(id: string, built: string): Promise<void> {
    const home = join(this.#dir, id);
    const moveHome = (from: string) =>
      patiently(async () => {
        renameSync(from, home);
        this.#setAside.delete(id);
        this.#onMoved(id);
      });

    await patiently(async () => {
      if (!exists(home)) return;
      const aside = this.#leftover('old', id);
      renameSync(home, aside);
      this.#setAside.set(id, aside);
    }).catch(() => refuse('Không thay được bộ hình cũ (tệp đang được dùng). Thử lại sau.'));

    const old = this.#setAside.get(id);
    try {
      await moveHome(built);
    } catch {
      if (old) await moveHome(old).catch(() => {});
      refuse('Không lưu được bộ hình (tệp đang được dùng). Thử lại sau.');
    }
    await flush(this.#dir).catch(() => {});
    if (old) await deleteFolder(old);
  }

  #discard(id: string, folder: string): void {
    const doomed = this.#leftover('del', id);
    try {
      renameSync(folder, doomed);
      void deleteFolder(doomed);
    } catch {
      // The manifest first: should a file stay, the pack is listed as broken, not as whole.
      rmSync(join(folder, MANIFEST), { force: true });
      rmSync(folder, { recursive: true, force: true });
    }
  }

  /** Puts back a pack that a crash left set aside, and sweeps what else it left. */
  #tidy(): void {
    const leftovers = this.#names()
      .filter(isLeftover)
      .map((name) => {
        const path = join(this.#dir, name);
        return { id: setAsideId(name), path, changedAt: quietly(() => lstatSync(path).mtimeMs) };
      })
      .sort((a, b) => (b.changedAt ?? 0) - (a.changedAt ?? 0));
    const putBack = new Set<string>();
    for (const { id, path, changedAt } of leftovers) {
      if (id && !putBack.has(id) && !exists(join(this.#dir, id))) {
        putBack.add(id);
        quietly(() => renameSync(path, join(this.#dir, id)));
      } else if (changedAt !== null && Date.now() - changedAt > LEFTOVER_AGE_MS) void deleteFolder(path);
    }
  }

  #names(): string[] {
    return quietly(() => readdirSync(this.#dir)) ?? [];
  }

  #leftover(kind: 'old' | 'del', id: string): string {
    return join(this.#dir, `.${kind}-${id}-${randomBytes(4).toString('hex')}`);
  }
}

function setAsideId(name: string): string | null {
  const id = /^\.old-(.+)-[0-9a-f]{8}$/.exec(name)?.[1];
  return validPackId(id) ? id : null;
}

function exists(path: string): boolean {
  return Boolean(quietly(() => lstatSync(path)));
}

/** What stays is swept at a later start. */
function deleteFolder(path: string): Promise<void> {
  return rm(path, { recursive: true, force: true, maxRetries: 5 }).catch(() => {});
}

async function flushFolder(folder: string): Promise<void> {
  const files = (await readdir(folder, { recursive: true, withFileTypes: true })).filter((entry) => entry.isFile());
  // Two of the process's four threads for files stay free for the sounds.
  await atOnce(2, files, ({ parentPath, name }) => flush(join(parentPath, name), 'r+'));
  // Windows can't flush a folder itself.
  await flush(folder).catch(() => {});
}

async function flush(path: string, flags = 'r'): Promise<void> {
  const file = await open(path, flags);
  await file.sync().finally(() => file.close());
}
