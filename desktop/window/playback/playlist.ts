import { byId } from '../../../common/page/by-id.ts';
import type { Asset } from '../../../common/room/library.ts';
import type { Room } from '../../../common/room/room.ts';
import { tr } from '../../../common/texts/i18n.ts';
import type { AudioStatus } from '../../audio/audio-engine.ts';
import type { MusicOptions } from '../../audio/music-voice.ts';
import type { Area, Desk } from '../desk.ts';
import { TRACK_PREFIX } from '../keys/bindings.ts';
import { createWatch } from '../kit/watch.ts';
import { musicState } from './music-state.ts';
import type { Transport } from './transport.ts';
import type { Wishes } from './wishes.ts';

/** So long before the end of a song the next is lined up behind it. One of twelve minutes takes many seconds to decode. */
const LEAD_SEC = 30;

/** Plays the room's background music: one track after another, or the same one round and round. */
export class Playlist implements Area {
  readonly #desk: Desk;
  readonly #transport: Transport;
  readonly #wishes: Wishes;
  readonly #showMusic: () => void;
  readonly #loop = byId('music-loop', HTMLInputElement);
  readonly #isOtherList = createWatch();
  readonly #isOtherOutlook = createWatch();
  #tracks: readonly Asset[] = [];
  /** What the music buttons work on: a track of the list, or a file tried out in the library. */
  #activeId: string | undefined;
  /** It stood in no list when it was chosen. A track that another PC has taken off the list since isn't started again. */
  #triesOut = false;
  /** The tracks after the active one. They stay when another PC takes that one off the list while it plays. */
  #after: readonly Asset[] = [];
  /** The place in the list from which the next and the previous track count. */
  #chosenId: string | undefined;

