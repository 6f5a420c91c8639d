import { randomBytes, randomUUID } from 'node:crypto';
import { once } from 'node:events';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import { type Attachment, splitParts } from './wire.ts';

interface Held {
  parts: readonly Uint8Array[];
  /** The name of a file that the browser saves. */
  saveAs?: string;
}

/**
 * Carries byte arrays between the main process and the pages: the debugging pipe is slow with them and breaks at 100
 * MiB. It answers on this machine only, under a secret that nobody but the bridges is told.
 */
export class ByteServer {
  readonly #secret = randomBytes(32).toString('base64url');
  readonly #toPages = new Map<string, Held>();
  readonly #fromPages = new Map<string, Uint8Array<ArrayBuffer>>();
  readonly #pageOrigin: string;
  readonly #server = createServer((request, response) => this.#answer(request, response));
  #port = 0;

  constructor(pageOrigin: string) {
    this.#pageOrigin = pageOrigin;
  }

  async listen(): Promise<void> {
    this.#server.listen(0, '127.0.0.1');
    await once(this.#server, 'listening');
    const address = this.#server.address();
    if (typeof address === 'object') this.#port = address?.port ?? 0;
  }

  /** For the content policy of the pages. */
  get origin(): string {
    return `http://127.0.0.1:${this.#port}`;
  }

  /** Where the bridges send and fetch: a key follows after "/". */
  get address(): string {
    return `${this.origin}/${this.#secret}`;
  }

  /** Holds byte arrays until a page has fetched them; with `saveAs`, until `drop`, as a file that the browser saves. */
  hold(parts: readonly Uint8Array[], saveAs?: string): Attachment {
    const key = randomUUID();
    this.#toPages.set(key, { parts, saveAs });
    return { key, lengths: parts.map((part) => part.length) };
  }

  drop(key: string): void {
    this.#toPages.delete(key);
  }

  /** The byte arrays that a page sent under this key. */
  take({ key, lengths }: Attachment): Uint8Array[] {
    const joined = this.#fromPages.get(key);
    this.#fromPages.delete(key);
    if (!joined) throw new Error('The bytes of this call did not arrive.');
    return splitParts(joined, lengths);
  }

  #answer(request: IncomingMessage, response: ServerResponse): void {
    const [, secret, key = ''] = (request.url ?? '').split('/');
    const held = this.#toPages.get(key);
    response.setHeader('access-control-allow-origin', this.#pageOrigin);
    if (secret === this.#secret && request.method === 'POST') this.#receive(request, response, key);
    else if (secret === this.#secret && held) this.#send(response, key, held);
    else response.writeHead(404).end();
  }

  #send(response: ServerResponse, key: string, held: Held): void {
    response.setHeader('content-type', 'application/octet-stream');
    response.setHeader(
      'content-length',
      held.parts.reduce((sum, part) => sum + part.length, 0),
    );
    if (held.saveAs) {
      const name = encodeURIComponent(held.saveAs).replaceAll("'", '%27');
      response.setHeader('content-disposition', `attachment; filename*=UTF-8''${name}`);
    } else this.#toPages.delete(key);
    for (const part of held.parts) response.write(part);
    response.end();
  }

  #receive(request: IncomingMessage, response: ServerResponse, key: string): void {
    // Allocated once: joining the pieces afterwards would hold 100 MiB twice.
    const joined = new Uint8Array(Number(request.headers['content-length']));
    let length = 0;
    request.on('data', (piece: Buffer) => {
      joined.set(piece, length);
      length += piece.length;
    });
    request.on('end', () => {
      this.#fromPages.set(key, joined);
      response.writeHead(204).end();
    });
  }
}
