/*
 * Opens the widgets in a browser page and compares their texts, sizes and running moves with exact
 * expectations. All tests share one `widgets`, started before the first and closed after the last,
 * but each opens its own pages. A test opens a page with a first state, sends later ones with
 * `show` and moves the page's clock by hand, so the time that passes in between is known. Most
 * states are spread copies of `full`, which has to stay unchanged because the tests read it one
 * after another.
 */
import assert from 'node:assert/strict';
import { after, test } from 'node:test';
import type { Page } from 'playwright-core';
import type { TudoView } from '../../common/live/format-views.ts';
import type { WidgetGiaiView } from '../../common/live/giai.ts';
import type { ExtrasView } from '../../common/live/overlay-state.ts';
import type { CardFrameView } from '../../common/live/packs/views.ts';
import { count, PICTURE, show, startWidgets, texts, type WidgetPageOptions } from '../../scripts/testing/widgets.ts';
import { FRAME, fullState, LIVE_STORM } from './testing/full-state.ts';

/**
 * Given both to the state and to the pages, so an end 95 seconds after it reads 1:35 at opening
 * whenever the tests run.
 */
const NOW = Date.UTC(2026, 0, 5, 12);
/**
 * Without gifts and with a top of 9000, boards start at 9000, 3000, 1000 and the target is 9900.
 * Many expected texts below are these figures, so another top would change them all.
 */
const full = fullState(NOW, 0, 9000);

/**
 * Awaited at the top of the module, so the tests are registered only once the widgets have
 * started.
 */
const widgets = await startWidgets();
after(widgets.close);

/**
 * The options come last and so may replace even `now`.
 */
const open = (query: string, first: object, options?: WidgetPageOptions) =>
  widgets.open(query, first, { now: NOW, ...options });
/**
 * Replaces whole parts such as `timer`, without merging into them. A test that wants to keep the
 * rest of a part has to spread it itself.
 */
const extras = (part: Partial<ExtrasView>) => ({ extras: { ...full.extras, ...part } });

/** Holds all motion at its beginning. Answers how to ask where the moves that a gift has started come from. */
async function holdMoves(page: Page): Promise<(selector: string) => Promise<unknown[]>> {
  // The protocol session belongs to this page alone and needs a Chromium browser. At a rate of 0 a
  // move stays at its first frame and remains listed, while a finished one would vanish from
  // `getAnimations`. Call it before the state whose moves are wanted.
  const session = await page.context().newCDPSession(page);
  await session.send('Animation.setPlaybackRate', { playbackRate: 0 });
  // Leaves out animations that come from style sheets and answers the first keyframe's transform
  // of the others. Only the matched elements themselves are asked, not their descendants, which is
  // why a search of the whole page uses `#root *`.
  return (selector) =>
    page.locator(selector).evaluateAll((all) =>
      all
        .flatMap((element) => element.getAnimations())
        .filter((animation) => !(animation instanceof CSSAnimation))
        .map(({ effect }) => effect instanceof KeyframeEffect && effect.getKeyframes()[0]?.transform),
    );
}

test('counts the timer down between states', async () => {
  // Twelve seconds lie just outside the last ten, so the first look finds no urgent clock. With an
  // empty label no title is expected before the digits.
  const timer = { ...full.extras.timer, label: '', endsAt: NOW + 12_000 };
  const page = await open('view=timer', extras({ timer }));
  const look = async () => [...(await texts(page, '.x-title, .x-digits, .x-note')), await count(page, '.urgent')];
  assert.deepEqual(await look(), ['0:12', 0]);
  // 12 − 3 leaves 9 seconds, within the last ten. No state is sent here: the page has to count by
  // itself.
  await page.clock.runFor(3000);
  assert.deepEqual(await look(), ['0:09', 1]);
  // Now 11 seconds past the end. `secondsOf` holds the figure at 0, and although `isUrgent` is
  // true for a negative rest, the finished timer is expected without the mark.
  await page.clock.runFor(20_000);
  assert.deepEqual(await look(), ['0:00', 'HẾT GIỜ', 0]);
  // A paused timer has no end and shows `remainingMs`: 21,600,000 ms are 360 minutes, which are
  // not turned into hours.
  await show(page, extras({ timer: { ...timer, status: 'paused', endsAt: null, remainingMs: 21_600_000 } }));
  assert.deepEqual(await look(), ['360:00', 'TẠM DỪNG', 0]);
  await page.close();
});

