/*
 * Checks the report texts directly, and the page itself in a panel opened by `openPanel`. That
 * panel and its ledger are shared, so the order of the tests matters: the sessions made at the
 * top, the room added later and the filter last chosen carry over from one test to the next.
 * Failures are brought about with `panel.refuse`, and requests are read back with `panel.calls`.
 */
import assert from 'node:assert/strict';
import { after, test } from 'node:test';
import type { BackupStatus, Studio } from '../../../../common/bridge.ts';
import { openPanel } from '../../../../scripts/testing/panel.ts';
import { TOKEN, testServer } from '../../../../server/testing/serve.ts';
import { num } from '../../kit/format.ts';
import { backupText, modesText } from './report-texts.ts';

declare const studio: Studio;

const panel = await openPanel({ config: { account: 'hoanglan' } });
after(panel.close);
const { page, live, roomId, field, action } = panel;
const listed = (count: number) => page.getByText(`Dữ liệu gần đây · ${count}`).waitFor();
const cells = (at: number) => page.locator('.sessions tbody tr').nth(at).locator('td').allTextContents();

// This makes two simulated sessions: an ended one with one round and one gift, and one that is
// still running with two gifts.
await panel.gift('5655');
await live.startRound(roomId, 0);
await live.end(roomId);
await panel.gift('5879');
await panel.gift('6427');

test('what is said of a backup and of the rounds played', () => {
  const MB = 1024 * 1024;
  // With neither time nor size known, the text falls back on the day and leaves the megabytes out.
  const day = { day: '2026-03-09', at: null, bytes: null, files: null };
  const ten = 10 * MB;
  const said = (more: Partial<BackupStatus>) =>
    backupText({ dir: '', keep: 14, days: 3, running: false, error: null, last: day, today: false, ...more });
  assert.equal(said({}), 'Bản gần nhất: 2026-03-09 · 3 bản đang giữ');
  // Built in local time because the formatter writes local time too, so 07:05 holds in any time
  // zone.
  const at = new Date(2026, 2, 9, 7, 5).getTime();
  assert.equal(
    said({ last: { ...day, at, bytes: ten } }),
    `Bản gần nhất: 9/3/2026 07:05 · ${num(10)} MB · 3 bản đang giữ`,
  );
  // One byte short of 10 MB is still on the side with a decimal, where it rounds up to 10.0.
  assert.match(said({ last: { ...day, bytes: ten - 1 } }), / · 10[.,]0 MB · /);
  assert.equal(said({ running: true }), 'Đang sao lưu…');
  assert.equal(said({ last: null, error: 'Ổ đầy' }), 'Chưa có bản sao lưu nào. · Lần gần nhất lỗi: Ổ đầy');
  assert.equal(modesText(['duel', 'duel-revive', 'tu-do']), 'Duel, Hồi sinh, tu-do');
});

test('sessions are listed and summed by the filter, and stay when a load fails', async () => {
  await panel.show('reports');
  // The first load leaves simulated sessions out, so both are missing until the toggle is set.
  await page.getByText('Không có phiên nào trong khoảng đã chọn.').waitFor();
  await field('includeSimulated').check();
  await listed(2);
  // Exactly one request for each load: the defaults at mounting, then the toggle's change.
  assert.deepEqual(await panel.calls('reports'), [
    [roomId, { days: 60, includeSimulated: false }],
    [roomId, { days: 60, includeSimulated: true }],
  ]);
  // Two sessions, 2 + 1 gifts, 129 + 1 diamonds, and 1 + 1 gifters, who are added up session by
  // session.
  assert.deepEqual(await page.locator('.totals dd').allTextContents(), ['2', '3', '130', '2']);
  const [open, ended] = [await cells(0), await cells(1)];
  // Account, modes, rounds, gifts, diamonds and gifters. The duration is left out, since it grows
  // while the session runs.
  assert.deepEqual(open.slice(2, 8), ['@hoanglan', '—', '0', '2', '129', '1']);
  assert.match(`${open[0]} | ${ended[0]} ${ended[3]}`, /Đang chạy \| .* THỬ Vòng$/);

  await panel.refuse({ reports: 'Sổ quà đang bận.', exportExcel: 'Không ghi được tệp.' });
  await action('reload').click();
  await panel.notice('Sổ quà đang bận.');
  await action('export').click();
  await panel.notice('Không ghi được tệp.');
  assert.deepEqual(await panel.calls('exportExcel'), [
    [(await live.reports(roomId, { includeSimulated: true }))[1]!.id],
  ]);
  // Refusals hold until they are replaced, so they are lifted for the tests that follow.
  await panel.refuse({});
});

