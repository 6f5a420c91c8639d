import { readFile, stat } from 'node:fs/promises';
import { basename, extname } from 'node:path';
import { isDeepStrictEqual } from 'node:util';
import type { StateSnapshot } from '../../../common/bridge.ts';
import { errorMessage } from '../../../common/error-message.ts';
import { MAX_AUDIO } from '../../../common/room/audio-header.ts';
import { roomAssetIds } from '../../../common/room/dancers.ts';
import type { Asset, AssetCategory, LibrarySnapshot, PublicRoom } from '../../../common/room/library.ts';
import type { RoomPatch } from '../../../common/room/room.ts';
import { mapRoomForPublish } from '../../../common/room/room-rules.ts';
import { tr } from '../../../common/texts/i18n.ts';
import { SERVER_EMPTIED, SERVER_ROOM_CHANGED, SERVER_ROOM_DELETED } from '../../../common/texts/long-texts.ts';
import type { ShellWindow } from '../../shell/shell.ts';
import type { ConnectionContext } from '../connection/connection-context.ts';
import type { Connections } from '../connection/connections.ts';
import { validCategory, validId } from '../library/ids.ts';
import type { OverlayRoom } from '../library/import-index.ts';
import { assetBytes, audioFilters } from './audio-loading.ts';
import type { LibrarySync } from './library-sync.ts';
import {
  assertAssetVisible,
  assertNamedRoomOpen,
  assertSelectedRoomOpen,
  assetDigest,
  isImported,
  ROOM_LOCKED,
  readLibrary,
} from './library-view.ts';
import { contentOf, digestOf, isBase } from './room-content.ts';

const UPLOAD_TIMEOUT_MS = 120_000;
/** The longest file name that a server takes. */
const MAX_NAME_LENGTH = 160;

/** Sends this PC's rooms and sounds to the server. A refusal leaves everything here as it was. */
export class Sharing {
  readonly #connections: Connections;
  readonly #sync: LibrarySync;

  constructor(connections: Connections, sync: LibrarySync) {
    this.#connections = connections;
    this.#sync = sync;
  }

  /** Uploads one imported sound into the server's library. */
  async shareAsset(id: unknown): Promise<Asset> {
    const context = this.#connections.current;
    const assetId = validId(id);
    await assertSelectedRoomOpen(context);
    if (!isImported(assetId)) throw new Error('Chọn âm thanh đã nhập trên PC để chia sẻ.');
    const asset = await this.#uploadOnce(context, assetId, await fetchState(context));
    await this.#sync.syncRoom(context).catch(() => {});
    this.#connections.assertCurrent(context);
    return asset;
  }

  /** Sends a room's changes as one, after the sounds that only this PC has. Meanwhile the MC goes on changing the room. */
  async publishRoom(id: unknown): Promise<PublicRoom> {
    const context = this.#connections.current;
    const roomId = validId(id);
    const state = await fetchState(context);
    await this.#makePatch(context, roomId, state);
    // By now the sounds are there: no change has to wait for them.
    const { changes, patch } = await context.edits.run(async () => {
      const made = await this.#makePatch(context, roomId, state);
      // First of all: when the answer gets lost, also with the app, the next share knows its own room by this.
      await context.imports.saveRoom(made.changes);
      return made;
    });
    let room: PublicRoom;
    try {
      room = await context.server.request('PATCH', `/api/rooms/${roomId}`, patch);
    } catch (error) {
      // Another PC was quicker: whether that matters is for the contents to say.
      if (errorMessage(error) === SERVER_ROOM_CHANGED) return this.publishRoom(roomId);
      throw error;
    }
    context.shares.set(roomId, { version: changes.version, ...contentOf(room) });
    try {
      const { rooms } = await this.#sync.syncRoom(context, roomId);
      const isHere = rooms.some(({ id, version }) => id === roomId && version >= room.version);
      if (!isHere) await this.#sync.fetchRoom(context, roomId);
    } catch {
      throw new Error(
        'Đã chia sẻ lên máy chủ nhưng chưa hoàn tất đồng bộ về PC. Bản cục bộ được giữ; thử chia sẻ lại khi có kết nối.',
      );
    }
    await this.#endChanges(context, changes);
    return room;
  }