test('asks again for a gift picture that was missing, with a later state and at most every 5 s', async () => {
  const asked: string[] = [];
  // Three emoji, of which two are expected in place of the missing picture. Each takes two code
  // units, so cutting the name by units could split one.
  const gifts = [{ giftId: '7', name: '🌹🌹🌹', count: 1200, diamonds: 1 }];
  const state = extras({ giftCounter: { ...full.extras.giftCounter, gifts } });
  // `push` answers the new length, so the first request gets nothing and those after it get the
  // picture.
  const page = await open('view=counter', state, { picture: (address) => (asked.push(address) > 1 ? PICTURE : null) });
  await page.locator('.letters').waitFor();
  assert.deepEqual(await texts(page, '.x-big, .x-gift'), ['9.000/ 9.900 💎', '🌹🌹×1.200']);
  // The state at 4.9 s comes too early to ask again, and reaching 5 s without a new state does not
  // ask either, so the letters still stand. The next state does ask, with `r=1` added to the
  // address. Two requests in all show that the early state caused none.
  await page.clock.runFor(4900);
  await show(page, state);
  await page.clock.runFor(100);
  assert.equal(await count(page, '.letters'), 1);
  await show(page, state);
  await page.locator('.x-icon:not(.letters) img').waitFor();
  assert.deepEqual(asked, ['icon/7', 'icon/7?r=1']);
  await page.close();
});

test('celebrates a lucky winner once, and crowns the answers of a vote when it is over', async () => {
  // The user id equals the name, so the four wins of An belong to one person and differ only in
  // `at`. The name with tags in it checks that names are shown as text.
  const winners = ['An', 'An', 'Chi', '<b>Hà</b>', 'My', 'An', 'An'].map((name, at) => ({
    userId: name,
    name,
    diamonds: 1,
    at,
  }));
  // The default takes the nth winner as the last one. It applies only to undefined, so an explicit
  // null gives a state with winners but without a latest.
  const drawn = (n: number, last = winners[n - 1] ?? null) =>
    extras({ luckyDraw: { title: '', winners: winners.slice(0, n), last, candidates: 9 } });
  const page = await open('view=lucky', drawn(1));
  // The winner was there when the page opened, so there is no celebration, and being the only one
  // they are not listed below either.
  assert.deepEqual(await texts(page, '.x-winner-name, li, .wins'), ['An']);
  // While the MC tries the title of the next prize.
  await show(page, drawn(1, null));
  assert.deepEqual(await texts(page, '.x-note, .x-winner, li'), ['Chờ rút thăm…', 'An']);
  // The same winner is back after a state without one. That must not count as a new draw, so
  // `.wins` is still missing.
  await show(page, drawn(1));
  assert.deepEqual(await texts(page, '.x-winner-name, li, .wins'), ['An']);
  await show(page, drawn(7));
  // The newest five of seven, latest first: those with `at` 6, 5, 4, 3 and 2. The tags come back
  // as text; had they been parsed, only the name between them would be read.
  assert.deepEqual(await texts(page, '.wins li'), ['An', 'An', 'My', '<b>Hà</b>', 'Chi']);
  // The celebration is over within two seconds, and sending the same seven again does not restart
  // it.
  await page.clock.runFor(2000);
  await show(page, drawn(7));
  assert.equal(await count(page, '.wins'), 0);
  await page.close();

  // Two answers share the lead, and the first has no keyword. Neither is crowned while the vote is
  // active; afterwards both are, and only the second is written with `[b]` in front.
  const options = [true, true, false].map((leading, id) => ({
    id: `${id}`,
    keyword: id ? 'b' : '',
    label: 'Đèn',
    votes: 1000,
    percent: 33.3,
    leading,
  }));
  const voting = { ...full.extras.voting, options };
  const vote = await open('view=voting', extras({ voting }));
  assert.deepEqual(await texts(vote, '.x-tag, .win'), ['ĐANG BÌNH CHỌN']);
  await show(vote, extras({ voting: { ...voting, active: false, endedAt: NOW } }));
  assert.deepEqual(await texts(vote, '.x-tag, .win'), ['KẾT THÚC', 'Đèn1.000 · 33.3%', '[b] Đèn1.000 · 33.3%']);
  await vote.close();
});

