import type { Timers } from '../../playback/heard-time.ts';

/** Reads a part as it is now, and answers the way to send that. It may raise. */
export type Job = () => () => Promise<unknown>;

/** Tells that a part has changed by a switch, a list or a button. */
export interface Mark {
  (): void;
  /** It is being typed in: nothing is planned. */
  touch(): void;
  /** What was typed is complete. */
  now(): void;
}

export interface SaverOptions {
  /** Whether changes are sent by themselves. */
  isAuto?(): boolean;
  /** The MC is still typing: a send that falls due doesn't happen. */
  hold?(): boolean;
  /** The wait after a plain change, and the one after typing, in milliseconds. */
  delay?: number;
  soon?: number;
  onState?(state: { dirty: boolean; saving: boolean }): void;
  /** A part could not be read or sent. It stays marked, and goes with the next flush. */
  onError?(error: unknown): void;
  /** Awaited after a batch of which anything was sent. */
  onSaved?(): unknown;
  timers: Pick<Timers, 'setTimer' | 'clearTimer'>;
}

export type Saver = ReturnType<typeof createSaver>;

/** Decides when the changed parts of a page are sent. */
export function createSaver({
  isAuto = () => true,
  hold = () => false,
  delay = 300,
  soon = 40,
  onState,
  onError,
  onSaved,
  timers,
}: SaverOptions) {
  const jobs = new Map<string, Job>();
  const marked = new Set<string>();
  /** Of each part the send that was read last. */
  const latest = new Map<string, unknown>();
  let planned: number | undefined;
  let batches = 0;
  let lastBatch = Promise.resolve(true);

  const report = () => onState?.({ dirty: marked.size > 0, saving: batches > 0 });

  function cancel(): void {
    timers.clearTimer(planned);
    planned = undefined;
  }

  function plan(waitMs: number): void {
    if (!isAuto()) return;
    cancel();
    planned = timers.setTimer(() => {
      planned = undefined;
      if (!hold()) void flush();
    }, waitMs);
  }

  /**
   * Reads every marked part at once, so that it goes to the room it was changed in whatever happens next, and sends it
   * after what is under way. Answers whether all of that was saved.
   */
  async function flush(): Promise<boolean> {
    cancel();
    const sends: [name: string, send: () => Promise<unknown>][] = [];
    let isRead = true;
    for (const name of [...marked]) {
      marked.delete(name);
      try {
        const send = jobs.get(name)!();
        latest.set(name, send);
        sends.push([name, send]);
      } catch (error) {
        marked.add(name);
        isRead = false;
        onError?.(error);
      }
    }
    if (sends.length === 0) {
      report();
      return batches > 0 ? (await lastBatch) && isRead : isRead;
    }
    batches += 1;
    lastBatch = lastBatch.then(() => sendAll(sends));
    report();
    return (await lastBatch) && isRead;
  }

  async function sendAll(sends: readonly [name: string, send: () => Promise<unknown>][]): Promise<boolean> {
    let saved = 0;
    for (const [name, send] of sends) {
      try {
        await send();
        saved += 1;
      } catch (error) {
        // A later reading of the part is on its way, and stands for this one.
        if (latest.get(name) === send) marked.add(name);
        onError?.(error);
      }
    }
    try {
      if (saved > 0) await onSaved?.();
    } catch (error) {
      onError?.(error);
    }
    batches -= 1;
    report();
    return saved === sends.length;
  }

  return {
    part(name: string, job: Job): Mark {
      jobs.set(name, job);
      const mark = (waitMs?: number) => {
        marked.add(name);
        report();
        if (waitMs !== undefined) plan(waitMs);
      };
      return Object.assign(() => mark(delay), { touch: () => mark(), now: () => mark(soon) });
    },
    flush,
    /** Nothing holds the marked parts back any more. */
    resume(): void {
      if (marked.size > 0 && planned === undefined) plan(soon);
    },
    /** `isAuto` answers otherwise. */
    autoChanged(): void {
      cancel();
      if (marked.size > 0) plan(soon);
      report();
    },
    /** Forgets a part that is not saved. What is under way goes on. */
    forget(name: string): void {
      marked.delete(name);
      if (marked.size === 0) cancel();
      report();
    },
    dirty: () => marked.size > 0,
    /** The marked parts, in the order of their marking. */
    pending: () => [...marked],
    busy: () => batches > 0,
    /** Ends when what is under way has. */
    idle: (): Promise<unknown> => lastBatch,
  };
}
