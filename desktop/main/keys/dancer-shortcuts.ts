import { spawn as spawnProcess } from 'node:child_process';
import type { Binding } from '../../../common/bridge.ts';
import { Chain } from '../../../common/chain.ts';
import { errorMessage } from '../../../common/error-message.ts';
import { normalizeDancerShortcut } from '../../../common/keys/dancer-chord.ts';
import { isPlainText, isRecord } from '../../../common/record-checks.ts';
import { systemTimers, type Timers } from '../../live/timers.ts';
import { HookProcess, type SpawnHook } from './hook-process.ts';

const MAX_BINDINGS = 26_000;
const CLOSED = 'Bộ phím tắt đã đóng.';

export interface BindingError extends Binding {
  error: string;
}

/** Dancers' chords that work while another program is in front. */
export interface DancerShortcuts {
  /** Replaces the chords. Answers those that don't work, each with the reason. */
  setBindings(bindings: unknown): Promise<BindingError[]>;
  /** Hears no chord until `resume`, which brings back the latest ones. */
  suspend(): Promise<void>;
  resume(): Promise<void>;
  /** For good. */
  stop(): Promise<void>;
}

export interface DancerShortcutsOptions {
  /** A chord was completed: its letter has been released. */
  onShortcut(id: string, chord: string): void;
  /** The message is the sentence for the MC. */
  onError(error: Error): void;
  platform?: NodeJS.Platform;
  spawn?: SpawnHook;
  timers?: Timers;
  startupTimeoutMs?: number;
}

/** Chords that count now, by the number under which the hook process was given them. */
interface LiveChords {
  generation: number;
  ids: ReadonlyMap<string, string>;
}

/** The hook process is started with the first chords. After a failure the next request that needs it starts another. */
export function createDancerShortcuts({
  onShortcut,
  onError,
  platform = process.platform,
  spawn = spawnProcess,
  timers = systemTimers,
  startupTimeoutMs = 15_000,
}: DancerShortcutsOptions): DancerShortcuts {
  const requests = new Chain();
  let hook: HookProcess | null = null;
  let live: LiveChords | null = null;
  let bindings: readonly Binding[] = [];
  /** The lists last asked for and last sent, as texts. */
  let requested = '';
  let applied = '';
  let generation = 0;
  /** Counts what was asked: only the latest request makes chords live. */
  let revision = 0;
  let isSuspended = false;
  let isClosed = false;
  /** The sentences that the MC has had since the hook last worked. */
  const told = new Set<string>();

  const supersede = (): number => {
    live = null;
    return ++revision;
  };

  /** Tells each failure once, however many requests it ends and however often the hook is started in vain. */
  const report = (error: unknown) => {
    const message = errorMessage(error);
    if (isClosed || told.has(message)) return;
    told.add(message);
    onError(error instanceof Error ? error : new Error(message));
  };

  const startHook = (): HookProcess => {
    if (platform !== 'win32') throw new Error('Phím chữ + số toàn hệ thống hiện cần Windows.');
    return new HookProcess({
      spawn,
      timers,
      startupTimeoutMs,
      onChord(ofGeneration, chord) {
        const id = ofGeneration === live?.generation ? live.ids.get(chord) : undefined;
        if (id === undefined) return;
        try {
          onShortcut(id, chord);
        } catch (error) {
          report(error);
        }
      },
      onFailure(error) {
        hook = null;
        live = null;
        report(error);
      },
    });
  };

  const send = async (list: readonly Binding[], ofRevision: number): Promise<void> => {
    const ofGeneration = ++generation;
    live = null;
    if (list.length === 0 && !hook) return;
    hook ??= startHook();
    await hook.configure(
      ofGeneration,
      list.map(({ shortcut }) => shortcut),
    );
    told.clear();
    if (ofRevision !== revision) return;
    live = { generation: ofGeneration, ids: new Map(list.map(({ id, shortcut }) => [shortcut, id])) };
  };

  return {
    async setBindings(value) {
      const { accepted, errors } = validateBindings(value);
      const list = JSON.stringify(accepted);
      if (list !== requested) supersede();
      requested = list;
      const ofRevision = revision;
      return requests.run(async () => {
        if (isClosed) throw new Error(CLOSED);
        if (list === applied && (hook || accepted.length === 0 || isSuspended)) return errors;
        bindings = accepted;
        applied = list;
        try {
          await send(isSuspended ? [] : accepted, ofRevision);
          return errors;
        } catch (error) {
          applied = '';
          report(error);
          const message = errorMessage(error);
          return [...errors, ...accepted.map((binding) => ({ ...binding, error: message }))];
        }
      });
    },

    suspend() {
      isSuspended = true;
      const ofRevision = supersede();
      return requests.run(async () => {
        if (!isClosed) await send([], ofRevision);
      });
    },

    resume() {
      isSuspended = false;
      const ofRevision = supersede();
      return requests.run(async () => {
        // Where the hook starts slowly or never, those that waited meanwhile must not each start it again.
        if (isClosed || ofRevision !== revision) return;
        try {
          await send(bindings, ofRevision);
        } catch (error) {
          report(error);
          throw error;
        }
      });
    },

    async stop() {
      isClosed = true;
      supersede();
      await hook?.stop(new Error(CLOSED));
    },
  };
}

/** Sorts out what can't be a chord. Those accepted stand in normal form and in an order of their own. */
export function validateBindings(value: unknown): { accepted: Binding[]; errors: BindingError[] } {
  if (!Array.isArray(value) || value.length > MAX_BINDINGS) throw new TypeError('Danh sách phím tắt không hợp lệ.');
  const ids = new Set<string>();
  const chords = new Map<string, Binding>();
  const errors: BindingError[] = [];
  for (const entry of value) {
    const { id, shortcut }: { id?: unknown; shortcut?: unknown } = isRecord(entry) ? entry : {};
    const refuse = (error: string) =>
      errors.push({ id: typeof id === 'string' ? id : '', shortcut: String(shortcut ?? '').slice(0, 200), error });
    const chord = normalizeDancerShortcut(shortcut);
    if (!isPlainText(id, 200) || id === '') refuse('Mã phím tắt không hợp lệ.');
    else if (!chord) refuse('Dùng một chữ A–Z và số 1–999, ví dụ B+10.');
    else if (ids.has(id) || chords.has(chord)) refuse('Phím tắt hoặc mã bị trùng.');
    else {
      ids.add(id);
      chords.set(chord, { id, shortcut: chord });
    }
  }
  const accepted = [...chords.values()].sort((left, right) => (left.shortcut < right.shortcut ? -1 : 1));
  return { accepted, errors };
}
