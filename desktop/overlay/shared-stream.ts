import { quietly } from '../../common/quietly.ts';
import { type Hear, openStream, type StreamEvent } from './stream.ts';

/*
 * Below HTTP/2, also behind a TLS proxy, a browser opens six connections to a server at most, and all the sources of OBS
 * or LIVE Studio live in one browser. Where the server has no lanes, a room's pages therefore share one stream, which a
 * worker holds for them.
 */

/** The worker tells its pages this often that it lives; it may die with the process of another source. */
const BEAT_MS = 2000;
const SILENCE_LIMIT_MS = 5000;

/** In a page. A worker that falls silent is started anew; while none comes up, the page holds a stream of its own. */
export function joinSharedStream(hear: Hear): void {
  const port = quietly(() => new SharedWorker('overlay.js').port);
  if (!port) {
    openStream(hear);
    return;
  }
  // A worker isn't told that a page has gone.
  const leave = () => {
    removeEventListener('pagehide', leave);
    port.postMessage('leaving');
    port.close();
  };
  addEventListener('pagehide', leave);

  let closeOwn: (() => void) | undefined;
  let silence = setTimeout(() => {
    closeOwn = openStream(hear);
  }, SILENCE_LIMIT_MS);
  port.onmessage = ({ data }: MessageEvent<StreamEvent | null>) => {
    closeOwn?.();
    clearTimeout(silence);
    silence = setTimeout(() => {
      leave();
      joinSharedStream(hear);
    }, SILENCE_LIMIT_MS);
    if (data) hear(data);
  };
}

/** In the worker, of which a browser starts one for each room's folder. */
export function serveSharedStream(): void {
  const pages = new Set<MessagePort>();
  const latest = new Map<StreamEvent['type'], StreamEvent>();
  const tell = (event: StreamEvent | null) => {
    for (const page of pages) page.postMessage(event);
  };
  addEventListener('connect', (connection) => {
    for (const page of (connection as MessageEvent).ports) {
      pages.add(page);
      page.onmessage = () => pages.delete(page);
      for (const event of latest.values()) page.postMessage(event);
    }
  });
  openStream((event) => {
    latest.set(event.type, event);
    tell(event);
  });
  setInterval(() => tell(null), BEAT_MS);
}
