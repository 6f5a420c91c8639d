/*
 * Times the panel with a full list of contestants: snapshots in the console and in the table, keys
 * typed into a name, and turns that begin and end. The steps build on each other: the list, the
 * template and the entry points must be in place before the tournament starts. Gifts pour in
 * during the first three measurements and stop before the turns are timed.
 */
import { GIAI_LIMITS } from '../../../../common/live/game-settings.ts';
import { openPanel } from '../../../../scripts/testing/panel.ts';
import { keysOf, panelTimes, reportTimes } from '../../../../scripts/testing/panel-times.ts';

const panel = await openPanel({ dancers: 24, viewport: { width: 1920, height: 1080 } });
const { page, live, roomId } = panel;
const times = await panelTimes(panel);

/**
 * Teams repeat after 12 rows and entry points wrap at 1000: row 143 gets 1001 % 1000 = 1.
 */
const rows = Array.from(
  { length: GIAI_LIMITS.contestants },
  (_, at) => `Nguyễn Hoàng Phương Uyên ${at}\tTS${at}\tCông hội ${at % 12}\t${(at * 7) % 1000}`,
);
await live.giai(roomId, 'paste', { text: rows.join('\n') });
const { stages } = await live.giai(roomId, 'use-template', { id: 'mau-thi-cong-hoi' });
// With their entry points the contestants stand close: every snapshot lifts the one on stage past some others.
await live.setRoom(roomId, { giai: { stages: stages.slice(1).map((stage) => ({ ...stage, start: 'carry' })) } });
await panel.gift('5655');
await live.giai(roomId, 'start');
await live.giai(roomId, 'turn');

await panel.show('giai');
await panel.action('giai-open-desk').click();
await page.waitForSelector('.giai-console .performer');
const stopGifts = await panel.pour(['5655', '5827']);
reportTimes('console, 200 contestants, a snapshot', await times.snapshots(), 16);

await panel.show('giai');
reportTimes('table of 200, a snapshot', await times.snapshots(), 16);
const name = keysOf('Trần Thị Thảo My Sài Gòn');
reportTimes('table of 200, a key', await times.keys('li:nth-child(100) [data-field="contestant-name"]', name), 16);
await stopGifts();

await panel.action('giai-open-desk').click();
/**
 * Not awaited yet: the recording has to run while the clicks below are made.
 */
const turns = times.snapshots();
// A turn is already on, so each round ends one and begins the next: 24 changes in 12 rounds.
for (let turn = 0; turn < 12; turn += 1) {
  await panel.action('giai-end').click();
  await panel.action('giai-turn').click();
}
// Every other snapshot only repeats the one before it.
const changes = (await turns).toSorted((a, b) => a - b).slice(12);
reportTimes('console, 200 contestants, a turn begins or ends', changes, 50); // a click, not what comes by itself

await panel.close();
