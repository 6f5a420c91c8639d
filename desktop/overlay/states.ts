import { isRecord } from '../../common/record-checks.ts';
import { joinSharedStream } from './shared-stream.ts';
import { type Hear, openStream } from './stream.ts';
import type { WidgetState } from './view.ts';

const SOCKET_RETRY_MS = { first: 1000, last: 15_000 };

type Receive = (state: WidgetState) => void;

/**
 * Receives the room's states for as long as the page lives: from the cloud widget service by the socket beside the page,
 * from every other server by an event stream. When the server has new widget files, the page loads itself anew.
 */
export function followStates(receive: Receive): void {
  if (findMeta('tolvrin-ws')) {
    openSocket(receive, SOCKET_RETRY_MS.first);
    return;
  }
  const hear: Hear = ({ type, data }) => {
    if (type === 'build') return checkBuild(data);
    const state = parse(data);
    if (isState(state)) receive(state);
  };
  const lanes = lanesOf(findMeta('tolvrin-lanes'));
  if (lanes.length === 0) joinSharedStream(hear);
  else openStream(hear, lanes[Math.floor(Math.random() * lanes.length)]);
}

function openSocket(receive: Receive, retryMs: number): void {
  const address = new URL('ws', location.href);
  address.protocol = location.protocol === 'https:' ? 'wss:' : 'ws:';
  const socket = new WebSocket(address);
  let wasOpen = false;
  socket.addEventListener('open', () => {
    wasOpen = true;
  });
  socket.addEventListener('message', ({ data }) => {
    const message = parse(data);
    if (!isRecord(message)) return;
    if (message.t === 'state' && isState(message.state)) receive(message.state);
    else if (message.t === 'build') checkBuild(message.id);
  });
  socket.addEventListener('close', () => {
    const { first, last } = SOCKET_RETRY_MS;
    if (wasOpen) setTimeout(() => openSocket(receive, first), first);
    else setTimeout(() => openSocket(receive, Math.min(last, retryMs * 2)), retryMs);
  });
}

let build: unknown;

function checkBuild(id: unknown): void {
  if (build !== undefined && build !== id) location.reload();
  build = id;
}

function findMeta(name: string): HTMLMetaElement | null {
  return document.querySelector(`meta[name="${name}"]`);
}

function lanesOf(meta: HTMLMetaElement | null): string[] {
  return meta?.content.split(',').filter((host) => /^127\.0\.0\.\d{1,3}$/.test(host)) ?? [];
}

/** What a server sends as a state was made by our own live service. */
function isState(value: unknown): value is WidgetState {
  return isRecord(value);
}

function parse(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}
