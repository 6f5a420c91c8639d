import type { Circle, Plates, Size, SkinFrame, SkinLayer, SkinPlate, SoloArt } from './manifest.ts';

// What pages get of the installed packs. A `url` is relative to the widget page: `skin/PACK/FILE?v=HASH`.

type Addressed<Picture extends { file: string }> = Omit<Picture, 'file'> & { url: string };

export type LayerView = Addressed<SkinLayer>;
export type PlateView = Addressed<SkinPlate>;

/** The art that the Solo widget draws in place of its own card. */
export interface SoloSkinView extends SoloArt<LayerView> {
  id: string;
  version: number;
  name: string;
  /** How many of the pack's files are reference pictures. */
  reference: number;
}

export interface CardFrameView extends Pick<SkinFrame, 'size' | 'avatar' | 'color' | 'nameBox'> {
  url: string;
  /** The plate for the card's layout. */
  plate: PlateView | null;
  /** The frame or that plate is a reference picture. */
  reference: boolean;
}

/** A pack as the live pages list it. */
export interface SkinPackSummary {
  id: string;
  /** Null only for a broken pack. */
  kind: 'solo' | 'frame' | null;
  name: string;
  version: number | null;
  owner: string | null;
  license: string | null;
  author: string | null;
  files: number;
  bytes: number;
  /** How many of its files are reference pictures. */
  reference: number;
  /** Why the pack can't be used. A broken pack has none of the fields below. */
  error?: string;
  // Of a Solo pack.
  canvas?: Size;
  suggest?: Size;
  tiers?: number;
  /** Of a frame pack. */
  frames?: FrameSummary[];
}

export interface FrameSummary {
  id: string;
  url: string;
  size: Size;
  avatar: Circle;
  plate: Plates<PlateView> | null;
  default: boolean;
  tags: string[];
}
