/*
 * Drives `attachCapture` with a source that emits on command, and compares what reaches the
 * recorder, the ledger and the two callbacks. Events are handled synchronously, so results can be
 * asserted right after each `send`. The last test goes through `replay` instead, which books
 * stored records without a source. Times are small made-up numbers, and the limit on repeated
 * warnings counts by them and not by the real clock.
 */
import assert from 'node:assert/strict';
import { EventEmitter } from 'node:events';
import { type TestContext, test } from 'node:test';
import { GiftLedger } from '../ledger/gift-ledger.ts';
import { comboPayloads, giftPayload, type Recorder, replay } from './gift-replay.ts';
import { attachCapture } from './live-capture.ts';
import type { GiftSourceStatus, LiveSource, LiveSourceEvents } from './live-source.ts';

/** A source that sends what a test tells it to. */
class ScriptedSource extends EventEmitter<LiveSourceEvents> implements LiveSource {
  start(): void {}
  stop(): void {}

  send(type: string, data: unknown, receivedAt: number): void {
    this.emit('message', { type, data }, receivedAt);
    // Comes second and with the same time, as a real source must do it: booking looks at whether
    // the write just before it succeeded. In the other order a gift would be judged by the message
    // before it.
    if (type === 'WebcastGiftMessage') this.emit('gift', data, receivedAt);
  }
}

function openLedger(t: TestContext) {
  const ledger = new GiftLedger(':memory:');
  t.after(() => ledger.close());
  const sessionId = ledger.sessions.openSession({ teamId: 'room', tiktokAccount: 'mia', actor: 'test' });
  return { ledger, sessionId };
}

const gift = (msgId: string) => giftPayload({ userId: 'an', giftId: 5655, msgId });

test('every message is recorded before its gift is booked; after detaching, nothing is', (t) => {
  const { ledger, sessionId } = openLedger(t);
  const source = new ScriptedSource();
  const steps: unknown[] = [];
  const recorder: Recorder = { write: (_data, at, type) => steps.push(`${type} ${at}`), close: () => {} };
  const detach = attachCapture({
    source,
    ledger,
    sessionId,
    recorder,
    onGift: ({ outcome }) => steps.push(outcome),
  });
  source.send('WebcastChatMessage', { comment: 'hi' }, 7);
  source.send('WebcastGiftMessage', gift('a'), 7);
  // The same `msgId` again: it is recorded a second time, but the ledger calls it a duplicate and
  // keeps the time of the first, 7.
  source.send('WebcastGiftMessage', gift('a'), 8);
  detach();
  source.send('WebcastGiftMessage', gift('b'), 9);
  assert.deepEqual(steps, [
    'WebcastChatMessage 7',
    'WebcastGiftMessage 7',
    'counted',
    'WebcastGiftMessage 8',
    'duplicate',
  ]);
  assert.equal(ledger.booking.gift(1).at, 7);
});

test('a gift that can not be kept is reported, and the capture goes on', (t) => {
  const { ledger, sessionId } = openLedger(t);
  const source = new ScriptedSource();
  const warnings: (string | undefined)[] = [];
  const outcomes: string[] = [];
  let full = true;
  const recorder: Recorder = {
    write: () => {
      if (full) throw new Error('ENOSPC');
    },
    close: () => {},
  };
  attachCapture({
    source,
    ledger,
    sessionId,
    recorder,
    onGift: ({ outcome }) => outcomes.push(outcome),
    onStatus: (status) => warnings.push(status.state === 'warning' ? status.reason : undefined),
  });
  // Every write fails, so no gift is booked and `onGift` stays silent. Warnings are held back for
  // a minute: the one at 0 is told, the one at 59,999 is dropped and the one at 60,000 is told
  // again, which makes two.
  for (const at of [0, 59_999, 60_000]) source.send('WebcastGiftMessage', gift(`lost ${at}`), at);
  assert.deepEqual([warnings.splice(0).length, outcomes.length], [2, 0]);

  full = false;
  // One successful write is enough for booking to resume; the gifts lost before are not made up
  // for.
  source.send('WebcastGiftMessage', gift('kept'), 60_001);
  assert.deepEqual(outcomes, ['counted']);
  // Both lack what booking needs and come out as invalid, but only the first is told. This warning
  // has a limit of its own, so the one about the recording at 60,000 doesn't hold it back.
  for (const at of [60_001, 60_002]) source.send('WebcastGiftMessage', { giftId: 5655 }, at);
  assert.deepEqual(warnings.splice(0), ['Nhận dữ liệu không đọc được từ Euler Stream.']);
  // The ledger throws for an ended session. The message is still recorded, and the failure is
  // passed to `onStatus` without any limit on repeats.
  ledger.sessions.endSession(sessionId, { actor: 'test' });
  source.send('WebcastGiftMessage', gift('late'), 60_002);
  assert.deepEqual(warnings, ['Không ghi được quà vào sổ: Phiên thu quà đã kết thúc.']);
});

test("the session's source log tells a lost link from a refusal", (t) => {
  const { ledger, sessionId } = openLedger(t);
  const source = new ScriptedSource();
  const heard: string[] = [];
  attachCapture({ source, ledger, sessionId, onStatus: ({ state }) => heard.push(state) });
  const statuses: GiftSourceStatus[] = [
    { state: 'connecting', attempt: 0 },
    { state: 'connected' },
    { state: 'warning', reason: 'x' },
    { state: 'disconnected', code: 1006, reason: 'Mất.', retryInMs: 1000 },
    { state: 'stopped', code: 4401, reason: 'Sai khóa.', terminal: true },
    { state: 'stopped', code: 1000, reason: 'Đã đóng.', terminal: true },
  ];
  for (const status of statuses) source.emit('status', status);
  assert.deepEqual(
    heard,
    statuses.map(({ state }) => state),
  );
  // Six statuses leave four rows, since `connecting` and `warning` are only passed on. A stop with
  // code 1000 is logged as `disconnected`, and one with another code, here 4401, as `error`.
  const log = ledger.db.prepare('SELECT status, detail FROM source_status ORDER BY id').all();
  assert.deepEqual(
    log.map(({ status, detail }) => [status, detail]),
    [
      ['connected', null],
      ['disconnected', '1006 Mất.'],
      ['error', '4401 Sai khóa.'],
      ['disconnected', '1000 Đã đóng.'],
    ],
  );
});

test('a recording is booked at its own times, and only its gifts', (t) => {
  const { ledger, sessionId } = openLedger(t);
  // The counts are running totals, so going from 2 to 3 books one unit, at 10 + 2 = 12. The chat
  // record carries a valid gift payload, which shows that the type alone keeps it out.
  const combo = comboPayloads({ userId: 'an', giftId: 5655, counts: [1, 2, 3] });
  const records = [
    { receivedAt: 1, type: 'WebcastChatMessage', payload: gift('chat') },
    ...combo.map((payload, index) => ({ receivedAt: 10 + index, type: 'WebcastGiftMessage', payload })),
    { receivedAt: 20, type: 'WebcastGiftMessage', payload: null },
  ];
  assert.deepEqual(replay(ledger, sessionId, records), { counted: 3, duplicate: 0, 'combo-repeat': 1, invalid: 1 });
  assert.deepEqual([ledger.booking.gift(3).at, ledger.booking.gift(3).units], [12, 1]);
});
