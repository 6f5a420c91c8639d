import { clamp } from '../../clamp.ts';
import type { SoloView } from '../format-views.ts';
import type { SoloSkinView } from './views.ts';

// Which pictures of a pack a Solo shows. The widget draws by it, and a widget server is sent those first.

type Pack = Pick<SoloSkinView, 'tiers' | 'states' | 'layers'>;

/** As much of a Solo as chooses its art. */
export type SoloStanding = Pick<SoloView, 'phase' | 'submode' | 'stageIndex' | 'finalReached'>;

export interface FoundArt {
  /** The state that was asked for. */
  key: string;
  /** The state whose art stands in for it, or itself. */
  art: string;
  /** The keys of its layers, the lowest first. */
  list: string[];
}

/** `t1` is the look before the first target; a pack's top tier serves every level above it. */
export function stateKey(pack: Pack, { phase, finalReached, stageIndex }: SoloStanding): string {
  if (phase === 'fever') return 'fever';
  return finalReached ? 'cuoi' : `t${clamp(stageIndex + 2, 1, tierCount(pack))}`;
}

/** The art of a state, else of the nearest one below it; a submode's own comes first. */
export function skinState(pack: Pack, key: string, submode: string): FoundArt | null {
  const ladder = ['fever', 'cuoi', ...Array.from({ length: tierCount(pack) }, (_, index) => `t${index + 1}`).reverse()];
  for (const art of ladder.slice(Math.max(0, ladder.indexOf(key)))) {
    const list = pack.states[`${art}@${submode}`]?.length ? pack.states[`${art}@${submode}`] : pack.states[art];
    if (list?.length) return { key, art, list: list.filter((layer) => pack.layers[layer]?.url) };
  }
  return null;
}

/** The keys of the layers that a widget shows now; without a Solo, those that the next one may begin with. */
export function soloShown(pack: Pack, solo: SoloStanding | null): string[] {
  if (solo) return skinState(pack, stateKey(pack, solo), solo.submode)?.list ?? [];
  return ['free', 'stage'].flatMap((submode) => skinState(pack, 't1', submode)?.list ?? []);
}

export function tierCount({ tiers }: Pack): number {
  return clamp(Math.round(tiers) || 1, 1, 7);
}
