import { byId } from '../../../common/page/by-id.ts';
import type { Asset } from '../../../common/room/library.ts';
import type { Room } from '../../../common/room/room.ts';
import { tr } from '../../../common/texts/i18n.ts';
import type { MusicOptions } from '../../audio/music-voice.ts';
import type { Area, Desk } from '../desk.ts';
import { TRACK_PREFIX } from '../keys/bindings.ts';
import { createWatch } from '../kit/watch.ts';
import { musicState } from './music-state.ts';
import type { Transport } from './transport.ts';

/** Plays the room's background music: one track after another, or the same one round and round. */
export class Playlist implements Area {
  readonly #desk: Desk;
  readonly #transport: Transport;
  readonly #showMusic: () => void;
  readonly #loop = byId('music-loop', HTMLInputElement);
  readonly #isOtherList = createWatch();
  #tracks: readonly Asset[] = [];
  /** What the music buttons work on: a track of the list, or a file tried out in the library. */
  #activeId: string | undefined;
  /** The place in the list from which the next and the previous track count. */
  #chosenId: string | undefined;

  constructor(desk: Desk, { transport, showMusic }: { transport: Transport; showMusic: () => void }) {
    this.#desk = desk;
    this.#transport = transport;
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
    const files = new Map(assets.map((asset) => [asset.id, asset]));
    // An entry whose file is gone is passed over, and a file that stands twice would catch "next" in a circle.
    this.#tracks = [...new Set(room?.playlist)].flatMap((id) => files.get(id) ?? []);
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
    this.#select(id);
  }

  /** Plays a music file with the settings that the room keeps for it. */
  play(id: string): Promise<boolean> {
    this.#select(id);
    return this.#desk.engine.playMusic(id, this.#optionsOf(id));
  }

  toggle(): unknown {
    const { engine, toast } = this.#desk;
    this.#transport.target = 'music';
    const state = musicState(engine.status);
    if (state === 'playing' || state === 'loading') return engine.pauseMusic();
    if (state === 'paused') return engine.resumeMusic();
    const id = this.#activeId ?? this.chosenId;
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

  #select(id: string): void {
    this.#transport.target = 'music';
    this.#activeId = id;
    if (this.#placeOf(id) >= 0) this.#chosenId = id;
  }

  /** Plays the track after the one that has ended. One that can't be played is passed over: nobody may be there to see. */
  async #playOn(): Promise<void> {
    const { engine, state } = this.#desk;
    if (state.roomLocked() || this.#transport.previews || this.loops) return;
    const place = this.#placeOf(this.#activeId);
    const next = place < 0 ? undefined : this.#tracks[place + 1];
    if (!next) return;
    // Music that the MC stops or replaces while it loads answers the same, but without an error.
    let isBroken = false;
    const stopHearing = engine.on('error', () => {
      isBroken = true;
    });
    const plays = await this.play(next.id);
    stopHearing();
    const hasOutput = engine.status.outputDiagnostics.contextState === 'running';
    if (!plays && isBroken && hasOutput) await this.#playOn();
  }

  #placeOf(id: string | undefined): number {
    return this.#tracks.findIndex((track) => track.id === id);
  }

  #optionsOf(id: string): MusicOptions {
    return { ...this.#desk.state.openRoom()?.trackSettings[id], loop: this.loops };
  }
}
