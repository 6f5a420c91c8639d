import type { ShownRoom } from '../../../common/bridge.ts';
import { roomAssetIds } from '../../../common/dancers.ts';
import type { Asset } from '../../../common/library.ts';
import { validateRoomPatch } from '../../../common/room-rules.ts';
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
  isImported,
  type MergedLibrary,
  mergeLibrary,
  readLibrary,
} from './library-view.ts';

const METHODS = ['GET', 'POST', 'PATCH', 'DELETE'];
/** What the main window may ask of the server itself. Opening rooms has operations of its own. */
const WINDOW_ROUTE = /^\/api\/(state|rooms(\/[\w-]{1,100})?|assets(\/[\w-]{1,100}(\/content)?)?(\?[^#]*)?)$/;

export function validateApi(method: unknown, route: unknown): asserts route is string {
  const isAllowed =
    METHODS.includes(String(method)) && typeof route === 'string' && route.length <= 4096 && WINDOW_ROUTE.test(route);
  if (!isAllowed) throw new Error('Yêu cầu không hợp lệ.');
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
  async request(method: unknown, route: unknown, body: unknown): Promise<unknown> {
    if (typeof method !== 'string' || !METHODS.includes(method)) throw new Error('Phương thức không hợp lệ.');
    validateApi(method, route);
    const context = this.#connections.current;
    const roomId = /^\/api\/rooms\/([\w-]+)$/.exec(route)?.[1];
    if (method === 'PATCH' && roomId) return this.saveLocalRoom(context, roomId, body);
    if (method === 'GET') return context.server.request(method, route);

    await assertSelectedRoomOpen(context);
    const answer = await context.server.request(method, route, body ?? undefined);
    if (method === 'DELETE' && roomId) await context.imports.clearRoom(roomId);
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
      const room = library.rooms.find((candidate) => candidate.id === roomId);
      assertRoomOpen(context, room);

      const isVisible = assetVisibility(context, library);
      const changed = validateRoomPatch(
        room,
        patch,
        library.assets.filter((asset) => isVisible(asset.id)),
      );
      const edited: OverlayRoom = { ...changed, localOnly: true, baseVersion: room.baseVersion ?? room.version };
      edited.localAssetMetadata = await this.#keepAudio(context, library, edited);

      this.#connections.assertCurrent(context);
      const now = await readLibrary(context);
      assertRoomOpen(
        context,
        now?.rooms.find((candidate) => candidate.id === roomId),
      );
      if (now) assertAllVisible(context, now, edited);
      await context.imports.saveRoom(edited);
      await this.#sync.notify(context);
      const { localAssetMetadata: _, ...shown } = edited;
      return shown;
    });
  }

  /** Makes every sound of a room present on this PC; answers the server's records of those that it lists. */
  async #keepAudio(context: ConnectionContext, library: MergedLibrary, room: OverlayRoom): Promise<Asset[]> {
    const ids = roomAssetIds(room);
    const imported = await Promise.all(ids.filter(isImported).map((id) => assetDigest(context, id)));
    if (imported.includes(null)) throw new Error(MISSING_IMPORT);
    const records = new Map(library.assets.map((asset) => [asset.id, asset]));
    const fromServer = ids.flatMap((id) => (isImported(id) ? [] : (records.get(id) ?? [])));
    await context.library.cacheAssets(fromServer);
    return fromServer;
  }
}

export const MISSING_IMPORT = 'Bản âm thanh cục bộ bị thiếu hoặc hỏng. Hãy nhập lại tệp gốc.';

/** A room may have been locked while its sounds were fetched. */
function assertAllVisible(context: ConnectionContext, library: MergedLibrary, room: OverlayRoom): void {
  if (roomAssetIds(room).every(assetVisibility(context, library))) return;
  throw new Error('Nhập mật khẩu để mở phòng chứa âm thanh này.');
}