test('fits a rank board to its source, and slides its rows by their own height', async () => {
  const dancers = (second: number) => ({
    dancers: [1200, second].map((total, index) => ({ id: `${index}`, name: `Bé ${index}`, color: 'red', total })),
  });
  const page = await open('view=rank', dancers(1200), { size: [880, 292] });
  // The board is 340 × 146 by itself, as the tap board further down shows. In 880 × 292 the height
  // allows a factor of 2, giving 680 × 292, and the 200 left over are halved to put it at x = 100.
  assert.deepEqual(await page.locator('.rk').boundingBox(), { x: 100, y: 0, width: 680, height: 292 });
  const moves = await holdMoves(page);
  // One point more puts the second dancer ahead. The moves are read as starting points: the
  // overtaker begins a row of 48 px below its new place, the overtaken one a row above.
  await show(page, dancers(1201));
  assert.deepEqual(await texts(page, '.rk-name, .gained'), ['Bé 1', '1,201', 'Bé 0']);
  assert.deepEqual(await moves('.rk-row'), ['translate(0px, 48px)', 'translate(0px, -48px)']);
  await page.close();

  // Whoever is overtaken by many is the only one taken off the page: the others' motion goes on.
  const order = (...totals: number[]) => ({
    dancers: totals.map((total, index) => ({ id: `${index}`, name: `${index}`, color: '', total })),
  });
  const board = await open('view=rank', order(4, 3, 2, 1));
  // The handle keeps the array inside the page, where the observer goes on filling it, until
  // `jsonValue` reads it after the next state. The name is found as the third child of a row, so a
  // change to the row's parts needs a change here.
  const moved = await board.locator('.rk-list').evaluateHandle((list) => {
    const names: unknown[] = [];
    new MutationObserver((records) => {
      for (const { removedNodes } of records)
        names.push(...[...removedNodes].map((row) => row.childNodes[2]?.textContent));
    }).observe(list, { childList: true });
    return names;
  });
  // The first falls behind the other three. Lifting those three would give the same order but take
  // three rows off the page, and an element that is taken off loses its running animations. So
  // only row 0 may be in the list of removed ones.
  await show(board, order(4, 7, 6, 5));
  assert.deepEqual([await texts(board, '.rk-name'), await moved.jsonValue()], [['1', '2', '3', '0'], ['0']]);
  await board.close();

  // An empty name is expected to become Khách, with its K as the letter in front.
  const likers = [
    { userId: '1', name: '', likes: 5000 },
    { userId: '42', name: 'My', likes: 1 },
  ];
  // The source is as large as for the first board, but an empty `scale` leaves this one at its own
  // size in the corner.
  const tap = await open('view=tap&scale=', extras({ likers }), { size: [880, 292] });
  assert.deepEqual(await tap.locator('.rk').boundingBox(), { x: 0, y: 0, width: 340, height: 146 });
  assert.deepEqual(await texts(tap, '.rk-row'), ['KKhách❤ 5,000', 'MMy❤ 1']);
  // The state gives likers no colour, so the page has to choose one, and these two ids are tied to
  // fixed values.
  const colors = await tap
    .locator('.rk-row')
    .evaluateAll((rows) => rows.map((row) => row.style.getPropertyValue('--color')));
  assert.deepEqual(colors, ['#f5b700', '#7c5cff']);
  await tap.close();

  // Viewers carry no id. Two of the same name must remain two rows.
  const viewers = await open('view=viewers', { viewers: [9, 5].map((diamonds) => ({ name: 'An', diamonds })) });
  assert.deepEqual(await texts(viewers, '.row'), ['1An9 💎', '2An5 💎']);
  await viewers.close();
});

