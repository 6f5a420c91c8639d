import type { ShippedPageFile, StartOptions } from '../shell.ts';
import type { ByteServer } from './byte-server.ts';
import type { Protocol, Session } from './devtools.ts';

/** Never resolvable, so that no page depends on a network, yet secure enough for worklets and page storage. */
export const ORIGIN = 'https://app.invalid';

export function addressOf(path: string): string {
  return new URL(path, ORIGIN).href;
}

/** What the rules for requests need to know of a window. */
export interface PageOwner {
  readonly address: string;
  readonly microphone: boolean;
  /** Settles when the window may load its page. */
  readonly opened: Promise<void>;
  pageMissing(): void;
}

/** The browser's part of the policy: pages open no windows, and reach the server that carries their bytes. */
function contentPolicy(policy: string, bytesOrigin: string): string {
  const directives = policy
    .split(';')
    .map((directive) => directive.trim().split(/\s+/))
    .filter(([name]) => name);
  const sources = (wanted: string) => directives.find(([name]) => name === wanted)?.slice(1);
  const connect = (sources('connect-src') ?? sources('default-src'))?.filter((source) => source !== "'none'");
  return [
    ...directives.filter(([name]) => name !== 'connect-src'),
    ...(connect ? [['connect-src', ...connect, bytesOrigin]] : []),
    ['sandbox allow-scripts allow-same-origin allow-forms allow-downloads'],
  ]
    .map((directive) => directive.join(' '))
    .join('; ');
}

function findFile(file: StartOptions['file'], url: string): ShippedPageFile | undefined {
  try {
    return file(decodeURIComponent(new URL(url).pathname.slice(1)));
  } catch {
    return undefined; // an address that isn't one
  }
}

/**
 * Answers every request for the app's own address, and keeps each window's top document where it is. `owner` tells
 * whose top document a frame is, if any.
 */
export async function servePages(
  browser: Session,
  file: StartOptions['file'],
  bytes: ByteServer,
  owner: (frameId: string) => PageOwner | undefined,
): Promise<void> {
  browser.on('Fetch.requestPaused', (paused) => {
    answer(paused).catch(() => {}); // the page has gone meanwhile
  });

  async function answer({ requestId, request, resourceType, frameId }: Protocol.Fetch.requestPausedPayload) {
    const [url = ''] = request.url.split('#');
    const window = resourceType === 'Document' ? owner(frameId) : undefined;
    // Files to save come from the byte server, and leave the page where it is.
    if (window && url !== window.address && !url.startsWith(`${bytes.address}/`)) {
      // So does a request that fails in this way.
      await browser.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' });
      return;
    }
    if (!url.startsWith(`${ORIGIN}/`)) {
      await browser.send('Fetch.continueRequest', { requestId });
      return;
    }
    await window?.opened;
    const found = findFile(file, url);
    if (!found) {
      window?.pageMissing();
      await browser.send('Fetch.fulfillRequest', { requestId, responseCode: 404 });
      return;
    }
    const devices = window?.microphone
      ? 'camera=(), display-capture=()'
      : 'microphone=(), camera=(), display-capture=()';
    await browser.send('Fetch.fulfillRequest', {
      requestId,
      responseCode: 200,
      responseHeaders: [
        { name: 'content-type', value: found.type },
        { name: 'cache-control', value: 'no-store' },
        { name: 'content-security-policy', value: contentPolicy(found.policy ?? '', bytes.origin) },
        { name: 'permissions-policy', value: devices },
      ],
      body: Buffer.from(found.bytes).toString('base64'),
    });
  }

  await browser.send('Fetch.enable', {
    patterns: [{ urlPattern: `${ORIGIN}/*` }, { urlPattern: '*', resourceType: 'Document' }],
  });
}
