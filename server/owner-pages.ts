import { readFile } from 'node:fs/promises';
import type { ServerResponse } from 'node:http';
import { fail } from '../common/http-error.ts';
import { shippedFile } from '../common/node/shipped-files.ts';

/** A server without an owner key has none of the owner's pages and routes. */
export function assertOwnerPages(ownerKey: string | undefined): asserts ownerKey is string {
  if (ownerKey === undefined) fail(404, 'Trang quản trị chưa được bật trên máy chủ này.');
}

/** Answers a page of the owner or its script. They hold no data, so they need no key. */
export async function sendPageFile(
  response: ServerResponse,
  file: string,
  allowed: { images: string; forms: string },
): Promise<void> {
  const content = await readFile(shippedFile(file));
  response.writeHead(200, {
    'Content-Type': `${file.endsWith('.js') ? 'text/javascript' : 'text/html'}; charset=utf-8`,
    'Content-Length': content.length,
    'Cache-Control': 'no-store',
    'Content-Security-Policy': [
      "default-src 'none'",
      "script-src 'self'",
      "style-src 'unsafe-inline'",
      "connect-src 'self'",
      `img-src ${allowed.images}`,
      "base-uri 'none'",
      `form-action ${allowed.forms}`,
      "frame-ancestors 'none'",
    ].join('; '),
  });
  response.end(content);
}
