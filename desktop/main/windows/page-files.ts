import { readFileSync } from 'node:fs';
import { extname, posix } from 'node:path';
import { PICTURE_DOMAINS } from '../../../common/live/picture-hosts.ts';
import { shippedFile } from '../../../common/node/shipped-files.ts';
import type { ShippedPageFile } from '../../shell/shell.ts';

export const MAIN_PAGE = 'desktop/window/index.html';
export const FLOATING_PAGE = 'desktop/floating/index.html';

const TYPES: Readonly<Record<string, string>> = {
  '.html': 'text/html; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.webp': 'image/webp',
  '.woff2': 'font/woff2',
};
const FOLDERS = ['desktop/window/', 'desktop/floating/', 'desktop/audio/'];

// Pages show TikTok's pictures of gifts and people, and embed the widget pages that this PC serves to OBS.
const WIDGETS = 'http://127.0.0.1:*';
const POLICY = [
  "default-src 'none'",
  "script-src 'self'",
  "style-src 'self' 'unsafe-inline'",
  "font-src 'self'",
  `img-src 'self' data: blob: ${WIDGETS} ${PICTURE_DOMAINS.map((domain) => `https://*.${domain}`).join(' ')}`,
  "media-src 'self' blob:",
  "connect-src 'self' data: blob:",
  "worker-src 'self' blob:",
  `frame-src ${WIDGETS}`,
  "base-uri 'none'",
  "form-action 'none'",
].join('; ');

/** A file that the app's pages may load, by its path in the source tree. */
export function pageFile(path: string): ShippedPageFile | undefined {
  // Windows would follow a backslash as well, out of the folders below.
  const name = posix.normalize(path.replaceAll('\\', '/')).replace(/^\/+/, '');
  const type = TYPES[extname(name)];
  if (!type || !FOLDERS.some((folder) => name.startsWith(folder))) return undefined;
  try {
    const bytes = readFileSync(shippedFile(name));
    return name.endsWith('.html') ? { type, bytes, policy: POLICY } : { type, bytes };
  } catch {
    return undefined;
  }
}
