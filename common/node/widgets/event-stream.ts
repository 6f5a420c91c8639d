import type { Writable } from 'node:stream';
import { HEADERS } from './widget-files.ts';

export const STREAM_HEADERS = {
  ...HEADERS,
  'Content-Type': 'text/event-stream; charset=utf-8',
  Connection: 'keep-alive',
};

/** The text of one event; `data` is a single line. */
export function eventText(name: string, data: string): string {
  return `event: ${name}\ndata: ${data}\n\n`;
}

/**
 * An open event stream to a widget page. While the page doesn't read, only the newest state waits for it: a source that
 * hangs must not fill the memory.
 */
export class EventStream {
  readonly #response: Writable;
  #isDrained = true;
  #waiting: string | null = null;

  /** `response` is the body of the answer. With a `build`, a page that knew another one loads itself anew. */
  constructor(response: Writable, build?: string) {
    this.#response = response;
    response.on('drain', () => {
      this.#isDrained = true;
      const text = this.#waiting;
      this.#waiting = null;
      if (text !== null) this.#write(text);
    });
    // A page that lost its connection comes back after two seconds.
    this.#write(`retry: 2000\n\n${build === undefined ? '' : eventText('build', build)}`);
  }

  /** Sends the text of a state event, now or as soon as the page reads again. */
  sendState(text: string): void {
    if (this.#isDrained) this.#write(text);
    else this.#waiting = text;
  }

  /** Tells the page, and whatever stands between, that the connection lives. */
  ping(): void {
    if (this.#isDrained) this.#write(': ping\n\n');
  }

  end(): void {
    this.#response.end();
  }

  #write(text: string): void {
    this.#isDrained = this.#response.write(text);
  }
}