test('the rows are never those of another filter, or of the room just left', async () => {
  await panel.addRoom('Phòng hai');
  await panel.show('reports');
  await field('includeSimulated').uncheck();
  await listed(0);
  // From now on an answer arrives only when it is let through.
  const held = await page.evaluateHandle(() => {
    // The real function is kept, both to fetch the held answers and to be put back at the end.
    const { reports } = studio.live;
    const answers: (() => void)[] = [];
    Object.assign(studio.live, {
      reports: (...args: Parameters<typeof reports>) =>
        new Promise((done) => answers.push(() => done(reports(...args)))),
    });
    return { answers, reports };
  });
  const letThrough = async (at: number) => {
    // The page may not have asked yet, so the entry has to be waited for before it is run.
    await page.waitForFunction(([{ answers }, wanted]) => Boolean(answers[wanted]), [held, at] as const);
    await held.evaluate(({ answers }, wanted) => answers[wanted]!(), at);
    // Answers come in the order of asking.
    await live.reports(null);
  };
  // Three loads are now pending: 0 for seven days, 1 with simulated sessions as well, and 2 the
  // reload with the same filter as 1. Only 2 may fill the list. The answer to 0 has no simulated
  // sessions and would empty it again.
  await field('days').selectOption('7');
  await field('includeSimulated').check();
  await action('reload').click();
  await letThrough(2);
  await listed(2);
  await letThrough(0);
  assert.equal(await page.locator('.sessions tbody tr').count(), 2);

  // Load 3 asks for the first room and is still pending when the room changes, so its two rows
  // must not turn up in the second.
  await action('reload').click();
  await panel.openRoom('Phòng hai');
  await panel.show('reports');
  await letThrough(3);
  assert.equal(await page.locator('.sessions tbody tr').count(), 0);
  await held.evaluate(({ reports }) => void Object.assign(studio.live, { reports }));
  // The filter has outlived the change of room: simulated sessions are still included, so all
  // rooms together list two.
  await field('rooms').selectOption('all');
  await listed(2);
});

test('a year of sessions is summed whole, and drawn as far as the MC scrolls', async () => {
  const [session] = await live.reports(roomId, { includeSimulated: true });
  // Copies of the running session, each with an id of its own because the rows are keyed by it.
  const year = Array.from({ length: 365 }, (_, day) => ({ ...session, id: `day-${day}` }));
  await page.evaluate((rows) => void Object.assign(studio.live, { reports: async () => rows }), year);
  await panel.show('reports');
  await action('reload').click();
  await listed(365);
  // 365 times 2 gifts: the sum also covers rows that aren't drawn yet.
  assert.equal(await page.locator('.totals dd').nth(1).textContent(), '730');
  assert.equal(await page.locator('[data-session="day-364"]').count(), 0);
  // One scroll may bring only the next batch, so this is repeated until the last day is drawn.
  await page.waitForFunction(() => {
    document.querySelector('.sessions tbody tr:last-child')?.scrollIntoView();
    return document.querySelector('[data-session="day-364"]');
  });
});

test('a backup is made on request, one at a time', async () => {
  await panel.show('reports');
  await panel.refuse({ backup: 'Ổ đĩa đầy.' });
  await action('backup-run').click();
  await panel.notice('Ổ đĩa đầy.');
  await panel.refuse({});
  const isBarred = await action('backup-run').evaluate(async (button: HTMLButtonElement) => {
    button.click();
    // Leaves the page a moment to draw the disabled button. It is read inside the page, since by
    // the time of a second call from the test the backup could be over.
    await undefined;
    return button.disabled;
  });
  assert.ok(isBarred);
  await panel.notice('Đã sao lưu.');
  assert.match((await page.textContent('[data-role="backup-status"]'))!, /^Bản gần nhất: .* MB · 1 bản đang giữ$/);
});

test('the last line follows a connection to the company server', async (t) => {
  const { server, client } = await testServer(t);
  await client.request('POST', '/api/rooms', { name: 'Phòng công ty' });
  await panel.show('reports');
  await page.getByText('số liệu chỉ lưu trên PC này').waitFor();
  await live.end(roomId);
  await page.click('#server-button');
  await page.fill('dialog[open] [type=url]', server.url);
  await page.fill('dialog[open] [type=password]', TOKEN);
  await page.keyboard.press('Enter');
  await panel.notice('Đã kết nối máy chủ công ty.');
  // The server line asks for the config when it is mounted, so the page has to be shown again to
  // learn of the connection.
  await panel.show('reports');
  await page.getByText(`${server.url}/admin/bao-cao`).waitFor();
});
