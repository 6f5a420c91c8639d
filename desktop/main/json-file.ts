import { lstat, mkdir, readFile } from 'node:fs/promises';
import { dirname } from 'node:path';
import { replaceFile } from '../../common/node/replace-file.ts';
import { unhurried } from '../../common/node/unhurried.ts';

const LARGE_TEXT = 16_384;

export function isMissing(error: unknown): boolean {
  return error instanceof Error && 'code' in error && (error.code === 'ENOENT' || error.code === 'ENOTDIR');
}

/** There is something under the file's name that can't be the file. */
export class UnusableFile extends Error {}

/**
 * The value of a JSON file; undefined when there is none. Anything but a regular file of at most `maxBytes` fails as an
 * `UnusableFile` with the message `unusable`, a text that is no JSON as a `SyntaxError`.
 */
export async function readJsonFile(
  path: string,
  { maxBytes, unusable }: { maxBytes: number; unusable: string },
): Promise<unknown> {
  try {
    const status = await lstat(path);
    if (!status.isFile() || status.size > maxBytes) throw new UnusableFile(unusable);
    return JSON.parse(await readFile(path, 'utf8'));
  } catch (error) {
    if (isMissing(error)) return undefined;
    throw error;
  }
}

/**
 * Replaces a JSON file, readable by its owner only. `tooLarge` is what a value beyond `maxBytes` fails with. Records in
 * the value must never be changed in place: the text of a large one is kept for the next time.
 */
export async function writeJsonFile(
  path: string,
  value: object,
  { maxBytes, tooLarge }: { maxBytes: number; tooLarge: string },
): Promise<void> {
  const parts: Buffer[] = [];
  let text = '';
  const endText = () => {
    parts.push(Buffer.from(text));
    text = '';
  };
  for await (const piece of unhurried(jsonPieces(value, 3))) {
    if (typeof piece === 'string') {
      text += piece;
    } else {
      endText();
      parts.push(piece);
    }
  }
  endText();
  if (parts.reduce((size, part) => size + part.length, 0) > maxBytes) throw new Error(tooLarge);
  await mkdir(dirname(path), { recursive: true });
  await replaceFile(path, parts, 0o600);
}

/** The text of `JSON.stringify(value, null, 2)`, cut at the members of the upper levels. */
export function* jsonPieces(value: unknown, levels: number, indent = ''): Generator<string | Buffer> {
  const members = typeof value === 'object' && value !== null ? Object.entries(value) : [];
  const known = members.filter(([, member]) => member !== undefined);
  if (levels === 0 || known.length === 0) {
    yield jsonText(value, indent);
    return;
  }
  const isList = Array.isArray(value);
  let before = isList ? '[' : '{';
  for (const [name, member] of known) {
    yield `${before}\n${indent}  ${isList ? '' : `${JSON.stringify(name)}: `}`;
    yield* jsonPieces(member, levels - 1, `${indent}  `);
    before = ',';
  }
  yield `\n${indent}${isList ? ']' : '}'}`;
}

/** A change of one room would otherwise cost the text of all of them. */
const largeTexts = new WeakMap<object, { indent: string; bytes: Buffer }>();

function jsonText(value: unknown, indent: string): string | Buffer {
  const record = typeof value === 'object' && value !== null ? value : undefined;
  const known = record && largeTexts.get(record);
  if (known?.indent === indent) return known.bytes;
  const text = JSON.stringify(value, null, 2).replaceAll('\n', `\n${indent}`);
  if (!record || text.length < LARGE_TEXT) return text;
  const bytes = Buffer.from(text);
  largeTexts.set(record, { indent, bytes });
  return bytes;
}