test('shows the special gifts at the size that is suggested for their style', async () => {
  // The state asks for the style `row` throughout, so the second case also shows that a style in
  // the link goes before it.
  const gifts = (n: number, count = 1200) =>
    extras({
      groupGifts: full.extras.groupGifts.slice(0, n).map((gift) => ({ ...gift, count })),
      special: { ...full.extras.special, style: 'row' },
    });
  // With a scale of 1 the box is the layout's own size. The widths 640 and 320 are those that
  // `SOURCES` suggests for the orbs and for the plain group.
  for (const [query, n, size] of [
    ['', 3, [802, 90]],
    ['style=orbs', 7, [640, 324]],
    ['layout=list', 2, [320, 166]],
  ] as const) {
    const page = await open(`view=group&scale=1&${query}`, gifts(n));
    const box = await page.locator('.sp').boundingBox();
    assert.deepEqual([box?.width, box?.height], size);
    await show(page, gifts(n, 2203));
    // 2203 − 1200 gives the +1,003. Of the first two gifts only the first has an end, so it shows
    // the clock where the second shows its count.
    assert.deepEqual((await texts(page, '.sp-count, .bump')).slice(0, 4), ['1:35', '+1,003', '×2,203', '+1,003']);
    await page.close();
  }
});

test('bursts with each gift, leaves no move behind, and keeps still where motion is unwanted', async () => {
  // Takes the second performance since it has no end: the count is then visible, and the last
  // check can read ×3.
  const bubble = (count: number) =>
    extras({ groupGifts: full.extras.groupGifts.slice(1, 2).map((gift) => ({ ...gift, look: 'bong', count })) });
  const page = await open('view=group', bubble(0));
  const moves = await holdMoves(page);
  const parts = ['.sweep i', '.play-icon', '.bwave', '.bub-conf i', '.bump'];
  const moving = () => Promise.all(parts.map(async (part) => (await moves(part)).length));
  // The second round must find the same numbers as the first. Leftovers of the first gift would
  // add up and show here.
  for (const gifts of [1, 2]) {
    await show(page, bubble(gifts));
    assert.deepEqual(await moving(), [1, 1, 1, 10, 1]);
    await page.clock.runFor(2100);
    // The playback rate is still 0, so no move can have ended by running out. The page has to
    // clear them by its own clock within 2.1 seconds.
    assert.deepEqual([await moves('#root *'), await count(page, '.bump')], [[], 0]);
  }
  // With reduced motion the figure is still written, but neither a move nor a bump comes with it.
  await page.emulateMedia({ reducedMotion: 'reduce' });
  await show(page, bubble(3));
  assert.deepEqual([await moves('#root *'), await texts(page, '.sp-count, .bump')], [[], ['×3']]);
  await page.close();
});

test('writes each figure of a storm at once, and lets its moves follow though no further state comes', async () => {
  const dancers = (...totals: number[]) => ({
    dancers: totals.map((total, index) => ({ id: `${index}`, name: `${index}`, color: '', total })),
  });
  const page = await open('view=scores', dancers(9, 1));
  const moves = await holdMoves(page);
  const look = async () => [await texts(page, '.points, .bump.stands'), (await moves('.points')).length];
  await show(page, dancers(10, 1));
  // Follows the state before it without any time between. The first gain is celebrated, while the
  // second dancer's 3 is written at once and its +2 has to wait.
  await show(page, dancers(10, 3));
  assert.deepEqual(await look(), [['10', '+1', '3'], 1]);
  // Only time passes here. The waiting gain must come by itself, because a storm may end with this
  // very state.
  await page.clock.runFor(200);
  assert.deepEqual(await look(), [['10', '+1', '3', '+2'], 2]);
  await page.close();
});

test('runs a name only while it is too long for its place', async () => {
  const dancers = (total: number) => ({ dancers: [{ id: 'an', name: 'Phương Uyên', color: '', total }] });
  const page = await open('view=rank', dancers(1));
  // The figure shares the row with the name, so eight digits leave too little room for it. Going
  // back to 0 checks that the running stops again once the name fits.
  for (const [total, running] of [
    [1, 0],
    [99_999_999, 1],
    [0, 0],
  ] as const) {
    await show(page, dancers(total));
    assert.equal(await count(page, '.run'), running);
  }
  await page.close();
});

