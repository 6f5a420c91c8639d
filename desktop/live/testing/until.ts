import { setTimeout as wait } from 'node:timers/promises';

/** Waits for what sockets and files bring about in their own time. */
export async function until(condition: () => unknown): Promise<void> {
  for (const limit = Date.now() + 30_000; !(await condition()); await wait(5)) {
    if (Date.now() > limit) throw new Error(`Waited in vain for ${condition}`);
  }
}
