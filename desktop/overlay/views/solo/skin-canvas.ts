import { clamp } from '../../../../common/clamp.ts';
import type { SoloView } from '../../../../common/live/format-views.ts';
import { type FoundArt, skinState, soloShown, stateKey, tierCount } from '../../../../common/live/packs/solo-art.ts';
import type { SoloSkinView } from '../../../../common/live/packs/views.ts';
import { el } from '../../elements.ts';
import { ticking } from '../../ticking.ts';
import { SkinLayers } from './skin-layers.ts';
import { SkinSlots } from './skin-slots.ts';
import { progress, type Scene } from './solo-facts.ts';

/** A Solo in the pictures of a pack, drawn in the pack's own pixels. */
export class SkinCanvas {
  readonly element = el('div', 'sk-canvas');
  readonly #pack: SoloSkinView;
  readonly #layers: SkinLayers;
  #slots: SkinSlots | null = null;
  /** The art on screen. It stays until all of the next one is decoded. */
  #shown: FoundArt | null = null;
  /** How long a Fever Time that doesn't tell had left when it was first seen. */
  #feverSeen = { endsAt: 0, totalMs: 0 };

  constructor(pack: SoloSkinView, redraw: () => void) {
    this.#pack = pack;
    this.#layers = new SkinLayers(pack.layers, redraw);
    Object.assign(this.element.style, { width: `${pack.canvas[0]}px`, height: `${pack.canvas[1]}px` });
  }

  /** `loading`: it has nothing to show yet. `none`: there is no Solo, no art for it, or its pictures don't come. */
  show(scene: Scene | null): 'shown' | 'loading' | 'none' {
    const wanted = scene && skinState(this.#pack, stateKey(this.#pack, scene.solo), scene.solo.submode);
    const status = wanted ? this.#layers.load(wanted.list) : 'failed';
    this.#layers.load(scene ? this.#comingLayers(scene.solo) : soloShown(this.#pack, null));
    if (status !== 'loading') this.#shown = status === 'ok' ? wanted : null;
    if (!scene || !this.#shown) {
      // What she gets meanwhile is no gain to show later.
      this.#slots = null;
      return status === 'loading' ? 'loading' : 'none';
    }

    if (!this.#slots) {
      this.#slots = new SkinSlots(this.#pack);
      this.element.replaceChildren(this.#layers.element, this.#slots.element);
    }
    this.#slots.show(scene, this.#shown);
    this.#layers.show(this.#shown.list);
    this.#layers.cut('score', progress(scene.solo));
    ticking(this.element, (now) => this.#layers.cut('fever', this.#feverLeft(scene.solo, now)));
    return 'shown';
  }

  /** Ends its loading. */
  close(): void {
    this.#layers.close();
  }

  /** Those of the states that may come next, which are loaded ahead. */
  #comingLayers(solo: SoloView): string[] {
    const key = stateKey(this.#pack, solo);
    const tier = key.startsWith('t') ? Number(key.slice(1)) : null;
    const keys = [
      tier !== null && tier < tierCount(this.#pack) && `t${tier + 1}`,
      tier !== null && solo.submode === 'stage' && 'cuoi',
      solo.feverAvailable && 'fever',
    ];
    return keys.flatMap((coming) => (coming && skinState(this.#pack, coming, solo.submode)?.list) || []);
  }

  /** From 1 down to 0. */
  #feverLeft({ phase, fever }: SoloView, now: number): number {
    if (phase !== 'fever' || !fever?.endsAt) return 1;
    const { endsAt, durationSec } = fever;
    if (this.#feverSeen.endsAt !== endsAt) this.#feverSeen = { endsAt, totalMs: endsAt - now };
    const totalMs = durationSec > 0 ? durationSec * 1000 : this.#feverSeen.totalMs;
    return totalMs > 0 ? clamp((endsAt - now) / totalMs, 0, 1) : 0;
  }
}
