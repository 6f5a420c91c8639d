// A picture pack's `manifest.json` as it stands after its checks. Nothing changes a manifest: all readers share it.
// Keys come from outside, and `constructor` is a valid one: look them up as own properties.

export type Size = readonly [width: number, height: number];
export type Box = readonly [x: number, y: number, width: number, height: number];
export type Circle = readonly [centreX: number, centreY: number, diameter: number];

export type SkinManifest = SoloManifest | FrameManifest;

export interface ManifestHead {
  id: string;
  name: string;
  version: number;
  owner: string | null;
  /** Who may use the art. */
  license: string | null;
  author: string | null;
  /** The hash of every picture, by file name. No other picture is ever copied or served. */
  sha256: Record<string, string>;
}

export interface SoloManifest extends ManifestHead, SoloArt<SkinLayer> {
  kind: 'solo';
  /** The size to give the source in OBS. */
  suggest: Size;
}

/**
 * A state is `t1` to `t7`, `cuoi` or `fever`, with `@free` or `@stage` behind it for one submode alone. A phase is
 * `prep`, `paused`, `after` or `done`.
 */
export interface SoloArt<Layer> {
  canvas: Size;
  /** How many of the states `t1` to `t7` the art has. */
  tiers: number;
  layers: Record<string, Layer>;
  /** The keys of the layers that each state shows. `t1` is always there. */
  states: Record<string, string[]>;
  slots: Partial<Record<SlotName, Slot>>;
  /** By state or phase: what differs from `slots`; a slot that `slots` lacks is whole. */
  stateSlots: Record<string, Partial<Record<SlotName, Partial<Slot>>>>;
  /** By state or phase. */
  hide: Record<string, SlotName[]>;
  /** By state: its art carries the title, so the slot isn't drawn. */
  titleInArt: Record<string, boolean>;
}

export interface SkinLayer {
  file: string;
  at: readonly [x: number, y: number];
  size: Size;
  /** Cut to the progress toward the next target, or to the Fever time left. */
  clip?: 'score' | 'fever';
  /** `ltr` cuts from the right. */
  dir: 'ltr' | 'rtl';
  /** `end` slides the picture so that its end sits at the cut. */
  anchor: 'start' | 'end';
  /** The stretch over which the cut runs, in the layer's own units. */
  box: Box;
  /** The key of a layer with `clip`: this one moves with its cut. */
  follow?: string;
}

export const SLOTS = [
  'title',
  'name',
  'level',
  'score',
  'goal',
  'clock',
  'status',
  'avatar',
  'ready',
  'bump',
  'badge',
  'count',
  'overflow',
  'tag',
] as const;
export type SlotName = (typeof SLOTS)[number];

/** A text box of the Solo widget, in pixels of the canvas. */
export interface Slot {
  x: number;
  y: number;
  w: number;
  h: number;
  /** Of the font. */
  size: number;
  weight?: number | 'normal' | 'bold';
  color: string;
  /** "2px #000", or a colour alone. */
  stroke?: string;
  shadow?: string;
  align?: 'left' | 'center' | 'right';
  /** How far a long text may shrink. */
  minScale: number;
}

export interface FrameManifest extends ManifestHead {
  kind: 'frame';
  frames: SkinFrame[];
}

export interface SkinFrame {
  id: string;
  file: string;
  /** In the frame's own units, which need not be its pixels. */
  size: Size;
  avatar: Circle;
  /** Of the name. */
  color: string | null;
  nameBox: { bg: string | null; border: string | null };
  plate: Plates<SkinPlate> | null;
  default: boolean;
  /** Words that the search for a frame matches. */
  tags: string[];
}

/** For the horizontal card (`ngang`) and the vertical one (`doc`). */
export const PLATE_SIDES = ['h', 'v'] as const;
export type PlateSide = (typeof PLATE_SIDES)[number];
export type Plates<Plate> = Partial<Record<PlateSide, Plate>>;

/** The picture behind a card's text. */
export interface SkinPlate {
  file: string;
  size: Size;
  text: Box;
}
