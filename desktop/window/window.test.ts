/*
 * Opens the window in a real browser against a fake studio and checks what the user would see,
 * hear or have saved. A test opens its own window, acts by mouse or key or through `page.fake`,
 * then reads the DOM, the local storage or the calls that the fake noted. Code inside `evaluate`
 * and `waitForFunction` runs in the page, so it sees nothing of the test's own variables except
 * what is passed as an argument. Changed fake data reaches the window only with `push`, so a test
 * sets up the data first and pushes last.
 */
import assert from 'node:assert/strict';
import { after, test } from 'node:test';
import type { Page } from 'playwright-core';
import { ROOM_COMING, SERVER_EMPTIED, WRONG_SERVER_KEY } from '../../common/texts/long-texts.ts';
import { openTestWindow } from '../../scripts/testing/pages.ts';
import type { FakeOptions } from './testing/fake-studio.page.ts';

/**
 * A type only, with no value in Node: `page` exists inside the browser and may be named only in
 * callbacks that run there. The browser page itself is therefore called `window` throughout these
 * tests.
 */
declare const page: typeof import('./testing/fake-studio.page.ts');

/**
 * The close is registered as a hook rather than called at a test's end, so a failed assertion
 * doesn't leave the browser window open.
 */
async function openWindow(testOptions: FakeOptions = {}): Promise<Page> {
  const { page: window, close } = await openTestWindow(testOptions);
  after(close);
  return window;
}

const showPads = (window: Page) => window.click('#legacy-mode');
/**
 * `more` is glued straight to the tile's selector, so a leading space matters: `' .play'` finds
 * the button inside the tile, while `'.playing'` asks for the tile itself in that state.
 */
const pad = (id: string, more = '') => `#pad-board [data-id="${id}"]${more}`;

/** Reloads the window with this PC's settings changed. */
async function withSettings(window: Page, settings: object): Promise<void> {
  // The given settings replace all that was stored, and nothing is merged. The reload is what
  // makes the page start with them.
  await window.evaluate((text) => localStorage.setItem('device-settings', text), JSON.stringify(settings));
  await window.reload();
  // Any non-empty value counts as ready, `error` too, so this also returns for a window that
  // started without its library.
  await window.waitForFunction(() => document.body.dataset.ready);
}

test('a pad plays by click and by a key from anywhere, and the emergency stop ends it', async () => {
  const window = await openWindow();
  await showPads(window);
  await window.click(pad('pad-2', ' .play'));
  await window.waitForSelector(pad('pad-2', '.playing'));
  assert.equal(await window.textContent('#now-title'), 'Chuyển cảnh · mẫu');

  /** The classes of a pad's tile right after its key, before anything was awaited. */
  const press = (id: string) =>
    window.evaluate((padId) => {
      // Emitting and reading share one `evaluate`, with no await between them. A tile that is
      // marked only a tick later would fail here.
      page.fake.emit('shortcut', padId);
      return document.querySelector(`#pad-board [data-id="${padId}"]`)?.className;
    }, id);
  assert.match((await press('pad-3')) ?? '', /loading|playing/);
  await window.focus('#global-search');
  // With the focus in the search box a pad's key must do nothing. The count of 1 below is pad-3
  // still going, and shows that pad-2 ended when pad-3 began.
  assert.doesNotMatch((await press('pad-1')) ?? '', /loading|playing/);
  assert.equal(await window.locator('.playing, .loading').count(), 1);

  // The focus is still in the search box, so the stop has to work even where a pad's key doesn't.
  await press('__stop_all');
  assert.equal(await window.locator('.playing, .loading').count(), 0);
  assert.equal(await window.textContent('#now-title'), 'Chưa phát');
});

test('inside the window keys and chords play, and typing a chord plays nothing else', async () => {
  const window = await openWindow({ rooms: ['full'] });
  await withSettings(window, { shortcuts: true, shortcutMode: 'local' });
  await showPads(window);
  await window.keyboard.press('F5');
  await window.waitForSelector(pad('pad-5', '.playing'));

  // `b` stays down while `2` is pressed, which makes them a chord. The title must come from the
  // chord's own sound, not from one bound to a single key.
  await window.keyboard.down('b');
  await window.keyboard.press('2');
  await window.keyboard.up('b');
  await window.waitForFunction(() => document.getElementById('now-title')?.textContent?.startsWith('Thảo My · '));
  // In local mode the page hears the keys itself, so the fake must have been given no bindings.
  assert.deepEqual(await window.evaluate(() => page.fake.bindings), []);

  await window.keyboard.press('Control+Alt+0');
  await window.waitForFunction(() => document.getElementById('now-title')?.textContent === 'Chưa phát');

  // A list takes the keys only until something was chosen.
  await window.click('#tab-library');
  await window.click('#library-source');
  await window.keyboard.press('ArrowDown');
  await window.keyboard.press('Enter');
  // After a choice the focus must be back on the body, or the F5 that follows would go to the list
  // instead of a pad.
  await window.waitForFunction(() => document.activeElement === document.body);
  await window.keyboard.press('F5');
  await window.waitForFunction(() => document.getElementById('now-title')?.textContent !== 'Chưa phát');
  // Closed without a choice it keeps the focus, and no key chooses.
  await window.click('#library-source');
  for (const key of ['Escape', 't', 'End', 'Escape']) await window.keyboard.press(key);
  assert.equal(await window.inputValue('#library-source'), 'local');
});

