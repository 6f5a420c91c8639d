/*
 * Drives the Dancer board in a real page against a fake studio and checks both what is shown and
 * what is stored. Each test opens a window of its own, acts through clicks, keys, drags or drops,
 * and then reads the result from the page or from the fake's data. Saving takes time, so stored
 * lists are compared through `becomes`, which waits for them.
 */
import assert from 'node:assert/strict';
import { after, test } from 'node:test';
import type { Page } from 'playwright-core';
import { openTestWindow } from '../../../scripts/testing/pages.ts';

/**
 * Exists only inside the browser, so it may be used just in functions passed to `evaluate`.
 * Playwright's own page is called `window` here to keep the two apart.
 */
declare const page: typeof import('../testing/fake-studio.page.ts');

async function openBoard(): Promise<Page> {
  const { page: window, close } = await openTestWindow({ rooms: ['dance'] });
  after(close);
  return window;
}

const list = (dancer: string, key = 's15') => `[data-dancer="${dancer}"][data-list="${key}"]`;
/**
 * Limited to the stage, because the tabs and quick buttons carry `data-id` too.
 */
const tile = (id: string) => `.stage [data-id="${id}"]`;
const choose = (window: Page, action: string) => window.click(`.menu:popover-open [data-action="${action}"]`);
/**
 * Presses the second button of the question, since `nth` counts from zero; the tests use it to go
 * ahead.
 */
const answer = (window: Page) => window.click('dialog[data-question] footer button >> nth=1');

/** The tracks of a list as they are stored, each as its label and its key. */
const stored = (window: Page, dancer: string, key: 's15' | 's30' = 's15') =>
  window.evaluate(
    ([id, name]) =>
      page.fake.data.rooms[0]?.dancers
        .find((record) => record.id === id)
        ?.lists[name].map((track) => `${track.assetId ? track.label : '–'} ${track.shortcut}`.trim()),
    [dancer, key] as const,
  );

/** Waits until a list is stored like this. */
async function becomes(window: Page, dancer: string, tracks: string[], key?: 's30'): Promise<void> {
  const deadline = Date.now() + 10_000;
  // Asks every 20 ms for up to 10 seconds. The assertion after the loop reads once more, so a
  // timeout ends with a readable difference between the lists.
  while (JSON.stringify(await stored(window, dancer, key)) !== JSON.stringify(tracks) && Date.now() < deadline) {
    await window.waitForTimeout(20);
  }
  assert.deepEqual(await stored(window, dancer, key), tracks);
}

/** Drops files from the desktop. */
async function dropFiles(window: Page, target: string, ...names: string[]): Promise<void> {
  // A DataTransfer can only be made in the browser, so a handle to it is passed on to the event.
  const dataTransfer = await window.evaluateHandle((files) => {
    const data = new DataTransfer();
    for (const name of files) data.items.add(new File(['x'], name));
    return data;
  }, names);
  await window.dispatchEvent(target, 'drop', { dataTransfer });
}

test('whoever is pinned comes first, whoever rests is away, and a redraw moves nothing', async () => {
  const window = await openBoard();
  assert.deepEqual(await window.locator('.dancer-tab').allTextContents(), [
    '15s · Tất cả',
    'Thảo My',
    'Ngọc Anh',
    'Nhạc nhóm',
  ]);
  assert.equal(await window.textContent('[data-action="show-hidden-dancers"]'), 'Đang ẩn (1)');

  await window.click(`${tile('an-20')} .play`);
  await window.waitForSelector(`${tile('an-20')}.playing`);
  const look = () =>
    window.evaluate(
      (selector) => {
        const focus = document.activeElement?.closest<HTMLElement>('.tile')?.dataset.id;
        const lit = document.querySelector<HTMLElement>('.tile.playing')?.dataset.id;
        return [document.querySelector(selector)?.scrollTop, focus, lit];
      },
      `${list('an')} .tiles`,
    );
  const before = await look();
  // The list must really have scrolled, or an unchanged position would prove nothing.
  assert.ok(Number(before[0]) > 100);
  // Renames one track, removes one and appends a copy under a new id, so the redraw meets all
  // three kinds of change at once. The new tile then shows that the push has been drawn.
  await window.evaluate(() => {
    const [an] = page.fake.data.rooms[0]!.dancers;
    an!.lists.s15[0]!.label = 'Tên mới';
    an!.lists.s15.splice(2, 1);
    an!.lists.s15.push({ ...an!.lists.s15[5]!, id: 'new' });
    page.fake.push();
  });
  await window.waitForSelector(tile('new'), { state: 'attached' });
  assert.deepEqual(await look(), before);
  await window.click('.dancer-tab[data-id="board"]');
  await window.click('.dancer-tab[data-id=""]');
  const after = await look();
  // The focus is left out, because the clicks on the tabs have moved it.
  assert.deepEqual([after[0], after[2]], [before[0], before[2]]);
});

