/*
 * Drives widget pages in a browser and checks the texts, classes and sizes that given states lead
 * to, besides the plain reading of link options. The tests share one widget server, and the clock
 * of their pages stands still, so a timed effect shows up only after `clock.runFor`. The tests of
 * a view open a page with a first state, push further ones with `show` and compare what is drawn.
 * A page remembers what it showed before, so the order of states within a test matters. The last
 * three tests go to the server's address themselves and intercept its requests, to check how a
 * page gets its states.
 */
import assert from 'node:assert/strict';
import { after, test } from 'node:test';
import type { Page } from 'playwright-core';
import { AUTO_HIDE_DEFAULTS, type AutoHideView } from '../../common/live/auto-hide.ts';
import type { DuelView } from '../../common/live/format-views.ts';
import type { GameplayGiftView, RoundView, StickerState, StickerTile } from '../../common/live/overlay-state.ts';
import { show, startWidgets, texts } from '../../scripts/testing/widgets.ts';
import { readOptions } from './options.ts';
import type { WidgetState } from './view.ts';

/** The pages' clock stands here until a test moves it on. */
const NOW = Date.UTC(2026, 0, 5, 12);

/**
 * The server holds this very object, so a test sets `served.state` before it loads a page, and
 * must not expect a new object to be noticed.
 */
const served: { state: WidgetState } = { state: {} };
const { address, open, close, ...widgets } = await startWidgets(served);
after(close);

/**
 * Only sets the clock and loads nothing, so that a test can put its routes in place before the
 * first request.
 */
const newPage = () => widgets.newPage({ now: NOW });
const openWidget = (query: string, first: WidgetState, width = 500) =>
  open(query, first, { now: NOW, size: [width, 700] });

/** The first state tells the page whether to hide. */
const drawn = (page: Page) => page.locator('body[class*=hide-]').waitFor({ state: 'attached' });

/**
 * The 65 seconds left make a clock of `1:05`, which the header tests rely on.
 */
const round: RoundView = {
  id: 1,
  number: 3,
  mode: 'free',
  startedAt: 0,
  endedAt: null,
  endsAt: NOW + 65_000,
  durationSec: 120,
};
const untimed = { ...round, endsAt: null };
const ended = { ...round, endedAt: NOW };

test('reads the options of a widget link', () => {
  // None of these values is one that counts: only `0` turns the header off, `grid` is no known
  // layout, and `Fixed` fails because the comparison heeds case. So each falls back to its
  // default, as `top` and `scale` do by being absent.
  const { top, scale, hasHeader, layout, sort } = readOptions(
    new URLSearchParams('header=false&layout=grid&sort=Fixed'),
  );
  assert.deepEqual([top, scale, hasHeader, layout, sort], [24, 1, true, 'list', 'score']);
  // Zero is falsy and counts as no value, hence 24, while -3 is a number and is clamped to 1. 2.5
  // is within the range and is rounded down to 2.
  for (const [text, rows] of Object.entries({ '0': 24, '-3': 1, '100': 24, '2.5': 2 })) {
    assert.equal(readOptions(new URLSearchParams({ top: text })).top, rows, text);
  }
  // `abc` becomes NaN, which is falsy and gives 1. The others are numbers, clamped to between 0.5
  // and 3: 0.1 gives 0.5, and 7 gives 3.
  for (const [text, size] of Object.entries({ '0.1': 0.5, '7': 3, abc: 1, '1.5': 1.5 })) {
    assert.equal(readOptions(new URLSearchParams({ scale: text })).scale, size, text);
  }
});