test('a key takes the background off the picture', async () => {
  const window = await openWindow();
  await window.evaluate(() => page.fake.emit('shortcut', '__hide_toggle'));
  await window.waitForFunction(() => document.getElementById('toast')?.textContent === 'Đã ẩn lớp nền trên sóng.');
  // The toast is waited for first, so the call has been made by now; `at(-1)` takes the newest
  // one.
  assert.deepEqual(await window.evaluate(() => page.fake.callsOf('live.hide').at(-1)), ['sample', 'toggle']);
});

test('an edit is saved and shown, and a refused one is told and changes nothing', async () => {
  const window = await openWindow();
  await showPads(window);
  await window.dragAndDrop(pad('pad-1'), '#pad-board [data-slot="7"]');
  await window.waitForSelector(pad('pad-1', '[data-slot="7"]'));
  // Read from the fake's data, not from the tile, so the move is known to be saved and not just
  // drawn.
  const saved = await window.evaluate(() => page.fake.data.rooms[0]?.pads.find(({ id }) => id === 'pad-1')?.slot);
  assert.equal(saved, 7);

  // Makes the next save fail with an English text. The toast is then searched for Vietnamese
  // words, so the window has to translate the refusal.
  await window.evaluate(() => page.fake.failures.set('api', 'Room changed on another computer. Reload and try again.'));
  await window.click('.add-slot');
  await window.waitForSelector('#toast.error:popover-open');
  assert.match((await window.textContent('#toast')) ?? '', /máy khác/);
  // The room still has its 40 tiles; a 41st would be the refused pad.
  assert.equal(await window.locator('#pad-board .tile').count(), 40);
});

test('a notice covers no gift pad, however long it is, and lets the pointer through', async () => {
  const window = await openWindow({ rooms: ['full'] });
  await window.setViewportSize({ width: 960, height: 700 });
  const { above, isHit } = await window.evaluate(() => {
    page.fake.emit('shortcut-error', 'Phím tắt bị trùng. '.repeat(200));
    const notice = document.getElementById('toast')!;
    const { left, bottom } = notice.getBoundingClientRect();
    // A hidden notice has an all-zero box, so `bottom > 0` keeps it from passing as one that
    // covers nothing.
    const above = bottom > 0 && bottom < document.querySelector('.dock')!.getBoundingClientRect().top;
    // The point lies within the notice's box, yet `elementFromPoint` passes over what ignores the
    // pointer. `isHit` is thus false only when a click there would reach what is beneath.
    return { above, isHit: notice.contains(document.elementFromPoint(left + 20, bottom - 10)) };
  });
  assert.deepEqual([above, isHit], [true, false]);
});

test('a room that the server could not give whole says why, and so does a PC that does not follow its server', async () => {
  const window = await openWindow();
  // Sets both values in one push. They travel as one object because `evaluate` hands over a single
  // argument.
  const say = (offline: boolean, error: string) =>
    window.evaluate(
      (told) => {
        page.fake.data.offline = told.offline;
        page.fake.data.localLibrary.error = told.error;
        page.fake.push();
      },
      { offline, error },
    );
  await say(false, 'Máy chủ thiếu tệp.');
  await window.getByText('Máy chủ thiếu tệp.').waitFor();
  // Offline with an ordinary error gives a general sentence, while the two reasons in the loop
  // must be shown in their own words.
  await say(true, 'Mất kết nối.');
  await window.getByText('Đang dùng nhạc trên PC.').waitFor();
  for (const reason of [SERVER_EMPTIED, WRONG_SERVER_KEY]) {
    await say(true, reason);
    await window.getByText(reason).waitFor();
  }
});

test('a newer room that is on its way says so, and moves no pad under the hand', async () => {
  const window = await openWindow();
  await showPads(window);
  const before = await window.locator(pad('pad-1')).boundingBox();
  await window.evaluate((error) => {
    Object.assign(page.fake.data.localLibrary, { complete: false, error });
    page.fake.push();
  }, ROOM_COMING);
  await window.locator('#toast:popover-open', { hasText: ROOM_COMING }).waitFor();
  // Compares position and size together, so even a line of text that pushed the board down a pixel
  // would fail.
  assert.deepEqual(await window.locator(pad('pad-1')).boundingBox(), before);
});

