import { isHexColor } from '../../../common/record-checks.ts';

/** The colour of whatever has none of its own that can be shown. */
export const DEFAULT_COLOR = '#2989ed';

/** A colour as `#` and six digits. Pads of older rooms may hold a colour's name instead: they show the default one. */
export function hexColor(color: unknown): string {
  return isHexColor(color) ? color : DEFAULT_COLOR;
}

/** Black or white, whichever reads better on the colour. */
export function padTextColor(color: unknown): '#ffffff' | '#000000' {
  const value = Number.parseInt(hexColor(color).slice(1), 16);
  const [red, green, blue] = [value >> 16, (value >> 8) & 255, value & 255].map(linear) as [number, number, number];
  const luminance = 0.2126 * red + 0.7152 * green + 0.0722 * blue;
  return 1.05 / (luminance + 0.05) >= (luminance + 0.05) / 0.05 ? '#ffffff' : '#000000';
}

function linear(byte: number): number {
  const channel = byte / 255;
  return channel <= 0.04045 ? channel / 12.92 : ((channel + 0.055) / 1.055) ** 2.4;
}
