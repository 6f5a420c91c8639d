import assert from 'node:assert/strict';
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { readdir, readFile, rm } from 'node:fs/promises';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { type TestContext, test } from 'node:test';
import { chromium, type Page } from 'playwright-core';
import { WebSocketServer } from 'ws';
import { shippedFile } from '../common/node/shipped-files.ts';
import { comboPayloads, giftPayload } from '../desktop/live/sources/gift-replay.ts';
import { until } from '../desktop/live/testing/until.ts';
import { unzip } from '../desktop/live/testing/unzip.ts';
import { makeTone } from '../desktop/main/sample-library.ts';
import { makeFolder } from '../desktop/main/testing/pc.ts';
import { findChromium } from '../desktop/shell/chromium/find-chromium.ts';
import { trackFromAsset } from '../desktop/window/model/dancer-tracks.ts';
import { fullRoom } from '../desktop/window/testing/rooms.ts';
import { newFolder, OWNER_KEY, TestClient, TOKEN } from '../server/testing/serve.ts';
import { openPanel } from './testing/panel.ts';

/** The loudest sample that has left the app for the speakers. */
declare const speakers: { peak: number };

const EULER_KEY = 'khoa-euler-cua-cong-ty';
/** The own gifts of the two Dancers, and one that is nobody's. */
const [ROSE, ICE, CROWN] = ['5655', '5827', '6427'];

