import { pictureTimeoutMs, type WidgetPicture, type WidgetPushPayload } from '../../../common/live/widget-push.ts';
import type { CloudUplink } from '../../live/widgets/cloud/cloud-uplink.ts';
import type { WidgetServerChoice } from '../../live/widgets/push/widget-server-choice.ts';
import { askWidgetServer, type WidgetTransport, widgetError } from '../../live/widgets/push/widget-transport.ts';
import { isLocal } from '../connection/connection-file.ts';
import type { Connections } from '../connection/connections.ts';

const PUSH_TIMEOUT_MS = 15_000;
const SESSION_TIMEOUT_MS = 60_000;

const WRONG_KEY = 'Khóa kết nối máy chủ widget không đúng.';

export interface UplinkOptions {
  connections: Connections;
  /** Where the user wants widgets served, as the live service knows it. */
  destination: Pick<WidgetServerChoice, 'widgetCloud' | 'widgetRelayTarget'>;
  /** Null unless the cloud widget service is configured. */
  cloud: Pick<CloudUplink, 'push' | 'upload'> | null;
}

/** Carries the live side's data to the servers that take it: the chosen widget server, else the connected company's. */
export class Uplinks implements WidgetTransport {
  readonly #connections: Connections;
  readonly #destination: UplinkOptions['destination'];
  readonly #cloud: UplinkOptions['cloud'];

  constructor({ connections, destination, cloud }: UplinkOptions) {
    this.#connections = connections;
    this.#destination = destination;
    this.#cloud = cloud;
  }

  /** Hands a whole session to the central reports; on a PC that works alone, to its own. */
  sendSession(sessionId: string, json: Uint8Array): Promise<unknown> {
    const { server } = this.#connections.current;
    const options = { timeoutMs: SESSION_TIMEOUT_MS, headers: { 'Content-Type': 'application/json' } };
    return server.request('PUT', `/api/live/sessions/${sessionId}`, json, options);
  }

  async pushWidget(roomId: string, payload: WidgetPushPayload): Promise<unknown> {
    if (this.#cloud && this.#destination.widgetCloud()) return this.#cloud.push(roomId, payload);
    return this.#put(`/api/live/widget/${roomId}`, payload, 'application/json', PUSH_TIMEOUT_MS);
  }

  async pushPicture(roomId: string, picture: WidgetPicture): Promise<unknown> {
    if (this.#cloud && this.#destination.widgetCloud()) return this.#cloud.upload(roomId, picture);
    const { kind, name, type, data } = picture;
    return this.#put(`/api/live/widget/${roomId}/asset/${kind}/${name}`, data, type, pictureTimeoutMs(picture));
  }

  async #put(route: string, body: WidgetPushPayload | Uint8Array, type: string, timeoutMs: number): Promise<unknown> {
    const relay = this.#destination.widgetRelayTarget();
    if (!relay) {
      const { config, server } = this.#connections.current;
      if (isLocal(config)) return null;
      return server.request('PUT', route, body, { timeoutMs, headers: { 'Content-Type': type } });
    }
    // No header can carry what a Vietnamese keyboard makes of a typed key, and the refusal would quote it.
    if (/[^!-\u00ff]/.test(relay.key)) throw new Error(WRONG_KEY);
    const { ok, status, reply } = await askWidgetServer(relay.url + route, {
      method: 'PUT',
      headers: { Authorization: `Bearer ${relay.key}`, 'Content-Type': type },
      body: body instanceof Uint8Array ? body : JSON.stringify(body),
      timeoutMs,
    });
    if (status === 401) throw new Error(WRONG_KEY);
    // A page that answers anything with 200 has taken nothing.
    if (!ok || reply === null) throw widgetError(reply, `Máy chủ widget trả lỗi ${status}`);
    return reply;
  }
}
