import { readdir, stat } from 'node:fs/promises';
import { join } from 'node:path';
import type { RecordingSummary } from '../../../common/live/test-run.ts';
import { summarizeRecording } from './recording-summary.ts';

/** A capture that never got through to a live leaves less than this. */
const LEAST_BYTES = 1024;

const FILE_NAME = /^[A-Za-z0-9_.-]{1,200}\.jsonl$/;

/** The lives that this PC has recorded. A file is read through once, and again only when it has changed. */
export class Recordings {
  readonly #folder: string;
  readonly #known = new Map<string, { modified: number; size: number; summary: Promise<RecordingSummary | null> }>();

  constructor(folder: string) {
    this.#folder = folder;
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
    const path = this.pathOf(name);
    const file = await stat(path).catch(() => null);
    if (!file?.isFile() || file.size < LEAST_BYTES) return null;
    const { mtimeMs: modified, size } = file;
    let known = this.#known.get(name);
    if (known?.modified !== modified || known.size !== size) {
      known = { modified, size, summary: summarizeRecording(path).catch(() => null) };
      this.#known.set(name, known);
    }
    return known.summary;
  }

  pathOf(name: string): string {
    return join(this.#folder, name);
  }
}