test('a random track is never the one before it', async () => {
  const window = await openBoard();
  const played: (string | null)[] = [];
  for (let time = 0; time < 7; time += 1) {
    await window.click('.quick-bar [data-id="my"]');
    played.push(await window.textContent('#now-title'));
  }
  // The list holds three tracks, so each is played once before any comes again. Seven presses go
  // past the end of two such rounds, where a repeat could slip in.
  assert.equal(new Set(played.slice(0, 3)).size, 3);
  // The first name is compared with undefined and passes.
  assert.ok(played.every((name, time) => name !== played[time - 1]));
});

test('a track is dragged within its list, and to no other', async () => {
  const window = await openBoard();
  // The drop has to land below the middle of the tile: placed before Bài 2, Bài 1 would stay where
  // it is and nothing would be tested.
  await window.dragAndDrop(tile('my-1'), tile('my-2'), { targetPosition: { x: 60, y: 40 } });
  await becomes(window, 'my', ['Bài 2', 'Bài 1', 'Bài 3']);
  // The last tile holds no track, so the drop counts as before it, which puts Bài 2 at the end.
  await window.dragAndDrop(tile('my-2'), `${list('my')} .tile:last-child`);
  await becomes(window, 'my', ['Bài 1', 'Bài 3', 'Bài 2']);
  const saves = () => window.evaluate(() => page.fake.callsOf('api').length);
  const before = await saves();
  await window.dragAndDrop(tile('my-1'), tile('an-3'));
  // A tile of another panel is no place for this drag, so not even a request goes out.
  assert.equal(await saves(), before);
});

test('dropped files follow in a list with its next keys, and fill the free slots of a shared board', async () => {
  const window = await openBoard();
  await dropFiles(window, `${list('my')} .list-head`, 'Lá rơi.mp3', 'Gió.mp3');
  await becomes(window, 'my', ['Bài 1', 'Bài 2', 'Bài 3', 'Lá rơi B+1', 'Gió B+2']);

  await window.click('.dancer-tab[data-id="board"]');
  // Two files on a taken slot leave its track alone and go to the free slots; the single file
  // below replaces the track after a question, and the slot keeps its key Ctrl+9.
  await dropFiles(window, tile('all-1'), 'Một.mp3', 'Hai.mp3');
  await becomes(window, 'board', ['Mở màn Ctrl+9', 'Kết', 'Một', 'Hai']);
  await dropFiles(window, tile('all-1'), 'Mới.mp3');
  await answer(window);
  await becomes(window, 'board', ['Mới Ctrl+9', 'Kết', 'Một', 'Hai']);
  await window.dragAndDrop(tile('all-2'), '.shared-board [data-slot="5"]');
  // Slots count from zero, so slot 5 is the sixth entry. The place that Kết left and the unused
  // slot 4 are stored as empty entries.
  await becomes(window, 'board', ['Mới Ctrl+9', '–', 'Một', 'Hai', '–', 'Kết']);
});