test('tells nothing of a Multi-PK under fog, and crowns its winner', async () => {
  const slots = full.multipk.slots.slice(0, 3);
  // Under fog the votes and participants arrive as null, and so does the leader. What is unknown
  // must read as a question mark, with the meters all at one half so that they betray no order.
  const foggy = slots.map((slot) => ({ ...slot, votes: null, participants: null }));
  const page = await open('view=multipk', { multipk: { ...full.multipk, slots: foggy, leaderId: null } });
  const shares = () =>
    page.locator('.pk-meter i').evaluateAll((all) => all.map((fill) => Number(fill.style.getPropertyValue('--share'))));
  // The header joins two texts: number 2, then the clock at 1:35.
  assert.deepEqual(await texts(page, '.header, .pk-votes, .pk-people, .won-label'), ['PK 21:35', '?', '?', '?']);
  assert.deepEqual(await shares(), [0.5, 0.5, 0.5]);
  // The meters are measured against the highest: 9000, 3000 and 1000 give 1, 0.33 and 0.11. The
  // selector reads only inside `.wins`, so a second crowned slot would add to the list.
  await show(page, { multipk: { ...full.multipk, slots, phase: 'done', endsAt: null, winnerId: 'd0' } });
  assert.deepEqual(await texts(page, '.header, .wins > :is(.pk-votes, .pk-people, .won-label)'), [
    'PK 2KẾT THÚC',
    '9.000',
    '👥 1.200',
    'THẮNG',
  ]);
  assert.deepEqual(await shares(), [1, 0.33, 0.11]);
  await page.close();
});

test('shows a turn of the free mode on its card and in the chasing box', async () => {
  const { turn } = full.tudo;
  // Although `rows` is 1, the three leading scores are expected on the page.
  const tudo = (part: Partial<TudoView>) => ({ tudo: { ...full.tudo, rows: 1, ...part } });
  // A finished turn: 9950 after 9000 brings the bump of +950. Its chase keeps the value of 9000,
  // which the chasing box shows later on, and has no goal any more, so the second figure is gone
  // there.
  const over = tudo({
    phase: 'after',
    showScores: false,
    turn: { ...turn, total: 9950, reachedAt: NOW, result: 'dat', chase: { ...turn.chase, goal: null, result: 'ok' } },
  });
  const page = await open('view=tudo', tudo({}));
  const look = () => texts(page, '.card-head, .total, .bump, .goal, .next, .rk-score');
  assert.deepEqual(await look(), ['TỰ DO · LƯỢT 121:35', '9.000', '9.000 / 9.900', '9,000', '3,000', '1,000']);
  await show(page, over);
  assert.deepEqual(await look(), ['TỰ DO · LƯỢT 12ĐẠT', '9.950', '+950', 'ĐẠT MỤC TIÊU 9.900', 'Tiếp theo: Bảo Trân']);
  // From 9950 to 20,000 without a bump: another turn number means another turn, so the difference
  // is no gain. Without target and end, the goal and the clock are missing too.
  await show(page, tudo({ turn: { ...turn, number: 13, total: 20_000, target: null, endsAt: null }, ranking: [] }));
  assert.deepEqual(
    [...(await look()), ...(await texts(page, '.rk-list'))],
    ['TỰ DO · LƯỢT 13', '20.000', 'Chưa có lượt nào'],
  );
  await page.close();

  // The chasing box writes its figures its own way, with two digits for the minutes and no mark
  // between thousands. Without an end, the place takes the clock's part.
  const chase = await open('view=tudo&part=chase', tudo({}));
  assert.deepEqual(await texts(chase, '.chase b'), ['01:35', '9000', '9900']);
  await show(chase, tudo({ turn: { ...turn, endsAt: null } }));
  assert.deepEqual(await texts(chase, '.chase-word'), ['HẠNG 3']);
  await show(chase, over);
  assert.deepEqual(await texts(chase, '.chase b'), ['THÀNH CÔNG', '9000']);
  await chase.close();
});