test('shows the scores, the highest on top, and marks what a gift changed', async () => {
  const scores = (an: number, binh: number) => ({
    dancers: [
      { id: 'an', name: 'An', color: '#ff5c9a', total: an },
      { id: 'binh', name: 'Nguyễn Hoàng Thị Phương Thanh Bình', color: 'red', total: binh },
      { id: 'chi', name: 'Chi', color: '', total: 0 },
    ],
    round,
  });
  const page = await openWidget('top=2&view=Scores', scores(5, 1200));
  // A row's text is its rank, name and points run together, with a dot between thousands. `top=2`
  // leaves out Chi, who is third.
  assert.deepEqual(await texts(page, '.row'), ['1Nguyễn Hoàng Thị Phương Thanh Bình1.200', '2An5']);
  // A name too long for its row loses words from the front. The text compared against lacks the
  // first word, so at least that one must be gone, and the space put before `shown` makes sure
  // that the cut falls between two words.
  const shown = await page.locator('.row.first .name').innerText();
  assert(' Hoàng Thị Phương Thanh Bình'.endsWith(` ${shown}`), shown);
  // Scores found on opening are no growth, and no lead that has just been taken.
  assert.equal(await page.locator('.gained, .leads, .winner').count(), 0);

  await show(page, scores(2000, 1200));
  // From 5 to 2000 is a gain of 1995, shown beside the new total.
  assert.deepEqual(await texts(page, '.row'), ['1An2.000+1.995', '2Nguyễn Hoàng Thị Phương Thanh Bình1.200']);
  assert.equal(await page.locator('.row.first.gained.leads').count(), 1);

  // Gifts that follow at once count up in the same mark, also past a drawing that changed another row.
  await show(page, scores(2000, 1201));
  // No time has passed on the page's clock, so An's sum still stands and goes from 1995 to 2000
  // with the 5 more. Bình's `+1` is from the state before.
  await show(page, scores(2005, 1201));
  assert.deepEqual(await texts(page, '.bump'), ['+2.000', '+1']);
  // A sum is due to go 1800 ms after its last gift, but only a tick of the page takes it away, and
  // ticks are up to 250 ms apart. 2100 ms covers both.
  await page.clock.runFor(2100);
  await show(page, { ...scores(2005, 1201), round: ended });
  assert.equal(await page.locator('.bump, .gained').count(), 0);
  assert.equal(await page.locator('.row.first.winner').count(), 1);

  // A gift that is assigned late moves the crown, and the next round takes it away.
  await show(page, { ...scores(2005, 3000), round: ended });
  assert.deepEqual(await texts(page, '.winner .points'), ['3.000']);
  await show(page, { ...scores(3000, 3000), round: ended });
  assert.equal(await page.locator('.winner').count(), 2, 'a tie');
  await show(page, { ...scores(2005, 3000), round: { ...ended, mode: 'duel' } });
  assert.equal(await page.locator('.winner').count(), 0, 'a game has a result of its own');
  await show(page, scores(0, 0));
  assert.equal(await page.locator('.winner').count(), 0);
  await page.close();

  // In the order of the roster An stays the first row with 5, while the winner's mark goes to Bình
  // with 1200: place and victory are separate.
  const fixed = await openWidget('sort=fixed', { ...scores(5, 1200), round: ended });
  assert.deepEqual(await texts(fixed, '.first .points, .winner .points'), ['5', '1.200']);
  await fixed.close();
});

test('tells the round above the boards', async () => {
  const dancers = [{ id: 'an', name: 'An', color: '', total: 0 }];
  const sticker: StickerState = { columns: 6, scoreDisplay: 'score', decaySec: 0, tiles: [], plays: [] };
  // Each entry is a query, then pairs of a partial state and the header text expected for it. An
  // empty text stands for no header or one without text.
  for (const [query, ...cases] of [
    [
      '',
      [{}, ''],
      [{ round }, 'VÒNG 31:05'],
      [{ round: untimed, simulated: true }, 'THỬVÒNG 3'],
      [{ round: ended }, 'VÒNG 3KẾT THÚC'],
    ],
    ['header=0', [{ round }, ''], [{ round, simulated: true }, 'THỬ']],
    [
      'view=sticker',
      [{ round }, 'RT1:05'],
      [{ round: untimed }, ''],
      [{ round: untimed, simulated: true }, 'THỬ'],
      [{ round: ended }, 'VÒNG 3KẾT THÚC'],
    ],
  ] as const) {
    // One page goes through all cases of a query, so each state also has to clear away what the
    // case before it had put in the header.
    const page = await openWidget(query, {});
    for (const [part, header] of cases) {
      await show(page, { dancers, sticker, ...part });
      assert.equal((await texts(page, '.header')).join(), header, `${query} ${JSON.stringify(part)}`);
    }
    await page.close();
  }
  const page = await openWidget('', { dancers, round });
  // No state is pushed here: the page counts down by itself. 65 less 55 seconds leaves `0:10`, and
  // a minute later the end is long past, where the clock must stay at zero and not go negative.
  await page.clock.runFor(55_000);
  assert.deepEqual(await texts(page, '.clock.urgent'), ['0:10']);
  await page.clock.runFor(60_000);
  assert.deepEqual(await texts(page, '.clock.urgent'), ['0:00']);
  await page.close();
});

