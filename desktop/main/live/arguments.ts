import { isRecord } from '../../../common/record-checks.ts';

// What the live pages send is read here; the live service judges it.

/** The Dancers who are there today. */
export function liveMembers(value: unknown): string[] {
  const isDancer = (id: unknown) => typeof id === 'string' && id.length <= 80;
  if (!Array.isArray(value) || value.length > 24 || !value.every(isDancer)) {
    throw new Error('Danh sách Dancer không hợp lệ.');
  }
  return value;
}

/** Anything but an object counts as an empty one. */
export function fieldsOf(payload: unknown): Record<string, unknown> {
  return isRecord(payload) ? payload : {};
}

/** Forms send what was typed. */
export function numberOr(otherwise: number, value: unknown): number {
  return (isPlain(value) && Number(value)) || otherwise;
}

/** Empty for anything but a text or a number. */
export function asText(value: unknown): string {
  return isPlain(value) ? String(value) : '';
}

function isPlain(value: unknown): value is string | number {
  return typeof value === 'string' || typeof value === 'number';
}
