import { lstat, mkdir, readFile } from 'node:fs/promises';
import { dirname } from 'node:path';
import { replaceFile } from '../../common/node/replace-file.ts';
import { unhurried } from '../../common/node/unhurried.ts';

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
 * the value must never be changed in place: their texts are kept for the next time.
 */
export async function writeJsonFile(
  path: string,
  value: object,
  { maxBytes, tooLarge }: { maxBytes: number; tooLarge: string },
): Promise<void> {
  const parts: Buffer[] = [];
  for await (const piece of unhurried(jsonPieces(value, 3))) {
    parts.push(typeof piece === 'string' ? Buffer.from(piece) : piece);
  }
  if (parts.reduce((size, part) => size + part.length, 0) > maxBytes) throw new Error(tooLarge);
  await mkdir(dirname(path), { recursive: true });
  await replaceFile(path, parts, 0o600);
}

/** Large pieces are bytes, ready to be written; short texts grow together. */
type Piece = string | Buffer;

const LARGE_TEXT = 16_384;

/** What was made of each record, and how far it was indented. */
const knownPieces = new WeakMap<object, { indent: string; pieces: readonly Piece[] }>();

/**
 * The text of `JSON.stringify(value, null, 2)`. Records of the upper `levels` are put together from those within them, so
 * that a change of one room doesn't cost the text of all.
 */
export function* jsonPieces(value: unknown, levels: number, indent = ''): Generator<Piece> {
  const record = typeof value === 'object' && value !== null ? value : undefined;
  const known = record && knownPieces.get(record);
  if (known?.indent === indent) {
    yield* known.pieces;
    return;
  }
  const pieces: Piece[] = [];
  for (const piece of makePieces(value, levels, indent)) {
    pieces.push(piece);
    yield piece;
  }
  if (record) knownPieces.set(record, { indent, pieces });
}

function* makePieces(value: unknown, levels: number, indent: string): Generator<Piece> {
  const members = typeof value === 'object' && value !== null ? Object.entries(value) : [];
  const written = members.filter(([, member]) => member !== undefined);
  if (levels === 0 || written.length === 0) {
    const text = JSON.stringify(value, null, 2).replaceAll('\n', `\n${indent}`);
    yield text.length < LARGE_TEXT ? text : Buffer.from(text);
    return;
  }
  const isList = Array.isArray(value);
  let text = isList ? '[' : '{';
  let comma = '';
  for (const [name, member] of written) {
    text += `${comma}\n${indent}  ${isList ? '' : `${JSON.stringify(name)}: `}`;
    comma = ',';
    for (const piece of jsonPieces(member, levels - 1, `${indent}  `)) {
      if (typeof piece === 'string') text += piece;
      if (typeof piece === 'string' && text.length < LARGE_TEXT) continue;
      yield Buffer.from(text);
      text = '';
      if (typeof piece !== 'string') yield piece;
    }
  }
  yield `${text}\n${indent}${isList ? ']' : '}'}`;
}
