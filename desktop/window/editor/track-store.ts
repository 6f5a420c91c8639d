import type { Binding } from '../../../common/bridge.ts';
import { conflictingShortcut } from '../../../common/keys/shortcut-settings.ts';
import type { Desk } from '../desk.ts';
import { TRACK_PREFIX } from '../keys/bindings.ts';
import { deleteDancerTrack } from '../model/dancer-model.ts';
import type { Playlist } from '../playback/playlist.ts';
import type { Transport } from '../playback/transport.ts';
import { saveTrack } from './save-track.ts';
import type { TrackEditorTarget } from './target.ts';
import type { TrackDraft } from './track-draft.ts';

export interface TrackStoreLinks {
  transport: Transport;
  playlist: Playlist;
  /** Every key in use. */
  allBindings(): Binding[];
  /** Brings up a category of the pad board. */
  showCategory(id: string): void;
}

/** Keeps in the room what the track editor has made, or takes the track out of it. */
export class TrackStore {
  readonly #desk: Desk;
  readonly #links: TrackStoreLinks;

  constructor(desk: Desk, links: TrackStoreLinks) {
    this.#desk = desk;
    this.#links = links;
  }

  async save(target: TrackEditorTarget, draft: TrackDraft): Promise<void> {
    const { kind, id = '', assetId = '', roomId } = target;
    if (this.#desk.state.requireRoom().id !== roomId) {
      throw new Error('Phòng đã thay đổi. Hãy mở lại trình chỉnh bài.');
    }
    const bindingId = kind === 'music' ? TRACK_PREFIX + assetId : id;
    if (conflictingShortcut(this.#links.allBindings(), bindingId, draft.shortcut)) {
      throw new Error('Phím này đã được gán cho một bài hoặc chức năng khác.');
    }
    await this.#desk.saveRoom((room) => saveTrack(room, target, draft), roomId);
    if (kind === 'pad') this.#links.showCategory(draft.categoryId);
    if (kind === 'music') this.#links.playlist.takeReplacement(assetId, draft.assetId);
  }

  async remove({ kind, id = '', assetId = '', roomId }: TrackEditorTarget): Promise<void> {
    if (kind === 'music') {
      await this.#links.playlist.remove(assetId, roomId);
      return;
    }
    await this.#desk.saveRoom(
      (room) =>
        kind === 'dancer'
          ? { dancers: deleteDancerTrack(room, id) }
          : { pads: room.pads.filter((pad) => pad.id !== id) },
      roomId,
    );
    this.#links.transport.silence([{ id }]);
  }
}