  /** Takes the server's room in place of this PC's changes, once it has arrived. */
  async discardRoomChanges(id: unknown): Promise<StateSnapshot> {
    const context = this.#connections.current;
    const roomId = validId(id);
    await assertNamedRoomOpen(context, roomId);
    const changes = await context.imports.readRoom(roomId);
    await this.#sync.fetchRoom(context, roomId);
    if (changes && !(await this.#endChanges(context, changes))) throw new Error(SERVER_ROOM_CHANGED);
    return this.#sync.state();
  }

  /** Sends files that the user chooses straight to the server's library. */
  async upload(window: ShellWindow, category: unknown): Promise<Asset[]> {
    const context = this.#connections.current;
    await assertSelectedRoomOpen(context);
    const kind = validCategory(category);
    const title = tr('Thêm âm thanh vào thư viện công ty');
    const paths = await window.pickFiles({ title, filters: audioFilters(), many: true });
    if (paths.length === 0) return [];
    this.#connections.assertCurrent(context);
    const uploaded: Asset[] = [];
    for (const path of paths) {
      const name = basename(path);
      if ((await stat(path)).size > MAX_AUDIO) throw new Error(`${name} vượt quá 100 MB.`);
      const bytes = await readFile(path);
      uploaded.push(await upload(context, { name, category: kind, mime: 'application/octet-stream' }, bytes));
    }
    await this.#sync.syncRoom(context);
    return uploaded;
  }

  /**
   * Ends changes that the server has, or that the MC has dropped. What she has changed since then stays, and false is the
   * answer; but levels alone don't keep the room from following the server.
   */
  #endChanges(context: ConnectionContext, changes: OverlayRoom): Promise<boolean> {
    return context.edits.run(async () => {
      const { id, settings } = changes;
      const now = (await context.imports.readRoom(id)) ?? changes;
      if (now.follows !== 'rest' && contentOf(now).digest !== contentOf(changes).digest) return false;
      if (isDeepStrictEqual(now.settings, settings)) await context.imports.clearRoom(id);
      else await context.imports.saveRoom({ ...now, follows: 'rest' });
      this.#connections.assertCurrent(context);
      await this.#sync.notify(context);
      return true;
    });
  }

  /**
   * What this PC has changed, for the room in `state`. Sounds go first: the imported ones, and those that the server lacks
   * but this PC still has.
   */
  async #makePatch(
    context: ConnectionContext,
    roomId: string,
    state: LibrarySnapshot,
  ): Promise<{ changes: OverlayRoom; patch: RoomPatch }> {
    await assertNamedRoomOpen(context, roomId);
    const edited = await context.imports.readRoom(roomId);
    if (!edited) throw new Error('Phòng chưa có thay đổi cục bộ cần chia sẻ.');
    const target = state.rooms.find((room) => room.id === roomId);
    if (!target) throw new Error(context.sync.error === SERVER_EMPTIED ? SERVER_EMPTIED : SERVER_ROOM_DELETED);
    if (target.locked) throw new Error(ROOM_LOCKED);
    const { version } = target;
    if (edited.follows === 'rest') return { changes: edited, patch: { version, settings: edited.settings } };
    if (!isBase(edited, target)) throw new Error(SERVER_ROOM_CHANGED);
    assertSupported(edited, target, state);

    const listed = new Set(state.assets.map(({ id }) => id));
    const onlyHere = roomAssetIds(edited).filter((id) => isImported(id) || !listed.has(id));
    await assertPresent(context, onlyHere);
    const mapping: Record<string, string> = {};
    for (const id of onlyHere) mapping[id] = (await this.#uploadOnce(context, id, state)).id;
    this.#connections.assertCurrent(context);
    await assertNamedRoomOpen(context, roomId);

    const patch: RoomPatch = { ...mapRoomForPublish(edited, mapping), version };
    const mayReplace = [contentOf(target).digest, digestOf(patch)];
    if (edited.follows === 'levels') delete patch.settings;
    if (!target.dancers) {
      delete patch.dancers;
      delete patch.dancerOptions;
    }
    return { changes: { ...edited, mayReplace }, patch };
  }

  /** Adds the sound to `state`, which tells what the server has. */
  async #uploadOnce(context: ConnectionContext, id: string, state: LibrarySnapshot): Promise<Asset> {
    // First of all: to look through the whole library for each of a thousand sounds would hold up every gift and key.
    const earlier = context.sharedAssets.get(id);
    if (earlier && state.assets.some((asset) => asset.id === earlier.id)) return earlier;

    const assertVisible = async () => {
      const library = await readLibrary(context);
      if (!library) throw new Error('Chưa có thư viện.');
      this.#connections.assertCurrent(context);
      assertAssetVisible(context, library, id);
      return library.assets.find((asset) => asset.id === id);
    };
    const record = await assertVisible();
    if (!record) throw new Error('Không tìm thấy âm thanh cục bộ.');
    const sharedIds = await context.imports.sharedIds(id);
    const sent = state.assets.find((asset) => sharedIds.includes(asset.id));
    if (sent && (await isKept(context, sent))) {
      context.sharedAssets.set(id, sent);
      return sent;
    }

    const bytes = await assetBytes(context, id);
    await assertVisible();
    const asset = await upload(context, record, bytes);
    context.sharedAssets.set(id, asset);
    state.assets.push(asset);
    // Where that fails it is sent again after a restart.
    await context.imports.keepSharedId(id, asset.id).catch(() => {});
    // Where that fails it is downloaded with its room.
    await context.library.keepSent(asset, bytes).catch(() => {});
    return asset;
  }
}

