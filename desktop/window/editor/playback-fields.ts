import { byId } from '../../../common/page/by-id.ts';
import type { PlaybackSettings } from '../../../common/room/room.ts';
import { setSlider, wholeOf } from '../kit/controls.ts';
import type { DraftEntries, Trim } from './track-draft.ts';

const FADE_MS = 300;

/** A number that a switch turns on, set by a slider or typed; off, the sound keeps its own. */
class OwnNumber {
  readonly #box: HTMLInputElement;
  readonly #slider: HTMLInputElement;
  readonly #field: HTMLInputElement;
  /** Steps of the slider to one of the field: sliders count in whole steps. */
  readonly #steps: number;
  readonly #neutral: number;

  constructor(name: string, { steps, neutral }: { steps: number; neutral: number }) {
    this.#box = byId(`own-${name}`, HTMLInputElement);
    this.#slider = byId(`${name}-slider`, HTMLInputElement);
    this.#field = byId(`${name}-value`, HTMLInputElement);
    this.#steps = steps;
    this.#neutral = neutral;
    this.#slider.addEventListener('input', () => {
      this.#field.value = String(this.#slider.valueAsNumber / steps);
    });
    this.#field.addEventListener('input', () => setSlider(this.#slider, this.#field.valueAsNumber * steps || 0));
  }

  get value(): number {
    return this.#box.checked ? this.#field.valueAsNumber : this.#neutral;
  }

  set value(value: number) {
    this.#box.checked = value !== this.#neutral;
    this.#field.value = String(value);
    setSlider(this.#slider, value * this.#steps);
    this.update();
  }

  update(): void {
    this.#slider.disabled = this.#field.disabled = !this.#box.checked;
  }
}

/** How a sound is played: its own level and speed, its fade and the part that is kept. */
export class PlaybackFields {
  readonly #volume = new OwnNumber('volume', { steps: 1, neutral: 100 });
  readonly #rate = new OwnNumber('rate', { steps: 100, neutral: 1 });
  readonly #fadeBox = byId('fade-in', HTMLInputElement);
  readonly #fadeMs = byId('fade-ms', HTMLInputElement);
  readonly #start = byId('trim-start', HTMLInputElement);
  readonly #end = byId('trim-end', HTMLInputElement);
  /** The end field shows the file's length, but the trim has no end of its own. */
  #endIsFull = true;
  #durationSec: number | undefined;

  constructor() {
    this.#end.addEventListener('input', () => {
      this.#endIsFull = false;
    });
  }

  show({ playbackRate, trimStart, trimEnd, fadeInMs, volume }: PlaybackSettings & { volume: number }): void {
    this.#volume.value = Math.round(volume * 100);
    this.#rate.value = playbackRate;
    this.#fadeBox.checked = fadeInMs > 0;
    this.#fadeMs.value = String(fadeInMs || FADE_MS);
    this.trim = { start: trimStart, end: trimEnd };
    this.update();
  }

  read(): Pick<DraftEntries, 'volume' | 'playbackRate' | 'fadeInMs' | 'trim'> {
    const fadeMs = this.#fadeMs.value === '' ? Number.NaN : wholeOf(this.#fadeMs.value);
    return {
      volume: this.#volume.value / 100,
      playbackRate: this.#rate.value,
      fadeInMs: this.#fadeBox.checked ? fadeMs : 0,
      trim: this.trim,
    };
  }

  get trim(): Trim {
    return { start: Number(this.#start.value), end: this.#endIsFull ? null : this.#end.valueAsNumber };
  }

  set trim({ start, end }: Trim) {
    this.#start.value = String(start);
    this.#endIsFull = end === null;
    this.#end.value = String(end ?? this.#durationSec ?? '');
  }

  /** Undefined while the file's length isn't known. */
  set durationSec(durationSec: number | undefined) {
    this.#durationSec = durationSec;
    this.#start.max = this.#end.max = String(durationSec ?? '');
    if (this.#endIsFull) this.#end.value = String(durationSec ?? '');
  }

  update(): void {
    this.#volume.update();
    this.#rate.update();
    this.#fadeMs.disabled = !this.#fadeBox.checked;
  }
}