function tile(id: string, score: number, lastAt = NOW): StickerTile {
  return { id, name: id, label: id, color: '#22b8cf', giftId: '1', giftName: 'Hoa', icon: null, score, lastAt };
}

/**
 * Of its 120 seconds 30 are gone and 90 are left, which gives the `1:30` and the share of 0.75
 * expected of its ring.
 */
const gift: GameplayGiftView = {
  giftId: '7',
  name: 'Xoay',
  giftName: null,
  icon: null,
  diamonds: null,
  credit: 'none',
  effect: 'tim',
  glow: 'manh',
  look: 'bong',
  show: 'grid',
  durationSec: 120,
  count: 2,
  lastAt: NOW - 30_000,
  endsAt: NOW + 90_000,
};

test('lays out the Sticker grid, and counts it down between pushes', async () => {
  // The twelve cells are three rows of four. The last two columns are empty in each row, so the
  // page draws two columns and six cells. `d:ai` names no tile and becomes a gap, and Chi has a
  // tile but no cell, so it isn't drawn.
  const sticker: StickerState = {
    columns: 4,
    scoreDisplay: 'score',
    decaySec: 60,
    tiles: [tile('An', 9, NOW - 50_000), tile('Bình', 5), tile('Chi', 0)],
    plays: [gift],
    cells: [null, 'd:An', null, null, 'd:Bình', 'g:7', null, null, 'd:ai', null, null, null],
  };
  const page = await openWidget('view=sticker', { sticker, round: untimed }, 200);
  // The second class tells the cells apart; an ordinary tile such as Bình's has none, which gives
  // the empty text.
  const cells = await page
    .locator('.grid > *')
    .evaluateAll((all) => all.map((cell) => cell.className.split(' ')[1] ?? ''));
  assert.deepEqual(cells, ['gap', 'top', '', 'play', 'gap', 'gap']);
  assert.deepEqual(await texts(page, '.sticker-score, .play-info'), ['9', '5', '1:30']);
  assert.equal(await page.locator('.on .time-left').evaluate((ring) => ring.style.getPropertyValue('--left')), '0.75');
  // The grid fills its source: 200 pixels wide, less a margin of 10 on either side, makes 180.
  const { x, y, width } = (await page.locator('#root').boundingBox()) ?? { x: 0, y: 0, width: 0 };
  assert.deepEqual([x, y, Math.round(width)], [10, 10, 180]);

  // An's last gift is now 61 seconds old, past the decay of 60, so its score shows as 0. Bình's is
  // only 11 seconds old and keeps its 5. The played gift has 79 seconds left.
  await page.clock.runFor(11_000);
  assert.deepEqual(await texts(page, '.sticker-score, .play-info'), ['0', '5', '1:19']);
  assert.equal(await page.locator('.top').count(), 0);
  // 91 seconds in all have passed, one more than the gift had left, so its count takes the place
  // of its clock.
  await page.clock.runFor(80_000);
  assert.deepEqual(await texts(page, '.play-info'), ['×2']);

  const team = (id: string, score: number) => ({ id, name: id, color: '', members: [id], score });
  // An and Bình are level at 9, and a tie has no leader.
  const teams = { pkBar: true, columns: 2, list: [team('An', 9), team('Bình', 9), team('Chi', 0)] };
  await show(page, { sticker: { ...sticker, teams }, round });
  assert.deepEqual(await texts(page, '.team-head'), ['An9', 'Bình9', 'Chi0']);
  assert.equal(await page.locator('.lead').count(), 0);
  await page.close();
});

const duellist = (name: string) => ({ id: name, name, color: '', icon: null });
const duel: DuelView = {
  phase: 'ready',
  bout: 4,
  streak: 3,
  queue: 0,
  reviveAvailable: false,
  defender: duellist('An'),
  challenger: duellist('Bình'),
  votes: { defender: 0, challenger: 0 },
  winner: null,
  revive: null,
  endsAt: null,
  endedAt: null,
  points: [],
  tiePolicy: 'defender',
  pointMode: 'own',
};

