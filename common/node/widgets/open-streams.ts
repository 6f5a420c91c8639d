import type { EventStream } from './event-stream.ts';

/** The event streams that a widget server holds open, room by room. */
export class OpenStreams {
  readonly #rooms = new Map<string, Set<EventStream>>();
  readonly #heartbeat: NodeJS.Timeout;

  constructor(heartbeatMs = 15_000) {
    this.#heartbeat = setInterval(() => {
      for (const streams of this.#rooms.values()) for (const stream of streams) stream.ping();
    }, heartbeatMs).unref();
  }

  /** Answers how to leave it out again. */
  add(roomId: string, stream: EventStream): () => void {
    const streams = this.#rooms.get(roomId) ?? new Set();
    this.#rooms.set(roomId, streams.add(stream));
    return () => {
      streams.delete(stream);
      if (streams.size === 0 && this.#rooms.get(roomId) === streams) this.#rooms.delete(roomId);
    };
  }

  /** The rooms that somebody watches. */
  roomIds(): string[] {
    return [...this.#rooms.keys()];
  }

  of(roomId: string): EventStream[] {
    return [...(this.#rooms.get(roomId) ?? [])];
  }

  close(): void {
    clearInterval(this.#heartbeat);
    for (const streams of this.#rooms.values()) for (const stream of streams) stream.end();
    this.#rooms.clear();
  }
}
