/*
 * Runs `gift-replay` and `gift-live` as real child processes and judges them by exit status,
 * output and the files they leave. Recordings for the replay are written by hand, while the live
 * tool is led to a WebSocket relay inside the test process, which decides what arrives and when
 * the link breaks. What the live tool records is read back or replayed, so both tools are held to
 * the same totals.
 */
import assert from 'node:assert/strict';
import { spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { type TestContext, test } from 'node:test';
import { setTimeout as pause } from 'node:timers/promises';
import { WebSocketServer } from 'ws';
import { comboPayloads, giftPayload, readRecords } from '../desktop/live/sources/gift-replay.ts';

function setUp(t: TestContext) {
  const folder = mkdtempSync(join(tmpdir(), 'gift-tools-'));
  t.after(() => rmSync(folder, { recursive: true }));
  const file = (name: string, content: string) => {
    writeFileSync(join(folder, name), content);
    return join(folder, name);
  };
  return { folder, file };
}

/**
 * The warning is switched off because stderr is compared word for word below.
 */
const command = (tool: string, args: string[]) => [
  '--disable-warning=ExperimentalWarning',
  join(import.meta.dirname, `${tool}.ts`),
  ...args,
];

/**
 * Blocks this process until the tool ends. A tool that needs the relay must be spawned instead, as
 * the relay could not answer meanwhile.
 */
function run(tool: string, args: string[], env: NodeJS.ProcessEnv = {}) {
  const { status, stdout, stderr } = spawnSync(process.execPath, command(tool, args), {
    encoding: 'utf8',
    env: { ...process.env, ...env },
  });
  return { status, stdout, stderr };
}

/** Stands in for Euler Stream, and the environment that leads `gift-live` to it. */
async function startRelay(t: TestContext) {
  const relay = new WebSocketServer({ host: '127.0.0.1', port: 0 });
  t.after(() => relay.close());
  await once(relay, 'listening');
  const EULER_WS_URL = `ws://127.0.0.1:${(relay.address() as AddressInfo).port}`;
  return { relay, env: { ...process.env, EULER_API_KEY: 'secret-key', EULER_WS_URL } };
}

const liveGift = (msgId: string, giftId: number) => ({
  type: 'WebcastGiftMessage',
  data: giftPayload({ userId: 'an', nickname: 'An', giftId, diamonds: 5, msgId }),
});

/** For tests that end a tool as a terminal does. */
const WITH_SIGNALS = { skip: process.platform === 'win32' && 'Windows has no signals to send' };

/**
 * Gift 7 is shared by both members, so 3 diamonds give each 1.5 points; a gift with another id
 * waits to be assigned.
 */
const RULES = JSON.stringify({ groupGifts: ['7'], members: ['linh', 'mai'] });

test('gift-replay prints the totals of a recording, the same on every machine', (t) => {
  const { folder, file } = setUp(t);
  const line = (receivedAt: number, type: string, payload: unknown) => JSON.stringify({ receivedAt, type, payload });
  // Printing drops the escape character but keeps the `[2J` after it. The emoji takes two columns
  // of the table.
  const gift = giftPayload({ userId: 'bo', nickname: 'Bo\u001b[2J 💖', giftId: 5, diamonds: 10, msgId: 'b' });
  // Six events: one `workerInfo`, three from the combo, and one gift sent twice. The combo counts
  // 1 and then 2 more, and one of its payloads only repeats; its 3 diamonds and the other gift's
  // 10 make 13.
  const lines = [
    line(0, 'workerInfo', {}),
    ...comboPayloads({ userId: 'an', giftId: 7, counts: [1, 3] }).map((data) => line(9, 'WebcastGiftMessage', data)),
    line(10, 'WebcastGiftMessage', gift),
    line(11, 'WebcastGiftMessage', gift),
  ];
  const recording = file('live.jsonl', lines.join('\n'));
  const db = join(folder, 'ledger.sqlite');
  const args = ['--rules', file('rules.json', RULES), recording, '--db', db];
  const { status, stdout } = run('gift-replay', args);
  assert.equal(status, 0);
  assert.equal(
    stdout,
    `Sự kiện: 6 | tính: 3 | trùng: 1 | lặp combo: 1 | không hợp lệ: 0
Quà thực nhận: 3 bản ghi, 4 quà, 13 kim cương
Chờ gán: 1 bản ghi (10 điểm)

Điểm Dancer:
  Dancer  Điểm quà  Điểm MC  Tổng
  linh         1.5        0   1.5
  mai          1.5        0   1.5
Người tặng nhiều nhất:
  Mã người tặng  Tài khoản  Tên       Kim cương  Quà
  bo             bo         Bo[2J 💖         10    1
  an             an         an                3    3
`,
  );
  // The same database is used again, so this also shows that a second run doesn't add to the
  // totals of the first.
  const again = run('gift-replay', args, { LC_ALL: 'sv_SE.UTF-8', TZ: 'Asia/Ho_Chi_Minh' });
  assert.equal(again.stdout, stdout);

  // The half-written seventh line follows six whole ones; the refusal must come before a database
  // is created or a total printed.
  const damaged = file('damaged.jsonl', `${lines.join('\n')}\n{"rec`);
  const untouched = join(folder, 'untouched.sqlite');
  const refused = run('gift-replay', [damaged, '--db', untouched]);
  assert.deepEqual(refused, { status: 1, stdout: '', stderr: 'Dòng 7 không phải JSON hợp lệ.\n' });
  assert.ok(!existsSync(untouched));
  // The second `--rules` and its value are left over beside the recording, which makes the
  // arguments wrong: status 2.
  const { status: usage, stderr } = run('gift-replay', [recording, '--rules', 'a', '--rules', 'b']);
  assert.deepEqual([usage, stderr.split(':')[0]], [2, 'Cách dùng']);
});

test('gift-live captures through a lost link until Ctrl+C', WITH_SIGNALS, async (t) => {
  const { folder, file } = setUp(t);
  const { relay, env } = await startRelay(t);
  relay.once('connection', (first) => {
    const again = { messages: [liveGift('a', 7), liveGift('b', 8)] };
    // Registered before the first link is closed, so the reconnection finds its handler. It brings
    // gift `a` again, which must not count twice, and gift `b`, which has no rule.
    relay.once('connection', (second) => second.send(JSON.stringify(again)));
    first.send(JSON.stringify({ messages: [{ type: 'roomInfo', data: { title: 'x' } }, liveGift('a', 7)] }));
    first.close(4555);
  });

  const args = ['@mia', '--out', folder, '--rules', file('rules.json', RULES)];
  const tool = spawn(process.execPath, command('gift-live', args), { env });
  t.after(() => tool.kill('SIGKILL'));
  let output = '';
  tool.stdout.setEncoding('utf8').on('data', (chunk) => {
    const before = output;
    output += chunk;
    // A chunk may end inside the words, so the whole output is searched. The signals go out once,
    // on the chunk that completes them; the second must not disturb the closing totals.
    if (before.includes('CHỜ GÁN') || !output.includes('CHỜ GÁN')) return;
    tool.kill('SIGINT');
    tool.kill('SIGINT');
  });
  // `close` comes after the output has been read to its end; `exit` may come earlier.
  const [exitCode] = await once(tool, 'close');
  assert.equal(exitCode, 0, output);
  assert.match(
    output,
    /! Kết nối đạt giới hạn 8 giờ\. \(mã 4555\) — thử lại sau 0 giây\n… Đang kết nối @mia \(lần 2\)\n/,
  );
  assert.match(output, /i roomInfo: {"title":"x"}\n/);
  assert.match(output, /\d\d:\d\d:\d\d {2}An \(@an\) {2}Quà 7 ×1 {2}5 kc {2}→ linh \+ mai\n/);
  assert.equal(output.match(/2 bản ghi, 2 quà, 10 kim cương \| chờ gán: 1\n/g)?.length, 1);
  assert.doesNotMatch(output, /secret-key/);

  const recording = readdirSync(folder).find((name) => name.endsWith('.jsonl')) ?? '';
  assert.match(recording, /^mia-\d{8}-\d{6}\.jsonl$/);
  // The recording keeps what arrived, the duplicate included. The replay below leaves it out: 2
  // gifts of 5 diamonds make 10.
  const kept = readRecords(join(folder, recording)).map(({ type }) => type);
  assert.deepEqual(kept, ['roomInfo', ...Array(3).fill('WebcastGiftMessage')]);
  const replayed = run('gift-replay', [join(folder, recording)]);
  assert.match(replayed.stdout, /tính: 2 \| trùng: 1 .*\nQuà thực nhận: 2 bản ghi, 2 quà, 10 kim cương\n/);
});

test('gift-live goes on when nobody reads its output any more', WITH_SIGNALS, async (t) => {
  const { folder } = setUp(t);
  const { relay, env } = await startRelay(t);
  const tool = spawn(process.execPath, command('gift-live', ['mia', '--out', folder]), { env });
  t.after(() => tool.kill('SIGKILL'));
  const closed = once(tool, 'close');
  const [link] = await once(relay, 'connection');
  // Closes the reading end of the pipe, so later writes of the tool fail.
  tool.stdout.destroy();
  const recorded = () => {
    const recording = readdirSync(folder).find((name) => name.endsWith('.jsonl')) ?? '';
    return readRecords(join(folder, recording)).length;
  };
  // Each gift is printed: the first ones meet the closed output.
  for (let sent = 1; sent <= 3; sent++) {
    link.send(JSON.stringify(liveGift(`${sent}`, 7)));
    // Waits until each gift is in the file before the next is sent. A tool that has exited stops
    // the wait, and the last assertion then reports it.
    while (recorded() < sent && tool.exitCode === null) await pause(10);
  }
  tool.kill('SIGHUP');
  const [exitCode] = await closed;
  assert.deepEqual([exitCode, recorded()], [0, 3]);
});

test('gift-live ends when it is refused, and makes no file before its key is there', async (t) => {
  const { folder, file } = setUp(t);
  const out = join(folder, 'out');
  const missing = run('gift-live', ['mia', '--out', out, '--key-file', file('blank.txt', ' \n')]);
  assert.deepEqual([missing.status, existsSync(out)], [2, false]);
  const badAccount = run('gift-live', ['mia-live', '--out', out], { EULER_API_KEY: 'k' });
  assert.deepEqual([badAccount.status, badAccount.stderr], [1, 'Tên tài khoản TikTok không hợp lệ.\n']);
  assert.ok(!existsSync(out));

  const { relay, env } = await startRelay(t);
  // This code ends the tool for good, whereas 4555 above leads to a new attempt.
  relay.on('connection', (link) => link.close(4401));
  const args = command('gift-live', ['mia', '--out', out, '--key-file', file('key.txt', 'k\n')]);
  const tool = spawn(process.execPath, args, { env });
  t.after(() => tool.kill('SIGKILL'));
  // Reading begins before the wait for the end, so no output is lost.
  const output = text(tool.stdout);
  const [exitCode] = await once(tool, 'close');
  assert.equal(exitCode, 1);
  assert.match(await output, /■ Dừng: Khóa Euler Stream không hợp lệ\. \(mã 4401\)\n\n── .*\n\nSự kiện đã ghi: /);
});