test('shows each phase of a Duel', async () => {
  const page = await openWidget('view=duel', { duel });
  // Each part is laid over the base duel and not over the state before, so a phase has to name all
  // in which it differs.
  const look = async (part: Partial<DuelView>) => {
    await show(page, { duel: { ...duel, ...part } });
    return texts(page, '.header, .votes, .won, .lost, .revive');
  };
  const votes = { defender: 10, challenger: 1500 };
  // With no icon, a side shows the first letter of its name ahead of the name itself, hence the
  // doubled `A` and `B`.
  assert.deepEqual(await texts(page, '.header, .votes, .stage'), ['LƯỢT 4CHUẨN BỊ', 'AAnTHỦ🔥3VSBBìnhCÔNG']);
  // 9.5 seconds are rounded up to `0:10`. The `00` is two counts of zero side by side, just as
  // `101.500` below is 10 and 1.500.
  assert.deepEqual(await look({ phase: 'bout', endsAt: NOW + 9_500 }), ['LƯỢT 40:10', '00']);
  assert.deepEqual(await look({ phase: 'bout', votes }), ['LƯỢT 4', '101.500']);
  assert.equal(await page.locator('.clash > .push').count(), 2);
  assert.deepEqual(await look({ phase: 'result', votes, winner: 'draw' }), ['LƯỢT 4HÒA', '101.500']);
  assert.deepEqual(await look({ phase: 'result', votes, winner: 'challenger' }), [
    'LƯỢT 4KẾT QUẢ',
    'AAnTHỦ🔥3',
    'BBìnhCÔNGTHẮNG',
    '101.500',
  ]);
  // While the result is shown the defender still carries the old streak of 3. Once the duel is
  // done, the streak of 1 stands with the challenger who won.
  assert.deepEqual(await look({ phase: 'done', votes, winner: 'challenger', streak: 1 }), [
    'LƯỢT 4KẾT THÚC',
    'AAnTHỦ',
    'BBìnhCÔNG🔥1THẮNG',
    '101.500',
  ]);
  assert.deepEqual(await look({ phase: 'revive', votes, revive: { target: 500, votes: 320 } }), [
    'LƯỢT 4HỒI SINH',
    '101.500',
    'HỒI SINH · 320 / 500',
  ]);
  // Without both sides there is no duel to draw, and the page is left with no element at all.
  await show(page, { duel: { ...duel, defender: null } });
  assert.equal(await page.locator('#root > *').count(), 0);
  await page.close();
});

test('keeps the longest figures and names to their places', async () => {
  const total = 252_000_000;
  const sticker: StickerState = {
    columns: 6,
    scoreDisplay: 'score',
    decaySec: 0,
    tiles: [tile('An', total), tile('Bình', total)],
    plays: [],
  };
  const next: WidgetState = {
    dancers: [{ id: 'an', name: 'Trần Lê Phương Uyên', color: '', total }],
    sticker,
    duel: {
      ...duel,
      phase: 'bout',
      defender: duellist('Trần Lê Phương Uyên'),
      votes: { defender: total, challenger: total },
    },
  };
  for (const [query, place, text] of [
    ['layout=row', '.row', '.points'],
    ['view=sticker', '.sticker', '.sticker-score'],
    ['view=duel', '.votes', '.votes b'],
    ['view=duel', '.duel-side', '.duel-side .name'],
  ] as const) {
    for (const width of [380, 560]) {
      const page = await openWidget(query, next, width);
      // Counts the texts that don't fit. A range around the contents measures the text itself,
      // where the element's box could be wider or narrower, and the scroll width finds text that
      // is cut off inside its element.
      const leaving = await page.locator(text).evaluateAll((all, place) => {
        const range = document.createRange();
        return all.filter((element) => {
          range.selectNodeContents(element);
          const [inner, outer] = [range.getBoundingClientRect(), element.closest(place)?.getBoundingClientRect()];
          const isCut = element.scrollWidth > element.clientWidth;
          return !outer || isCut || inner.left < outer.left || inner.right > outer.right;
        }).length;
      }, place);
      assert.equal(leaving, 0, `${text} ${width}`);
      await page.close();
    }
  }
});

