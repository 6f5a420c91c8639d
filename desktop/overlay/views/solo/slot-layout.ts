import { SLOTS, type Slot, type SlotName } from '../../../../common/live/packs/manifest.ts';
import type { SoloSkinView } from '../../../../common/live/packs/views.ts';

export type SlotBox = Partial<Slot> & Pick<Slot, 'x' | 'y' | 'w' | 'h'>;

/** What decides where the texts stand. */
export interface LayoutKeys {
  /** The state on screen, and the one whose art it shows. */
  key: string;
  art: string;
  submode: string;
  phase: string;
}

/** The box of every slot that is drawn. */
export function slotLayout(pack: SoloSkinView, { key, art, submode, phase }: LayoutKeys): Map<SlotName, SlotBox> {
  const first = <Value>(table: Record<string, Value>, names: string[]) =>
    names.flatMap((name) => [table[`${name}@${submode}`], table[name]]).find((value) => value !== undefined);
  // `fever` is a state, though it is a phase too.
  const [ofState, ofPhase] = [[key, art], phase === 'after' || phase === 'done' ? [phase] : []];
  const overrides = [first(pack.stateSlots, ofState), first(pack.stateSlots, ofPhase)];
  const hidden = [...(first(pack.hide, ofState) ?? []), ...(first(pack.hide, ofPhase) ?? [])];
  if (first(pack.titleInArt, ofState)) hidden.push('title');

  const builtIn = builtInBoxes(pack);
  const hasStatus = [pack.slots, ...overrides].some((slots) => slots?.status);
  const layout = new Map<SlotName, SlotBox>();
  for (const name of SLOTS) {
    const source = name === 'status' && !hasStatus ? 'clock' : name;
    const box = { ...(pack.slots[source] ?? builtIn[source]), ...overrides[0]?.[source], ...overrides[1]?.[source] };
    if (name === 'tag' && pack.reference > 0) layout.set(name, sampleTag(pack, box, builtIn.tag));
    else if (isBox(box) && !hidden.includes(name)) layout.set(name, box);
  }
  return layout;
}

function isBox(box: Partial<Slot>): box is SlotBox {
  const { x, y, w = 0, h = 0 } = box;
  return Number.isFinite(x) && Number.isFinite(y) && w > 0 && h > 0;
}

type Tag = SlotBox & Pick<Slot, 'size'>;

/** For the slots that a pack may leave out. */
function builtInBoxes({ canvas: [width, height] }: SoloSkinView): Partial<Record<SlotName, SlotBox>> & { tag: Tag } {
  const h = Math.max(12, Math.round(height * 0.07));
  const times = (factor: number) => Math.round(h * factor);
  const chip = { h, weight: 900, color: '#2b1d00', shadow: 'none' };
  const shadow = '0 0 .2em #ff2d55,0 .05em .15em #000';
  return {
    count: { x: 0, y: 0, w: width, h: height, size: Math.round(height * 0.55), weight: 900, shadow },
    badge: { ...chip, x: times(0.4), y: times(0.4), w: times(3), size: times(0.62) },
    tag: { ...chip, x: width - times(5), y: height - times(1.4), w: times(4.6), size: times(0.55) },
  };
}

/** Reference art is always marked: a pack may move its tag and enlarge it, and nothing else. */
function sampleTag({ canvas: [width, height] }: SoloSkinView, wish: Partial<Slot>, tag: Tag): SlotBox {
  if (!isBox(wish)) return tag;
  const { x, y, w, h, size = 0 } = wish;
  if (x < 0 || y < 0 || x + w > width || y + h > height || w < tag.w || h < tag.h) return tag;
  return { ...tag, x, y, w, h, size: Math.min(Math.max(tag.size, size), 0.8 * h, w / 4.6) };
}