/** Refuses to share a room with sounds that neither the server nor this PC has, and names them all. */
async function assertPresent(context: ConnectionContext, ids: readonly string[]): Promise<void> {
  const digests = await Promise.all(ids.map((id) => assetDigest(context, id)));
  const lost = ids.filter((_, index) => digests[index] === null);
  if (lost.length === 0) return;
  const assets = (await readLibrary(context))?.assets ?? [];
  const names = lost.map((id) => `“${assets.find((asset) => asset.id === id)?.name ?? id}”`);
  throw new Error(
    `Chưa chia sẻ được phòng: PC này thiếu tệp của ${names.join(', ')}. Hãy nhập lại tệp gốc rồi thay vào phòng, hoặc gỡ ra.`,
  );
}

/** False for a sound that the server lists and has lost: to send it again is what mends its rooms. */
function isKept({ server }: ConnectionContext, { id }: Asset): Promise<boolean> {
  return server.request('HEAD', `/api/assets/${id}/content`).then(
    () => true,
    () => false,
  );
}

/** What the server has now. A large library comes again only when it isn't the one that the last sync has brought. */
function fetchState({ server, sync: { chain, answers } }: ConnectionContext): Promise<LibrarySnapshot> {
  return chain.run(async () => {
    const answer = await server.requestStream('/api/state', { timeoutMs: 15_000, knownTag: answers.tag });
    const state = await answers.read(answer);
    return { ...state, assets: [...state.assets] };
  });
}

function upload(
  { server }: ConnectionContext,
  { name, category, mime }: { name: string; category: AssetCategory; mime: string },
  bytes: Uint8Array,
): Promise<Asset> {
  const query = `name=${encodeURIComponent(shortName(name))}&category=${category}`;
  const options = { timeoutMs: UPLOAD_TIMEOUT_MS, headers: { 'Content-Type': mime } };
  return server.request('POST', `/api/assets?${query}`, bytes, options);
}

/** A name that the server takes, its extension kept. */
export function shortName(name: string): string {
  const extension = extname(name);
  const stem = name.slice(0, name.length - extension.length).slice(0, MAX_NAME_LENGTH - extension.length);
  return (stem + extension).toWellFormed();
}

/** Refuses to share what a server of an older version would drop. */
function assertSupported(edited: OverlayRoom, target: PublicRoom, { capabilities }: LibrarySnapshot): void {
  const dancers = edited.dancers ?? [];
  if (!target.dancers && dancers.length > 0) {
    throw new Error(
      'Máy chủ công ty chưa hỗ trợ bảng Dancer. Hãy cập nhật máy chủ lên bản 0.6 trước khi chia sẻ. Nhạc và cấu hình trên PC vẫn được giữ.',
    );
  }
  if (capabilities?.musicBoards !== 1 && dancers.some(({ kind, listNames }) => kind || listNames)) {
    throw new Error(
      'Máy chủ chưa hỗ trợ bảng nhạc chung và tên tab tùy chỉnh. Cập nhật máy chủ lên 0.6.1 trước khi chia sẻ; nhạc và cấu hình trên PC được giữ.',
    );
  }
  if (capabilities?.roomAppearance !== 1 && edited.appearance) {
    throw new Error(
      'Cập nhật máy chủ lên Tolvrin 0.6.4 để chia sẻ màu riêng của phòng. Tên, màu và nhạc trên PC được giữ.',
    );
  }
}
