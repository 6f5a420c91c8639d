/*
 * Turns a pair of byte streams into promises and events. A command sent through a Session is
 * written with a fresh id, and its promise waits in a map until a message with that id comes back;
 * a message without an id is an event and goes to the listeners of the session it names. The
 * sessions of one DevTools share its pipe, id counter and map of answers. When a stream fails or
 * closes, what still waits is rejected.
 */
import type { Readable, Writable } from 'node:stream';
import type { Protocol } from '../../../node_modules/playwright-core/types/protocol.d.ts';

export type { Protocol };

type Commands = Protocol.CommandParameters;
type Results = Protocol.CommandReturnValues;
type Events = Protocol.Events;

type Message =
  | { id: number; result: never; error?: { message: string } }
  | { id?: undefined; method: string; params: never; sessionId?: string };

interface Answer {
  session: string | undefined;
  resolve(result: never): void;
  reject(error: Error): void;
}

/** Speaks with one target of the browser: a page, or the browser itself. */
export class Session {
  readonly #write: (method: string, params: unknown) => Promise<never>;
  readonly #listeners = new Map<string, ((params: never) => void)[]>();

  constructor(write: (method: string, params: unknown) => Promise<never>) {
    this.#write = write;
  }

  /** Rejects when the browser refuses the command, and when it has ended. */
  send<M extends keyof Commands & keyof Results>(method: M, params?: Commands[M]): Promise<Results[M]> {
    return this.#write(method, params);
  }

  /** For the life of the session. */
  on<E extends keyof Events>(event: E, listener: (params: Events[E]) => void): void {
    this.#listeners.set(event, [...(this.#listeners.get(event) ?? []), listener]);
  }

  receive(event: string, params: never): void {
    for (const listener of this.#listeners.get(event) ?? []) listener(params);
  }
}

/** Client of Chromium's debugging pipe: JSON messages, each ended by a zero byte. */
export class DevTools {
  readonly #toBrowser: Writable;
  readonly #answers = new Map<number, Answer>();
  /**
   * The browser's own session has the key undefined, because its messages carry no sessionId.
   */
  readonly #sessions = new Map<string | undefined, Session>();
  #lastId = 0;
  /**
   * Must stay below #sessions, which session() fills while the fields are being initialised.
   * #toBrowser is still unset then, but is read only when a command is sent.
   */
  readonly browser = this.session(undefined);

  constructor(toBrowser: Writable, fromBrowser: Readable) {
    this.#toBrowser = toBrowser;
    toBrowser.on('error', () => this.#end());
    fromBrowser.on('error', () => this.#end());
    fromBrowser.on('close', () => this.#end());
    // The start of a message whose zero byte has yet to come, kept as bytes because a chunk may
    // end inside a character.
    let begun: Buffer[] = [];
    fromBrowser.on('data', (chunk: Buffer) => {
      let start = 0;
      // With {"id":1}, a zero byte and {"id" in one chunk, end is 8 and start becomes 9; the next
      // search gives -1 and the last five bytes wait in begun.
      for (let end = chunk.indexOf(0); end >= 0; end = chunk.indexOf(0, start)) {
        const text = Buffer.concat([...begun, chunk.subarray(start, end)]).toString('utf8');
        begun = [];
        start = end + 1;
        try {
          this.#receive(JSON.parse(text));
        } catch (error) {
          console.error(error); // whoever listens may fail, but not lose the messages behind this one
        }
      }
      if (start < chunk.length) begun.push(chunk.subarray(start));
    });
  }

  /** The session of an attached target. */
  session(id: string | undefined): Session {
    const session = new Session(
      (method, params) =>
        new Promise((resolve, reject) => {
          // An answer stored after the pipe has ended might never be settled, so the command is
          // rejected at once.
          if (!this.#toBrowser.writable) return reject(new Error('Chromium has ended.'));
          this.#answers.set(++this.#lastId, { session: id, resolve, reject });
          this.#toBrowser.write(`${JSON.stringify({ id: this.#lastId, method, params, sessionId: id })}\0`);
        }),
    );
    this.#sessions.set(id, session);
    return session;
  }

  /** The target has gone: nothing answers the commands that it still had. */
  endSession(id: string): void {
    this.#sessions.delete(id);
    this.#rejectAnswers((answer) => answer.session === id, 'The page has closed.');
  }

  #receive(message: Message): void {
    if (message.id === undefined) {
      this.#sessions.get(message.sessionId)?.receive(message.method, message.params);
      return;
    }
    // An answer that comes after endSession finds no entry and is dropped.
    const answer = this.#answers.get(message.id);
    this.#answers.delete(message.id);
    if (message.error) answer?.reject(new Error(message.error.message));
    else answer?.resolve(message.result);
  }

  #end(): void {
    this.#rejectAnswers(() => true, 'Chromium has ended.');
  }

  #rejectAnswers(which: (answer: Answer) => boolean, reason: string): void {
    for (const [id, answer] of this.#answers) {
      if (!which(answer)) continue;
      this.#answers.delete(id);
      answer.reject(new Error(reason));
    }
  }
}
