import type { IncomingMessage, ServerResponse } from 'node:http';
import { isRoomId } from '../../live/ids.ts';
import { HEADERS } from './widget-files.ts';

/** What a widget page asks for under `/w/TOKEN/ROOM`. */
export interface WidgetAddress {
  token: string;
  roomId: string;
  /** The first part after the room: empty for the page, undefined for a link that lacks its last slash. */
  file: string | undefined;
  /** The parts after that. */
  rest: string[];
  /** With its question mark. */
  query: string;
}

/** Null for a request that no widget page makes. The token is still to be checked. */
export function readWidgetAddress({ method, url = '' }: IncomingMessage): WidgetAddress | null {
  const [path = ''] = url.split('?', 1);
  const [, prefix, token = '', roomId, file, ...rest] = path.split('/');
  if (method !== 'GET' || prefix !== 'w' || !isRoomId(roomId)) return null;
  return { token, roomId, file, rest, query: url.slice(path.length) };
}

/** The page's own addresses are relative to the room's folder. */
export function redirectToFolder(response: ServerResponse, { token, roomId, query }: WidgetAddress): void {
  response.writeHead(302, { ...HEADERS, Location: `/w/${token}/${roomId}/${query}` }).end();
}
