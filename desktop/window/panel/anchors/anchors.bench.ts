/*
 * Measures the anchor page with a full room while gifts keep pouring in: snapshots without and
 * with the focus in a list of idols, then key presses in a label.
 */
import { openPanel } from '../../../../scripts/testing/panel.ts';
import { keysOf, panelTimes, reportTimes } from '../../../../scripts/testing/panel-times.ts';

const panel = await openPanel({ dancers: 24, gifts: 1000, viewport: { width: 1920, height: 1080 } });
const { page, live, roomId, members } = panel;

const idols = Array.from({ length: 48 }, (_, at) => ({ id: String(7000 + at), nickname: `✨ Khách mời số ${at} ✨` }));
// Going through the 24 members twice gives each two gifts, the first one 10010 and 10034. Idols
// 7000 to 7023 are bound and the other 24 stay free.
await live.setRoom(roomId, {
  giftDancers: Object.fromEntries([...members, ...members].map((id, at) => [10_010 + at, id])),
  receivers: Object.fromEntries(members.map((dancerId, at) => [7000 + at, { dancerId, nickname: '' }])),
});
for (const idol of idols) await live.simulate(roomId, '5655', members, idol);
await panel.show('anchors');
await page.waitForSelector('[data-field="idol"]:enabled');
const times = await panelTimes(panel);

// Gifts of all prices: every snapshot changes the counts of a dozen idols, and the order of all.
const giftIds = Array.from({ length: 47 }, (_, at) => String(10_010 + ((at * 31) % 47)));
/**
 * 31 and 47 share no factor, so the gifts run 10010, 10041, 10025 and on through all 47 without a
 * repeat.
 */
const stopGifts = await panel.pour(giftIds, idols);
reportTimes('anchor page, 24 Dancers and 48 idols, a snapshot', await times.snapshots(), 16);
await panel.field('idol').focus();
reportTimes('the same, with the MC in a list of idols', await times.snapshots(), 16);
reportTimes('anchor page, a key', await times.keys('[data-field="label"]', keysOf('Ngôi sao của buổi tối nay')), 16);

await stopGifts();
await panel.close();
