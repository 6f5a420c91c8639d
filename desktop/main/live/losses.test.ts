/*
 * Checks the free-space warning with a replaced statfsSync, so that the result doesn't depend on
 * the real disk.
 */
import assert from 'node:assert/strict';
import fs from 'node:fs';
import { syncBuiltinESMExports } from 'node:module';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { fullDisk } from './losses.ts';

test('a disk with less than 3 GB free is told, and one that can’t be asked is passed over', (t) => {
  assert.deepEqual(fullDisk(join(tmpdir(), 'missing', 'events')), []);
  const disk = { ...fs.statfsSync(tmpdir()), bsize: 4096 };
  t.mock.method(fs, 'statfsSync', () => disk);
  // Without this the named import in losses.ts would still call the real function.
  syncBuiltinESMExports();
  // 786,432 blocks of 4096 bytes are exactly 3 × 1024³, which is still enough; one block less is
  // told.
  const told = [786_432, 786_431].map((bavail) => {
    disk.bavail = bavail;
    return fullDisk('D:/events').length;
  });
  assert.deepEqual(told, [0, 1]);
});
