import { isRecord, isWhole } from '../../common/record-checks.ts';

/** Refuses what the MC asked for; the message is the sentence to read. */
export function refuse(message: string): never {
  throw new Error(message);
}

/** A change's fields over those that stand now, each still to be checked. A field that is undefined isn't named. */
export function layOver<Settings extends object>(
  change: unknown,
  current: Settings,
  refusal: string,
): { [Field in keyof Settings]: unknown } {
  if (!isRecord(change)) refuse(refusal);
  const named = Object.entries(change).filter(([, value]) => value !== undefined);
  return { ...current, ...Object.fromEntries(named) };
}

export function flag(value: unknown, refusal: string): boolean {
  return typeof value === 'boolean' ? value : refuse(refusal);
}

export function whole(value: unknown, minimum: number, maximum: number, refusal: string): number {
  return isWhole(value, minimum, maximum) ? value : refuse(refusal);
}

export function wholeOr(
  value: unknown,
  { min, max = Number.MAX_SAFE_INTEGER }: { min: number; max?: number },
  otherwise: number,
): number {
  return isWhole(value, min, max) ? value : otherwise;
}

export function oneOf<Choice extends string>(value: unknown, choices: readonly Choice[], refusal: string): Choice {
  return choices.find((choice) => choice === value) ?? refuse(refusal);
}

/** A text of at most `maximum` characters, as it was given. */
export function text(value: unknown, maximum: number, refusal: string): string {
  return isText(value, maximum) ? value : refuse(refusal);
}

export function isText(value: unknown, maximum: number): value is string {
  return typeof value === 'string' && value.length <= maximum;
}

/** Whether a value can name anything in the ledger: many ids come from TikTok, so any character is allowed. */
export function isLedgerId(value: unknown): value is string {
  return typeof value === 'string' && value.length >= 1 && value.length <= 80;
}

/** Ids of Dancers, none of them twice. */
export function lineUp(value: unknown, maximum: number, refusal: string, isId = isLedgerId): string[] {
  if (!Array.isArray(value) || value.length > maximum || !value.every(isId)) refuse(refusal);
  return new Set(value).size === value.length ? [...value] : refuse(refusal);
}

/** The beginning of a text, without half an emoji at its end. */
export function cut(value: string, maximum: number): string {
  return value.slice(0, maximum).replace(/[\ud800-\udbff]$/, '');
}
