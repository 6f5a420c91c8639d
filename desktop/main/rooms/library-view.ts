import type { ShownRoom } from '../../../common/bridge.ts';
import { perRecord } from '../../../common/per-record.ts';
import type { LibrarySnapshot, PublicRoom, RoomAccess } from '../../../common/room/library.ts';
import { makeRoom } from '../../../common/room/room-rules.ts';
import { assetIdsOf } from '../../../server/room-access.ts';
import type { ConnectionContext } from '../connection/connection-context.ts';
import { validId } from '../library/ids.ts';
import type { OverlayRoom } from '../library/import-index.ts';
import { latestRoomAccess, withAccess } from '../library/library-record.ts';
import type { RoomStatus } from '../library/local-library.ts';
import { isBase } from './room-content.ts';

/** The server's library with this PC's edited rooms and imported sounds in it. */
export interface MergedLibrary extends Omit<LibrarySnapshot, 'rooms'> {
  rooms: ShownRoom[];
}

export async function mergeLibrary(context: ConnectionContext, state: LibrarySnapshot): Promise<MergedLibrary> {
  const overlays = await context.imports.listRooms();
  const assets = new Map(state.assets.map((asset) => [asset.id, asset]));
  for (const asset of overlays.flatMap(({ localAssetMetadata = [] }) => localAssetMetadata)) {
    if (!assets.has(asset.id)) assets.set(asset.id, asset);
  }
  for (const asset of await context.imports.listAssets()) assets.set(asset.id, asset);

  const edited = new Map(overlays.map((room) => [room.id, room]));
  const rooms = state.rooms.map((room): ShownRoom => {
    const overlay = edited.get(room.id);
    edited.delete(room.id);
    return withAccess(overlay ? withChanges(overlay)(room) : room, accessOf(context, room));
  });
  for (const overlay of edited.values()) {
    const access = latestRoomAccess(accessOf(context, overlay), await context.library.storedRoomAccess(overlay.id));
    rooms.push({ ...withAccess(withoutNotes(overlay), access), remoteDeleted: true });
  }
  return { ...state, rooms, assets: [...assets.values()] };
}

// The same record for the same edit, so that an unchanged room is recognised at a glance.
const withChanges = perRecord((overlay: OverlayRoom) =>
  perRecord((room: PublicRoom): ShownRoom => {
    const changed = withoutNotes(overlay);
    if (room.locked || !overlay.follows) return changed;
    if (overlay.follows === 'levels') return { ...changed, settings: room.settings };
    const { settings, version, localOnly, remoteDeleted } = changed;
    return { ...room, settings, version, baseVersion: room.version, localOnly, remoteDeleted };
  }),
);
const withoutNotes = perRecord((overlay: OverlayRoom): ShownRoom => {
  const { localAssetMetadata: _, mayReplace: _known, follows: _follows, ...room } = overlay;
  return { ...room, locked: false, localOnly: true, remoteDeleted: false };
});

/** Whether the server's room has become another since this PC's changes of it began. */
export async function isRoomBehind(
  context: ConnectionContext,
  id: string,
  { rooms }: LibrarySnapshot,
): Promise<boolean> {
  const overlay = await context.imports.readRoom(id);
  const room = rooms.find((candidate) => candidate.id === id);
  return overlay !== null && room !== undefined && !room.locked && !isBase(overlay, room);
}

/** A room's newest password epoch known on this PC. */
export function accessOf(context: ConnectionContext, room: ShownRoom): RoomAccess {
  return latestRoomAccess(context.accessCatalog.get(room.id), room.access) ?? { protected: false, version: 1 };
}

/** A room that is only known as locked isn't open before its content is here, whoever has its password. */
export function isRoomOpen(context: ConnectionContext, room: ShownRoom): boolean {
  if (room.locked) return false;
  const access = accessOf(context, room);
  return !access.protected || context.roomSessions.get(room.id)?.version === access.version;
}

