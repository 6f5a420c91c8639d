import { once } from 'node:events';
import { createReadStream, fstatSync, openSync } from 'node:fs';
import {
  createServer,
  type IncomingMessage,
  type OutgoingHttpHeaders,
  type RequestListener,
  type Server,
  type ServerResponse,
} from 'node:http';
import { pipeline } from 'node:stream/promises';
import { same } from '../../../common/node/same-secret.ts';
import { shippedFile } from '../../../common/node/shipped-files.ts';
import { EventStream, STREAM_HEADERS } from '../../../common/node/widgets/event-stream.ts';
import { sendIcon } from '../../../common/node/widgets/gift-icons.ts';
import { readWidgetAddress, redirectToFolder } from '../../../common/node/widgets/widget-address.ts';
import {
  HEADERS,
  KEEP_FOR_GOOD,
  readBuildId,
  refuse,
  sendWidgetFile,
} from '../../../common/node/widgets/widget-files.ts';
import { quietly } from '../../../common/quietly.ts';
import { RoomStreams } from './room-streams.ts';
import { findPicture, type WidgetContent } from './widget-content.ts';

export interface OverlayServerOptions {
  live: WidgetContent;
  /** The secret part of every widget link. */
  token: string;
  /** Where the widget files lie. */
  dir?: string;
  host?: string;
  heartbeatMs?: number;
  /** A page outside the app has opened or left a room's widget. */
  onSources?(roomId: string): void;
}

/** The app's own pages, which show widgets as previews, name the app in their browser's description. */
const OWN_PAGE = /\bTolvrin\//;

/**
 * A browser opens six connections to an address at most, and OBS runs all its sources in one browser: with each source's
 * event stream on an address of its own, pages and pictures always get through.
 */
const LANES = Array.from({ length: 15 }, (_, index) => `127.0.0.${index + 2}`);

const NEIGHBOURS = 20;
/** What a port in use answers, and one that Windows has reserved. */
const TAKEN: ReadonlySet<unknown> = new Set(['EADDRINUSE', 'EACCES']);

/** Serves the widget pages of this PC to OBS, and pushes each room's state to them. */
export class OverlayServer {
  readonly #live: WidgetContent;
  readonly #token: string;
  readonly #dir: string;
  readonly #host: string;
  readonly #streams: RoomStreams;
  readonly #onSources: OverlayServerOptions['onSources'];
  readonly #server: Server;
  readonly #lanes = new Map<string, Server>();
  #port: number | null = null;
  #build = '';

  constructor({
    live,
    token,
    dir = shippedFile('desktop/overlay'),
    host = '127.0.0.1',
    heartbeatMs,
    onSources,
  }: OverlayServerOptions) {
    this.#live = live;
    this.#token = token;
    this.#dir = dir;
    this.#host = host;
    this.#onSources = onSources;
    this.#streams = new RoomStreams(live, heartbeatMs);
    this.#server = createServer(this.#answering((request, response) => this.#handle(request, response)));
  }