// Expected sums: in the round, An gets 70 and My 20 + 99 = 119. In the Duel, An gets 30 and My 45.
// The session therefore ends at 100 and 164, together 264.
test('an evening from the company server to the owner’s report: everybody counts the same', async (t) => {
  const serverUrl = await startCompanyServer(t);
  const { roomId, an, my } = await furnishRoom(new TestClient({ url: serverUrl }));
  // Has to run before openPanel: it puts the feed's addresses into process.env, where the app
  // finds them when it starts.
  const euler = await startEuler(t);
  const panel = await openPanel({ dancers: 0, viewport: { width: 1600, height: 1000 }, prepare: listenToSpeakers });
  t.after(panel.close);
  const { page, action, field } = panel;
  const browser = await chromium.launch({ executablePath: findChromium() });
  t.after(() => browser.close());
  const open = async (address: string) => {
    const opened = await browser.newPage();
    await opened.goto(address);
    return opened;
  };
  // Clicks the step that the panel itself proposes next. If the app does not offer the expected
  // label, the click times out, so each call also checks the order of the evening.
  const next = (label: string) => page.locator('[data-role="next"] button', { hasText: label }).click();
  const see = (text: string) => page.locator('.operations', { hasText: text }).waitFor();

  // The PC joins the company, and the MC goes live.
  await page.click('#server-button');
  await page.fill('dialog[open] input[type="url"]', serverUrl);
  await page.fill('dialog[open] input[type="password"]', TOKEN);
  await page.keyboard.press('Enter');
  await panel.notice('Đã kết nối máy chủ công ty.');
  await panel.openRoom('Phòng lớn');
  // Only ROSE and ICE get an owner here. CROWN is left out, so its gift has to wait until the MC
  // picks a recipient.
  await panel.live.setRoom(roomId, { giftDancers: { [ROSE]: an.id, [ICE]: my.id }, duel: { order: [an.id, my.id] } });
  await panel.show('operations');
  await next('Đặt tài khoản TikTok');
  await field('account').fill('@phong.lon');
  await field('key').fill(EULER_KEY);
  await action('connection-save').click();
  await next('Bắt đầu thu thập');
  await see('Đang thu quà · chưa có vòng nào chạy');

  const { overlayUrl } = await panel.snapshot(roomId);
  // The public link is not there at once, so poll for it. The snapshot is then read again, because
  // `until` is used only for waiting here.
  await until(async () => (await panel.snapshot(roomId)).publicOverlayUrl);
  const { publicOverlayUrl } = await panel.snapshot(roomId);
  // An equal port shows that the public overlay comes from the company server and not from the app
  // on this PC.
  assert.equal(new URL(publicOverlayUrl ?? '').port, new URL(serverUrl).port);
  // Scores are compared by position, An first and My second, so the overlays are asked for a fixed
  // order. My overtakes An during the round.
  const widgets = await Promise.all([overlayUrl, publicOverlayUrl].map((link) => open(`${link}?sort=fixed`)));
  const allShow = async (...scores: number[]) => {
    await shows(page, '.boards [data-dancer] output', scores);
    for (const widget of widgets) await shows(widget, '.points', scores);
  };

  // A round: a combo, a message sent twice, and a gift that the MC has to give to somebody.
  await next('Bắt đầu vòng 1');
  await see('Vòng 1 đang chạy');
  // Silence before the first gift is what gives the later wait for a peak its meaning: the sound
  // must come from a gift's track.
  assert.equal(await page.evaluate(() => speakers.peak), 0);
  const twice = giftPayload({ userId: 'binh', giftId: ICE, diamonds: 5, repeatCount: 4 });
  // The counts of a combo are running totals: 1, 2, 7 means seven roses, so 7 × 10 = 70 and not (1
  // + 2 + 7) × 10 = 100.
  euler.send(...comboPayloads({ userId: 'chi', giftId: ROSE, diamonds: 10, groupId: '1', counts: [1, 2, 7] }));
  // The same payload twice in one frame must count once: 4 × 5 = 20. The crown's 99 shows in
  // neither score yet.
  euler.send(twice, twice, giftPayload({ userId: 'dung', giftId: CROWN, diamonds: 99 }));
  await allShow(70, 20);
  await page.waitForFunction(() => speakers.peak > 0.01);
  const recipient = page.locator('.waits [data-field="recipient"]');
  await recipient.focus();
  await recipient.selectOption(my.id);
  // My's 20 plus the 99 of the crown just given to her. An's score must not move.
  await allShow(70, 119);
  await next('Kết thúc vòng');
  await panel.confirm();
  await see('Vòng 1 đã kết thúc');

  // A Duel, in which the link to TikTok breaks.
  await page.click('[data-mode="duel"]');
  await next('Vào Duel với cặp này');
  await next('Bắt đầu lượt');
  await see('Lượt 1 đang đấu');
  euler.send(giftPayload({ userId: 'chi', giftId: ROSE, diamonds: 10, repeatCount: 3 }));
  // The scores of a Duel turn start from zero, so 3 × 10 shows as 30 and not as 100.
  await allShow(30, 0);
  await euler.breakLink();
  // Sent only once the app has connected again, since the feed writes just to links that are open.
  // 9 × 5 = 45 proves that counting goes on after the break.
  euler.send(giftPayload({ userId: 'binh', giftId: ICE, diamonds: 5, repeatCount: 9 }));
  await allShow(30, 45);
  await next('Kết thúc lượt');
  await see(`Lượt 1: ${my.name} thắng`);
  await page.locator('[data-field="scope"]').getByText('Cả phiên').click();
  // With the scope set to the whole session, round and Duel add up: 70 + 30 and 119 + 45.
  await shows(page, '.boards [data-dancer] output', [100, 164]);
  await action('session-end').click();
  await panel.confirm();
  await see('Chưa có phiên.');

  const downloads = await makeFolder(t);
  const session = await panel.app.browser.newBrowserCDPSession();
  // Sends the browser's downloads to a folder of this test, which starts empty, so the first file
  // found there is the exported workbook.
  await session.send('Browser.setDownloadBehavior', {
    behavior: 'allow',
    downloadPath: downloads,
    eventsEnabled: true,
  });
  await panel.show('reports');
  await action('export').click();
  // The notice has to come first. Reading the folder straight after the click could find it still
  // empty.
  await panel.notice('.xlsx');
  const [workbook = ''] = await readdir(downloads);
  const sheet = unzip(await readFile(join(downloads, workbook))).get('xl/worksheets/sheet2.xml') ?? '';
  // Matches a text cell in column B followed directly by a cell with a number, which gives pairs
  // of name and points. Header rows have no number there and drop out.
  const rows = sheet.matchAll(/<c r="B\d+"[^>]*><is><t[^>]*>([^<]*)<\/t><\/is><\/c><c [^>]*><v>([^<]*)</g);
  // Higher score first, the order that both the workbook and the owner's report are expected to
  // use.
  const totals = [my.name, '164', an.name, '100'];
  assert.deepEqual(
    [...rows].flatMap(([, name, points]) => [name, points]),
    [...totals, 'Cộng', '264'],
  );

  const owner = await open(`${serverUrl}/admin/bao-cao`);
  await owner.fill('#key', OWNER_KEY);
  const figures = () => owner.locator('#kpis dd').allTextContents();
  // The finished session may reach the server a little later, so load again until the figures fit.
  // In the joined text, 264 is the sum of points and 24 matches the gifts counted: 7 + 4 + 1 + 3 +
  // 9.
  await until(async () => {
    await owner.click('#load');
    await owner.waitForTimeout(500);
    return String(await figures()) === '1,24,264,0';
  });
  await owner.click('.pick');
  await owner.waitForSelector('#detail');
  // Takes the first and last column of each row, name and points, to compare them with the same
  // list as the workbook.
  assert.deepEqual(await owner.locator('#dancers td:is(:first-child, :last-child)').allTextContents(), totals);
});