test('draws the scenes of a tournament', async () => {
  const { stage } = full.giai;
  // Puts the contestant on stage last of six, outside the three rows shown, so that they have to
  // be added below the others.
  const ranking = full.giai.ranking.slice(0, 6).map((row, index) => ({ ...row, now: index === 5 }));
  const giai = (part: Partial<WidgetGiaiView>) => ({
    giai: { ...full.giai, scene: 'rank', rows: 3, ranking, ...part },
  });
  const page = await open('view=giai&label=code', giai({}));
  const [line, pinned] = ['VẠCH ĐI TIẾP · ', ['SBD 6', 'ĐANG THI']];
  // The first four cases move the cut: after row 2, after row 3, then at 4, where it would fall
  // outside the shown rows and is left out, and last switched off. The others go through cards and
  // announcements, including a turn, a name or a list of the advanced that is absent.
  const cases: [Partial<WidgetGiaiView>, string[]][] = [
    [{ going: 2 }, ['SBD 1', 'SBD 2', `${line}2`, 'SBD 3', ...pinned]],
    [{ going: 3 }, ['SBD 1', 'SBD 2', 'SBD 3', `${line}3`, ...pinned]],
    [{ going: 4 }, ['SBD 1', 'SBD 2', 'SBD 3', ...pinned]],
    [{ going: 2, cutLine: false }, ['SBD 1', 'SBD 2', 'SBD 3', ...pinned]],
    [{ scene: 'card' }, ['VÒNG LOẠI · LƯỢT 12/50', 'Đặng Thị Quỳnh Hương']],
    [{ scene: 'card', phase: 'ready', turn: null, next: ranking[1] ?? null }, ['Thảo My · SBD 2 · Sài Gòn']],
    [{ scene: 'chase', turn: null }, ['GIẢI NHẢY MÙA XUÂNVÒNG LOẠI']],
    [{ stage: { ...stage, kind: 'nghi' }, name: '' }, ['GIẢI ĐẤUVÒNG LOẠI']],
    [{ scene: 'card', phase: 'published', turn: null, next: ranking[1] ?? null }, ['GIẢI NHẢY MÙA XUÂNVÒNG LOẠI']],
    [{ scene: 'announce', advanced: null }, ['VÒNG LOẠI', 'Đang chờ công bố']],
    [{ scene: 'announce', phase: 'review', advanced: null }, ['VÒNG LOẠI · KẾT THÚC', 'Đang chờ công bố']],
    [
      { scene: 'announce', advanced: ranking.slice(0, 1) },
      ['VÒNG LOẠI · KẾT THÚC', '1 NGƯỜI ĐI TIẾP', 'SBD 1', 'Tiếp theo: Bán kết'],
    ],
    [
      { scene: 'announce', advanced: ranking.slice(0, 1), stage: { ...stage, index: 1 } },
      ['VÒNG LOẠI · CHUNG CUỘC', 'TOP 1', 'SBD 1'],
    ],
  ];
  // All cases run on one page in this order, so each also checks that nothing of the scene before
  // it stays behind.
  for (const [part, shown] of cases) {
    await show(page, giai(part));
    assert.deepEqual(
      await texts(page, '.card-line, .name, .cut-line, .on-stage, .plate, .headline, .next-name, .next-stage'),
      shown,
    );
  }

  // Six rows show the whole ranking, so marks on lower places are visible. The answer joins the
  // marked rows and the first place with the number of cut lines.
  const marks = async (part: Partial<WidgetGiaiView>) => {
    await show(page, giai({ going: 2, rows: 6, ...part }));
    return [await texts(page, '.goes-on .name, .r1 .name'), await count(page, '.cut-line')];
  };
  // Places 2 and 5 go on, but not 1, so no single line can part them from the others. The rows are
  // marked instead, and SBD 1 is read only as the first place.
  const perTeam = ranking.map((row, index) => ({ ...row, going: index === 1 || index === 4 }));
  assert.deepEqual(await marks({ ranking: perTeam }), [['SBD 1', 'SBD 2', 'SBD 5'], 0]);
  assert.deepEqual(await marks({ ranking: perTeam, cutLine: false }), [['SBD 1'], 0]);
  // With all scores at 0 and nobody advanced, there is no first place to honour and no line. Once
  // a list of the advanced is there, the same zeros get both.
  const unplayed = ranking.map((row) => ({ ...row, score: 0 }));
  assert.deepEqual(await marks({ ranking: unplayed, advanced: null }), [[], 0]);
  assert.deepEqual(await marks({ ranking: unplayed }), [['SBD 1'], 1]);
  await page.close();

  // The state says `rank`, but the link holds this page to the card. Only the scene `off` clears
  // it all the same.
  const fixed = await open('view=giai&scene=card', giai({}));
  assert.equal(await count(fixed, '.gd-card'), 1);
  await show(fixed, giai({ scene: 'off' }));
  assert.equal(await count(fixed, '#root > *'), 0);
  await fixed.close();
});