test('the menu of a track opens by key, gives the focus back, and pastes into another list', async () => {
  const window = await openBoard();
  await window.focus(tile('an-0'));
  await window.keyboard.press('Shift+F10');
  await window.waitForSelector('.menu:popover-open');
  await window.keyboard.press('Escape');
  assert.equal(await window.locator('.menu:popover-open').count(), 0);
  assert.equal(await window.evaluate(() => (document.activeElement as HTMLElement).dataset.id), 'an-0');

  await window.click(tile('an-0'), { button: 'right' });
  // Nothing has been copied yet, so there is nothing to paste.
  assert.equal(await window.isDisabled('.menu:popover-open [data-action="paste"]'), true);
  await choose(window, 'copy');
  await window.click(`${list('my')} .list-head`, { button: 'right' });
  await choose(window, 'paste-new');
  await becomes(window, 'my', ['Bài 1', 'Bài 2', 'Bài 3', 'Đèn vàng B+1']);
  await window.click(tile('my-1'), { button: 'right' });
  await choose(window, 'paste');
  await answer(window);
  // Pasting over a track replaces its audio and label but brings no key along, while the pasted
  // new track above got the next free one.
  await becomes(window, 'my', ['Đèn vàng', 'Bài 2', 'Bài 3', 'Đèn vàng B+1']);
});

test('a track that is taken away while it plays falls silent; an emptied one asks for a file', async () => {
  const window = await openBoard();
  await window.click(`${tile('my-2')} .play`);
  await window.waitForSelector(`${tile('my-2')}.playing`);
  await window.click(tile('my-2'), { button: 'right' });
  await choose(window, 'clear-audio');
  await answer(window);
  // The emptied track keeps its entry, so the tracks after it do not move up.
  await becomes(window, 'my', ['Bài 1', '–', 'Bài 3']);
  await window.waitForFunction(() => document.getElementById('now-title')?.textContent === 'Chưa phát');

  await window.evaluate(() => {
    const asset = (id: string, name: string) => ({ ...page.fake.data.assets[0]!, id, name });
    // The fake's answer must be set before the press that asks for files. The first file fills the
    // empty track, the second is added at the end with a key.
    page.fake.picked = { assets: [asset('x1', 'Thay.wav'), asset('x2', 'Thêm.wav')], errors: [] };
  });
  await window.click(`${tile('my-2')} .play`);
  await becomes(window, 'my', ['Bài 1', 'Thay', 'Bài 3', 'Thêm B+1']);
});

test('a Dancer’s own lists open at the first, by key as well, and take names', async () => {
  const window = await openBoard();
  await window.focus('.dancer-tab.active');
  // End goes to the last tab, the shared board; one step left from there is Ngọc Anh, whose
  // 30-second list is then shown.
  await window.keyboard.press('End');
  await window.waitForSelector('.shared-board .slots');
  await window.keyboard.press('ArrowLeft');
  assert.equal(await window.evaluate(() => document.activeElement?.textContent), 'Ngọc Anh');
  assert.equal(await window.isVisible(list('an', 's30')), true);
  await window.dblclick('.list-tabs [data-id="s60"]');
  await window.keyboard.type('  Cả bài  ');
  await window.keyboard.press('Enter');
  await window.waitForSelector('.list-tabs .active >> text="Cả bài"');
});

test('a search keeps every list, and a Dancer’s name finds all of hers', async () => {
  const window = await openBoard();
  const shown = (dancer: string) => window.locator(`${list(dancer)} .tile:not([hidden])`).count();
  await window.fill('#global-search', 'thảo');
  // The tile that ends a list stays visible in a search and is counted: 1 means no track was
  // found, and 4 means all three tracks of Thảo My, found by her name.
  assert.deepEqual([await shown('an'), await shown('my')], [1, 4]);
  assert.equal(await window.textContent(`${list('an')} .tile:last-child`), 'Không có kết quả · Thêm âm');
  await window.fill('#global-search', 'a+7');
  // Here the search matches a key: one track of the first list plus its end tile, and only the end
  // tile of the second.
  assert.deepEqual([await shown('an'), await shown('my')], [2, 1]);
});
