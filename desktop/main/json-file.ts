import { lstat, mkdir, readFile } from 'node:fs/promises';
import { dirname } from 'node:path';
import { jsonPieces } from '../../common/node/json-pieces.ts';
import { isMissing } from '../../common/node/missing-file.ts';
import { patiently, replaceFile } from '../../common/node/replace-file.ts';
import { unhurried } from '../../common/node/unhurried.ts';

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
    return JSON.parse(await patiently(() => readFile(path, 'utf8')));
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
  for await (const part of unhurried(jsonPieces(value, 3))) parts.push(part);
  if (parts.reduce((size, part) => size + part.length, 0) > maxBytes) throw new Error(tooLarge);
  await mkdir(dirname(path), { recursive: true });
  await replaceFile(path, parts, 0o600);
}