test("sets a card's text smaller before it breaks a word", async () => {
  // A single word without a frame, so there is no place for a proper break and a second line could
  // only come from splitting it. The id must agree with the one in the link.
  const card = { ...full.extras.profileBorder.cards[0]!, layout: 'doc', frame: null, text: 'CHAMPION' } as const;
  const page = await open('view=profile&card=d0', extras({ profileBorder: { cards: [card] } }));
  const lines = await page.locator('.pf-text').evaluate((text) => {
    // A range over the text has one rectangle for each line, so 1 means that the word is whole.
    const range = document.createRange();
    range.selectNodeContents(text);
    return range.getClientRects().length;
  });
  assert.equal(lines, 1);
  await page.close();
});

test('a text stands whole on its plate, however narrow that is', async () => {
  // Tall and narrow, in between, and wide but low: the first tries the width, the last the height.
  for (const [width, height] of [
    [80, 240],
    [160, 100],
    [240, 60],
  ] as const) {
    const plate: CardFrameView['plate'] = { ...FRAME.plate!, text: [10, 10, width, height] };
    const cards = ['MVP', 'Cảm ơn cả nhà đã thả tim cho em tối nay'].map((text, index) => ({
      ...full.extras.profileBorder.cards[index]!,
      ...{ text, frame: { ...FRAME, plate } },
    }));
    const page = await open('view=profile', extras({ profileBorder: { cards } }));
    const shown = await page.locator('.pf-text').evaluateAll((all: HTMLElement[]) =>
      all.map((text) => {
        // The parent is the area that the text may fill. One pixel is allowed on both measures
        // because these properties are rounded to whole numbers. The text itself is compared too,
        // so shortening it would not pass.
        const area = text.parentElement!;
        return [text.textContent, text.scrollWidth <= area.clientWidth + 1, text.offsetHeight <= area.clientHeight + 1];
      }),
    );
    assert.deepEqual(
      shown,
      cards.map(({ text }) => [text, true, true]),
    );
    await page.close();
  }
});

test('a vote shows its last line whole, is as large as before once its answers are short again, and holds still', async () => {
  const { voting } = full.extras;
  // Eight equal answers, so the length of the label alone decides whether the panel fits the
  // suggested size of 520 × 360.
  const vote = (label: string) => {
    const options = Array.from({ length: 8 }, (_, index) => ({ ...voting.options[0]!, id: `${index}`, label }));
    return extras({ voting: { ...voting, total: 90_000_000, options } });
  };
  const page = await open('view=voting', vote('Cả nhóm nhảy bài mới của tuần này nhé cả'), { size: [520, 360] });
  const lastLine = () =>
    page.locator('.x-note').evaluate((line) => {
      // Whole means neither cut at the side nor below the window's edge. An empty zoom means that
      // the panel is at its normal size, so the long labels are expected to shrink it and the
      // short ones to set it free again.
      const isWhole = line.scrollWidth <= line.clientWidth && line.getBoundingClientRect().bottom < innerHeight;
      return [isWhole, line.parentElement!.style.zoom === ''];
    });
  assert.deepEqual(await lastLine(), [true, false]);
  await show(page, vote('Có'));
  assert.deepEqual(await lastLine(), [true, true]);

  // Only the votes differ between the two calls, as the percentage is fixed. Equal heights show
  // that a longer figure does not push the label onto another line.
  const height = async (votes: number) => {
    const options = [{ ...voting.options[0]!, label: 'Nhảy bài mới của tuần này nhé', votes, percent: 33.3 }];
    await show(page, extras({ voting: { ...voting, options } }));
    return page.locator('.x-voting').evaluate((panel: HTMLElement) => panel.offsetHeight);
  };
  assert.equal(await height(0), await height(9999));
  await page.close();
});

test('names stand still when gifts come, and no row is cut by the edge of its source', async () => {
  for (const query of ['view=scores', 'view=tudo&part=card', 'view=solo', 'view=giai&scene=card']) {
    // At this top the first eight are far apart: the eighth starts at 41,152, the ninth at 13,717,
    // and 400 gifts of this storm bring 2360 points in all. None of the eight can be overtaken, so
    // their names have to stay as they were.
    const page = await open(query, fullState(NOW, 0, 90_000_000, LIVE_STORM), { size: [500, 700] });
    const names = () =>
      page
        .locator('.name')
        .evaluateAll((all: HTMLElement[]) => all.slice(0, 8).map(({ lastChild }) => lastChild?.textContent));
    const before = await names();
    await show(page, fullState(NOW, 400, 90_000_000, LIVE_STORM));
    // Makes sure that the gifts did arrive on the page; otherwise equal names would prove nothing.
    assert.ok((await count(page, '.bump')) > 0);
    assert.deepEqual(await names(), before, query);
    const cut = await page.locator('.row:visible').evaluateAll((rows) => {
      return rows.filter((row) => row.getBoundingClientRect().bottom > innerHeight).length;
    });
    assert.equal(cut, 0);
    await page.close();
  }
});