  /** Takes the first free port from the preferred one on, and answers it: the same each time, for it stands in OBS. */
  async listen(preferredPort = 17171, attempts = 70): Promise<number> {
    this.#build = await readBuildId(this.#dir);
    this.#port = await this.#takePort(preferredPort, attempts);
    if (this.#host === '127.0.0.1') await this.#openLanes(this.#port);
    return this.#port;
  }

  /** The address of a room's widget page; null while the server doesn't listen. */
  urlFor(roomId: string): string | null {
    return this.#port === null ? null : `http://127.0.0.1:${this.#port}/w/${this.#token}/${roomId}/`;
  }

  /** How many widget pages of a room are open outside the app. */
  sources(roomId: string): number {
    return this.#streams.sources(roomId);
  }

  async close(): Promise<void> {
    this.#streams.close();
    const servers = [this.#server, ...this.#lanes.values()].filter(({ listening }) => listening);
    await Promise.all(
      servers.map((server) => {
        const closed = once(server, 'close');
        server.close();
        server.closeAllConnections();
        return closed;
      }),
    );
  }

  async #takePort(preferredPort: number, attempts: number): Promise<number> {
    for (let attempt = 0; attempt < attempts; attempt++) {
      // Windows reserves whole blocks of a hundred for Hyper-V, WSL and Docker.
      const step = attempt < NEIGHBOURS ? attempt : (attempt - NEIGHBOURS + 1) * 100;
      try {
        return await bind(this.#server, preferredPort + step, this.#host);
      } catch (error) {
        const isTaken = error instanceof Error && 'code' in error && TAKEN.has(error.code);
        if (!isTaken || preferredPort === 0) throw error;
      }
    }
    throw new Error('Không tìm được cổng trống cho widget OBS.');
  }

  async #openLanes(port: number): Promise<void> {
    for (const lane of LANES) {
      const server = createServer(this.#answering((request, response) => this.#handleLane(request, response)));
      const isBound = await bind(server, port, lane).then(
        () => true,
        () => false,
      );
      if (isBound) this.#lanes.set(lane, server);
    }
  }

  #answering(handle: (request: IncomingMessage, response: ServerResponse) => Promise<void> | void): RequestListener {
    return async (request, response) => {
      try {
        await handle(request, response);
      } catch (error) {
        console.error('Widget OBS:', error);
        if (!response.headersSent) refuse(response, 500);
      }
    };
  }

  async #handle(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const address = readWidgetAddress(request);
    if (!address || !same(address.token, this.#token)) return refuse(response, 404);

    const { roomId, file, rest, query } = address;
    if (file === 'icon' && rest.length === 1) return sendIcon(response, this.#live.icons.iconFile(rest[0] ?? ''));
    if ((file === 'skin' || file === 'avatar') && rest.length === 2) {
      return this.#sendPicture(response, file, rest, query);
    }
    if (rest[0]) return refuse(response, 404);
    if (file === undefined) return redirectToFolder(response, address);
    if (file === 'events') return this.#openStream(roomId, request, response);
    return sendWidgetFile(response, this.#dir, {
      address: file,
      range: request.headers.range,
      lanes: [...this.#lanes.keys()],
      port: this.#port,
    });
  }

  /** A lane serves event streams and nothing else. */
  #handleLane(request: IncomingMessage, response: ServerResponse): void {
    const address = readWidgetAddress(request);
    if (address?.file !== 'events' || address.rest.length > 0 || !same(address.token, this.#token)) {
      refuse(response, 404);
      return;
    }
    const { origin } = request.headers;
    const isOwnPage = ['127.0.0.1', 'localhost'].some((host) => origin === `http://${host}:${this.#port}`);
    const access = isOwnPage ? { 'Access-Control-Allow-Origin': origin, Vary: 'Origin' } : {};
    this.#openStream(address.roomId, request, response, access);
  }

  #openStream(
    roomId: string,
    request: IncomingMessage,
    response: ServerResponse,
    extraHeaders: OutgoingHttpHeaders = {},
  ): void {
    response.writeHead(200, { ...STREAM_HEADERS, ...extraHeaders });
    const stream = new EventStream(response, this.#build);
    const isSource = !OWN_PAGE.test(request.headers['user-agent'] ?? '');
    response.on('close', this.#streams.add(roomId, { stream, isSource }));
    if (!isSource) return;
    this.#onSources?.(roomId);
    response.on('close', () => this.#onSources?.(roomId));
  }

  /** A picture that is asked for by its content may be kept for good. */
  async #sendPicture(response: ServerResponse, kind: string, [folder, name]: string[], query: string): Promise<void> {
    const picture = findPicture(this.#live, kind, folder, name);
    // In the same step as the look-up: a moment later the pack may have been swapped for its next version.
    const fd = picture && quietly(() => openSync(picture.path, 'r'));
    if (!picture || fd === null) return refuse(response, 404);
    const isExact = new URLSearchParams(query).get('v') === picture.sha256.slice(0, 12);
    const caching = isExact ? KEEP_FOR_GOOD : {};
    response.writeHead(200, {
      ...HEADERS,
      ...caching,
      'Content-Type': picture.type,
      'Content-Length': fstatSync(fd).size,
    });
    // It fails when the page goes away meanwhile.
    await pipeline(createReadStream(picture.path, { fd }), response).catch(() => {});
  }
}

/** Answers the port that the system reports. */
async function bind(server: Server, port: number, host: string): Promise<number> {
  server.listen(port, host);
  await once(server, 'listening');
  // From now on it is a connection that could not be taken, which must not end the app.
  server.on('error', (error) => console.error('Widget OBS:', error));
  const address = server.address();
  return typeof address === 'object' && address ? address.port : port;
}
