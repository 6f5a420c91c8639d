import type { Writable } from 'node:stream';
import { HEADERS } from './widget-files.ts';

export const STREAM_HEADERS = {
  ...HEADERS,
  'Content-Type': 'text/event-stream; charset=utf-8',
  Connection: 'keep-alive',
};

/** A state's JSON text as an event, encoded once for all the pages that get it. */
export function stateEvent(stateText: string): Uint8Array {
  return Buffer.from(eventText('state', stateText));
}

/** `data` is a single line. */
function eventText(name: string, data: string): string {
  return `event: ${name}\ndata: ${data}\n\n`;
}

/**
 * An open event stream to a widget page. While the page doesn't read, only the newest state waits for it: a source that
 * hangs must not fill the memory.
 */
export class EventStream {
  readonly #response: Writable;
  #isDrained = true;
  #waiting: Uint8Array | null = null;

  /** `response` is the body of the answer. With a `build`, a page that knew another one loads itself anew. */
  constructor(response: Writable, build?: string) {
    this.#response = response;
    response.on('drain', () => {
      this.#isDrained = true;
      const event = this.#waiting;
      this.#waiting = null;
      if (event) this.#write(event);
    });
    // A page that lost its connection comes back after two seconds.
    this.#write(`retry: 2000\n\n${build === undefined ? '' : eventText('build', build)}`);
  }

  /** Sends a state event, now or as soon as the page reads again. */
  sendState(event: Uint8Array): void {
    if (this.#isDrained) this.#write(event);
    else this.#waiting = event;
  }

  /** Tells the page, and whatever stands between, that the connection lives. */
  ping(): void {
    if (this.#isDrained) this.#write(': ping\n\n');
  }

  /** A page that doesn't read is cut off: it would keep its server from stopping. */
  end(): void {
    if (this.#isDrained) this.#response.end();
    else this.#response.destroy();
  }

  #write(text: string | Uint8Array): void {
    this.#isDrained = this.#response.write(text);
  }
}
