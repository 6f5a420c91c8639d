/*
 * Carries out what the MC chooses for a track: play at random, edit, copy, paste, empty or delete.
 * An action first finds the track in the open room and refuses hidden Dancers, then goes to the
 * editor, to the import or to a private method. Changes to an existing track pass through #change,
 * which looks the track up again at the save, because a question may have stood open in between.
 * The copied track is the state shared between calls, and it is valid in the room it came from.
 */
import { DEFAULT_DANCER_PLAYBACK } from '../../../common/room/dancers.ts';
import type { Dancer, DancerListKey, DancerTrack, Room } from '../../../common/room/room.ts';
import { tr } from '../../../common/texts/i18n.ts';
import type { Desk } from '../desk.ts';
import type { TrackEditorTarget } from '../editor/target.ts';
import { confirmDialog } from '../kit/dialog.ts';
import { appendCopiedTrack, deleteDancerTrack } from '../model/dancer-model.ts';
import { type DancerTrackEntry, findDancerTrack, replaceDancerTrack } from '../model/dancer-tracks.ts';
import { drawDancerTrack } from '../model/random-track.ts';
import type { GiftCueDriver } from '../playback/gift-cue-driver.ts';
import type { Transport } from '../playback/transport.ts';
import { confirmReplace } from '../tiles/confirm-replace.ts';
import { replaceTrackFile } from './import-tracks.ts';
import type { TrackAction } from './track-menu.ts';

/**
 * The page of the editor that each editing action opens.
 */
const EDITOR_PAGES = {
  'edit-keys': 'keys',
  'edit-basic': 'basic',
  'edit-trim': 'trim',
  'edit-personal': 'personal',
} as const;

export interface TrackActionLinks {
  transport: Transport;
  driver: Pick<GiftCueDriver, 'playDancerTrack'>;
  openEditor(target: TrackEditorTarget): void;
}

/** What the MC does to the Dancers' tracks, and the one track that waits to be pasted. */
export class TrackActions {
  readonly #desk: Desk;
  readonly #links: TrackActionLinks;
  /**
   * One track at most: a new copy takes the place of the last. The room's id is kept with it, so
   * the copy can't be pasted while another room is open.
   */
  #copied: { roomId: string; track: DancerTrack } | undefined;

  constructor(desk: Desk, links: TrackActionLinks) {
    this.#desk = desk;
    this.#links = links;
  }

  /** A track that was copied in the open room waits to be pasted. */
  get canPaste(): boolean {
    return this.#copied !== undefined && this.#copied.roomId === this.#desk.state.openRoom()?.id;
  }

  forgetCopy(): void {
    this.#copied = undefined;
  }

  /** Plays one of a Dancer's 15-second tracks, never the same one twice in a row. */
  async randomDancer(dancerId: string): Promise<void> {
    const room = this.#desk.state.requireRoom();
    const dancer = room.dancers.find(({ id }) => id === dancerId);
    // A hidden Dancer raises an error, while one who is missing or has no track to draw ends in
    // the hint below.
    if (dancer?.hidden) throw new Error('Dancer đang ẩn. Hãy hiện lại trong Quản lý Dancer.');
    const track = dancer && drawDancerTrack(localStorage, room.id, dancer);
    if (track) await this.#links.driver.playDancerTrack(track.id);
    else this.#desk.toast(tr('Thả nhạc vào tên {0} để thêm vào bảng 15s.', [dancer?.name ?? 'Dancer']));
  }

