import type { ConnectionSummary, ShownRoom, StateSnapshot } from '../../../common/bridge.ts';
import type { Asset } from '../../../common/room/library.ts';
import { normalizeRoomLayout } from '../model/pad-layout.ts';
import { keepUnchanged } from './keep-unchanged.ts';

/** The one owner of what the window knows: the library as the main process told it last, and the room open here. */
export class WindowState {
  data: StateSnapshot = {
    rooms: [],
    assets: [],
    revision: 0,
    capabilities: {},
    offline: false,
    localLibrary: {
      ready: 0,
      total: 0,
      complete: false,
      roomId: '',
      directory: '',
      importsDirectory: '',
      syncing: false,
      error: null,
    },
  };
  /** Empty while no room is open. */
  selectedRoomId = '';
  config: ConnectionSummary | undefined;
  /** The main process has answered; before that nothing is known. */
  reached = false;
  /** Raised by whatever makes an answer that is still under way stale. */
  epoch = 0;
  /** Room saves called and not settled. */
  busy = 0;
  /** The open room is being locked or left: it counts as locked. */
  accessTransition = false;

  /** The open room, also while it is locked and holds nothing. */
  room(): ShownRoom | undefined {
    return this.data.rooms.find(({ id }) => id === this.selectedRoomId);
  }

  roomLocked(): boolean {
    return this.accessTransition || (this.room()?.locked ?? true);
  }

  /** The open room unless it is locked. */
  openRoom(): ShownRoom | undefined {
    return this.roomLocked() ? undefined : this.room();
  }

  /** The open room; raises the sentence for the MC while it is locked. */
  requireRoom(): ShownRoom {
    const room = this.openRoom();
    if (!room) throw new Error('Hãy mở khóa phòng trước.');
    return room;
  }

  /** Raises while the server is out of reach. */
  online(): void {
    if (this.data.offline) throw new Error('Cần kết nối máy chủ để lưu thay đổi. Âm đã tải vẫn phát được.');
  }

  asset(id: string | null | undefined): Asset | undefined {
    return this.data.assets.find((asset) => asset.id === id);
  }

  /** What a track of the playlist is called: its own label, else its file's name. */
  trackLabel(assetId: string | null | undefined): string {
    return this.room()?.trackSettings[assetId ?? '']?.label || this.asset(assetId)?.name || '';
  }

  /** Lists new audio files before the main process tells of them. */
  addAssets(imported: readonly Asset[]): void {
    const added = imported.filter(({ id }) => !this.asset(id));
    if (added.length > 0) this.data = { ...this.data, assets: [...this.data.assets, ...added] };
  }

  /** Takes over a state of the main process. Raises, and keeps the old one, when a room in it can't be read. */
  take(snapshot: StateSnapshot): void {
    this.data = keepUnchanged(this.data, normalizeData(snapshot));
    this.reached = true;
  }

  /** Takes over what the main process answered to a change of a room. */
  takeRoom(room: ShownRoom, answer: Partial<ShownRoom>): ShownRoom {
    const { access = room.access, locked = room.locked } = answer;
    const taken = keepUnchanged(room, normalizeRoomLayout({ ...room, ...answer, access, locked }));
    this.data = { ...this.data, rooms: this.data.rooms.map((other) => (other.id === room.id ? taken : other)) };
    return taken;
  }

  /** Empties a room that has been locked. One without a password stays as it is. */
  forgetRoom(id: string): void {
    const rooms = this.data.rooms.map((room) =>
      room.id === id && room.access.protected ? emptied({ ...room, locked: true }) : room,
    );
    this.data = { ...this.data, rooms };
  }
}

function normalizeData(snapshot: StateSnapshot): StateSnapshot {
  const rooms = snapshot.rooms.map((room) => normalizeRoomLayout(room.locked ? emptied(room) : room));
  return { ...snapshot, rooms, assets: snapshot.assets ?? [] };
}

function emptied(room: ShownRoom): ShownRoom {
  return { ...room, dancers: [], pads: [], playlist: [], trackSettings: {} };
}