test('the window closes even when a save never ends', async () => {
  const window = await openWindow();
  await showPads(window);
  // A promise that never settles keeps the save pending for good, so a close that waited for it
  // would never reach `windowControl`.
  await window.evaluate(() => page.fake.held.set('api', new Promise(() => {})));
  await window.click('.add-slot');
  await window.click('#window-close');
  await window.waitForFunction(() => page.fake.callsOf('windowControl').length > 0);
});

test('a room that gets locked falls silent at once, whatever is under way', async () => {
  const window = await openWindow({ rooms: ['sample', 'full'] });
  await showPads(window);
  await window.click(pad('pad-1', ' .play'));
  await window.waitForSelector(pad('pad-1', '.playing'));
  // A search and an open room list are left under way on purpose: the lock has to get through
  // both, and the list is used again below to change rooms.
  await window.fill('#global-search', 'mở màn');
  await window.click('#rooms-trigger');
  await window.evaluate(() => {
    const room = page.fake.data.rooms[0]!;
    Object.assign(room, { locked: true, access: { protected: true, version: 1 } });
    page.fake.push();
  });
  await window.waitForSelector('.room-locked');
  assert.equal(await window.locator('#pad-board .tile').count(), 0);
  assert.equal(await window.textContent('#now-title'), 'Chưa phát');
  // The second argument of the newest call must be false: a locked room gives up its shortcuts. It
  // is waited for, since the call may come after the redraw.
  await window.waitForFunction(() => page.fake.callsOf('setShortcuts').at(-1)?.[1] === false);

  await window.click('#rooms [data-room="full"]');
  await window.waitForSelector(pad('pad-48'));
  // No dimmed tile and an empty search box show that the old search did not follow into the new
  // room.
  assert.equal(await window.locator('.tile.dimmed').count(), 0);
  assert.equal(await window.inputValue('#global-search'), '');
  assert.equal(await window.evaluate(() => localStorage.getItem('selected-room')), 'full');
});

test('without the library the window says so, and shows it as soon as it comes', async () => {
  const window = await openWindow({ language: 'en', failures: { getState: 'Chưa có thư viện.' } });
  // The failure still holds after this reload, as the `error` state below shows, while the
  // settings and the language already apply without a library.
  await withSettings(window, { outputMuted: true });
  assert.equal(await window.locator('.output-muted').count(), 1);
  assert.equal(await window.getAttribute('body', 'data-ready'), 'error');
  assert.equal(await window.textContent('#settings-button'), 'Settings');
  assert.equal(await window.locator('#connection-lamp.waits').count(), 1);
  await window.evaluate(() => {
    // The push comes after the failure is lifted and without a reload, so the window must recover
    // by itself.
    page.fake.failures.clear();
    page.fake.push();
  });
  await window.waitForFunction(() => document.getElementById('room-name')?.textContent === 'Phòng live 01');
  assert.equal(await window.locator('#connection-lamp.waits').count(), 0);
  // Only its icon has a place here.
  assert.equal(await window.getByRole('button', { name: 'Saved on PC' }).count(), 1);
});

test('a library that can’t be read is told, and the one before stays', async () => {
  const window = await openWindow();
  const failures: Error[] = [];
  window.on('pageerror', (error) => failures.push(error));
  await window.evaluate(() => {
    // Lengthening the array leaves holes, which `fill` then closes: 97 entries that are all the
    // first pad, so the ids repeat too.
    page.fake.data.rooms[0]!.pads.length = 97;
    page.fake.data.rooms[0]!.pads.fill(page.fake.data.rooms[0]!.pads[0]!);
    page.fake.push();
  });
  await window.waitForSelector('#toast.error:popover-open');
  assert.equal(await window.textContent('#room-name'), 'Phòng live 01');
  // The refusal must be handled, not just shown: an uncaught error in the page would land in this
  // list.
  assert.deepEqual(failures, []);
});

test('the rail follows the window until the MC has chosen', async () => {
  const window = await openWindow();
  await window.waitForSelector('[data-rail="narrow"]');
  await window.setViewportSize({ width: 1180, height: 700 });
  await window.waitForSelector('[data-rail="wide"]');
  await window.click('#rail-toggle');
  await window.waitForSelector('[data-rail="narrow"]');
  // The window is still 1180 wide, where the rail would be wide by itself, so only a remembered
  // choice explains the narrow one.
  await window.reload();
  await window.waitForFunction(() => document.body.dataset.ready);
  assert.equal(await window.getAttribute('html', 'data-rail'), 'narrow');
});
