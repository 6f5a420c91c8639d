/*
 * Damages the database file of a live between two starts and checks what the next start makes of
 * it. Damage found while opening leads to a new ledger at once, with the old file kept under
 * another name. Damage that only a later read meets is reported then, and the file is set aside at
 * the following start.
 */
import assert from 'node:assert/strict';
import { existsSync, readFileSync, statSync, truncateSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { test } from 'node:test';
import { setAside } from '../set-aside.ts';
import { openLive, type TestLive } from '../testing/open-live.ts';

const gift = { giftId: '5655' };

/** A live of some hundred gifts, left open. */
function openEvening(t: Parameters<typeof openLive>[0]): TestLive & { file: string } {
  t.mock.method(console, 'error', () => {});
  const test = openLive(t);
  for (let sent = 0; sent < 300; sent++) test.live.gifts.simulate('phong', gift);
  return Object.assign(test, { file: join(test.dir, 'ledger.sqlite') });
}

function assertNewLedger({ live }: TestLive): void {
  assert.deepEqual(live.ledger.sessions.openSessions(), []);
  live.gifts.simulate('phong', gift);
  const { session } = live.snapshot('phong');
  assert.equal(session && live.ledger.boards.received(session.id).records, 1);
}

test('a damaged ledger is set aside, and the next live is booked in a new one', (t) => {
  // Cut to half, cut to nothing, and replaced by plain text.
  const damages = [
    (file: string) => truncateSync(file, statSync(file).size / 2),
    (file: string) => truncateSync(file),
    (file: string) => writeFileSync(file, 'Đây không phải là cơ sở dữ liệu.'.repeat(50)),
  ];
  for (const damage of damages) {
    const test = openEvening(t);
    // Keeps the damaged bytes, to show that the file set aside is the very same and was not
    // repaired or shortened.
    let damaged = Buffer.alloc(0);
    test.restart(() => {
      damage(test.file);
      damaged = readFileSync(test.file);
    });
    assert.deepEqual(readFileSync(test.live.damagedLedger ?? ''), damaged);
    assertNewLedger(test);
    // The new ledger opens normally, so a second start reports no damage.
    assert.equal(test.restart().damagedLedger, undefined);
  }
});

test('damage that shows only when it is asked for is told, and the ledger set aside at the next start', (t) => {
  const test = openEvening(t);
  const page = test.live.ledger.db.prepare(`SELECT rootpage FROM sqlite_schema WHERE name = 'gifts'`).get();
  test.restart(() => {
    // SQLite counts pages from 1, so root page 5 would begin at byte 16384. Only this page of the
    // `gifts` table is overwritten; the file header stays intact, and the start notices nothing.
    const at = (Number(page?.rootpage) - 1) * 4096;
    writeFileSync(test.file, readFileSync(test.file).fill(0xff, at, at + 4096));
  });
  assert.equal(test.live.damagedLedger, undefined);
  const message = `Sổ quà ${test.file} bị hỏng. Hãy mở lại ứng dụng để ghi quà vào sổ mới. Bản sao lưu nằm trong thư mục sao-luu.`;
  assert.throws(() => test.live.snapshot('phong'), { message });
  test.restart();
  assert.match(test.live.damagedLedger ?? '', /ledger\.sqlite\.\d{8}-\d{6}\.hong$/);
  assertNewLedger(test);
});

test('the log of a database goes aside with it', (t) => {
  const { dir } = openLive(t);
  const file = join(dir, 'a.sqlite');
  // Each file holds its own suffix as text, so the last check can tell that the log kept its
  // content.
  for (const part of ['', '-wal']) writeFileSync(file + part, part);
  const aside = setAside(file);
  assert.deepEqual([existsSync(file), existsSync(`${file}-wal`)], [false, false]);
  assert.equal(readFileSync(`${aside}-wal`, 'utf8'), '-wal');
});
