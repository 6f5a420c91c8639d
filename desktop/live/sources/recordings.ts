import { mkdirSync } from 'node:fs';
import { readdir, readFile, stat } from 'node:fs/promises';
import { join } from 'node:path';
import type { RecordingSummary } from '../../../common/live/test-run.ts';
import { replaceFile } from '../../../common/node/replace-file.ts';
import { quietly } from '../../../common/quietly.ts';
import { isRecord } from '../../../common/record-checks.ts';
import { createRecorder, type Recorder } from './gift-replay.ts';
import { summarizeRecording } from './recording-summary.ts';

/** A capture that never got through to a live leaves less than this. */
const LEAST_BYTES = 1024;

const FILE_NAME = /^[A-Za-z0-9_.-]{1,200}\.jsonl$/;

/** Lies beside the recordings. Another name, once summaries hold something else, has them all made anew. */
const SUMMARIES = 'summaries-1.json';

/** The lives that this PC has recorded. A file is read through once, and again only when it has changed. */
export class Recordings {
  readonly #folder: string;
  readonly #known = new Map<string, { modified: number; size: number; summary: Promise<RecordingSummary | null> }>();
  #loaded: Promise<void> | undefined;

  constructor(folder: string) {
    this.#folder = folder;
  }

  /** Begins a recording. Whoever needed room may have moved the whole folder to another disk. */
  record(name: string): Recorder {
    mkdirSync(this.#folder, { recursive: true });
    return createRecorder(this.pathOf(name));
  }

  /** Those with something to play, newest first. */
  async list(): Promise<RecordingSummary[]> {
    const summaries: RecordingSummary[] = [];
    for (const name of await readdir(this.#folder).catch(() => [])) {
      const summary = await this.recordingSummary(name);
      if (summary && summary.events > 0) summaries.push(summary);
    }
    return summaries.sort((a, b) => (b.startedAt ?? 0) - (a.startedAt ?? 0) || (a.file < b.file ? 1 : -1));
  }

  /** Null for anything but the bare name of a recording that can be read. */
  async recordingSummary(name: unknown): Promise<RecordingSummary | null> {
    if (typeof name !== 'string' || !FILE_NAME.test(name)) return null;
    this.#loaded ??= this.#load();
    await this.#loaded;
    const path = this.pathOf(name);
    const file = await stat(path).catch(() => null);
    if (!file?.isFile() || file.size < LEAST_BYTES) return null;
    const { mtimeMs: modified, size } = file;
    let known = this.#known.get(name);
    if (known?.modified !== modified || known.size !== size) {
      known = { modified, size, summary: summarizeRecording(path).catch(() => null) };
      this.#known.set(name, known);
      await this.#keep().catch((error) => console.error('Dịch vụ live:', error));
    }
    return known.summary;
  }

  /** An hour of a live takes a second to read, and a year has hundreds. */
  async #load(): Promise<void> {
    const text = await readFile(this.pathOf(SUMMARIES), 'utf8').catch(() => '{}');
    const stored = quietly((): unknown => JSON.parse(text));
    for (const [name, entry] of Object.entries(isRecord(stored) ? stored : {})) {
      const { modified, size, summary } = isRecord(entry) ? entry : {};
      if (typeof modified !== 'number' || typeof size !== 'number' || !isSummary(summary)) continue;
      this.#known.set(name, { modified, size, summary: Promise.resolve(summary) });
    }
  }

  async #keep(): Promise<void> {
    const entries = [...this.#known].map(async ([name, known]) => [name, { ...known, summary: await known.summary }]);
    await replaceFile(this.pathOf(SUMMARIES), JSON.stringify(Object.fromEntries(await Promise.all(entries))));
  }

  pathOf(name: string): string {
    return join(this.#folder, name);
  }
}

/** What another version wrote bears another name. */
function isSummary(value: unknown): value is RecordingSummary {
  return isRecord(value) && typeof value.file === 'string' && isRecord(value.types);
}
