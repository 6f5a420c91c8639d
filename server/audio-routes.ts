/*
 * Answers the requests that add, send and delete audio files. An upload is checked by its query
 * first, then received into the media folder, and gets its entry in the state from within that
 * step. Sending and deleting both look the file up through findVisibleAsset, so a file the
 * caller's tokens don't open is refused before anything else is told about it. Changes to the list
 * of files go through store.mutate, and their limits are checked in there too.
 */
import { extname } from 'node:path';
import { fail } from '../common/http-error.ts';
import { checkText } from '../common/record-checks.ts';
import { MAX_AUDIO, MIME } from '../common/room/audio-header.ts';
import { json } from './http.ts';
import { type Library, type LibraryCall, route } from './library.ts';
import { TOO_LARGE } from './media-folder.ts';
import { assetIdsOf } from './room-access.ts';
import { publicAsset } from './room-routes.ts';
import { visibleAssetIds } from './room-sessions.ts';
import { MAX_ASSETS, type ServerState, type StoredAsset } from './stored-state.ts';

export const audioRoutes = [
  route('POST', '/api/assets', upload),
  route('GET', '/api/assets/:id/content', sendContent),
  route('HEAD', '/api/assets/:id/content', sendContent),
  route('DELETE', '/api/assets/:id', deleteAsset),
];

async function upload({ request, response, url }: LibraryCall, { store, media }: Library): Promise<void> {
  const name = checkText(url.searchParams.get('name'), 'Audio filename', 160);
  // Beside the separators of paths this refuses the other characters that Windows doesn't allow in
  // filenames.
  if (/[\\/"<>:|?*]/.test(name)) fail(400, 'Use a filename without a path.');
  // extname gives nothing for a name like '.wav', which therefore ends as an unsupported format.
  const extension = extname(name).toLowerCase();
  const mime = MIME.get(extension) ?? fail(415, 'Supported audio formats: WAV, MP3, OGG, FLAC, M4A, MP4.');
  const category = url.searchParams.get('category') || 'effect';
  if (category !== 'music' && category !== 'effect') fail(400, 'Category must be effect or music.');
  // Refuses early what announces itself as too large. A chunked upload has no such header: NaN is
  // never greater, so it goes on to receive.
  if (Number(request.headers['content-length']) > MAX_AUDIO) fail(413, TOO_LARGE);

  const asset = await media.receive(request, extension, async ({ id, size }) => {
    const entry = { id, name, category, size, mime, extension, createdAt: new Date().toISOString() } as const;
    await store.mutate((state) => {
      // Counted in the state being changed, not before the upload, since others may have finished
      // while this one was coming in.
      if (state.assets.length >= MAX_ASSETS) fail(409, 'The library supports at most 10,000 audio files.');
      state.assets = [...state.assets, entry];
    });
    return entry;
  });
  json(response, 201, publicAsset(asset));
}

async function sendContent(call: LibraryCall, library: Library): Promise<void> {
  const { request, response } = call;
  const asset = findVisibleAsset(library.store.current, call, library);
  // Has to come before writeHead: afterwards a missing or changed file could no longer get a
  // status of its own.
  await library.media.check(asset);

  const { range: header } = request.headers;
  const range = header === undefined ? { first: 0, last: asset.size - 1 } : parseRange(header, asset.size);
  if (!range) {
    const headers = { 'Content-Range': `bytes */${asset.size}` };
    json(response, 416, { error: 'Requested byte range is unavailable.' }, headers);
    return;
  }
  const { first, last } = range;
  // The status follows the header, not the extent: 'bytes=0-' covers the whole file and still gets
  // 206. Both ends count, so 8 to 11 is a length of 4.
  response.writeHead(header === undefined ? 200 : 206, {
    'Content-Type': asset.mime,
    'Accept-Ranges': 'bytes',
    'Content-Length': last - first + 1,
    'Cache-Control': 'private, no-store',
    ETag: `"${asset.id}"`,
    ...(header !== undefined && { 'Content-Range': `bytes ${first}-${last}/${asset.size}` }),
  });
  if (request.method === 'HEAD') response.end();
  else await library.media.send(asset, range, response);
}

/** The first and last byte that a `Range` header asks for; none when it can't be served. */
export function parseRange(header: string, size: number): { first: number; last: number } | undefined {
  // The pattern takes one range only. Lists, blanks and other units don't match and leave both
  // parts undefined.
  const [, from, to] = /^bytes=(\d*)-(\d*)$/.exec(header) ?? [];
  if (from === undefined || to === undefined || (!from && !to)) return undefined;
  // Without a start the number is a count from the end: for '-10' and a size of 300, end is 10,
  // first 290 and last 299.
  const end = to ? Number(to) : size - 1;
  const first = from ? Number(from) : Math.max(0, size - end);
  const last = from ? Math.min(end, size - 1) : size - 1;
  // Refuses a start at or behind the end of the file, a reversed range and a count of 0. An empty
  // file has no range to serve, as first can't be below 0.
  const isServed = Number.isSafeInteger(end) && first < size && (from ? end >= first : end > 0);
  return isServed ? { first, last } : undefined;
}

async function deleteAsset(call: LibraryCall, library: Library): Promise<void> {
  const removed = await library.store.mutate((state) => {
    // Looks in the state being changed, so that the checks and the removal rest on the same rooms
    // and files.
    const asset = findVisibleAsset(state, call, library);
    if (state.rooms.some((room) => assetIdsOf(room).includes(asset.id))) {
      fail(409, 'Remove this audio file from every room before deleting it.');
    }
    state.assets = state.assets.filter((other) => other !== asset);
    return asset;
  });
  // The entry goes first: a crash between the two leaves a file too many, never an entry without its file.
  await library.media.remove(removed);
  json(call.response, 200, { ok: true });
}

function findVisibleAsset(
  state: ServerState,
  { id, tokens }: Pick<LibraryCall, 'id' | 'tokens'>,
  { sessions }: Pick<Library, 'sessions'>,
): StoredAsset {
  const asset = state.assets.find((other) => other.id === id) ?? fail(404, 'Audio file not found.');
  if (!visibleAssetIds(state, sessions, tokens).has(id)) fail(423, 'Open the room to access this audio file.');
  return asset;
}
