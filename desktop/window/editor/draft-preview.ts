import type { Desk } from '../desk.ts';
import type { GiftCueDriver } from '../playback/gift-cue-driver.ts';
import type { Transport } from '../playback/transport.ts';
import type { TrackEditorTarget } from './target.ts';
import type { TrackDraft } from './track-draft.ts';

/** Lets the MC hear a draft as it would sound. The playback bar follows it meanwhile. */
export class DraftPreview {
  readonly #desk: Desk;
  readonly #transport: Transport;
  readonly #driver: Pick<GiftCueDriver, 'manualFx'>;
  #kind: TrackEditorTarget['kind'] | undefined;
  /** Raised by each start and stop: an answer that comes later belongs to the past. */
  #generation = 0;

  constructor(desk: Desk, transport: Transport, driver: Pick<GiftCueDriver, 'manualFx'>) {
    this.#desk = desk;
    this.#transport = transport;
    this.#driver = driver;
  }

  /** From a start to its stop, also when the sound has ended by itself. */
  get active(): boolean {
    return this.#kind !== undefined;
  }

  /** Another sound has taken the place of the draft's, as a gift's track does. */
  get replaced(): boolean {
    return this.active && this.#transport.previews === undefined;
  }

  async play(kind: TrackEditorTarget['kind'], draft: TrackDraft): Promise<void> {
    this.stop();
    this.#desk.state.requireRoom();
    const generation = ++this.#generation;
    this.#kind = kind;
    this.#transport.beginPreview(kind === 'music' ? 'music' : 'effects');
    const { volume, playbackRate, trimStart, trimEnd, fadeInMs } = draft;
    const options = { volume, playbackRate, trimStart, trimEnd, fadeInMs };
    const plays = await (kind === 'music'
      ? this.#desk.engine.playMusic(draft.assetId, options)
      : this.#driver.manualFx(undefined, draft.assetId, { ...options, exclusive: true }));
    if (!plays && generation === this.#generation) this.stop();
  }

  stop(): void {
    this.#generation++;
    if (!this.#kind) return;
    this.#kind = undefined;
    const { previews } = this.#transport;
    this.#transport.endPreview();
    if (previews === 'music') this.#desk.engine.stopMusic();
    else if (previews === 'effects') this.#desk.engine.stopEffects();
  }

  togglePause(): unknown {
    const { engine } = this.#desk;
    const { previews } = this.#transport;
    if (previews === 'effects') return engine.toggleEffectsPause();
    if (!previews) return undefined;
    return engine.status.musicState === 'paused' ? engine.resumeMusic() : engine.pauseMusic();
  }
}
