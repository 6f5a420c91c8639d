import { isHexColor } from '../../../common/record-checks.ts';

/** The colour of whatever has none of its own that can be shown. */
export const DEFAULT_COLOR = '#2989ed';

/** A colour as `#` and six digits. Pads of older rooms may hold a colour's name instead: they show the default one. */
export function hexColor(color: unknown): string {
  return isHexColor(color) ? color : DEFAULT_COLOR;
}

/** Black or white, whichever reads better on the colour. */
export function padTextColor(color: unknown): '#ffffff' | '#000000' {
  const light = luminance(hexColor(color)) + 0.05;
  return 1.05 / light >= light / 0.05 ? '#ffffff' : '#000000';
}

/** How bright a colour of six digits is to the eye, from 0 to 1. */
export function luminance(color: string): number {
  const value = Number.parseInt(color.slice(1), 16);
  return 0.2126 * linear(value >> 16) + 0.7152 * linear((value >> 8) & 255) + 0.0722 * linear(value & 255);
}

function linear(byte: number): number {
  const channel = byte / 255;
  return channel <= 0.04045 ? channel / 12.92 : ((channel + 0.055) / 1.055) ** 2.4;
}
