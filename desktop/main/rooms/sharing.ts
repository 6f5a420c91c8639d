import { readFile, stat } from 'node:fs/promises';
import { basename, extname } from 'node:path';
import { isDeepStrictEqual } from 'node:util';
import type { StateSnapshot } from '../../../common/bridge.ts';
import { MAX_AUDIO } from '../../../common/room/audio-header.ts';
import { roomAssetIds } from '../../../common/room/dancers.ts';
import type { Asset, AssetCategory, LibrarySnapshot, PublicRoom } from '../../../common/room/library.ts';
import type { RoomPatch } from '../../../common/room/room.ts';
import { mapRoomForPublish } from '../../../common/room/room-rules.ts';
import { tr } from '../../../common/texts/i18n.ts';
import { SERVER_ROOM_CHANGED } from '../../../common/texts/long-texts.ts';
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
  readLibrary,
} from './library-view.ts';
import { digestOf } from './room-content.ts';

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
    return context.edits.run(async () => {
      if (!isImported(assetId)) throw new Error('Chọn âm thanh đã nhập trên PC để chia sẻ.');
      const asset = await this.#uploadOnce(context, assetId, await fetchState(context));
      await this.#sync.syncRoom(context).catch(() => {});
      this.#connections.assertCurrent(context);
      return asset;
    });
  }

  /** Sends a room's changes as one, after the sounds that only this PC has. */
  async publishRoom(id: unknown): Promise<PublicRoom> {
    const context = this.#connections.current;
    const roomId = validId(id);
    return context.edits.run(() => this.#publish(context, roomId));
  }

  /** Takes the server's room in place of this PC's changes, once it has arrived. */
  async discardRoomChanges(id: unknown): Promise<StateSnapshot> {
    const context = this.#connections.current;
    const roomId = validId(id);
    await context.edits.run(async () => {
      await assertNamedRoomOpen(context, roomId);
      await this.#sync.fetchRoom(context, roomId);
      await this.#dropChanges(context, roomId);
    });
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

  async #publish(context: ConnectionContext, roomId: string): Promise<PublicRoom> {
    await assertNamedRoomOpen(context, roomId);
    const edited = await context.imports.readRoom(roomId);
    if (!edited) throw new Error('Phòng chưa có thay đổi cục bộ cần chia sẻ.');
    const state = await fetchState(context);
    if (await context.library.isRestored(state)) await this.#sync.syncRoom(context, roomId);
    const target = state.rooms.find((room) => room.id === roomId);
    if (!target) throw new Error('Phòng đã bị xóa trên máy chủ. Bản lưu trên PC vẫn được giữ.');
    const isBase =
      target.version === (edited.baseVersion ?? edited.version) &&
      (!(await context.library.wasRestored()) || isKnown(edited, target));
    if (!isBase) return this.#shareOnto(context, edited);
    assertSupported(edited, target, state);

    const patch = await this.#makePatch(context, edited, state);
    const knownContents = [digestOf(mapRoomForPublish(target)), digestOf(patch)];
    if (!target.dancers) {
      delete patch.dancers;
      delete patch.dancerOptions;
    }
    this.#connections.assertCurrent(context);
    await assertNamedRoomOpen(context, roomId);
    // First of all: when the answer gets lost, also with the app, the next share knows its own room by this.
    await context.imports.saveRoom({ ...edited, knownContents });
    const room = await context.server.request<PublicRoom>('PATCH', `/api/rooms/${roomId}`, patch);
    try {
      // At once: the sync may take minutes, and an app that ends meanwhile would take this version for another PC's.
      await this.#rebase(context, edited, room);
      await this.#sync.fetchRoom(context, roomId);
    } catch {
      throw new Error(
        'Đã chia sẻ lên máy chủ nhưng chưa hoàn tất đồng bộ về PC. Bản cục bộ được giữ; thử chia sẻ lại khi có kết nối.',
      );
    }
    await this.#endChanges(context, edited, room);
    return room;
  }

  /**
   * The server's room has another version than the one that the changes began with. It may still hold nothing that they
   * don't know: what this PC has sent, when only the answer was lost, or what they began with, on a server that was put back.
   */
  async #shareOnto(context: ConnectionContext, edited: OverlayRoom): Promise<PublicRoom> {
    const state = await this.#sync.fetchRoom(context, edited.id);
    const room = state.rooms.find(({ id }) => id === edited.id);
    if (!room) throw new Error(SERVER_ROOM_CHANGED);
    if (isDeepStrictEqual(await contentOf(context, room), await contentOf(context, edited))) {
      await this.#endChanges(context, edited, room);
      return room;
    }
    if (!isKnown(edited, room)) throw new Error(SERVER_ROOM_CHANGED);
    await this.#rebase(context, edited, room);
    return this.#publish(context, edited.id);
  }

  /** Takes the changes as begun with what is now the server's room. */
  async #rebase(context: ConnectionContext, edited: OverlayRoom, room: PublicRoom): Promise<void> {
    const knownContents = [digestOf(mapRoomForPublish(room))];
    await context.imports.saveRoom({ ...edited, baseVersion: room.version, knownContents });
  }

  /** The server has all of a room's changes. One that the MC makes at this moment still names the version they had. */
  async #endChanges(context: ConnectionContext, edited: OverlayRoom, room: PublicRoom): Promise<void> {
    context.sharedVersions.set(room.id, { from: edited.version, to: room.version });
    await this.#dropChanges(context, room.id);
  }

  async #dropChanges(context: ConnectionContext, roomId: string): Promise<void> {
    await context.imports.clearRoom(roomId);
    this.#connections.assertCurrent(context);
    await this.#sync.notify(context);
  }

  /** Sounds go first: the imported ones, and those that the server no longer has but this PC still does. */
  async #makePatch(context: ConnectionContext, edited: OverlayRoom, state: LibrarySnapshot): Promise<RoomPatch> {
    const listed = new Set(state.assets.map(({ id }) => id));
    const onlyHere = roomAssetIds(edited).filter((id) => isImported(id) || !listed.has(id));
    await assertPresent(context, onlyHere);
    const mapping: Record<string, string> = {};
    for (const id of onlyHere) mapping[id] = (await this.#uploadOnce(context, id, state)).id;
    return mapRoomForPublish(edited, mapping);
  }

  async #uploadOnce(context: ConnectionContext, id: string, state: LibrarySnapshot): Promise<Asset> {
    const assertVisible = async () => {
      const library = await readLibrary(context);
      if (!library) throw new Error('Chưa có thư viện.');
      this.#connections.assertCurrent(context);
      assertAssetVisible(context, library, id);
      return library.assets.find((asset) => asset.id === id);
    };
    const record = await assertVisible();
    if (!record) throw new Error('Không tìm thấy âm thanh cục bộ.');
    const earlier = context.sharedAssets.get(id);
    if (earlier && state.assets.some((asset) => asset.id === earlier.id)) return earlier;

    const bytes = await assetBytes(context, id);
    await assertVisible();
    const asset = await upload(context, record, bytes);
    context.sharedAssets.set(id, asset);
    return asset;
  }
}

function isKnown({ knownContents = [] }: OverlayRoom, room: PublicRoom): boolean {
  return knownContents.includes(digestOf(mapRoomForPublish(room)));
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

function fetchState({ server }: ConnectionContext): Promise<LibrarySnapshot> {
  return server.request('GET', '/api/state');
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

/** All that a share of the room would change, each sound named by its content. */
async function contentOf(context: ConnectionContext, room: PublicRoom): Promise<Omit<RoomPatch, 'version'>> {
  const digests: Record<string, string> = {};
  for (const id of roomAssetIds(room)) digests[id] = (await assetDigest(context, id)) ?? id;
  const { version: _, ...content } = mapRoomForPublish(room, digests);
  return content;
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
