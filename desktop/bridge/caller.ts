import type { PagePort, Value } from '../shell/shell.ts';

/** Calls an operation of the main process. Its failure becomes an error with exactly the main process's message. */
export type Call = <Result>(name: string, ...args: unknown[]) => Promise<Result>;

export function createCaller(port: PagePort): Call {
  return async <Result>(name: string, ...args: unknown[]) => {
    const reply = await port.call(name, args);
    if (!reply.ok) throw new Error(reply.error);
    // Both ends of an operation follow one contract in common/bridge.ts; nothing between them checks it again.
    return reply.value as Result;
  };
}

/**
 * Hands each event to the listener. A failing listener misses nothing later and disturbs no other. `complete` makes the
 * event of what arrives, where that isn't the event itself.
 */
export function subscribe<Event>(
  port: PagePort,
  name: string,
  listener: (event: Event) => unknown,
  complete?: (value: Value) => Promise<Event>,
): () => void {
  if (typeof listener !== 'function') throw new TypeError('Callback không hợp lệ.');
  return port.on(name, async (value: Value) => {
    try {
      await listener(complete ? await complete(value) : (value as Event));
    } catch (error) {
      console.error(error);
    }
  });
}
