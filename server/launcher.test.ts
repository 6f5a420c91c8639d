/*
 * Runs the launcher as a child process and judges it by its printed text, exit code, HTTP answers
 * and the files it leaves. Each test takes one data folder through several starts in turn, so a
 * start finds what the one before it stored. A test talks to the server in the callback of launch,
 * when the banner has told the port and the keys and no signal has gone out yet.
 */
import assert from 'node:assert/strict';
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { readFile, rm, stat, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { type TestContext, test } from 'node:test';
import { newFolder, OWNER_KEY, TOKEN } from './testing/serve.ts';

/**
 * Answers a path inside the new folder that is not made here, so the launcher has to create it.
 */
async function dataFolder(t: TestContext): Promise<string> {
  const folder = await newFolder();
  t.after(() => rm(folder, { recursive: true }));
  return join(folder, 'data');
}

/**
 * Runs the launcher; once its banner stands, calls `whileRunning` and stops it with a signal, which comes twice, as when a
 * whole group of processes gets it.
 */
async function launch(
  t: TestContext,
  dataDir: string,
  env: Record<string, string> = {},
  whileRunning: (banner: string) => void | Promise<void> = () => undefined,
): Promise<{ code: number; output: string; errors: string }> {
  // Just these variables reach the child, so keys set in the developer's shell can't change the
  // result.
  const child = spawn(process.execPath, [join(import.meta.dirname, 'launcher.ts')], {
    env: { PATH: process.env.PATH, PORT: '0', KESTRUNE_SERVER_DATA: dataDir, ...env },
  });
  t.after(() => child.kill('SIGKILL'));
  const errors = text(child.stderr);
  let output = '';
  child.stdout.on('data', (chunk) => {
    output += chunk;
    // Looked for first, because the gathered text still holds the banner's Ctrl+C: the other order
    // would call whileRunning again.
    if (output.includes('Đang dừng')) child.kill('SIGTERM');
    else if (output.includes('Ctrl+C')) void Promise.resolve(whileRunning(output)).finally(() => child.kill('SIGTERM'));
  });
  // Unlike exit, close waits until the output streams have ended. A start that fails prints no
  // banner and gets no signal, so it must end by itself.
  const [code] = await once(child, 'close');
  return { code, output, errors: await errors };
}

test('the banner shows addresses and keys, the same at every start', async (t) => {
  const dataDir = await dataFolder(t);
  const { code, output } = await launch(t, dataDir, {}, async (banner) => {
    const [, address] = /^ {2}(http:\/\/127\.0\.0\.1:\d+)$/m.exec(banner) ?? [];
    const [, key] = /^Khóa truy cập: (.*)$/m.exec(banner) ?? [];
    const { status } = await fetch(`${address}/api/state`, { headers: { Authorization: `Bearer ${key}` } });
    assert.equal(status, 200);
  });
  assert.match(output, /^\nTOLVRIN — MÁY CHỦ CÔNG TY\n/);
  // On Windows a signal kills at once.
  if (process.platform !== 'win32') {
    // The second signal must not cut the stop short: a process that a signal ends has the code
    // null.
    assert.equal(code, 0);
    assert.match(output, /\nĐang dừng máy chủ\.\.\.\n$/);
  }
  // 32 random bytes make 64 hex digits, or 43 characters of base64url: 256 bits at 6 each, rounded
  // up.
  const keys = /^Khóa truy cập: ([0-9a-f]{64})$[\s\S]*^KHÓA CHỦ QUẢN TRỊ .*: ([\w-]{43})$/m;
  const [, token, owner] = keys.exec(output) ?? [];
  assert.ok(token && owner);
  if (process.platform !== 'win32') assert.equal((await stat(join(dataDir, 'connection.json'))).mode & 0o777, 0o600);

  // As an older Notepad saves them.
  const ownerFile = join(dataDir, 'owner-key.json');
  // JSON.parse refuses a leading byte order mark, so this start succeeds only if the mark is
  // dropped first.
  await writeFile(ownerFile, `\ufeff${await readFile(ownerFile, 'utf8')}`);
  await writeFile(join(dataDir, 'server-config.json'), '\ufeff{"publicUrl":"https://widget.example"}');
  let widgetUrl = '';
  const { output: shown } = await launch(t, dataDir, {}, async (banner) => {
    const [, address] = /^ {2}(http:\/\/127\.0\.0\.1:\d+)$/m.exec(banner) ?? [];
    const push = { method: 'PUT', headers: { Authorization: `Bearer ${token}` }, body: '{"state":{}}' };
    ({ widgetUrl } = await (await fetch(`${address}/api/live/widget/phong`, push)).json());
  });
  assert.deepEqual(keys.exec(shown)?.slice(1), [token, owner]);
  assert.match(widgetUrl, /^https:\/\/widget\.example\/w\//);

  // As a start leaves it that was killed or found the disk full.
  await writeFile(ownerFile, '');
  // The launcher waits 20 times 50 ms for another writer to fill the empty file, then removes it
  // and makes a new key, so this start takes at least a second.
  const [, , newOwner] = keys.exec((await launch(t, dataDir)).output) ?? [];
  assert.ok(newOwner && newOwner !== owner);

  const other = await launch(t, dataDir, { KESTRUNE_TOKEN: TOKEN, HOST: '127.0.0.1' });
  assert.match(other.output, /Đang dùng khóa từ KESTRUNE_TOKEN; không thay đổi khóa đã lưu\./);
  assert.match(other.output, /^Trang chủ quản trị: http:\/\/127\.0\.0\.1:\d+\/admin$/m);
  assert.equal(JSON.parse(await readFile(join(dataDir, 'connection.json'), 'utf8')).token, token);
});

test('what keeps the server from starting is said', async (t) => {
  const dataDir = await dataFolder(t);
  await launch(t, dataDir);
  const damaged = (file: string) =>
    `Tệp dữ liệu ${join(dataDir, file)} bị hỏng và được giữ nguyên. Hãy khôi phục tệp từ bản sao lưu.`;
  // 31 characters are one too few for an owner key. OWNER_KEY is long enough and is refused
  // because the token equals it.
  const refusals: [message: string, file: string, content: string, env?: Record<string, string>][] = [
    ['connection.json khong co token.', 'connection.json', '{"token":5}'],
    ['Provide a random token containing 24–256 non-whitespace characters.', 'connection.json', '{"token":"short"}'],
    ['Khóa chủ quản trị không hợp lệ.', 'owner-key.json', JSON.stringify({ key: 'x'.repeat(31) })],
    [
      'Khóa chủ quản trị phải khác khóa kết nối và có ít nhất 32 ký tự.',
      'owner-key.json',
      JSON.stringify({ key: OWNER_KEY }),
      { KESTRUNE_TOKEN: OWNER_KEY },
    ],
    [damaged('connection.json'), 'connection.json', '{"token":"ab'],
    [damaged('live-reports.sqlite'), 'live-reports.sqlite', ''],
  ];
  for (const [message, file, content, env] of refusals) {
    const path = join(dataDir, file);
    const sound = await readFile(path);
    await writeFile(path, content);
    const { code, errors } = await launch(t, dataDir, env);
    assert.deepEqual([code, errors], [1, `Không thể khởi động máy chủ: ${message}\n`]);
    // Put back byte for byte, so that the next case meets one damaged file and not two.
    await writeFile(path, sound);
  }
});
