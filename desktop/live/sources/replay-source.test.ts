/*
 * Drives ReplaySource with fake timers and checks when messages go out, what progress() tells and
 * how a run ends. recording() builds messages from seconds, and play() starts a source on them and
 * collects what it sends and reports. The tests then move the clock with pass() or sleep() and
 * compare. The last one works on real files in a temporary folder, where summary and replay have
 * to agree on the same five events.
 */
import assert from 'node:assert/strict';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { TestTimers } from '../testing/timers.ts';
import type { RecordedMessage } from './gift-replay.ts';
import { recordingName, summarizeRecording } from './recording-summary.ts';
import { type ReplayOptions, ReplaySource, retag } from './replay-source.ts';

/** Webcast messages at these seconds of a recording. */
function recording(...seconds: (number | undefined)[]): RecordedMessage[] {
  // Times start at 50_000, so the expected times hold only if play is measured from the first
  // message. Even places are gifts, and the payload is the place itself.
  return seconds.map((second, index) => ({
    receivedAt: second === undefined ? undefined : 50_000 + second * 1000,
    type: index % 2 === 0 ? 'WebcastGiftMessage' : 'WebcastChatMessage',
    payload: index,
  }));
}

/** A started replay and what it has sent: each payload with the milliseconds since the start. */
function play(records: readonly RecordedMessage[], options: ReplayOptions = {}) {
  const timers = new TestTimers();
  const start = timers.now();
  const source = new ReplaySource({ records, timers, ...options });
  const sent: [payload: unknown, atMs: number][] = [];
  const reports: string[] = [];
  source.on('message', ({ data }, at) => sent.push([data, at - start]));
  source.on('status', (status) => reports.push('reason' in status ? status.reason : status.state));
  source.start();
  return { source, timers, sent, reports };
}

test('a recording is played at its pace, with idle stretches shortened', () => {
  // The gap of 48 s is played in 30 s. The message without a time and the one that steps back to
  // 47 go together with the one before them, and 49 follows 1 s after 48, at 31_000.
  const records = recording(0, 48, undefined, 47, 49);
  const { source, timers, sent, reports } = play(records);
  assert.equal(source.progress().durationMs, 49_000);
  timers.pass(15_000);
  // 15_000 of the 30_000 ms are over, so the recorded clock stands at half of 48_000.
  assert.equal(source.progress().elapsedMs, 24_000);
  timers.pass(60_000);
  const atOnce = [0, 30_000, 30_000, 30_000, 31_000];
  assert.deepEqual(
    sent,
    atOnce.map((at, index) => [index, at]),
  );
  assert.deepEqual(reports, ['connected', 'Đã phát hết bản ghi.']);

  const fast = play(records, { speed: 10 });
  fast.timers.pass(60_000);
  assert.deepEqual(
    fast.sent.map(([, at]) => at),
    atOnce.map((at) => at / 10),
  );
});

test('at full speed it sends in batches, and a listener can stop it between two messages', () => {
  const timers = new TestTimers();
  const turns: number[] = [];
  const setTimer = (run: () => void, delayMs: number) => {
    turns.push(source.progress().index);
    return timers.setTimer(run, delayMs);
  };
  const records = recording(...Array(120).keys());
  const source = new ReplaySource({ records, speed: 'instant', timers: { ...timers, setTimer } });
  source.start();
  timers.pass(0);
  // Each entry is the index when a timer was set. The third batch sends the last 20 and ends the
  // run without another timer.
  assert.deepEqual(turns, [0, 50, 100]);
  assert.deepEqual(source.progress(), {
    index: 120,
    total: 120,
    elapsedMs: 119_000,
    durationMs: 119_000,
    gifts: 60,
    totalGifts: 60,
    speed: 'instant',
    paused: false,
  });

  // The first message is a gift, so the run stops inside a batch after one message. start() has
  // set the index back to 0, hence 1 and not 121.
  source.once('gift', () => source.stop());
  source.start();
  timers.pass(0);
  assert.equal(source.progress().index, 1);
});