async function shows(page: Page, selector: string, wanted: readonly number[]): Promise<void> {
  // Keeps digits only, so a grouped "1.234" reads as 1234. Text without a digit reads as 0.
  const read = async () =>
    (await page.locator(selector).allTextContents()).map((text) => Number(text.replace(/\D/g, '')));
  // A timeout is swallowed on purpose: the assertion after it then fails with the scores really
  // shown and the address of the page concerned.
  await until(async () => String(await read()) === String(wanted)).catch(() => {});
  assert.deepEqual(await read(), wanted, page.url());
}

/** Answers its address. */
async function startCompanyServer(t: TestContext): Promise<string> {
  const dataDir = await newFolder();
  // Port 0 lets the system pick a free port. These values are spread after process.env below and
  // so win over equal names set on the machine.
  const env = { PORT: '0', DATA_DIR: dataDir, KESTRUNE_TOKEN: TOKEN, TOLVRIN_ADMIN_TOKEN: OWNER_KEY };
  const server = spawn(process.execPath, [shippedFile('server/direct-start.ts')], { env: { ...process.env, ...env } });
  // Listens for the exit before anything can stop the process. The cleanup can then wait for it
  // and remove the data folder only when the server no longer uses it.
  const ended = once(server, 'exit');
  t.after(async () => {
    server.kill();
    await ended;
    await rm(dataDir, { recursive: true });
  });
  // The first line that the server prints ends with its address. Waiting for it also means that
  // the server is up when this function answers.
  const [line] = await once(createInterface(server.stdout), 'line');
  return line.split(' ').at(-1);
}

/** A room of two Dancers, each with a track for her gifts. */
async function furnishRoom(client: TestClient) {
  const created = await client.createRoom('Phòng lớn');
  const asset = await client.upload('bai.wav', makeTone([440], 3));
  const [an, my] = fullRoom().dancers.map((dancer) => {
    return { ...dancer, lists: { s15: [trackFromAsset(asset, `${dancer.id}-bai`)], s30: [], s60: [], special: [] } };
  });
  // Carries the version that createRoom answered, and the check on `error` makes a refused change
  // fail here instead of much later as missing Dancers.
  const patch = { version: created.version, dancers: [an, my] };
  assert.equal((await client.request('PATCH', `/api/rooms/${created.id}`, patch)).body.error, undefined);
  return { roomId: created.id, an: an!, my: my! };
}

/** Stands in for Euler Stream, for the app that is started next. It serves only the room's account and key. */
async function startEuler(t: TestContext) {
  const server = new WebSocketServer({
    host: '127.0.0.1',
    port: 0,
    // Refuses the handshake unless account and key stand next to each other in the query. The
    // closing & makes sure that the key ends there and is not just the start of a longer one.
    verifyClient: ({ req }: { req: { url?: string } }) =>
      req.url?.includes(`uniqueId=phong.lon&apiKey=${EULER_KEY}&`) ?? false,
  });
  t.after(() => server.close());
  await once(server, 'listening');
  const address = `127.0.0.1:${(server.address() as AddressInfo).port}`;
  const tiktok = `http://${address}`;
  Object.assign(process.env, { EULER_WS_URL: `ws://${address}`, TIKTOK_WEB_URL: tiktok, TIKTOK_WEBCAST_URL: tiktok });
  return {
    send(...gifts: object[]) {
      // All gifts of one call travel in a single frame, in the order given.
      const frame = JSON.stringify({ messages: gifts.map((data) => ({ type: 'WebcastGiftMessage', data })) });
      for (const link of server.clients) link.send(frame);
    },
    /** Answers when the app is back. */
    async breakLink() {
      // Cuts the connections without a closing handshake, as a network failure would. The wait for
      // `connection` starts in the same turn, so the app's return cannot slip past it.
      for (const link of server.clients) link.terminate();
      await once(server, 'connection');
    },
  };
}

/** Runs in the page: taps whatever is connected to the speakers. */
function listenToSpeakers(): void {
  Object.assign(globalThis, { speakers: { peak: 0 } });
  const { connect } = AudioNode.prototype;
  AudioNode.prototype.connect = function (this: AudioNode, ...args: unknown[]) {
    if (args[0] instanceof AudioDestinationNode) {
      // An analyser hears its input without being connected onward, so the tap changes nothing in
      // what is played.
      const tap = new AnalyserNode(this.context);
      const samples = new Float32Array(tap.fftSize);
      Reflect.apply(connect, this, [tap]);
      // With the default window of 2048 samples, about 43 ms at 48 kHz, a look every 20 ms
      // overlaps the one before and misses no short sound. The peak only ever rises.
      setInterval(() => {
        tap.getFloatTimeDomainData(samples);
        speakers.peak = Math.max(speakers.peak, ...samples);
      }, 20);
    }
    // Makes the connection that the app asked for and hands back its result, which callers may use
    // to chain further nodes.
    return Reflect.apply(connect, this, args);
  };
}
