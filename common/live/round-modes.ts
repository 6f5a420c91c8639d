import type { GameFormat } from './game-settings.ts';

/** What rounds are played as, in the words of the ledger and the reports → the game whose rounds they are. */
const PLAYED_IN = {
  free: 'free',
  duel: 'duel',
  'duel-revive': 'duel',
  solo: 'solo',
  'solo-fever': 'solo',
  multipk: 'multipk',
  'tu-do': 'tudo',
  giai: 'giai',
} as const satisfies Record<string, GameFormat | 'free'>;

export type RoundMode = keyof typeof PLAYED_IN;

/** What each page calls a round, by its mode. */
export type RoundTexts = Readonly<Record<RoundMode, string>>;

/** `free` is the plain round. Null for a mode that this version doesn't know: a ledger or a report may be older or newer. */
export function gameOf(mode: string): GameFormat | 'free' | null {
  return isRoundMode(mode) ? PLAYED_IN[mode] : null;
}

/** Undefined for a mode that this version doesn't know. */
export function roundText(texts: RoundTexts, mode: string): string | undefined {
  return isRoundMode(mode) ? texts[mode] : undefined;
}

function isRoundMode(mode: string): mode is RoundMode {
  return Object.hasOwn(PLAYED_IN, mode);
}