  async dancerTrackAction(action: TrackAction, trackId: string): Promise<void> {
    const { state, toast } = this.#desk;
    const room = state.requireRoom();
    const found = findDancerTrack(room, trackId);
    // A menu can outlive its track, so one that was removed or whose Dancer is now hidden is
    // refused before any action runs.
    if (!found || found.dancer.hidden) throw new Error('Không tìm thấy ô nhạc đang hiển thị.');
    const { dancer, key, track } = found;
    switch (action) {
      case 'replace-file':
        return replaceTrackFile(this.#desk, trackId);
      case 'edit-keys':
      case 'edit-basic':
      case 'edit-trim':
      case 'edit-personal':
        // The editing pages need a sound, so a slot without a file gets a hint in place of the
        // editor.
        if (track.assetId) {
          this.#links.openEditor({ kind: 'dancer', id: trackId, roomId: room.id, page: EDITOR_PAGES[action] });
        } else {
          toast(tr('Gán tệp âm thanh trước khi chỉnh bài.'));
        }
        return;
      case 'copy':
        if (!track.assetId) return;
        // A deep copy, so that what is pasted is the track as it was at this moment, not as it may
        // be changed later.
        this.#copied = { roomId: room.id, track: structuredClone(track) };
        toast(tr('Đã sao chép. Chuột phải tên hoặc khoảng trống cột đích → Dán thêm vào cuối cột.'));
        return;
      case 'paste-new':
        // Adds the copy to the end of the list that holds the chosen track, which itself stays as
        // it is.
        return this.pasteDancerColumn(dancer.id, key);
      case 'paste':
        return this.#paste(found);
      case 'clear-audio':
        return this.#clearAudio(found);
      case 'delete-track':
        return this.#delete(found);
      case 'clear-shortcut':
        return this.#change(trackId, (current) => ({ ...current, shortcut: '' }));
    }
  }

  /** Adds the copied track to the end of a list. */
  async pasteDancerColumn(dancerId: string, key: DancerListKey): Promise<void> {
    // The copy's room id goes to the save too, not just into the check before it.
    const { roomId, track } = this.#requireCopy('Hãy sao chép bài trong phòng này trước.');
    await this.#desk.saveRoom((room) => ({ dancers: appendCopiedTrack(room, dancerId, key, track) }), roomId);
    this.#desk.toast(tr('Đã dán thành ô mới ở cuối danh sách. Nhạc có sẵn được giữ nguyên.'));
  }

  #requireCopy(missing: string): { roomId: string; track: DancerTrack } {
    // Covers both cases, nothing copied and a copy from another room; the caller supplies the
    // message.
    if (!this.#copied || !this.canPaste) throw new Error(missing);
    return this.#copied;
  }

  async #paste({ track }: DancerTrackEntry): Promise<void> {
    // Takes the copied values before asking, so a copy that is forgotten or replaced during the
    // question doesn't alter what is pasted.
    const { assetId, label, volume, playback } = this.#requireCopy('Chưa sao chép bài trong phòng này.').track;
    const question = tr('Dán bài đã sao chép để thay âm “{0}”? Vị trí và phím tắt của ô được giữ.', [track.label]);
    // A slot without a file has no sound to lose and is filled without a question.
    const replaces = track.assetId !== null;
    if (replaces && !(await confirmReplace(question))) return;
    // Takes over sound, label, volume and playback; id and shortcut stay those of the slot.
    // Pasting a track with volume 0.5 and shortcut "1" onto one with shortcut "2" gives volume 0.5
    // and shortcut "2". Playback is spread into a new object so that two tracks don't share one.
    await this.#change(track.id, (current) => ({ ...current, assetId, label, volume, playback: { ...playback } }));
  }

  async #clearAudio({ track }: DancerTrackEntry): Promise<void> {
    if (!track.assetId) return;
    const question = tr('Gỡ âm “{0}” nhưng giữ ô và phím tắt? Tệp trên PC vẫn được giữ.', [track.label]);
    if (!(await confirmDialog(tr('Bỏ âm, giữ ô và phím tắt'), question, tr('Gỡ'), true))) return;
    const playback = { ...DEFAULT_DANCER_PLAYBACK };
    // Volume and playback go back to their defaults along with the file, so settings made for the
    // old sound don't carry over to the next. Label and shortcut stay.
    await this.#change(track.id, (current) => ({ ...current, assetId: null, volume: 1, playback }));
    // Comes after the save: when saving fails, the error leaves the method here and the sound
    // isn't silenced.
    this.#links.transport.silence([track]);
  }

  async #delete({ track }: DancerTrackEntry): Promise<void> {
    const question = tr('Xóa cả ô “{0}” khỏi bảng? Tệp trên PC vẫn được giữ.', [track.label]);
    if (!(await confirmDialog(tr('Xóa ô này'), question, tr('Xóa ô này'), true))) return;
    // Removes the slot itself with its shortcut, whereas #clearAudio leaves both in place.
    await this.#save((room) => deleteDancerTrack(room, track.id));
    this.#links.transport.silence([track]);
  }

  #change(trackId: string, change: (track: DancerTrack) => DancerTrack): Promise<void> {
    return this.#save((room) => {
      // Starts from the track in the room being saved, not from the one found when the action
      // began. Fields that the change doesn't name thus keep their latest values.
      const found = findDancerTrack(room, trackId);
      if (!found) throw new Error('Ô đã được gỡ.');
      return replaceDancerTrack(room, found, change(found.track));
    });
  }

  async #save(change: (room: Room) => Dancer[]): Promise<void> {
    // The toast waits for the save, so a failed one raises its error without announcing success.
    await this.#desk.saveRoom((room) => ({ dancers: change(room) }));
    this.#desk.toast(tr('Đã lưu thay đổi ô nhạc trên PC.'));
  }
}