test('a pause keeps the rest of the gap, and a PC that slept does not catch up', () => {
  const { source, timers, sent } = play(recording(0, 30, 31, 33));
  timers.pass(10_000);
  assert.deepEqual([source.pause(), source.pause()], [true, false]);
  timers.pass(60_000);
  assert.deepEqual([source.progress().elapsedMs, source.progress().paused, sent.length], [10_000, true, 1]);
  assert.deepEqual([source.resume(), source.resume()], [true, false]);
  // After the pause 20_000 ms of the gap are left; this stays 1 ms short.
  timers.pass(19_999);
  assert.equal(sent.length, 1);
  // The message is now 39_999 ms late. The source shifts its clock by that much, so the next one
  // is still a full 1000 ms away instead of overdue.
  timers.sleep(40_000);
  timers.pass(0);
  assert.equal(sent.length, 2);
  assert.deepEqual(timers.waits, [1000]);
  // A little late, and both messages go at once.
  timers.sleep(3000);
  // The message of second 31 is 2000 ms late, too little to shift the clock, and that of second 33
  // is due right now.
  timers.pass(0);
  assert.equal(sent.length, 4);
});

test('the ids of a run carry its tag', () => {
  const payload = { msgId: '', groupId: 0, giftId: 5, common: { msgId: 77, roomId: 1 } };
  // The number 0 counts as an id and becomes the text '0~a1', while giftId and roomId stay as they
  // are.
  assert.deepEqual(retag(payload, 'a1'), { ...payload, groupId: '0~a1', common: { msgId: '77~a1', roomId: 1 } });
  assert.deepEqual(retag([1], 'a1'), [1]);
  const { timers, sent } = play([{ receivedAt: 1, type: 'WebcastGiftMessage', payload }], { tag: 'b2' });
  timers.pass(0);
  assert.deepEqual(sent, [[retag(payload, 'b2'), 0]]);
});

test('a recording is summed up, and played from its file, without its damaged lines', async (t) => {
  const folder = mkdtempSync(join(tmpdir(), 'replay-'));
  t.after(() => rmSync(folder, { recursive: true }));
  const name = recordingName({ roomId: 'phong-1', account: 'mia.live', at: new Date(2026, 11, 5, 9, 3, 7).getTime() });
  assert.equal(name, 'phong-1-mia.live-20261205-090307.jsonl');
  const file = join(folder, name);
  // The workerInfo line is no event, so the start is 5000 and the duration 8000 - 5000 = 3000. The
  // userId 1 and '1' are one viewer, and 'an' is the second.
  const lines: [receivedAt: number, type: string, payload: unknown][] = [
    [1, 'workerInfo', { user: { userId: 'service' } }],
    [5000, 'WebcastLikeMessage', { likeCount: 5, user: { userId: 1 } }],
    [6000, 'WebcastLikeMessage', { likeCount: 'x', totalLikeCount: 20, user: { uniqueId: 'an' } }],
    [7000, 'WebcastLikeMessage', { user: { userId: '1' } }],
    [7500, 'WebcastChatMessage', null],
    [8000, 'WebcastGiftMessage', { user: { userId: '' } }],
  ];
  const text = lines.map(([receivedAt, type, payload]) => JSON.stringify({ receivedAt, type, payload })).join('\n');
  // The last line breaks off inside its JSON, and summary and replay both have to skip it.
  writeFileSync(file, `${text}\n{"receivedAt":9000,"type":"WebcastGif`);

  const summary = await summarizeRecording(file);
  assert.deepEqual(summary, {
    file: name,
    roomId: 'phong-1',
    account: 'mia.live',
    startedAt: 5000,
    durationMs: 3000,
    events: 5,
    gifts: 1,
    comments: 1,
    likes: 21,
    viewers: 2,
    types: { WebcastLikeMessage: 3, WebcastChatMessage: 1, WebcastGiftMessage: 1 },
  });

  const timers = new TestTimers();
  for (const source of [new ReplaySource({ file, timers }), new ReplaySource({ file, summary, timers })]) {
    let gifts = 0;
    source.on('gift', () => gifts++);
    source.start();
    timers.pass(3000);
    assert.deepEqual([gifts, source.progress().index, source.progress().total], [1, 5, 5]);
  }

  const empty = join(folder, recordingName({ account: 'mia', at: 0 }));
  writeFileSync(empty, '');
  const { roomId, account, startedAt, events } = await summarizeRecording(empty);
  assert.deepEqual([roomId, account, startedAt, events], [null, null, null, 0]);
  const missing = join(folder, 'missing.jsonl');
  await assert.rejects(summarizeRecording(missing), { code: 'ENOENT' });
  // Without a summary the constructor counts the messages of the file, so a missing file shows
  // here and not at start().
  assert.throws(() => new ReplaySource({ file: missing }), { code: 'ENOENT' });
});
