/*
 * Turns an incoming HTTP request into a call and finds who answers it. The relay, the live reports
 * and the owner pages are asked first, then the open health check; everything after that needs the
 * Bearer token and goes through the route table. Handlers either answer themselves or throw, and
 * `refuse` turns what was thrown into a JSON error.
 */
import type { RequestListener } from 'node:http';
import { errorMessage } from '../common/error-message.ts';
import { HttpError } from '../common/http-error.ts';
import { packageVersion } from '../common/node/shipped-files.ts';
import { accessRoutes } from './access-routes.ts';
import { handleAdmin } from './admin/admin-routes.ts';
import { audioRoutes } from './audio-routes.ts';
import { bears, type Call, json } from './http.ts';
import type { Library } from './library.ts';
import type { WidgetRelay } from './relay/widget-relay.ts';
import type { LiveStore } from './reports/live-store.ts';
import { handleLive } from './reports/report-routes.ts';
import { roomRoutes, stateRoute } from './room-routes.ts';
import { parseRoomTokens } from './room-sessions.ts';

export interface HandlerParts {
  readonly library: Library;
  readonly relay: WidgetRelay;
  readonly reports: LiveStore;
  /**
   * Also handed to the relay and the live reports, which are asked before the general check of the
   * token.
   */
  readonly token: string;
  /** Without it the server has no owner pages. */
  readonly ownerKey: string | undefined;
}

const ROUTES = [stateRoute, ...accessRoutes, ...roomRoutes, ...audioRoutes];

export function requestHandler(parts: HandlerParts): RequestListener {
  return async (request, response) => {
    // Set before anything can answer, so that refusals carry these headers too.
    response.setHeader('X-Content-Type-Options', 'nosniff');
    response.setHeader('Referrer-Policy', 'no-referrer');
    // A target that is no address, such as "//", matches no route.
    const url = URL.parse(request.url ?? '', 'http://server') ?? new URL('http://server');
    const call = { request, response, url };
    try {
      // The `await` matters: without it a rejection would pass by the `catch` and stay unhandled,
      // as Node does not wait for a request listener's promise.
      await answer(call, parts);
    } catch (error) {
      refuse(call, error);
    }
  };
}

async function answer(call: Call, { library, relay, reports, token, ownerKey }: HandlerParts): Promise<void> {
  const { request, response, url } = call;
  // The order counts. These three come before the token check because they are given the keys to
  // judge by themselves; a true result means that the call is dealt with.
  if (await relay.handle(call, token)) return;
  if (await handleLive(call, reports, { token, ownerKey })) return;
  if (await handleAdmin(call, library, ownerKey)) return;
  if (request.method === 'GET' && url.pathname === '/api/health') {
    json(response, 200, { ok: true, service: 'kestrune-studio', version: packageVersion });
    return;
  }

  if (!bears(request, token)) {
    // The request's body may still be on its way unread, so the connection is not kept for another
    // request.
    const headers = { 'WWW-Authenticate': 'Bearer', Connection: 'close' };
    json(response, 401, { error: 'A valid Bearer token is required.' }, headers);
    return;
  }
  // Read before a route is looked for, so a malformed header gives 400 even on a path that does
  // not exist.
  const tokens = parseRoomTokens(request.headers['x-room-tokens']);
  for (const route of ROUTES) {
    // A known path with another method does not match either and ends as 404.
    const match = request.method === route.method && route.path.exec(url.pathname);
    if (match) return route.answer({ ...call, id: match[1] ?? '', tokens }, library);
  }
  throw new HttpError(404, 'Endpoint not found.');
}

/** What a request fails with when its client has left. */
const CLIENT_LEFT = new Set(['ECONNRESET', 'EPIPE', 'ERR_STREAM_PREMATURE_CLOSE']);

function refuse({ response }: Call, error: unknown): void {
  // An `HttpError` with status 500 is treated like an unexpected error: logged, and hidden from
  // the client behind the general message. A 423 from a locked room keeps its status and text.
  const isRefusal = error instanceof HttpError && error.status !== 500;
  if (!isRefusal && !CLIENT_LEFT.has((error as NodeJS.ErrnoException).code ?? '')) {
    console.error(`Kestrune server error: ${errorMessage(error)}`);
  }
  // With the headers sent, the status can no longer change; cutting the connection shows the
  // client that the answer is incomplete.
  if (response.headersSent) {
    response.destroy();
    return;
  }
  const message = isRefusal ? error.message : 'Server operation failed. Check server storage and logs.';
  json(response, isRefusal ? error.status : 500, { error: message }, { Connection: 'close' });
}
