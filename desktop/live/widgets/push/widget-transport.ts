import { connectionLost } from '../../../../common/connection-lost.ts';
import { HttpError } from '../../../../common/http-error.ts';
import type { WidgetPicture, WidgetPushPayload } from '../../../../common/live/widget-push.ts';
import { isRecord } from '../../../../common/record-checks.ts';

/** Carries widgets to the server that is chosen at that moment. */
export interface WidgetTransport {
  /** False when nobody is to be pushed to. */
  hasServer(): boolean;
  /** Answers null while the server has yet to accept the room; fails with the reason when it can't be used. */
  pushWidget(roomId: string, payload: WidgetPushPayload): Promise<unknown>;
  pushPicture(roomId: string, picture: WidgetPicture): Promise<unknown>;
}

/** What a server said to a push. */
export interface PushAnswer {
  widgetUrl: string | null;
  /** The pictures that the state names and the server lacks; null from a server that takes none. */
  missing: ReadonlySet<unknown> | null;
  /** It takes the layers of Solo packs too. */
  skins: boolean;
}

export function readPushAnswer(reply: unknown): PushAnswer | null {
  if (!isRecord(reply)) return null;
  const { widgetUrl, missing, kinds } = reply;
  return {
    widgetUrl: typeof widgetUrl === 'string' && /^https?:\/\//.test(widgetUrl) ? widgetUrl : null,
    missing: Array.isArray(missing) ? new Set(missing) : null,
    skins: Array.isArray(missing) && Array.isArray(kinds) && kinds.includes('skin'),
  };
}

/** A widget server's refusal, with the reason that it gives, else `otherwise`. */
export function widgetError(status: number, reply: unknown, otherwise: string): HttpError {
  return new HttpError(status, (isRecord(reply) && typeof reply.error === 'string' && reply.error) || otherwise);
}

export interface WidgetRequest {
  method: string;
  headers: Record<string, string>;
  body: string | Uint8Array;
  timeoutMs: number;
}

/** One request to a widget server; `reply` is null unless it is JSON. A redirect could lead the key elsewhere. */
export async function askWidgetServer(address: string, { timeoutMs, body, ...request }: WidgetRequest) {
  const options = {
    ...request,
    body: typeof body === 'string' ? body : new Uint8Array(body),
    redirect: 'error',
    signal: AbortSignal.timeout(timeoutMs),
  } as const;
  const answer = await fetch(address, options).catch(connectionLost);
  const reply: unknown = await answer.json().catch(() => null);
  return { ok: answer.ok, status: answer.status, reply };
}