  constructor(
    desk: Desk,
    { transport, wishes, showMusic }: { transport: Transport; wishes: Wishes; showMusic: () => void },
  ) {
    this.#desk = desk;
    this.#transport = transport;
    this.#wishes = wishes;
    this.#showMusic = showMusic;
    this.#loop.addEventListener('change', () => desk.engine.setMusicLoop(this.loops));
    desk.engine.on('musicended', () => void desk.act(() => this.#playOn()));
  }

  readonly commands = {
    __music_toggle: () => this.toggle(),
    __music_next: () => this.step(1),
    __music_prev: () => this.step(-1),
  };

  /** Plays a track by its own key. */
  playerOf(id: string): (() => unknown) | undefined {
    const track = id.startsWith(TRACK_PREFIX) && this.#tracks.find((asset) => TRACK_PREFIX + asset.id === id);
    return track ? () => this.play(track.id) : undefined;
  }

  draw(room: Room | undefined): void {
    const { assets } = this.#desk.state.data;
    if (!this.#isOtherList(room?.playlist, assets)) return;
    const before = this.#tracks;
    const files = new Map(assets.map((asset) => [asset.id, asset]));
    // An entry whose file is gone is passed over, and a file that stands twice would catch "next" in a circle.
    this.#tracks = [...new Set(room?.playlist)].flatMap((id) => files.get(id) ?? []);
    this.#followShare(before);
    const place = this.#placeOf(this.#activeId);
    this.#after = place < 0 ? this.#after.filter(({ id }) => this.#placeOf(id) >= 0) : this.#tracks.slice(place + 1);
  }

  /** Has the next song ready while one plays, and lets it follow without a gap. */
  follow({ musicState: state, currentTime, duration, musicPlaybackRate }: AudioStatus): void {
    const { engine } = this.#desk;
    const song = state === 'stopped' ? [] : this.#upNext();
    if (this.#isOtherOutlook(...song)) this.#wishes.want({ song });
    const isSoon = (duration - currentTime) / musicPlaybackRate < LEAD_SEC;
    const next = isSoon ? song.find((id) => !engine.isBroken(id)) : undefined;
    engine.lineUpMusic(next, next ? this.#optionsOf(next) : undefined);
  }

  leave(): void {
    this.#activeId = undefined;
    this.#chosenId = undefined;
  }

  /** The tracks that can play, in order. */
  get tracks(): readonly Asset[] {
    return this.#tracks;
  }

  /** Whether the music starts again at its end. */
  get loops(): boolean {
    return this.#loop.checked;
  }

  get chosenId(): string | undefined {
    const holds = (id: string | undefined) => this.#tracks.some((track) => track.id === id);
    return [this.#chosenId, this.#activeId].find(holds) ?? this.#tracks[0]?.id;
  }

  /** Makes a track the one that the play button starts. */
  choose(id: string): void {
    this.#desk.engine.stopMusic();
    this.#transport.chooseMusic();
    this.#select(id);
  }

  /** Plays a music file with the settings that the room keeps for it. */
  play(id: string): Promise<boolean> {
    this.#transport.chooseMusic();
    return this.#start(id);
  }

  toggle(): unknown {
    const { engine, toast } = this.#desk;
    this.#transport.target = 'music';
    const state = musicState(engine.status);
    if (state === 'playing' || state === 'loading') return engine.pauseMusic();
    if (state === 'paused') return engine.resumeMusic();
    const id = (this.#triesOut && this.#activeId) || this.chosenId;
    if (id) return this.play(id);
    this.#showMusic();
    return toast(tr('Thêm một bài vào danh sách nhạc của phòng.'));
  }

  /** Plays the neighbour of the chosen track; the list goes round in both directions. */
  step(direction: 1 | -1): unknown {
    this.#transport.target = 'music';
    const place = this.#placeOf(this.chosenId) + direction + this.#tracks.length;
    const next = this.#tracks[place % this.#tracks.length];
    return next && this.play(next.id);
  }

  /** Puts a track right before another one. */
  async move(id: string, before: string): Promise<void> {
    if (id === before) return;
    await this.#desk.saveRoom(({ playlist }) => {
      const others = playlist.filter((other) => other !== id);
      const place = others.indexOf(before);
      return { playlist: others.toSpliced(place < 0 ? others.length : place, 0, id) };
    });
  }

  /** Takes a track off the list; one that plays falls silent. */
  async remove(id: string, roomId?: string): Promise<void> {
    const { engine, saveRoom } = this.#desk;
    await saveRoom(({ playlist }) => ({ playlist: playlist.filter((other) => other !== id) }), roomId);
    if (this.#activeId === id) this.#activeId = undefined;
    if (engine.status.musicAssetId === id) engine.stopMusic();
  }

  /** Goes along when the file of a track has been replaced. */
  takeReplacement(from: string, to: string): void {
    if (this.#activeId === from) this.#activeId = to;
    if (this.#chosenId === from) this.#chosenId = to;
  }

  /** When the room is shared, the songs that only this PC had get the server's ids. Their names may be cut, not their sizes. */
  #followShare(before: readonly Asset[]): void {
    const added = this.#tracks.filter(({ id }) => !before.some((track) => track.id === id));
    for (const { id, size } of before) {
      if (this.#placeOf(id) >= 0) continue;
      const place = added.findIndex((track) => track.size === size);
      const [shared] = place < 0 ? [] : added.splice(place, 1);
      if (!shared) continue;
      this.takeReplacement(id, shared.id);
      this.#desk.engine.renameMusic(id, shared.id);
    }
  }

  #select(id: string): void {
    const place = this.#placeOf(id);
    this.#activeId = id;
    this.#triesOut = place < 0;
    this.#after = this.#triesOut ? [] : this.#tracks.slice(place + 1);
    if (!this.#triesOut) this.#chosenId = id;
  }

  #start(id: string): Promise<boolean> {
    this.#select(id);
    return this.#desk.engine.playMusic(id, this.#optionsOf(id));
  }

  /** Plays the track after the one that has ended. One that can't be played is passed over: nobody may be there to see. */
  async #playOn(): Promise<void> {
    const { engine } = this.#desk;
    const songs = this.#upNext();
    // Where none could be decoded, the fault may have been the disk's: each is tried once more.
    const next = songs.find((id) => !engine.isBroken(id)) ?? songs[0];
    if (!next) return;
    for (const id of songs.slice(0, songs.indexOf(next))) engine.reportBrokenMusic(id);
    // Music that the MC stops or replaces while it loads answers the same, but without an error.
    let isBroken = false;
    const stopHearing = engine.on('error', () => {
      isBroken = true;
    });
    const plays = await this.#start(next);
    stopHearing();
    if (!plays && isBroken && engine.hasOutput) await this.#playOn();
  }

  /** The tracks that play by themselves after the active one. */
  get #following(): readonly Asset[] {
    return this.#desk.state.roomLocked() || this.#transport.previews === 'music' || this.loops ? [] : this.#after;
  }

  /** The next track, and after one that can't be decoded the one that will play in its place. */
  #upNext(): string[] {
    const ids: string[] = [];
    for (const { id } of this.#following) {
      ids.push(id);
      if (!this.#desk.engine.isBroken(id)) break;
    }
    return ids;
  }

  #placeOf(id: string | undefined): number {
    return this.#tracks.findIndex((track) => track.id === id);
  }

  #optionsOf(id: string): MusicOptions {
    return { ...this.#desk.state.openRoom()?.trackSettings[id], loop: this.loops };
  }
}
