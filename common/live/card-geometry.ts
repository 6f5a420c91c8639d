import { clamp } from '../clamp.ts';
import type { Circle, Size } from './packs/manifest.ts';
import type { ProfileCardView } from './profile-card.ts';

/*
 * Where the parts of a profile card lie, in pixels at scale 1. The widget draws by it, and the card editor suggests the
 * size of a source by it.
 */

export interface CardContent extends Pick<ProfileCardView, 'layout' | 'text' | 'name'> {
  gifts: readonly unknown[];
  /** Null: the blank template. */
  frame: { size: Size; avatar: Circle; plate?: { size: Size } | null } | null;
}

export interface CardPart {
  x: number;
  y: number;
  w: number;
  h: number;
}

export interface NamePill extends CardPart {
  /** The side of a gift's picture. */
  icon: number;
  /** How many gifts have room. */
  icons: number;
  /** The font size of the name. */
  nSize: number;
  /** It shows a name. */
  name: boolean;
  /** The width that is left for the name. */
  room: number;
}

export interface CardGeometry {
  w: number;
  h: number;
  /** The frame. */
  F: CardPart;
  pill: NamePill | null;
  /** The text, on its plate or in a box. */
  P: CardPart | null;
}

/** The blank template is a ring round the picture, and nothing else. */
export const BLANK_FRAME = { size: [172, 172], avatar: [86, 86, 172] } as const;

/** Without the measured height of its text box, that is estimated. */
export function cardGeometry(card: CardContent, measuredPlateH: number | null = null): CardGeometry {
  const { size, avatar } = card.frame ?? BLANK_FRAME;
  const F = { x: 0, y: 0, w: size[0], h: size[1] };
  const pill = namePill(card, F, avatar);
  const P = card.text ? { x: 0, y: 0, ...textSize(card, F, measuredPlateH) } : null;

  if (P && card.layout === 'doc') {
    const width = Math.max(F.w, P.w);
    F.x = (width - F.w) / 2;
    P.x = (width - P.w) / 2;
    P.y = Math.max(F.h - Math.round(Math.min(P.h, F.h) * 0.12), pill ? pill.y + pill.h + 4 : 0);
  } else if (P) {
    P.x = F.w + 12;
    P.y = Math.max(0, (F.h - P.h) / 2);
  }
  if (pill) pill.x += F.x;

  const parts = [F, pill, P].filter((part) => part !== null);
  const left = Math.min(0, ...parts.map(({ x }) => x));
  for (const part of parts) part.x -= left;
  return { w: Math.max(...parts.map(({ x, w }) => x + w)), h: Math.max(...parts.map(({ y, h }) => y + h)), F, pill, P };
}

const MAX_GIFTS = 6;
/** Border and padding of the pill, both sides together. */
const PILL_SIDES = 24;
const PILL_GAP = 4;

/** It lies on the lower edge of the frame's hole. */
function namePill({ name, gifts }: CardContent, frame: CardPart, [cx, cy, d]: Circle): NamePill | null {
  const h = clamp(Math.round(frame.h * 0.13), 30, 48);
  const icon = h - 8;
  const nSize = Math.round(h * 0.5);
  const nameW = name ? Math.ceil(([...name].length * 0.62 + 0.5) * nSize) : 0;
  const maxW = Math.max(140, Math.min(Math.round(frame.w * 0.92), Math.round(d * 1.7)));
  // A long name gives way to the gifts only down to this width.
  const keep = name ? Math.min(nameW, Math.round(nSize * 4.5)) : -PILL_GAP;
  const fitting = Math.max(0, Math.floor((maxW - PILL_SIDES - keep) / (icon + PILL_GAP)));
  const icons = Math.min(MAX_GIFTS, gifts.length, fitting);
  const items = icons + (name ? 1 : 0);
  if (items === 0) return null;

  const w = Math.min(maxW, PILL_SIDES + icons * icon + nameW + (items - 1) * PILL_GAP);
  const middle = clamp(cy + d / 2, frame.h * 0.55, frame.h - h / 2);
  const room = Math.max(0, w - PILL_SIDES - icons * (icon + PILL_GAP));
  return { x: cx - w / 2, y: middle - h / 2, w, h, icon, icons, nSize, name: name !== '', room };
}

/** Padding and border of the text box. */
const BOX_SIDES = { w: 38, h: 26 };
const LINE_H = 33.6;
const LETTER_W = 15;

function textSize({ layout, text, frame }: CardContent, F: CardPart, measuredH: number | null) {
  if (frame?.plate) return { w: frame.plate.size[0], h: frame.plate.size[1] };
  const w = layout === 'doc' ? clamp(Math.round(F.w * 0.86), 200, F.w) : 300;
  const lines = text.includes('\n') || [...text].length * LETTER_W > w - BOX_SIDES.w ? 2 : 1;
  return { w, h: measuredH ?? BOX_SIDES.h + lines * LINE_H };
}
