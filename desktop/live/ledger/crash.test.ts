/*
 * Checks that a gift is stored for good before it is announced. The file plays two parts: run as a
 * test, it starts itself again as a child process with `GIFT_STORM` set, and the child books gifts
 * until it is killed. The parent then opens the same database and looks up each gift that the
 * child had printed.
 */
import assert from 'node:assert/strict';
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync, writeSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { test } from 'node:test';
import { GiftLedger } from './gift-ledger.ts';

const stormFile = process.env.GIFT_STORM;
if (stormFile) storm(stormFile);
else {
  test('a ledger killed in a storm of gifts holds every gift that it announced', { timeout: 60_000 }, async (t) => {
    const folder = mkdtempSync(join(tmpdir(), 'storm-'));
    t.after(() => rmSync(folder, { recursive: true }));
    const file = join(folder, 'ledger.sqlite');
    const child = spawn(process.execPath, [import.meta.filename], {
      env: { ...process.env, GIFT_STORM: file },
      stdio: ['ignore', 'pipe', 'inherit'],
    });
    t.after(() => child.kill('SIGKILL'));
    // Listens before the output is read, so that the exit can't slip by unnoticed.
    const closed = once(child, 'close');
    const announced: string[] = [];
    for await (const line of createInterface(child.stdout)) {
      announced.push(line);
      // Equality sends the signal once; lines already in the pipe still arrive, so more than 300
      // may be read.
      if (announced.length === 300) child.kill('SIGKILL');
    }
    assert.deepEqual(await closed, [null, 'SIGKILL']);

    const ledger = new GiftLedger(file);
    assert(announced.length >= 300);
    for (const line of announced) {
      const gift = JSON.parse(line);
      assert.deepEqual(ledger.booking.gift(gift.id), gift);
    }
    const [session] = ledger.sessions.openSessions();
    const events = ledger.db.prepare(`SELECT COUNT(*) AS counted FROM raw_events WHERE outcome = 'counted'`).get();
    // Compared with the stored events and not with the printed lines, since the kill may fall
    // between storing a gift and printing it.
    assert.equal(ledger.boards.received(session?.id ?? '').records, events?.counted);
    ledger.close();
  });
}

/** Books gifts without an end, and writes each to the standard output as it is announced. */
function storm(file: string): void {
  const ledger = new GiftLedger(file);
  const rules = { groupGifts: ['cake'], members: ['lan', 'mai', 'thu'], giftDancers: { rose: 'lan' } };
  const session = ledger.sessions.openSession({ teamId: 'room', tiktokAccount: 'studio', rules, actor: 'storm' });
  // A synchronous write hands the line over before the next gift is booked.
  ledger.on('gift', ({ gift }) => writeSync(1, `${JSON.stringify(gift)}\n`));
  for (let msgId = 1; ; msgId++) {
    ledger.booking.ingest(session, { msgId, userId: 'an', giftId: msgId % 2 ? 'cake' : 'rose', diamondCount: 1 });
  }
}