test('hides the widgets of the background, not those of a game', async () => {
  const hide: AutoHideView = { ...AUTO_HIDE_DEFAULTS, fadeMs: 900, perform: false, mode: null, manual: 'hide' };
  const look = (page: Page) =>
    page.evaluate(() => {
      const { classList, style } = document.body;
      return [classList.contains('bg-hidden'), classList.contains('hide-fade'), style.getPropertyValue('--hide-ms')];
    });
  const duel = await openWidget('view=duel', { hide });
  // A duel isn't of the background, so it stays visible though the room says hide. The fade length
  // is still zero because the page's clock hasn't run a frame yet.
  assert.deepEqual(await look(duel), [false, true, '0ms']);
  await duel.close();

  const scores = await openWidget('', { hide });
  assert.deepEqual(await look(scores), [true, true, '0ms']);
  // Time enough for the two animation frames after which the room's own fade length replaces the
  // zero of the opening.
  await scores.clock.runFor(100);
  assert.deepEqual(await look(scores), [true, true, '900ms']);
  // A state without `hide` shows the page again, with the default fade of 600 ms.
  await show(scores, {});
  assert.deepEqual(await look(scores), [false, true, '600ms']);
  await show(scores, { hide: { ...hide, manual: null, perform: true } });
  assert.deepEqual(await look(scores), [true, true, '900ms']);
  await scores.close();
});

test('leaves a lane that stays silent, and tries again after a wrong answer', async () => {
  const page = await newPage();
  const asked: string[] = [];
  // The first request is never answered, the second gets an error, and the third reaches the real
  // server, which sends `served.state`.
  await page.route('**/events', (route) => {
    asked.push(new URL(route.request().url()).hostname);
    if (asked.length === 2) return route.fulfill({ status: 502 });
    if (asked.length === 3) return route.continue();
  });
  served.state = { round };
  await page.goto(address());
  await page.clock.runFor(3999);
  assert.equal(asked.length, 1);
  let waited = 0;
  // Moves the clock in steps of a second until the third request is made, and so measures the
  // pause after the wrong answer, which must be 15 seconds or more.
  for (; asked.length < 3; waited += 1000) await page.clock.runFor(1000);
  assert(waited >= 15_000);
  await drawn(page);
  assert.notEqual(asked[0], '127.0.0.1');
  assert.deepEqual(asked.slice(1), ['127.0.0.1', '127.0.0.1']);
  await page.close();
});

test('loads itself anew, once, when the server has other widget files', async () => {
  const page = await newPage();
  let loads = 0;
  page.on('request', (request) => {
    if (request.isNavigationRequest()) loads++;
  });
  await page.route('**/events', (route) => {
    // The first page hears `a` twice, which is no change, and then `b`, which is one. The page
    // loaded anew hears only `b`: the first build it is told of must not make it load again.
    const builds = loads === 1 ? ['a', 'a', 'b'] : ['b'];
    return route.fulfill({
      headers: { 'Content-Type': 'text/event-stream', 'Access-Control-Allow-Origin': '*' },
      body: `${builds.map((build) => `event: build\ndata: ${build}\n\n`).join('')}event: state\ndata: {}\n\n`,
    });
  });
  await page.goto(address());
  while (loads < 2) await page.waitForEvent('request');
  await drawn(page);
  assert.equal(loads, 2);
  await page.close();
});

test('takes its states from the socket of the cloud service, and opens it again', async () => {
  const page = await newPage();
  await page.route(address(), async (route) => {
    const response = await route.fetch();
    // The meta tag in the head is what makes the page use the socket; the rest of the page is as
    // the server sends it.
    const body = (await response.text()).replace('</head>', '<meta name="tolvrin-ws"></head>');
    await route.fulfill({ response, body });
  });
  let streams = 0;
  // Requests for the event stream are only counted, to show at the end that none was made.
  await page.route('**/events', () => {
    streams++;
  });
  let sockets = 0;
  await page.routeWebSocket('**/phong/ws', (socket) => {
    sockets++;
    // The first socket closes at once, so the page has to open another. There it gets a message
    // that isn't JSON, which must not keep it from drawing the state that follows.
    if (sockets === 1) socket.close();
    else for (const message of ['?', JSON.stringify({ t: 'state', state: { round: untimed } })]) socket.send(message);
  });
  await page.goto(address());
  // The wait before opening again runs on the page's clock, so it passes only as the test moves
  // that on.
  while (sockets < 2) await page.clock.runFor(500);
  await drawn(page);
  assert.deepEqual(await texts(page, '.header'), ['VÒNG 3']);
  assert.equal(streams, 0);
  await page.close();
});
