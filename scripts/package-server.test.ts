/*
 * Builds the portable server into a temporary folder and starts it there with an environment that
 * holds only what the test sets. The folder first gets files of an earlier server, so packaging
 * must tell data from replaceable parts. The address is read from the server's own output, and
 * requests then show that pages, widget files and the reference list came along.
 */
import assert from 'node:assert/strict';
import { spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';
import { existsSync } from 'node:fs';
import { mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { createInterface } from 'node:readline';
import { test } from 'node:test';
import type { WidgetPushReply } from '../common/live/widget-push.ts';
import { readReferenceHashes } from '../common/node/reference-pictures.ts';
import { TestClient, TOKEN } from '../server/testing/serve.ts';
import { packageServer } from './package-server.ts';

test('the portable server runs from its own folder alone, and takes over the data of the one before', async (t) => {
  const folder = await mkdtemp(join(tmpdir(), 'portable-server-'));
  t.after(() => rm(folder, { recursive: true }));
  // The first two must survive; `server/former.html` lies in a folder that packaging removes
  // before it writes.
  const files = ['data/media/a.audio', 'kestrune-data/state.json', 'server/former.html'];
  for (const file of files) {
    await mkdir(dirname(join(folder, file)), { recursive: true });
    await writeFile(join(folder, file), '');
  }
  await packageServer(folder);
  assert.deepEqual(
    files.map((file) => existsSync(join(folder, file))),
    [true, true, false],
  );
  assert.match(await readFile(join(folder, 'Start-Server.cmd'), 'utf8'), /^@echo off\r\n/);

  const child = spawn(process.execPath, ['launcher.js'], {
    cwd: folder,
    env: { HOST: '127.0.0.1', PORT: '0', KESTRUNE_TOKEN: TOKEN },
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  t.after(() => child.kill('SIGKILL'));
  let address = '';
  for await (const line of createInterface(child.stdout)) {
    // Port 0 lets the system choose, so the address is known only from the first indented `http`
    // line.
    address ||= /^ {2}(http:.*)/.exec(line)?.[1] ?? '';
    if (line.includes('Ctrl+C')) break;
  }
  for (const path of ['/admin', '/admin.js', '/admin/bao-cao', '/admin/reports.js', '/api/health']) {
    assert.equal((await fetch(address + path)).status, 200, path);
  }
  const client = new TestClient({ url: address });
  const { body } = await client.request<WidgetPushReply>('PUT', '/api/live/widget/phong', { state: {} });
  for (const file of ['', 'overlay.js', 'overlay.css', 'fx-khoi.webm', 'fx-phale.webm']) {
    // A range may be answered with 206, so `ok` is checked instead of 200.
    assert.equal((await fetch(body.widgetUrl + file, { headers: { Range: 'bytes=0-9' } })).ok, true, file);
  }
  const [reference] = readReferenceHashes();
  assert.equal((await client.request('PUT', `/api/live/widget/phong/asset/frame/${reference}.png`)).status, 403);
  // `state.json` was laid only in `kestrune-data`; here it must exist and hold something.
  assert.ok(await readFile(join(folder, 'data', 'state.json')));
  child.kill('SIGTERM');
  await once(child, 'exit');

  // Without a token in the environment the direct start must refuse with status 1.
  const direct = spawnSync(process.execPath, ['direct-start.js'], { cwd: folder, env: {}, encoding: 'utf8' });
  assert.match(direct.stderr, /^Provide a random token/);
  assert.equal(direct.status, 1);
});
