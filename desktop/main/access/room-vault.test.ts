/*
 * Tests `RoomVault` on a real file in a temporary folder, with verifiers made by the server's own
 * functions. Nearly every step calls `open()` for a new instance, so it sees only what earlier
 * steps wrote to disk, as after a restart. Time moves only when a test changes `clock.now`.
 */
import assert from 'node:assert/strict';
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type TestContext, test } from 'node:test';
import { makeRoom } from '../../../common/room/room-rules.ts';
import { passwordAuth } from '../../../server/passwords.ts';
import { offlineVerifier } from '../../../server/room-access.ts';
import { RoomVault } from './room-vault.ts';

const MINUTE = 60_000;

async function setUp(t: TestContext) {
  const folder = await mkdtemp(join(tmpdir(), 'vault-'));
  t.after(() => rm(folder, { recursive: true }));
  // The `rooms` folder doesn't exist yet; the vault has to create it with its first write.
  const filename = join(folder, 'rooms', 'room-access.json');
  const clock = { now: 1_700_000_000_000 };
  const open = () => new RoomVault({ filename, now: () => clock.now });
  return { filename, clock, open };
}

async function protect(password: string, version = 2) {
  const { auth, recoveryCode } = await passwordAuth(password, version);
  const verifier = offlineVerifier({ ...makeRoom('Phòng'), auth });
  assert.ok(verifier && recoveryCode);
  return { verifier, recoveryCode };
}

test('a password opens its room offline, for its own epoch only, and is nowhere in the file', async (t) => {
  const { filename, open } = await setUp(t);
  const { verifier } = await protect('mật khẩu dài');
  assert.equal(await open().verify('mot', 'mật khẩu dài', 2), false);
  await open().remember('mot', verifier);
  assert.equal(await open().verify('mot', 'mật khẩu dài', 2), true);
  // Another version counts as an unknown room: the answer is false and no wrong try is recorded.
  assert.equal(await open().verify('mot', 'mật khẩu dài', 3), false);
  assert.deepEqual([await open().has('mot', 2), await open().has('mot', 3)], [true, false]);
  assert.doesNotMatch(await readFile(filename, 'utf8'), /mật khẩu|\n/);

  const older = await protect('mật khẩu cũ', 1);
  await assert.rejects(open().remember('mot', older.verifier), { code: 'ROOM_ACCESS_VERSION', status: 409 });
  assert.equal(await open().forget('mot'), true);
  assert.equal(await open().forget('mot'), false);
});

test('wrong answers block for longer and longer, across restarts', async (t) => {
  const { clock, open } = await setUp(t);
  const { verifier, recoveryCode } = await protect('mật khẩu dài');
  await open().remember('mot', verifier);
  // The fifth failure still answers false but starts the first block of 30,000 ms. The next call
  // is refused before its password is looked at, so even the right one fails.
  for (let failures = 0; failures < 5; failures++) assert.equal(await open().verify('mot', 'sai', 2), false);
  await assert.rejects(open().verify('mot', 'mật khẩu dài', 2), {
    code: 'ROOM_ACCESS_RATE_LIMIT',
    retryAfterMs: MINUTE / 2,
  });
  assert.equal(await open().recover('mot', recoveryCode, 2), true, 'the other kind is counted apart');

  // A block ends at its exact last millisecond, as nothing is left to wait. The sixth failure then
  // doubles it to 30,000 * 2 = 60,000 ms.
  clock.now += MINUTE / 2;
  assert.equal(await open().verify('mot', 'sai', 2), false);
  await assert.rejects(open().verify('mot', 'mật khẩu dài', 2), { retryAfterMs: MINUTE });
  clock.now += MINUTE;
  assert.equal(await open().verify('mot', 'mật khẩu dài', 2), true);
  // The right password has set the count back to zero, so this is failure one. Without that it
  // would be the seventh and would block the next line.
  assert.equal(await open().verify('mot', 'sai', 2), false);
  assert.equal(await open().verify('mot', 'mật khẩu dài', 2), true);

  for (let failures = 0; failures < 5; failures++) await open().verify('mot', 'sai', 2);
  // The block now seems to last a year more, far beyond the longest of 15 minutes, so the vault
  // blames the clock and ignores it.
  clock.now -= 365 * 24 * 60 * MINUTE;
  assert.equal(await open().verify('mot', 'mật khẩu dài', 2), true, 'the PC has lost its clock');
});

test('a recovery code works once on this PC, however it is typed', async (t) => {
  const { open } = await setUp(t);
  const { verifier, recoveryCode } = await protect('mật khẩu dài');
  await open().remember('mot', verifier);
  assert.equal(await open().recover('mot', recoveryCode.slice(1), 2), false);
  assert.equal(await open().recover('mot', recoveryCode.toLowerCase().replaceAll('-', ' '), 2), true);
  // Storing the same verifier again clears the wrong tries but keeps the hashes of used codes, so
  // the code stays spent.
  await open().remember('mot', verifier);
  assert.equal(await open().recover('mot', recoveryCode, 2), false);
});

test('a file that can not be trusted is set aside, opens nothing, and keeps no room from being remembered', async (t) => {
  const { filename, open } = await setUp(t);
  const { verifier } = await protect('mật khẩu dài');
  await open().remember('mot', verifier);
  const stored = JSON.parse(await readFile(filename, 'utf8'));
  // Each text fails for its own reason: broken JSON, one byte over the size limit, another format
  // version, the same room twice, and a room with a field that doesn't belong there.
  const texts = [
    '{',
    'x'.repeat(2 * 1024 * 1024 + 1),
    JSON.stringify({ ...stored, formatVersion: 2 }),
    JSON.stringify({ ...stored, rooms: [stored.rooms[0], stored.rooms[0]] }),
    JSON.stringify({ ...stored, rooms: [{ ...stored.rooms[0], password: '' }] }),
  ];
  for (const text of texts) {
    await writeFile(filename, text);
    const vault = open();
    assert.equal(await vault.verify('mot', 'mật khẩu dài', 2), false);
    // The damaged file is moved, not changed, so its text can still be read in full at the new
    // place.
    assert.equal(await readFile(vault.setAside ?? '', 'utf8'), text);
    await vault.remember('mot', verifier);
    assert.equal(await open().verify('mot', 'mật khẩu dài', 2), true);
    await rm(vault.setAside ?? '');
  }
});
