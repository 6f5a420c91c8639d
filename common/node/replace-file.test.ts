/*
 * Tries both ways of replacing a file in a fresh temporary folder: two asynchronous calls at once,
 * the synchronous one, then failures.
 */
import assert from 'node:assert/strict';
import { mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { replaceFile, replaceFileSync } from './replace-file.ts';

test('a file is replaced whole, and a failure leaves the old one and nothing beside it', async (t) => {
  const folder = await mkdtemp(join(tmpdir(), 'replace-'));
  t.after(() => rm(folder, { recursive: true }));
  const file = join(folder, 'state.json');
  await writeFile(file, 'old');

  // Each call fills a temporary file with a random name of its own, so whichever renames last wins
  // whole.
  await Promise.all([replaceFile(file, 'a'.repeat(1 << 20)), replaceFile(file, 'b'.repeat(1 << 20))]);
  assert.match(await readFile(file, 'utf8'), /^(a{1048576}|b{1048576})$/);

  replaceFileSync(file, 'at once');
  assert.equal(await readFile(file, 'utf8'), 'at once');

  await assert.rejects(replaceFile(folder, 'a file can not replace a folder'));
  assert.throws(() => replaceFileSync(folder, 'a file can not replace a folder'));
  // The three replacements renamed their temporary files over the target, so it stands alone.
  assert.deepEqual(await readdir(folder), ['state.json']);
});
