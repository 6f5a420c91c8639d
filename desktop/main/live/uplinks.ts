import { HttpError } from '../../../common/http-error.ts';
import type { StoredCopy } from '../../../common/live/session-export.ts';
import { pictureTimeoutMs, type WidgetPicture, type WidgetPushPayload } from '../../../common/live/widget-push.ts';
import { isRecord } from '../../../common/record-checks.ts';
import type { ReportServer } from '../../live/reports/report-servers.ts';
import type { WidgetServer, WidgetServerChoice } from '../../live/widgets/push/widget-server-choice.ts';
import { askWidgetServer, type WidgetTransport, widgetError } from '../../live/widgets/push/widget-transport.ts';
import { isLocal } from '../connection/connection-file.ts';
import type { Connections } from '../connection/connections.ts';
import { readLibrary } from '../rooms/library-view.ts';

const PUSH_TIMEOUT_MS = 15_000;
const SESSION_TIMEOUT_MS = 60_000;

const WRONG_KEY = 'Khóa kết nối máy chủ widget không đúng.';
const NO_CLOUD = 'PC này chưa được nối với đám mây Tolvrin. Hãy chọn máy chủ riêng.';

/** Takes the states and the pictures of rooms. */
interface WidgetTaker {
  push(roomId: string, payload: WidgetPushPayload): unknown;
  upload(roomId: string, picture: WidgetPicture): Promise<unknown>;
}

export interface UplinkOptions {
  connections: Connections;
  /** Where the user wants widgets served, as the live service knows it. */
  destination: Pick<WidgetServerChoice, 'widgetCloud' | 'widgetRelayTarget'>;
  /** Null unless the cloud widget service is configured. */
  cloud: WidgetTaker | null;
}

/** Carries the live side's data to the servers that take it: the chosen widget server, else the connected company's. */
export class Uplinks implements WidgetTransport {
  readonly #connections: Connections;
  readonly #destination: UplinkOptions['destination'];
  readonly #cloud: WidgetTaker | null;

  constructor({ connections, destination, cloud }: UplinkOptions) {
    this.#connections = connections;
    this.#destination = destination;
    this.#cloud = cloud;
  }

  /** The reports of the present server, also when the PC works with another one by then; of a PC that works alone, its own. */
  reports(): ReportServer {
    const context = this.#connections.current;
    const { server } = context;
    return {
      // With those that were deleted there while this PC still has changes of them, and goes on in them.
      rooms: async () => (await readLibrary(context))?.rooms.map(({ id }) => id) ?? [],
      async upload(sessionId, json) {
        const options = { timeoutMs: SESSION_TIMEOUT_MS, headers: { 'Content-Type': 'application/json' } };
        const route = `/api/live/sessions/${sessionId}`;
        return (await server.request<Partial<StoredCopy>>('PUT', route, json, options)).uploadedAt;
      },
      copies: (sessionIds) =>
        server
          .request<StoredCopy[]>('POST', '/api/live/sessions', sessionIds, { timeoutMs: SESSION_TIMEOUT_MS })
          // Whatever keeps the server from telling must not keep the lives from going out.
          .catch((error) => (error instanceof HttpError ? null : Promise.reject(error))),
    };
  }

  hasServer(): boolean {
    return this.#widgetServer() !== null;
  }

  async pushWidget(roomId: string, payload: WidgetPushPayload): Promise<unknown> {
    return (await this.#widgetServer()?.push(roomId, payload)) ?? null;
  }

  async pushPicture(roomId: string, picture: WidgetPicture): Promise<unknown> {
    return (await this.#widgetServer()?.upload(roomId, picture)) ?? null;
  }

  #widgetServer(): WidgetTaker | null {
    const wantsCloud = this.#destination.widgetCloud();
    if (wantsCloud && this.#cloud) return this.#cloud;
    const own = this.#destination.widgetRelayTarget();
    if (own) return relayOf((...request) => putToOwn(own, ...request));
    const { config, server } = this.#connections.current;
    if (!isLocal(config)) {
      return relayOf((route, body, type, timeoutMs) =>
        server.request('PUT', route, body, { timeoutMs, headers: { 'Content-Type': type } }),
      );
    }
    return wantsCloud ? UNKNOWN_CLOUD : null;
  }
}

/** Answers every push with the reason why it can't be. */
const UNKNOWN_CLOUD: WidgetTaker = {
  push: () => Promise.reject(new Error(NO_CLOUD)),
  upload: () => Promise.reject(new Error(NO_CLOUD)),
};

type Put = (route: string, body: WidgetPushPayload | Uint8Array, type: string, timeoutMs: number) => Promise<unknown>;

/** The widget relay of a company server. */
function relayOf(put: Put): WidgetTaker {
  const send: Put = async (...request) => {
    const reply = await put(...request);
    // A web page answers anything with 200, and takes nothing.
    if (!isRecord(reply)) throw new Error('Máy chủ này không nhận widget.');
    return reply;
  };
  return {
    push: (roomId, payload) => send(`/api/live/widget/${roomId}`, payload, 'application/json', PUSH_TIMEOUT_MS),
    upload(roomId, picture) {
      const { kind, name, type, data } = picture;
      return send(`/api/live/widget/${roomId}/asset/${kind}/${name}`, data, type, pictureTimeoutMs(picture));
    },
  };
}

async function putToOwn({ url, key }: WidgetServer, ...[route, body, type, timeoutMs]: Parameters<Put>) {
  // No header can carry what a Vietnamese keyboard makes of a typed key, and the refusal would quote it.
  if (/[^!-\u00ff]/.test(key)) throw new Error(WRONG_KEY);
  const { ok, status, reply } = await askWidgetServer(url + route, {
    method: 'PUT',
    headers: { Authorization: `Bearer ${key}`, 'Content-Type': type },
    body: body instanceof Uint8Array ? body : JSON.stringify(body),
    timeoutMs,
  });
  if (status === 401) throw new Error(WRONG_KEY);
  if (!ok) throw widgetError(status, reply, `Máy chủ widget trả lỗi ${status}`);
  return reply;
}
