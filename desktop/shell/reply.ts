import type { Reply, Value } from './shell.ts';

/** What the page is told of a call: its result, or the message of what it threw. */
export async function replyOf(call: () => Promise<Value | undefined>): Promise<Reply> {
  try {
    return { ok: true, value: await call() };
  } catch (error) {
    return { ok: false, error: error instanceof Error ? error.message : String(error) };
  }
}
