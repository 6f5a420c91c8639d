/*
 * Books gifts in a local ledger, uploads the session to a test server, then reads the figures back
 * from the admin page in a browser, from its CSV and from a backup of the server's data. The
 * expected totals come from the ledger's own boards and not from numbers written here. The order
 * matters: the page needs the upload, and the backup is taken while the server is still running.
 */
import assert from 'node:assert/strict';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { test } from 'node:test';
import { chromium } from 'playwright-core';
import { buildPages } from '../../../scripts/build-pages.ts';
import { createLiveStore } from '../../../server/reports/live-store.ts';
import { OWNER_KEY, TOKEN, testServer } from '../../../server/testing/serve.ts';
import { openLive } from '../../live/testing/open-live.ts';
import { findChromium } from '../../shell/chromium/find-chromium.ts';
import { copyKeptFiles } from '../backup/kept-files.ts';
import { ServerClient } from '../connection/server-client.ts';
import { makeFolder } from '../testing/pc.ts';

const actor = 'test';
const shown = (value: number) => value.toLocaleString('vi-VN', { maximumFractionDigits: 2 });

test("the owner's page and the backup hold what the ledger holds, to the last diamond", async (t) => {
  await buildPages('server');
  const { live } = openLive(t);
  const { sessions, booking, corrections, boards } = live.ledger;
  // The second name holds tags. If the page inserted it as markup, textContent would give just
  // Mai, so the comparison below passes only when the name is printed as text.
  const names = new Map([
    ['lan', 'Nguyễn Thị Phương Lan Hoàng Bảo Ngọc'],
    ['mai', '<b>Mai</b>'],
    ['thu', 'Thu'],
  ]);
  const roster = [...names].map(([id, name]) => ({ id, name, color: '' }));
  live.rooms.setRoomConfig('phong', { roomName: 'Phòng lớn / tầng 2', roster });
  const rules = { giftDancers: { 0: 'lan', 1: 'mai' } };
  const id = sessions.openSession({ teamId: 'phong', tiktokAccount: 'studio', rules, actor });
  sessions.startRound(id, { mode: 'duel', actor });
  for (let n = 0; n < 60; n++) {
    const worth = { diamondCount: 7 + n * 13, repeatCount: 1 + (n % 4) };
    booking.ingest(id, { msgId: `m${n}`, userId: `khach-${n % 7}`, giftId: String(n % 3), ...worth });
  }
  const thirds = roster.map(({ id }) => ({ dancerId: id, weight: 1 }));
  // Gifts with giftId 2, such as n = 2, 5 and 8, have no owner in the rules. slice(1) leaves the
  // first pending one as it is, so the totals must agree even while a gift belongs to nobody.
  for (const gift of corrections.pendingGifts(id).slice(1))
    corrections.assignGift(gift.id, thirds, { actor, reason: 'Chia đều' });
  corrections.adjust(id, { dancerId: 'thu', points: -5, actor, reason: 'Vào trễ' });

  const profile = await makeFolder(t);
  // The server keeps its data inside the profile, so copying the profile below takes the uploaded
  // session along.
  const { server } = await testServer(t, { dataDir: join(profile, 'local-server') });
  const client = new ServerClient({ serverUrl: server.url, token: TOKEN });
  const headers = { 'Content-Type': 'application/json' };
  const reports = {
    rooms: async () => ['phong'],
    upload: (_: string, json: Uint8Array) =>
      client.request<undefined>('PUT', `/api/live/sessions/${id}`, json, { headers }),
    copies: async () => null,
  };
  assert.equal((await live.sync.startSync(reports)).sent, 1);

  const browser = await chromium.launch({ executablePath: findChromium() });
  t.after(() => browser.close());
  const page = await browser.newPage();
  await page.goto(`${server.url}/admin/bao-cao`);
  await page.click('#load');
  assert.equal(await page.textContent('#status.error'), 'Nhập khóa chủ quản trị.');
  await page.fill('#key', OWNER_KEY);
  await page.keyboard.press('Enter');
  await page.waitForSelector('.pick');
  await page.reload();
  // No key is typed after the reload, so the list has to come back without one.
  await page.click('.pick');
  await page.waitForSelector('#detail');
  const { units, diamonds } = boards.received(id);
  assert.deepEqual(await page.locator('#kpis dd').allTextContents(), [1, units, diamonds, 1].map(shown));
  assert.deepEqual(
    await page.locator('#dancers td:is(:first-child, :last-child)').allTextContents(),
    boards.scoreboard(id).flatMap(({ dancerId, total }) => [names.get(dancerId), shown(total)]),
  );
  assert.match((await page.textContent('summary')) ?? '', /^Duel 1 · .* → chưa kết thúc$/);

  // The wait is set up before the click; the other way round, a quick download could be missed.
  const [download] = await Promise.all([page.waitForEvent('download'), page.click('#gifts-csv')]);
  assert.match(download.suggestedFilename(), /^qua-Phòng-lớn-tầng-2-\d{4}-\d\d-\d\d\.csv$/);
  // The first line is the header. Splitting at commas finds column 8 only while no earlier field
  // contains a comma.
  const lines = (await readFile(await download.path(), 'utf8')).trim().split('\r\n').slice(1);
  assert.equal(
    lines.reduce((sum, line) => sum + Number(line.split(',')[8]), 0),
    diamonds,
  );

  const backup = await makeFolder(t);
  await copyKeptFiles(profile, backup, backup);
  const copy = createLiveStore(join(backup, 'local-server'));
  const kept = copy.session(id);
  copy.close();
  await server.close();
  assert.equal(kept?.diamonds, diamonds);
});
