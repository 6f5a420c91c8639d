import type { ShownRoom } from '../../../common/bridge.ts';
import { fail } from '../../../common/http-error.ts';
import { hasOnly, isRecord } from '../../../common/record-checks.ts';
import { roomAssetIds } from '../../../common/room/dancers.ts';
import type { Asset } from '../../../common/room/library.ts';
import { STALE_ROOM, validateRoomPatch } from '../../../common/room/room-rules.ts';
import { assetIdsOf } from '../../../server/room-access.ts';
import type { ConnectionContext } from '../connection/connection-context.ts';
import type { Connections } from '../connection/connections.ts';
import { validId } from '../library/ids.ts';
import type { OverlayRoom } from '../library/import-index.ts';
import type { LibrarySync } from './library-sync.ts';
import {
  assertRoomOpen,
  assertSelectedRoomOpen,
  assetDigest,
  assetVisibility,
  findIn,
  HIDDEN_ASSET,
  isImported,
  type MergedLibrary,
  MISSING_IMPORT,
  mergeLibrary,
} from './library-view.ts';
import { contentOf } from './room-content.ts';

const METHODS = ['GET', 'POST', 'PATCH', 'DELETE'];
/** What the main window may ask of the server itself. Opening rooms has operations of its own. */
const WINDOW_ROUTE = /^\/api\/(state|rooms(\/[\w-]{1,100})?|assets(\/[\w-]{1,100}(\/content)?)?(\?[^#]*)?)$/;

function readRequest(method: unknown, route: unknown): { method: string; route: string } {
  if (typeof method !== 'string' || !METHODS.includes(method)) throw new Error('Phương thức không hợp lệ.');
  if (typeof route !== 'string' || route.length > 4096 || !WINDOW_ROUTE.test(route)) {
    throw new Error('Yêu cầu không hợp lệ.');
  }
  return { method, route };
}

/** The main window's changes. Those of a room stay on this PC until they are shared; all others go to the server. */
export class RoomEdits {
  readonly #connections: Connections;
  readonly #sync: LibrarySync;

  constructor(connections: Connections, sync: LibrarySync) {
    this.#connections = connections;
    this.#sync = sync;
  }

  /** The bridge's `api`. */
  async request(wantedMethod: unknown, wantedRoute: unknown, body: unknown): Promise<unknown> {
    const { method, route } = readRequest(wantedMethod, wantedRoute);
    const context = this.#connections.current;
    const roomId = /^\/api\/rooms\/([\w-]+)$/.exec(route)?.[1];
    if (method === 'PATCH' && roomId) return this.saveLocalRoom(context, roomId, body);
    if (method === 'GET') return context.server.request(method, route);

    await assertSelectedRoomOpen(context);
    const answer = await context.server.request(method, route, body ?? undefined);
    // In its turn: a change that is still being kept would bring the room back.
    if (method === 'DELETE' && roomId) await context.edits.run(() => context.imports.clearRoom(roomId));
    await this.#sync.syncRoom(context);
    this.#connections.assertCurrent(context);
    return answer;
  }

  /** Applies a change to a room under the server's own rules, and keeps the result on this PC. */
  saveLocalRoom(context: ConnectionContext, id: unknown, patch: unknown): Promise<ShownRoom> {
    const roomId = validId(id);
    return context.edits.run(async () => {
      const state = await context.library.readState();
      if (!state) throw new Error('Chưa có bản cấu hình phòng trên PC.');
      const library = await mergeLibrary(context, state);
      const room = findIn(library, roomId);
      assertRoomOpen(context, room);

      const isVisible = assetVisibility(context, library);
      const change = meantFor(context, room, patch);
      const changed = validateRoomPatch(
        room,
        change,
        library.assets.filter((asset) => isVisible(asset.id)),
      );
      const edited: ShownRoom = { ...changed, localOnly: true, baseVersion: room.baseVersion ?? room.version };
      const notes = notesOn(room, await context.imports.readRoom(roomId), change);
      const assetIds = roomAssetIds(edited);
      const before = new Set(assetIdsOf(room));
      await obtainSounds(
        context,
        library,
        assetIds.filter((assetId) => !before.has(assetId)),
      );

      // It may have been locked while its sounds were fetched.
      this.#connections.assertCurrent(context);
      const now = await mergeLibrary(context, (await context.library.readState()) ?? state);
      assertRoomOpen(context, findIn(now, roomId));
      if (!assetIds.every(assetVisibility(context, now))) throw new Error(HIDDEN_ASSET);
      const localAssetMetadata = recordsOf(library, assetIds);
      await context.imports.saveRoom({ ...edited, localAssetMetadata, ...notes });
      await this.#sync.notify(context);
      return edited;
    });
  }
}

/** The change as the room takes it; refused when the window made it from another one than this. */
function meantFor({ shares, sharedAssets }: ConnectionContext, room: ShownRoom, patch: unknown): unknown {
  if (!isRecord(patch)) return patch;
  const { baseVersion = room.baseVersion ?? null, ...change } = patch;
  // A fader that is moved while another PC shares the room stays where it is.
  if (partBeside(change) === 'rest') return { ...change, version: room.version };
  const share = shares.get(room.id);
  if (share && !room.localOnly && change.version === share.version && contentOf(room).digest === share.digest) {
    // It was made before the room was shared, and names the version and the sounds that the room had then.
    const used = new Set(assetIdsOf(room));
    const ids = [...sharedAssets].map(([here, { id }]) => [here, id] as const).filter(([, id]) => used.has(id));
    return renamed({ ...change, version: room.version }, new Map(ids));
  }
  // This PC's changes count on from the server's version: the number alone may be that of either room.
  if (baseVersion !== (room.baseVersion ?? null)) fail(409, STALE_ROOM);
  return change;
}

/** What a change of the room leaves alone and may replace, with the changes before it. */
function notesOn(
  room: ShownRoom,
  earlier: OverlayRoom | null,
  change: unknown,
): Pick<OverlayRoom, 'follows' | 'mayReplace'> {
  const untouched = partBeside(change);
  if (earlier && earlier.follows !== 'rest') {
    const { follows, mayReplace } = earlier;
    return { ...(mayReplace && { mayReplace }), ...(follows && follows === untouched && { follows }) };
  }
  // Levels replace nothing.
  if (untouched === 'rest') return { follows: untouched };
  const mayReplace = [contentOf(room).digest];
  return untouched && !earlier ? { mayReplace, follows: untouched } : { mayReplace };
}

/** The part of a room that a change leaves alone. */
function partBeside(change: unknown): OverlayRoom['follows'] {
  if (!isRecord(change) || !('settings' in change)) return 'levels';
  return hasOnly(change, ['version', 'settings']) ? 'rest' : undefined;
}

/** Plain data with other ids, be they values or the names of members. */
function renamed(value: unknown, ids: ReadonlyMap<unknown, string>): unknown {
  if (Array.isArray(value)) return value.map((item) => renamed(item, ids));
  if (!isRecord(value)) return ids.get(value) ?? value;
  return Object.fromEntries(Object.entries(value).map(([name, item]) => [ids.get(name) ?? name, renamed(item, ids)]));
}

/**
 * Makes sounds present on this PC. Only those that a change brings into the room: one that the room has lost must not keep
 * the MC from changing it, nor from taking that very sound out.
 */
async function obtainSounds(context: ConnectionContext, library: MergedLibrary, ids: readonly string[]): Promise<void> {
  const imported = await Promise.all(ids.filter(isImported).map((id) => assetDigest(context, id)));
  if (imported.includes(null)) throw new Error(MISSING_IMPORT);
  await context.library.cacheAssets(recordsOf(library, ids));
}

/** The server's records of those sounds that it lists. */
function recordsOf({ assets }: MergedLibrary, ids: readonly string[]): Asset[] {
  const records = new Map(assets.map((asset) => [asset.id, asset]));
  return ids.flatMap((id) => (isImported(id) ? [] : (records.get(id) ?? [])));
}
