import type { Reply, Value } from '../shell.ts';

/** Byte arrays that wait on the byte server under one key, one behind the other. */
export interface Attachment {
  key: string;
  lengths: number[];
}

/** What a page sends through its binding. */
export type FromPage =
  | { id: number; name: string; args: Value[]; bytes?: Attachment }
  /** Asks for the paths of files that the page holds under this id. */
  | { id: number; name?: undefined };

/** What a page is handed by the adapter. */
export type ToPage =
  | { id: number; reply: Reply; bytes?: Attachment }
  | { event: string; value: Value }
  /** Asks for the files themselves, so that the adapter can look up their paths. */
  | { filesOf: number };

/** What the adapter's own script in a page reports: a registered key, or that the window's state is worth a look. */
export type FromSide = { key: string } | { changed: 'focus' | 'bounds' };

/** Stands for a byte array in the JSON text of a message. No key of the app's data holds a control character. */
const BYTES = '\0bytes';

/**
 * The plain data of a value as its JSON text can hold it; the byte arrays go to `parts`, to travel beside that text.
 * Anything else is refused: it would not reach the other side whole in Electron, where no test sees it.
 */
export function takeBytes(value: unknown, parts: Uint8Array[]): Value {
  if (value instanceof Uint8Array) return { [BYTES]: parts.push(value) - 1 };
  if (Array.isArray(value)) return value.map((item) => takeBytes(item, parts));
  if (typeof value === 'object' && value !== null && isRecord(value)) {
    const known = Object.entries(value).filter(([, item]) => item !== undefined);
    return Object.fromEntries(known.map(([key, item]) => [key, takeBytes(item, parts)]));
  }
  if (value === undefined || value === null) return null;
  if (typeof value === 'boolean' || typeof value === 'number' || typeof value === 'string') return value;
  throw new TypeError(`A ${value.constructor.name} can't cross the bridge.`);
}

function isRecord(value: object): boolean {
  return [Object.prototype, null].includes(Object.getPrototypeOf(value));
}

/** Puts the byte arrays back in their places. */
export function putBytes(value: Value, parts: readonly Uint8Array[]): Value {
  if (typeof value !== 'object' || value === null || value instanceof Uint8Array) return value;
  if (Array.isArray(value)) return value.map((item) => putBytes(item, parts));
  if (BYTES in value) return parts[Number(value[BYTES])] ?? null;
  return Object.fromEntries(
    Object.entries(value).map(([key, item]) => [key, item === undefined ? item : putBytes(item, parts)]),
  );
}

/** Cuts joined parts apart. A single part keeps its buffer: 100 MiB need no copy. */
export function splitParts(joined: Uint8Array<ArrayBuffer>, lengths: readonly number[]): Uint8Array<ArrayBuffer>[] {
  if (lengths.length === 1) return [joined];
  let end = 0;
  return lengths.map((length) => {
    end += length;
    return joined.slice(end - length, end);
  });
}
