import { isRecord } from '../../../common/record-checks.ts';
import { isLocal } from '../connection/connection-file.ts';
import type { Connections } from '../connection/connections.ts';

const PUSH_TIMEOUT_MS = 15_000;
const SESSION_TIMEOUT_MS = 60_000;

/** A widget server of the user's own choice. */
export interface WidgetServer {
  url: string;
  key: string;
}

/** A picture that widgets show, named by its content. */
export interface WidgetPicture {
  kind: string;
  name: string;
  /** Media type. */
  type: string;
  data: Uint8Array;
}

/** The link to the cloud widget service. */
export interface CloudLink {
  push(roomId: string, payload: object): Promise<unknown>;
  upload(roomId: string, picture: WidgetPicture): Promise<unknown>;
}

export interface UplinkOptions {
  connections: Connections;
  /** Where the user wants widgets served, as the live service knows it. */
  destination: { widgetCloud(): boolean; widgetRelayTarget(): WidgetServer | null };
  /** Null unless the cloud widget service is configured. */
  cloud: CloudLink | null;
  fetch?: typeof globalThis.fetch;
}

/** Carries the live side's data to the servers that take it: the chosen widget server, else the connected company's. */
export class Uplinks {
  readonly #connections: Connections;
  readonly #destination: UplinkOptions['destination'];
  readonly #cloud: CloudLink | null;
  readonly #fetch: typeof globalThis.fetch;

  constructor({ connections, destination, cloud, fetch = globalThis.fetch }: UplinkOptions) {
    this.#connections = connections;
    this.#destination = destination;
    this.#cloud = cloud;
    this.#fetch = fetch;
  }

  /** Hands a whole session to the central reports; on a PC that works alone, to its own. */
  sendSession(sessionId: string, session: object): Promise<unknown> {
    const { server } = this.#connections.current;
    return server.request('PUT', `/api/live/sessions/${sessionId}`, session, { timeoutMs: SESSION_TIMEOUT_MS });
  }

  /** Sends a room's widget state. Null: nobody takes it now. */
  async pushWidget(roomId: string, payload: object): Promise<unknown> {
    if (this.#cloud && this.#destination.widgetCloud()) return this.#cloud.push(roomId, payload);
    return this.#put(this.#destination.widgetRelayTarget(), `/api/live/widget/${encodeURIComponent(roomId)}`, payload);
  }

  /** Sends a picture that a widget state will name; `relay` is the server that the state goes to. */
  async pushPicture(roomId: string, picture: WidgetPicture, relay: WidgetServer | null): Promise<unknown> {
    if (this.#cloud && this.#destination.widgetCloud()) return this.#cloud.upload(roomId, picture);
    const { kind, name, type, data } = picture;
    const timeoutMs = Math.max(30_000, PUSH_TIMEOUT_MS + data.length / 128);
    const route = `/api/live/widget/${encodeURIComponent(roomId)}/asset/${kind}/${name}`;
    return this.#put(relay, route, data, { timeoutMs, type });
  }

  async #put(
    relay: WidgetServer | null,
    route: string,
    body: object,
    { timeoutMs = PUSH_TIMEOUT_MS, type = 'application/json' } = {},
  ): Promise<unknown> {
    const { config, server } = this.#connections.current;
    if (!relay) {
      if (isLocal(config)) return null;
      return server.request('PUT', route, body, { timeoutMs, headers: { 'Content-Type': type } });
    }
    const answer = await this.#fetch(relay.url + route, {
      method: 'PUT',
      redirect: 'error',
      signal: AbortSignal.timeout(timeoutMs),
      headers: { Authorization: `Bearer ${relay.key}`, 'Content-Type': type },
      body: body instanceof Uint8Array ? new Uint8Array(body) : JSON.stringify(body),
    });
    if (!answer.ok) throw new Error(await widgetError(answer));
    return answer.json();
  }
}

async function widgetError(answer: Response): Promise<string> {
  if (answer.status === 401) return 'Khóa kết nối máy chủ widget không đúng.';
  const reply: unknown = await answer.json().catch(() => null);
  const message = isRecord(reply) && typeof reply.error === 'string' && reply.error;
  return message || `Máy chủ widget trả lỗi ${answer.status}`;
}
