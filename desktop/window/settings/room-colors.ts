/*
 * Derives a set of interface colours from one room colour by mixing it with black or white. The
 * theme picks one of two tables of shares, and the chrome is worked out apart because its text
 * must stand out from it.
 */
import { isHexColor } from '../../../common/record-checks.ts';
import { luminance } from '../model/pad-colors.ts';

/** A colour mixed with black (0) or white (255), which takes the given share. */
type Mix = readonly [target: 0 | 255, share: number];

const IN_THE_DARK = {
  bg: [0, 0.86],
  raised: [0, 0.73],
  border: [255, 0.2],
  accent: [255, 0.55],
  hover: [0, 0.62],
  selected: [0, 0.52],
} as const satisfies Record<string, Mix>;

const IN_THE_LIGHT = {
  bg: [255, 0.91],
  raised: [255, 0.97],
  border: [255, 0.67],
  accent: [0, 0.32],
  hover: [255, 0.84],
  selected: [255, 0.73],
} as const satisfies Record<string, Mix>;

/**
 * The caller sets or removes exactly these properties, so a role missing here would never reach
 * the page.
 */
export const ROOM_COLOR_ROLES = [...Object.keys(IN_THE_DARK), 'chrome', 'on-chrome'];

/** What a room's own colour makes of the colour roles; nothing for what isn't a colour. */
export function roomColors(color: unknown, theme: string): Readonly<Record<string, string>> {
  if (!isHexColor(color)) return {};
  const mixes = Object.entries(theme === 'dark' || theme === 'studio' ? IN_THE_DARK : IN_THE_LIGHT);
  const roles = Object.fromEntries(mixes.map(([role, mix]) => [role, mixed(color, mix)]));
  // Outside the dark theme the chrome is the room's colour itself, with dark text above a
  // luminance of 0.179 and white text otherwise.
  const chrome =
    theme === 'dark'
      ? { chrome: mixed(color, [0, 0.65]), 'on-chrome': '#ffffff' }
      : { chrome: color, 'on-chrome': luminance(color) > 0.179 ? '#162334' : '#ffffff' };
  return { ...roles, ...chrome };
}

/**
 * Works on each pair of hex digits and leaves the "#". With [0, 0.86], 29 is 41 * 0.14, rounds to
 * 6 and needs the padding to become "06".
 */
function mixed(color: string, [target, share]: Mix): string {
  return color.replace(/[\da-f]{2}/gi, (channel) =>
    Math.round(Number.parseInt(channel, 16) * (1 - share) + target * share)
      .toString(16)
      .padStart(2, '0'),
  );
}
