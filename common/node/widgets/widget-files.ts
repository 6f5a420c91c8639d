import { createHash } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import type { OutgoingHttpHeaders, ServerResponse } from 'node:http';
import { join } from 'node:path';

/** On every answer to a widget page, refusals included. */
export const HEADERS = {
  'Cache-Control': 'no-store',
  'X-Content-Type-Options': 'nosniff',
  'Referrer-Policy': 'no-referrer',
  'Content-Security-Policy':
    "default-src 'none'; script-src 'self'; style-src 'self'; connect-src 'self'; img-src 'self' data:; media-src 'self'; base-uri 'none'; form-action 'none'",
};

/** For a picture that is asked for by its content. */
export const KEEP_FOR_GOOD = { 'Cache-Control': 'max-age=31536000, immutable' };

/** The widget files by their address beside the page, which itself has none. */
const FILES: ReadonlyMap<string, { name: string; type: string }> = new Map([
  ['', { name: 'overlay.html', type: 'text/html; charset=utf-8' }],
  ['overlay.js', { name: 'overlay.js', type: 'text/javascript; charset=utf-8' }],
  ['overlay.css', { name: 'overlay.css', type: 'text/css; charset=utf-8' }],
  ['fx-khoi.webm', { name: 'fx-khoi.webm', type: 'video/webm' }],
  ['fx-phale.webm', { name: 'fx-phale.webm', type: 'video/webm' }],
]);

export const WIDGET_FILE_NAMES = Array.from(FILES.values(), ({ name }) => name);

/** Changes with the widget files: a page that hears of another one than before loads itself anew. */
export async function readBuildId(dir: string): Promise<string> {
  const hash = createHash('sha1');
  for (const name of WIDGET_FILE_NAMES) {
    hash.update(await readFile(join(dir, name)).catch(() => ''));
  }
  return hash.digest('hex').slice(0, 16);
}

export interface WidgetFileRequest {
  /** The file's address beside the page. */
  address: string;
  range: string | undefined;
  /** Addresses that the page may open its event stream on, in place of its own, and their port. */
  lanes?: readonly string[];
  port?: number | null;
}

export async function sendWidgetFile(
  response: ServerResponse,
  dir: string,
  { address, range, lanes = [], port }: WidgetFileRequest,
): Promise<void> {
  const file = FILES.get(address);
  if (!file) return refuse(response, 404);
  const bytes = await readFile(join(dir, file.name)).catch(() => null);
  if (!bytes) return refuse(response, 500);
  const headers = { ...HEADERS, 'Content-Type': file.type };
  if (file.type === 'video/webm') {
    sendClip(response, bytes, range, headers);
  } else if (address || lanes.length === 0) {
    response.writeHead(200, headers).end(bytes);
  } else {
    const origins = lanes.map((lane) => ` http://${lane}:${port}`).join('');
    const policy = HEADERS['Content-Security-Policy'].replace("connect-src 'self'", `$&${origins}`);
    const meta = `<meta name="tolvrin-lanes" content="${lanes}">\n`;
    response
      .writeHead(200, { ...headers, 'Content-Security-Policy': policy })
      .end(bytes.toString().replace('</head>', `${meta}$&`));
  }
}

/** Answers with a clip, whole or the one range of bytes that was asked for. It never changes within a build. */
function sendClip(
  response: ServerResponse,
  bytes: Uint8Array,
  range: string | undefined,
  baseHeaders: OutgoingHttpHeaders,
): void {
  const size = bytes.length;
  const headers = { ...baseHeaders, 'Accept-Ranges': 'bytes', 'Cache-Control': 'max-age=86400' };
  const [, first = '', last = ''] = /^bytes=(\d*)-(\d*)$/.exec(range ?? '') ?? [];
  if (!first && !last) {
    response.writeHead(200, { ...headers, 'Content-Length': size }).end(bytes);
    return;
  }

  const start = first ? Number(first) : Math.max(0, size - Number(last));
  const end = first && last ? Math.min(Number(last), size - 1) : size - 1;
  if (start >= size || start > end) {
    response.writeHead(416, { ...HEADERS, 'Content-Range': `bytes */${size}` }).end();
    return;
  }
  response
    .writeHead(206, {
      ...headers,
      'Content-Range': `bytes ${start}-${end}/${size}`,
      'Content-Length': end - start + 1,
    })
    .end(bytes.subarray(start, end + 1));
}

/** Says nothing about the reason: a wrong token looks like any unknown address. */
export function refuse(response: ServerResponse, status: 404 | 500): void {
  response.writeHead(status, HEADERS).end();
}
