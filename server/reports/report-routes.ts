/*
 * Takes in uploaded live sessions and answers the owner's questions about them. handleLive picks a
 * route by its path, then checks method and key, and hands over to a function that reads the body
 * or asks the store. Uploads and the question about copies go by `token`, the owner's data by
 * `ownerKey`. A refusal goes through `fail`, which doesn't return, so the code after each check
 * may rely on what was checked.
 */
import type { ServerResponse } from 'node:http';
import { fail } from '../../common/http-error.ts';
import type { StoredCopy } from '../../common/live/session-export.ts';
import { unhurried } from '../../common/node/unhurried.ts';
import { isRecord } from '../../common/record-checks.ts';
import { bears, body, type Call, json } from '../http.ts';
import { assertOwnerPages, sendPageFile } from '../owner-pages.ts';
import type { LiveStore } from './live-store.ts';
import { giftsCsv, summaryCsv } from './report-csv.ts';
import { periodOfDays } from './report-days.ts';
import { areSessionIds, isSessionId } from './upload-checks.ts';

/**
 * In bytes: 67,108,864. The list of ids in tellCopies is read without this allowance.
 */
const MAX_UPLOAD = 64 * 1024 * 1024;
const OWNER_ROUTES = '/api/admin/live/';
const PAGE_FILES: ReadonlyMap<string, string> = new Map([
  ['/admin/bao-cao', 'server/reports/reports.html'],
  ['/admin/reports.js', 'server/reports/reports.js'],
]);

/** Answers a request of the report routes. False: the request is not for them, and its answer is untouched. */
export async function handleLive(
  call: Call,
  store: LiveStore,
  { token, ownerKey }: { token: string; ownerKey: string | undefined },
): Promise<boolean> {
  const { request, response, url } = call;
  // The group takes all that follows, slashes too, and isSessionId then decides. `a:1` is an
  // upload, whereas `a/b` or an escaped `a%3A1` falls through to the routes below.
  const uploadId = /^\/api\/live\/sessions\/(.*)$/.exec(url.pathname)?.[1];
  const page = PAGE_FILES.get(url.pathname);

  if (isSessionId(uploadId)) {
    if (request.method !== 'PUT') fail(405, 'Method not allowed.');
    if (!bears(request, token)) fail(401, 'A valid Bearer token is required.');
    await takeUpload(call, store, uploadId);
  } else if (url.pathname === '/api/live/sessions' && request.method === 'POST') {
    if (!bears(request, token)) fail(401, 'A valid Bearer token is required.');
    await tellCopies(call, store);
  } else if (page && request.method === 'GET') {
    // The page files are sent without asking the caller for a key, since a browser that opens an
    // address sends none. The data behind them do need it.
    assertOwnerPages(ownerKey);
    await sendPageFile(response, page, { images: "'self' data:", forms: "'none'" });
  } else if (url.pathname.startsWith(OWNER_ROUTES)) {
    // Comes before the comparison of keys, so a server without an owner key answers 404 and not
    // 401.
    assertOwnerPages(ownerKey);
    if (!bears(request, ownerKey)) fail(401, 'Cần khóa chủ quản trị.');
    if (request.method !== 'GET') fail(405, 'Method not allowed.');
    await answerOwner(call, store);
  } else {
    return false;
  }
  return true;
}

async function takeUpload({ request, response }: Call, store: LiveStore, sessionId: string): Promise<void> {
  const upload = await body(request, { maxBytes: MAX_UPLOAD, tooLarge: 'Phiên quá lớn.' });
  // Path and body must name the same session, or an upload could replace another one than it
  // addresses. Only what this comparison needs is looked at here.
  const isNamed = isRecord(upload) && isRecord(upload.session) && upload.session.id === sessionId;
  if (!isNamed) fail(400, 'Mã phiên không khớp.');
  json(response, 200, await store.putSession(upload));
}

/** Tells a PC which copies of its sessions there are, so that it sends again what the server has lost. */
async function tellCopies({ request, response }: Call, store: LiveStore): Promise<void> {
  const ids = await body(request);
  if (!areSessionIds(ids)) fail(400, 'Dữ liệu phiên không hợp lệ.');
  const copies: StoredCopy[] = [];
  // An id that isn't stored is left out and is no error: for `a` and `b` with only `a` stored, the
  // answer has one entry.
  for await (const id of unhurried(ids)) {
    const session = store.session(id);
    if (session) copies.push({ id, endedAt: session.ended_at, uploadedAt: session.uploaded_at });
  }
  json(response, 200, copies);
}

async function answerOwner({ response, url }: Call, store: LiveStore): Promise<void> {
  const { pathname, searchParams: query } = url;
  const route = pathname.slice(OWNER_ROUTES.length);
  const period = periodOfDays(query.get('from'), query.get('to'));
  if (route === 'sessions') {
    const room = query.get('room');
    // A room that is no valid id counts as no filter, so all rooms are listed.
    return json(response, 200, {
      sessions: store.listSessions({ ...period, roomId: isSessionId(room) ? room : null }),
    });
  }
  if (route === 'summary.csv') {
    return sendCsv(response, 'tong-hop-dancer.csv', await summaryCsv(await store.periodSummary(period)));
  }
  // `sessions/a%3A1/gifts.csv` gives `a%3A1` and `/gifts.csv`. Without that ending the last group
  // is undefined and the report goes out as JSON.
  const [, encodedId = '', giftList] =
    /^sessions\/([^/]+)(\/gifts\.csv)?$/.exec(route) ?? fail(404, 'Không tìm thấy báo cáo.');
  const { id } = store.session(decoded(encodedId)) ?? fail(404, 'Không tìm thấy phiên.');
  if (giftList) sendCsv(response, `qua-${id.slice(0, 8)}.csv`, await giftsCsv(store.giftRows(id)));
  else json(response, 200, store.sessionReport(id));
}

/** Empty for a malformed one. */
function decoded(segment: string): string {
  try {
    return decodeURIComponent(segment);
  } catch {
    return '';
  }
}

function sendCsv(response: ServerResponse, name: string, text: string): void {
  // The length is counted in bytes, not characters: "Phòng" has 5 letters but takes 6 bytes, and
  // too small a number would cut off the end.
  response.writeHead(200, {
    'Content-Type': 'text/csv; charset=utf-8',
    'Content-Length': Buffer.byteLength(text),
    'Content-Disposition': `attachment; filename="${name}"`,
    'Cache-Control': 'no-store',
  });
  response.end(text);
}
