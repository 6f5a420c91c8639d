import { fail } from './http-error.ts';

/** An id of a room, an audio file or anything inside a room. */
export function isId(value: unknown): value is string {
  return typeof value === 'string' && /^[A-Za-z0-9_-]{1,80}$/.test(value);
}

export function isHexColor(value: unknown): value is string {
  return typeof value === 'string' && /^#[0-9a-f]{6}$/i.test(value);
}

export function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}

/** Whether a text is free of control characters and not longer than `maximum` UTF-16 units, white space included. */
export function isPlainText(value: unknown, maximum: number): value is string {
  return typeof value === 'string' && value.length <= maximum && !/[\u0000-\u001f\u007f]/.test(value);
}

/** An object with no member but these, each still to be checked. */
export type Fields<Member extends string> = { [member in Member]?: unknown };

export function hasOnly<Member extends string>(
  record: Record<string, unknown>,
  members: readonly Member[],
): record is Fields<Member> {
  return Object.keys(record).every((member) => members.some((allowed) => allowed === member));
}

export function isWithin(value: unknown, minimum: number, maximum: number): value is number {
  return typeof value === 'number' && value >= minimum && value <= maximum;
}

/** The same for a whole number. */
export function isWhole(value: unknown, minimum: number, maximum: number): value is number {
  return Number.isInteger(value) && isWithin(value, minimum, maximum);
}

/** The object itself, refused when it holds a member outside `members`. */
export function checkObject<Member extends string>(value: unknown, members: readonly Member[]): Fields<Member> {
  if (!isRecord(value)) fail(400, 'Expected a JSON object.');
  if (!hasOnly(value, members)) fail(400, 'Unknown field.');
  return value;
}

/** The text without white space at its ends. The limit counts the text as it was sent. */
export function checkText(value: unknown, name: string, maximum: number): string {
  if (!isPlainText(value, maximum) || !value.trim()) {
    fail(400, `${name} must be 1–${maximum} characters without control characters.`);
  }
  return value.trim();
}

export function checkRange(value: unknown, name: string, minimum: number, maximum: number): number {
  if (!isWithin(value, minimum, maximum)) fail(400, `${name} must be between ${minimum} and ${maximum}.`);
  return value;
}
