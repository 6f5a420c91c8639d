import {
  pictureTimeoutMs,
  type WidgetPicture,
  type WidgetPushPayload,
  type WidgetPushReply,
} from '../../../../common/live/widget-push.ts';
import type { CloudWidgetStatus } from '../../../../common/live/widget-server.ts';
import { isRecord } from '../../../../common/record-checks.ts';
import { refuse } from '../../checks.ts';
import { entryOf } from '../../entry-of.ts';
import { quietTimers, type Timer, type Timers } from '../../timers.ts';
import { askWidgetServer, widgetError } from '../push/widget-transport.ts';
import { type CloudWidgetCredential, credentialHeaders } from './cloud-credentials.ts';
import { CloudRoom } from './cloud-room.ts';

/** How often the credentials of rooms that push nothing are looked at. */
const SWEEP_MS = 30_000;

const UNKNOWN_ROOM = 'Đám mây Tolvrin không biết phòng này. Hãy kiểm tra tài khoản TikTok của phòng.';
const NO_CLOUD_LINK = 'Phòng này chưa có liên kết widget đám mây.';

export interface CloudUplinkOptions {
  /** The service's address, without a slash at its end. */
  base: string;
  /** Null for a room that doesn't publish. */
  auth(roomId: string): CloudWidgetCredential | null;
  /** The service has accepted a room: its next push is answered. */
  onReady(roomId: string): void;
  /** A room's connection is lost, or didn't come about: its next push tells why. */
  onLost(roomId: string): void;
  timers?: Timers;
}

/** The client of the cloud widget service: a socket for each room's states, requests for its pictures and its link. */
export class CloudUplink {
  readonly #options: Required<CloudUplinkOptions>;
  readonly #rooms = new Map<string, CloudRoom>();
  #sweep: Timer | undefined;

  constructor(options: CloudUplinkOptions) {
    this.#options = { timers: quietTimers, ...options };
    this.#keepSweeping();
  }

  /** Null until the service has accepted the room; fails with the reason while it doesn't, or its connection is lost. */
  push(roomId: string, payload: WidgetPushPayload): WidgetPushReply | null {
    const credential = this.#credential(roomId) ?? refuse(UNKNOWN_ROOM);
    const { base, timers, onReady, onLost } = this.#options;
    const open = () =>
      new CloudRoom({
        base,
        credential,
        timers,
        renew: () => this.#renew(roomId),
        onReady: () => onReady(roomId),
        onLost: () => onLost(roomId),
      });
    return entryOf(this.#rooms, roomId, open).push(payload);
  }

  async upload(roomId: string, picture: WidgetPicture): Promise<unknown> {
    const credential = this.#credential(roomId);
    const room = this.#rooms.get(roomId);
    if (!credential || !room) refuse(NO_CLOUD_LINK);
    const key = `${picture.kind}/${picture.name}`;
    const address = `${this.#options.base}/v1/widget/asset/${key}?room=${encodeURIComponent(credential.roomKey)}`;
    const { ok, status, reply } = await askWidgetServer(address, {
      method: 'PUT',
      headers: { ...credentialHeaders(credential), 'Content-Type': picture.type },
      body: picture.data,
      timeoutMs: pictureTimeoutMs(picture),
    });
    if (!ok) throw cloudError(reply, status);
    room.have.add(key);
    return reply ?? {};
  }

  /** Answers a new link of the room. The old one stops working at once. */
  async rotate(roomId: string): Promise<string> {
    const { bearer, roomKey, nonce } = this.#credential(roomId) ?? refuse(NO_CLOUD_LINK);
    const { ok, status, reply } = await askWidgetServer(`${this.#options.base}/v1/widget/rotate`, {
      method: 'POST',
      headers: { Authorization: `Bearer ${bearer}`, 'Content-Type': 'application/json' },
      body: JSON.stringify({ roomKey, nonce }),
      timeoutMs: 10_000,
    });
    const widgetUrl = ok && isRecord(reply) && reply.widgetUrl;
    if (typeof widgetUrl !== 'string' || !widgetUrl) throw cloudError(reply, status);
    const room = this.#rooms.get(roomId);
    if (room) room.widgetUrl = widgetUrl;
    return widgetUrl;
  }

  /** Null for a room that doesn't publish. */
  status(roomId: string): CloudWidgetStatus | null {
    return this.#rooms.get(roomId)?.status() ?? null;
  }

  /** No room publishes any more, until it is pushed again. */
  dropRooms(): void {
    for (const room of this.#rooms.values()) room.drop();
    this.#rooms.clear();
  }

  close(): void {
    this.#options.timers.clearTimer(this.#sweep);
    this.dropRooms();
  }

  /** A room's credential as it is now. A connection that was opened with another one is dropped. */
  #credential(roomId: string): CloudWidgetCredential | null {
    const credential = this.#options.auth(roomId);
    const room = this.#rooms.get(roomId);
    if (room && (room.credential.nonce !== credential?.nonce || room.credential.roomKey !== credential.roomKey)) {
      room.drop();
      this.#rooms.delete(roomId);
    }
    return credential;
  }

  #renew(roomId: string): CloudWidgetCredential | null {
    const credential = this.#credential(roomId);
    return this.#rooms.has(roomId) ? credential : null;
  }

  #keepSweeping(): void {
    this.#sweep = this.#options.timers.setTimer(() => {
      for (const roomId of this.#rooms.keys()) this.#credential(roomId);
      this.#keepSweeping();
    }, SWEEP_MS);
  }
}

function cloudError(reply: unknown, status: number): Error {
  return widgetError(status, reply, `Máy chủ widget trả lỗi ${status}.`);
}