test('a gap parts each figure from what comes beside it', async () => {
  // Each case gives a link, the element that holds both, what comes beside, and the figures that
  // it must not touch.
  const cases = [
    ['view=scores', '.row', '.bump', '.points'],
    ['view=tudo&part=card&scale=1', '.who', '.bump', '.total'],
    ['view=giai&scene=card', '.who', '.bump', '.total'],
    ['view=duel', '.votes', '.spark i', 'b'],
    ['view=tudo&part=chase', '.chase-bar', '.chase-goal', '.chase-value'],
  ] as const;
  for (const [query, ...selectors] of cases) {
    // A weaker side of the Duel is as narrow as its figure.
    const state = (gifts: number) => {
      const next = fullState(NOW, gifts, 3_400_000);
      return { ...next, duel: { ...next.duel, votes: { defender: next.duel.votes.defender, challenger: 12_345 } } };
    };
    const page = await open(query, state(0), { size: [500, 700] });
    await show(page, state(999));
    const gaps = await page.evaluate(([holders, beside, figures]) => {
      // In a storm the figures swell again and again.
      for (const move of document.getAnimations()) {
        // Stops the moves at the same 210 ms, so the swollen figures are measured in one defined
        // phase and not wherever the machine happens to be.
        move.pause();
        move.currentTime = 210;
      }
      const range = document.createRange();
      // Measures the text itself, as the box of an element may be wider than what is written in
      // it. Elements without text, such as a spark, are measured by their box.
      const placeOf = (element: Element) => {
        range.selectNodeContents(element);
        return (element.textContent ? range : element).getBoundingClientRect();
      };
      return [...document.querySelectorAll(holders)].flatMap((holder) => {
        const one = holder.querySelector(beside);
        if (!one) return [];
        const [a, all] = [placeOf(one), [...holder.querySelectorAll(figures)].map(placeOf)];
        // Takes the largest of the four distances between the sides. One side apart is enough for
        // a gap: with b ending at 100 and a starting at 110 it is 10. When they overlap, all four
        // are negative.
        return all.map((b) => Math.max(a.left - b.right, b.left - a.right, a.top - b.bottom, b.top - a.bottom));
      });
    }, selectors);
    // The length is checked first, because the smallest of no numbers is Infinity and would pass.
    assert.ok(gaps.length > 0 && Math.min(...gaps) >= 3, `${query}: ${gaps}`);
    await page.close();
  }
});

test('gives a profile card the size of its geometry, and does without the pictures that never come', async () => {
  const asked: string[] = [];
  // `push` answers a length above 0, so an address with `frame` in it is noted and gets no
  // picture. All others do.
  const picture = (address: string) => (address.includes('frame') && asked.push(address) ? null : PICTURE);
  const page = await open('view=profile&card=d1&scale=2', full, { picture });
  const size = () => page.locator('.pf-card').evaluate((card: HTMLElement) => [card.offsetWidth, card.offsetHeight]);
  // Half of it, for the scale of 2, is 552 × 240: the width suggested for the profile page and the
  // height of `FRAME`. It holds before the frame's picture has come.
  assert.deepEqual(await size(), [1104, 480]);
  // A picture is asked for again only with a later state, so each round moves the clock and sends
  // the same state, until the page gives the frame up.
  while ((await count(page, '.blank')) === 0) {
    await page.clock.runFor(1000);
    await show(page, full);
  }
  // The first request has no query, and three numbered ones follow it before the page stops
  // asking.
  assert.deepEqual(
    asked.map((address) => address.split('?')[1]),
    [undefined, 'r=1', 'r=2', 'r=3'],
  );
  // Without its frame the card is smaller, 484 × 172 at scale 1, and still shows both its text and
  // its name.
  assert.deepEqual(await size(), [968, 344]);
  assert.deepEqual(await texts(page, '.pf-box, .pf-name'), ['Cảm ơn cả nhà đã thả tim cho em tối nay', 'Thảo My']);
  await page.close();
});
