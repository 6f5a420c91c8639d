/*
 * Answers for the list of rooms and for making, changing and deleting one. Changes run inside
 * `store.mutate`, where the checks look at the same state that is then changed, and the reply
 * follows once it has resolved. The state answer is put together from ready-made JSON texts, and
 * their digests give the tag that spares a client what it already holds.
 */
import { createHash } from 'node:crypto';
import { fail } from '../common/http-error.ts';
import { unhurried } from '../common/node/unhurried.ts';
import { perRecord } from '../common/per-record.ts';
import { checkObject, checkText } from '../common/record-checks.ts';
import type { Capabilities } from '../common/room/library.ts';
import { makeRoom, validateRoomPatch } from '../common/room/room-rules.ts';
import { body, json, jsonPieces } from './http.ts';
import { findRoom, type Library, type LibraryCall, replaceRoom, route } from './library.ts';
import { publicRoom, type StoredRoom } from './room-access.ts';
import { visibleAssetIds } from './room-sessions.ts';
import { MAX_ROOMS, type StoredAsset } from './stored-state.ts';

/** What this server can keep of a room; a PC shares nothing that its server would lose. */
const CAPABILITIES: Capabilities = { roomPasswords: 1, musicBoards: 1, roomAppearance: 1 };

export const stateRoute = route('GET', '/api/state', sendState);

export const roomRoutes = [
  route('POST', '/api/rooms', createRoom),
  route('PATCH', '/api/rooms/:id', changeRoom),
  route('DELETE', '/api/rooms/:id', deleteRoom),
];

// Every PC asks for this answer each 15 s, and it can be large: the text of a room or list is made once for all of them,
// and a PC that names the answer it holds gets it again only when it has changed.
const openRoomText = perRecord((room: StoredRoom) => taggedText(publicRoom(room)));
/**
 * Kept apart from the open text, since the same room can be open to one caller and locked to
 * another at the same time.
 */
const lockedRoomText = perRecord((room: StoredRoom) => taggedText(publicRoom(room, false)));
const assetsText = perRecord((assets: readonly StoredAsset[]) => taggedText(assets.map(publicAsset)));

interface TaggedText {
  readonly text: Buffer;
  /**
   * Lets the tag of a whole answer be computed from 32 bytes a part instead of hashing the large
   * texts again.
   */
  readonly digest: Buffer;
}

function taggedText(value: unknown): TaggedText {
  const text = Buffer.from(JSON.stringify(value));
  return { text, digest: createHash('sha256').update(text).digest() };
}

/** An audio file as clients see it. */
export function publicAsset({ extension: _, ...asset }: StoredAsset) {
  return asset;
}

async function sendState({ request, response, tokens }: LibraryCall, { store, sessions }: Library): Promise<void> {
  // Taken once, because the loop below waits in between: rooms, files and revision should come
  // from the same state object.
  const state = store.current;
  const rooms: TaggedText[] = [];
  // The first answer makes every room's text, which takes a second for a hundred full ones.
  for await (const room of unhurried(state.rooms)) {
    rooms.push(sessions.allowed(room, tokens) ? openRoomText(room) : lockedRoomText(room));
  }
  const visible = visibleAssetIds(state, sessions, tokens);
  // When nothing is withheld the stored list itself is passed on, not an equal copy, so that those
  // callers share one finished text.
  const assets = visible.size === state.assets.length ? state.assets : state.assets.filter(({ id }) => visible.has(id));
  const sounds = assetsText(assets);
  // Without its opening brace this reads `"revision":4,"capabilities":{…}}` and so closes the
  // object that the first piece opens.
  const rest = JSON.stringify({ revision: state.revision, capabilities: CAPABILITIES }).slice(1);

  // The revision is part of the tag, so a new revision alone makes a new tag. Locked and open
  // texts have different digests, so callers with different sessions get different tags.
  const hash = createHash('sha256').update(rest).update(sounds.digest);
  for (const { digest } of rooms) hash.update(digest);
  const tag = `"${hash.digest('base64url')}"`;
  // Compared as a whole string: a list of tags or a weak one does not match and gets the full
  // answer.
  if (request.headers['if-none-match'] === tag) {
    response.writeHead(304, { ETag: tag, 'Cache-Control': 'no-store' }).end();
    return;
  }
  // Puts a comma before each room but the first, so two rooms give text, comma, text.
  const roomTexts = rooms.flatMap(({ text }, index) => (index > 0 ? [COMMA, text] : [text]));
  const pieces = [
    Buffer.from('{"rooms":['),
    ...roomTexts,
    Buffer.from('],"assets":'),
    sounds.text,
    COMMA,
    Buffer.from(rest),
  ];
  jsonPieces(response, 200, pieces, { ETag: tag });
}

const COMMA = Buffer.from(',');

async function createRoom({ request, response }: LibraryCall, { store }: Library): Promise<void> {
  const { name } = checkObject(await body(request), ['name']);
  const room = makeRoom(checkText(name, 'Room name', 80));
  await store.mutate((state) => {
    // Checked in the same step that adds the room: with 99 rooms one more fits, with 100 none.
    if (state.rooms.length >= MAX_ROOMS) fail(409, `The server supports at most ${MAX_ROOMS} rooms.`);
    // A new array instead of a push, because `sendState` may still be walking through the old one.
    state.rooms = [...state.rooms, room];
  });
  json(response, 201, publicRoom(room));
}

async function changeRoom({ request, response, id, tokens }: LibraryCall, { store, sessions }: Library): Promise<void> {
  // Read before the mutation begins, so a slow upload does not keep the store waiting.
  const patch = await body(request);
  const changed = await store.mutate((state) => {
    const room = findRoom(state.rooms, id);
    // Comes before the patch is looked at, so a caller without a session hears that the room is
    // locked and nothing about its version.
    sessions.require(room, tokens);
    // Only files this caller can see count as known; otherwise an id from a locked room could be
    // put into an open one and so be uncovered.
    const visible = visibleAssetIds(state, sessions, tokens);
    const result = validateRoomPatch(
      room,
      patch,
      state.assets.filter((asset) => visible.has(asset.id)),
    );
    state.rooms = replaceRoom(state.rooms, result);
    return result;
  });
  // The caller has just passed `require`, so the open form is right, and the text made here serves
  // the next state answers too.
  jsonPieces(response, 200, [openRoomText(changed).text]);
}

async function deleteRoom({ response, id, tokens }: LibraryCall, { store, sessions }: Library): Promise<void> {
  await store.mutate((state) => {
    // An unknown room gives 404 and a locked one 423 before the count matters, so a single locked
    // room is refused for its lock.
    sessions.require(findRoom(state.rooms, id), tokens);
    if (state.rooms.length === 1) fail(409, 'The final room cannot be deleted.');
    state.rooms = state.rooms.filter((room) => room.id !== id);
  });
  json(response, 200, { ok: true });
}