export function assertRoomOpen(context: ConnectionContext, room: ShownRoom | undefined): asserts room is ShownRoom {
  if (!room) throw new Error('Không tìm thấy phòng.');
  if (!isRoomOpen(context, room)) throw new Error(ROOM_LOCKED);
}

/** What the main window may see: rooms that are not open as empty placeholders, and none of their own sounds. */
export function maskRooms(context: ConnectionContext, library: MergedLibrary): MergedLibrary {
  const isVisible = assetVisibility(context, library);
  const rooms = library.rooms.map((room): ShownRoom => {
    const access = accessOf(context, room);
    if (!isRoomOpen(context, room)) {
      const { id, name, version } = room;
      return { ...makeRoom(name), id, version, access, locked: true };
    }
    const shown = withAccess(room, access);
    return shown.locked === false ? shown : { ...shown, locked: false };
  });
  return { ...library, rooms, assets: library.assets.filter(({ id }) => isVisible(id)) };
}

/** Whether a sound may be used: no room refers to it, or one that is open does. */
export function assetVisibility(context: ConnectionContext, library: MergedLibrary): (assetId: string) => boolean {
  const open = new Set<string>();
  const restricted = new Set<string>();
  for (const room of library.rooms) {
    const ids = isRoomOpen(context, room) ? open : restricted;
    for (const id of assetIdsOf(room)) ids.add(id);
  }
  return (assetId) => open.has(assetId) || !restricted.has(assetId);
}

export function assertAssetVisible(context: ConnectionContext, library: MergedLibrary, assetId: string): void {
  if (assetVisibility(context, library)(assetId)) return;
  throw new Error(HIDDEN_ASSET);
}

export const ROOM_LOCKED = 'Phòng đang khóa. Hãy nhập mật khẩu để mở phòng.';
export const HIDDEN_ASSET = 'Nhập mật khẩu để mở phòng chứa âm thanh này.';
export const LEFT_MEANWHILE = 'Phòng đã khóa hoặc thay đổi trong lúc tải âm thanh.';
export const MISSING_IMPORT = 'Bản âm thanh cục bộ bị thiếu hoặc hỏng. Hãy nhập lại tệp gốc.';

/** The merged library; null before the first sync. */
export async function readLibrary(context: ConnectionContext): Promise<MergedLibrary | null> {
  const state = await context.library.readState();
  return state && mergeLibrary(context, state);
}

export function findIn(library: MergedLibrary | null, roomId: string): ShownRoom | undefined {
  return library?.rooms.find(({ id }) => id === roomId);
}

export async function findRoom(context: ConnectionContext, id: unknown): Promise<ShownRoom> {
  const room = findIn(await readLibrary(context), validId(id));
  if (!room) throw new Error('Không tìm thấy phòng đã lưu.');
  return room;
}

export async function assertNamedRoomOpen(context: ConnectionContext, id: unknown): Promise<ShownRoom> {
  const room = await findRoom(context, id);
  assertRoomOpen(context, room);
  return room;
}

/** Passes while no room is selected. */
export async function assertSelectedRoomOpen(context: ConnectionContext): Promise<void> {
  if (context.roomId) await assertNamedRoomOpen(context, context.roomId);
}

/** How many of a room's sounds are on this PC, wherever they lie. */
export async function roomStatus(context: ConnectionContext, room: ShownRoom | undefined): Promise<RoomStatus> {
  if (!room) return { ready: 0, total: 0, complete: false };
  if (!room.localOnly) return context.library.roomStatus(room.id);
  const ids = assetIdsOf(room);
  const digests = await Promise.all(ids.map((id) => assetDigest(context, id)));
  const ready = digests.filter(Boolean).length;
  return { ready, total: ids.length, complete: ready === ids.length };
}

export const isImported = (assetId: string): boolean => assetId.startsWith('local_');

/** The SHA-256 of a sound that is intact on this PC, else null. */
export function assetDigest(context: ConnectionContext, assetId: string): Promise<string | null> {
  return (isImported(assetId) ? context.imports : context.library).assetDigest(assetId);
}
