import { mkdir, readdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { BackupStatus } from '../../../common/bridge.ts';
import { errorMessage } from '../../../common/error-message.ts';
import { renameOver } from '../../../common/node/replace-file.ts';
import { isRecord } from '../../../common/record-checks.ts';
import { localStamp } from '../../live/local-stamp.ts';
import { backupFolder } from './backup-folder.ts';
import { type Mirrored, removeFolder, replaceFolder } from './copies.ts';
import { copyKeptFiles, mirrorPictures } from './kept-files.ts';

const RECORD = 'thong-tin.json';
const DAY = /^\d{4}-\d\d-\d\d$/;

export interface DailyBackupOptions {
  /** The profile folder. */
  profile: string;
  /** The backup folder: `sao-luu` in the profile unless given. */
  dir?: string;
  /** Whether a real live is on air: only the MC makes a backup then. */
  busy: () => boolean;
  /** A database was found damaged; the rest was backed up. */
  onDamage?: () => void;
  now?: () => number;
  /** The app's. */
  version?: string;
  /** How many days are kept. */
  keep?: number;
}

export interface BackupMade {
  made: true;
  day: string;
  files: number;
  bytes: number;
  pictures: Mirrored;
}

export type BackupResult = BackupMade | { made: false; day: string };

/**
 * Copies what a live room can't do without into one folder a day, and its pictures into a mirror that forgets none. A
 * day's folder is complete or not there.
 */
export class DailyBackup {
  readonly dir: string;
  readonly #profile: string;
  readonly #busy: () => boolean;
  readonly #onDamage: () => void;
  readonly #now: () => number;
  readonly #version: string;
  readonly #keep: number;
  #running: Promise<BackupResult> | null = null;
  #error: string | null = null;
  #timer: NodeJS.Timeout | undefined;

  constructor({
    profile,
    dir = backupFolder(profile),
    busy,
    onDamage = () => {},
    now = Date.now,
    version = '',
    keep = 14,
  }: DailyBackupOptions) {
    this.dir = dir;
    this.#profile = profile;
    this.#busy = busy;
    this.#onDamage = onDamage;
    this.#now = now;
    this.#version = version;
    this.#keep = keep;
  }

  /** Makes today's backup when there is none yet and no real live is on air; with `force` at once, anew. */
  run({ force = false } = {}): Promise<BackupResult> {
    this.#running ??= this.#run(force).finally(() => {
      this.#running = null;
    });
    return this.#running;
  }

  /** Looks after the day's backup until `stop`. The first look waits until the app has opened. */
  start({ firstMs = 90_000, everyMs = 3_600_000 } = {}): void {
    const check = () => {
      this.#timer = setTimeout(check, everyMs).unref();
      // The status tells the failure.
      this.run().catch(() => {});
    };
    this.#timer = setTimeout(check, firstMs).unref();
  }

  stop(): void {
    clearTimeout(this.#timer);
  }

  async status(): Promise<BackupStatus> {
    const days = await this.days();
    const last = days.at(-1);
    const record = last === undefined ? null : await this.info(last);
    const figure = (name: string) => (typeof record?.[name] === 'number' ? record[name] : null);
    return {
      dir: this.dir,
      keep: this.#keep,
      days: days.length,
      running: this.#running !== null,
      error: this.#error,
      last: last === undefined ? null : { day: last, at: figure('at'), bytes: figure('bytes'), files: figure('files') },
      today: days.includes(dayOf(this.#now())),
    };
  }

  /** The days that have a backup, the oldest first. */
  async days(): Promise<string[]> {
    const entries = await readdir(this.dir, { withFileTypes: true }).catch(() => []);
    return entries
      .filter((entry) => entry.isDirectory() && DAY.test(entry.name))
      .map(({ name }) => name)
      .sort();
  }

  /** What a day's backup tells of itself; null when it can't be read. */
  async info(day: string): Promise<Record<string, unknown> | null> {
    try {
      const record: unknown = JSON.parse(await readFile(join(this.dir, day, RECORD), 'utf8'));
      return isRecord(record) ? record : null;
    } catch {
      return null;
    }
  }

  async #run(force: boolean): Promise<BackupResult> {
    try {
      const result = await this.#makeIfDue(force);
      if (result.made) this.#error = null;
      return result;
    } catch (error) {
      this.#error = errorMessage(error);
      throw error;
    }
  }

  async #makeIfDue(force: boolean): Promise<BackupResult> {
    const at = this.#now();
    const day = dayOf(at);
    await this.#bringBackReplaced();
    if (!force && ((await this.days()).includes(day) || this.#isBusy())) return { made: false, day };

    await this.#removeLeftovers();
    const folder = join(this.dir, day);
    const work = `${folder}.tmp`;
    try {
      const { made, damages } = await this.#fill(work, at, day);
      await replaceFolder(folder, work);
      await this.#removeOldDays(day);
      if (!damages[0]) return made;
      this.#onDamage();
      throw damages[0];
    } catch (error) {
      // It may be what has filled the disk, and the ledger needs the room.
      await removeFolder(work).catch(() => {});
      throw error;
    }
  }

  async #fill(work: string, at: number, day: string): Promise<{ made: BackupMade; damages: Error[] }> {
    await mkdir(work, { recursive: true });
    const { damages, ...copied } = await copyKeptFiles(this.#profile, work, join(this.dir, day));
    const pictures = await mirrorPictures(this.#profile, join(this.dir, 'hinh'));
    const record = { at, day, version: this.#version, ...copied, pictures };
    await writeFile(join(work, RECORD), JSON.stringify(record, null, 2), { flush: true });
    return { made: { made: true, day, ...copied, pictures }, damages };
  }

  /** A day that was being replaced when the app ended is still there under its other name. */
  async #bringBackReplaced(): Promise<void> {
    const names = new Set(await readdir(this.dir).catch(() => []));
    for (const name of names) {
      const day = name.replace(/\.old$/, '');
      if (day !== name && DAY.test(day) && !names.has(day)) await renameOver(join(this.dir, name), join(this.dir, day));
    }
  }

  async #removeLeftovers(): Promise<void> {
    const names = await readdir(this.dir).catch(() => []);
    for (const name of names.filter((name) => /\.(tmp|old)$/.test(name))) await removeFolder(join(this.dir, name));
  }

  /**
   * Never today's, even when a clock that was wrong has left later days. A day goes under another name, since an app that
   * is killed meanwhile leaves half of it. One that Windows holds stays whole until the next backup.
   */
  async #removeOldDays(today: string): Promise<void> {
    const others = (await this.days()).filter((day) => day !== today);
    for (const day of others.slice(0, Math.max(0, others.length + 1 - this.#keep))) {
      const leftover = join(this.dir, `${day}.tmp`);
      await renameOver(join(this.dir, day), leftover).then(
        () => removeFolder(leftover),
        () => {},
      );
    }
  }

  #isBusy(): boolean {
    try {
      return this.#busy();
    } catch {
      return false;
    }
  }
}

/** The name of the folder that a moment's backup goes to. */
function dayOf(time: number): string {
  return localStamp(time).replace(/^(\d{4})(\d\d)(\d\d).*/, '$1-$2-$3');
}
