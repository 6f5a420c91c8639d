/*
 * Drives the window in a real page over a fake studio, and checks both what the MC sees and what
 * the studio was asked. A test opens a window of its own, acts by clicks and keys, waits for the
 * page to show the result, and then reads the recorded calls. The keys go to whatever has the
 * focus, so the tests also depend on the dialogs putting it in the right field. State carries on
 * inside a test: later steps build on the room as earlier ones left it.
 */
import assert from 'node:assert/strict';
import { after, test } from 'node:test';
import type { Page } from 'playwright-core';
import { openTestWindow } from '../../../scripts/testing/pages.ts';
import type { FakeOptions } from '../testing/fake-studio.page.ts';

/**
 * Exists in the browser only. The declaration gives types to the callbacks of `evaluate`, which
 * run there; using `page` outside of such a callback would fail at run time.
 */
declare const page: typeof import('../testing/fake-studio.page.ts');

const DIALOG = 'dialog[open]';
/**
 * Leaves out error lines that are still hidden, so waiting for this selector means waiting until a
 * failure is told.
 */
const ERROR = `${DIALOG} .error:not([hidden])`;

async function openWindow(testOptions: FakeOptions = {}): Promise<Page> {
  const { page: window, close } = await openTestWindow(testOptions);
  // Registered before the window is handed out, so a failing assertion does not leave it open.
  after(close);
  return window;
}

/** The window with the dialog for the open room's password. */
async function openPasswordDialog(testOptions?: FakeOptions): Promise<Page> {
  const window = await openWindow(testOptions);
  await window.click('#rooms-trigger');
  await window.click('#room-password');
  await window.waitForSelector(`${DIALOG} [type=password]`);
  return window;
}

/**
 * Needs the focus to be in the field already. Control+A makes the new text replace the old one,
 * which lets a test try again after an error, and Enter submits the form.
 */
const type = async (window: Page, text: string) => {
  await window.keyboard.press('Control+A');
  await window.keyboard.type(text);
  await window.keyboard.press('Enter');
};
/**
 * The name goes along as an argument because the callback runs in the page and can't see variables
 * of the test.
 */
const calls = (window: Page, name: string) => window.evaluate((operation) => page.fake.callsOf(operation), name);
/** Dialogs for one use leave the page a moment after they have closed; those that stay have an id. */
const closed = (window: Page) => window.waitForSelector('dialog:not([id])', { state: 'detached' });

test('a locked room asks for its password at once, and opens by it or by the recovery code', async () => {
  const window = await openWindow({ rooms: ['locked'] });
  // The spaces matter: a password is sent exactly as typed, so the first recorded call below holds
  // ' sai ' and not 'sai'.
  await type(window, ' sai ');
  assert.equal(await window.textContent(ERROR), 'Mật khẩu phòng không đúng.');
  await type(window, 'mat-khau-dung');
  await window.waitForSelector('#pads-panel:not([hidden])');
  assert.deepEqual(await calls(window, 'unlockRoom'), [
    ['locked', ' sai '],
    ['locked', 'mat-khau-dung'],
  ]);

  await window.click('#rooms-trigger');
  await window.click('#lock-room-now');
  await window.click('#enter-password');
  await window.click('.other-way');
  // A recovery code is trimmed, unlike a password: ' A1B2-C3D4 ' must reach the studio as
  // 'A1B2-C3D4'.
  await type(window, ' A1B2-C3D4 ');
  await window.waitForSelector('#pads-panel:not([hidden])');
  assert.deepEqual(await calls(window, 'recoverRoom'), [['locked', 'A1B2-C3D4']]);
  assert.match((await window.textContent('#toast')) ?? '', /mã khôi phục/);
});

test('while a password is checked the dialog stays, and what it held leaves the page with it', async () => {
  const window = await openWindow({ rooms: ['locked'] });
  await window.evaluate(() => {
    const checking = Promise.withResolvers<void>();
    // Holds the answer back until the test lets go of it. The promise lives in the page, so the
    // test releases it from outside with a `finish` event on the document.
    page.fake.held.set('unlockRoom', checking.promise);
    document.addEventListener('finish', () => checking.resolve());
  });
  await type(window, 'sai');
  // Pressed while the answer is still held, so it must not close the dialog. The same key closes
  // it further down, once the failure has been told.
  await window.keyboard.press('Escape');
  assert.equal(await window.isDisabled(`${DIALOG} [type=submit]`), true);
  await window.evaluate(() => document.dispatchEvent(new Event('finish')));
  await window.waitForSelector(ERROR);
  await window.keyboard.press('Escape');
  await closed(window);
  // Counts hidden elements as well, so a closed dialog that stayed in the page with its password
  // would be found.
  assert.equal(await window.locator('[type=password]').count(), 0);
  assert.equal(await window.isVisible('#enter-password'), true);
});

test('a new password is typed twice and gives its recovery code once', async () => {
  const window = await openPasswordDialog();
  // Locators search again at each use, so these two names hold only while both fields are still of
  // type password.
  const [first, second] = [window.locator('[type=password]').first(), window.locator('[type=password]').last()];
  await first.fill('mat-khau-moi');
  await second.focus();
  await type(window, 'mat-khau-cu');
  assert.equal(await window.textContent(ERROR), 'Hai mật khẩu chưa trùng nhau.');
  // The focus must be back in the field that was wrong, as the next `type` relies on it to replace
  // 'mat-khau-cu' and make both texts equal.
  assert.equal(await second.evaluate((input) => input === document.activeElement), true);
  // The two texts are compared before the studio is asked, so a mismatch leaves no call behind.
  assert.deepEqual(await calls(window, 'setRoomPassword'), []);

  await type(window, 'mat-khau-moi');
  const code = (await window.textContent('.recovery-code')) ?? '';
  assert.equal(code.length, 39);
  await window.click('text=Sao chép mã');
  await window.waitForSelector('text=Đã sao chép');
  assert.deepEqual(await calls(window, 'copyText'), [[code]]);
  await window.keyboard.press('Escape');
  await closed(window);
  // Searches the whole markup, since the code must be gone from the page and not merely out of
  // sight.
  assert.equal((await window.content()).includes(code), false);

  await window.click('#rooms-trigger');
  assert.equal(await window.textContent('#password-state'), 'Đã mở · có mật khẩu');
  await window.click('#room-password');
  await window.click('text=Bỏ mật khẩu');
  await window.click('dialog[data-question] .danger');
  await closed(window);
  // An empty password stands for removal. The version is 2 because the reopened dialog asked for
  // the room's access again after the first save.
  assert.deepEqual((await calls(window, 'setRoomPassword')).at(-1), ['sample', { password: '', version: 2 }]);
  assert.equal(await window.textContent('#toast'), 'Đã bỏ mật khẩu phòng.');
});

test('without the server a password can’t be changed, and a room opens only where it was opened before', async () => {
  const window = await openPasswordDialog({ rooms: ['sample', 'locked'], offline: true });
  assert.equal(await window.isDisabled(`${DIALOG} [type=submit]`), true);
  await window.keyboard.press('Escape');
  await window.click('#rooms-trigger');
  await window.click('#rooms [data-room="locked"]');
  await window.waitForSelector(`${DIALOG} [type=password]`);
  // This is the note set on opening. The one about a PC without offline verification begins with
  // other words and would take its place.
  assert.match((await window.textContent(`${DIALOG} .hint`)) ?? '', /^Đang ngoại tuyến/);
});

test('a room’s colour shows at once, and is gone again unless it is saved', async () => {
  const window = await openWindow();
  // Reads the inline property of the root element, so a colour that comes from a style sheet does
  // not count.
  const chrome = () => window.evaluate(() => document.documentElement.style.getPropertyValue('--chrome'));
  const openProfile = async () => {
    await window.click('#rooms-trigger');
    await window.click('#room-profile-open');
    await window.check(`${DIALOG} .st-switch input`);
    await window.fill(`${DIALOG} [type=color]`, '#8b0000');
  };
  await openProfile();
  assert.equal(await chrome(), '#8b0000');
  await window.keyboard.press('Escape');
  await closed(window);
  assert.equal(await chrome(), '');

  await openProfile();
  // Two spaces satisfy the `required` attribute, so only the trimming in the dialog's own check
  // can refuse them.
  await window.fill(`${DIALOG} .st-input`, '  ');
  await window.keyboard.press('Enter');
  assert.equal(await window.textContent(ERROR), 'Nhập tên nhóm / phòng.');
  await type(window, ' Nhóm Hoàng Hôn ');
  await closed(window);
  // Closing shows the saved colour again, which by now is the new one. After Escape above, the
  // same step took the colour away.
  assert.equal(await chrome(), '#8b0000');
  assert.deepEqual((await calls(window, 'api')).at(-1)?.[2], {
    version: 1,
    baseVersion: null,
    name: 'Nhóm Hoàng Hôn',
    appearance: { color: '#8b0000' },
  });
});

test('the dialogs of a room close when it gets locked', async () => {
  const window = await openPasswordDialog();
  await window.evaluate(() => {
    // Changes the fake's own data and pushes it, as if the room had been locked from elsewhere and
    // not by a button of this window.
    Object.assign(page.fake.data.rooms[0]!, { locked: true, access: { protected: true, version: 2 } });
    page.fake.push();
  });
  await window.waitForSelector('.room-locked');
  // One and not none: the password dialog has closed, and the one that unlocks the room has opened
  // in its place.
  assert.equal(await window.locator(DIALOG).count(), 1);
  assert.equal(await window.textContent(`${DIALOG} h2`), 'Mở khóa phòng');
});

test('a room without a password is never called locked, however long the next one takes to open', async () => {
  const window = await openWindow({ rooms: ['sample', 'empty'] });
  // A promise that never settles keeps the window between two rooms for as long as the test looks
  // at it.
  await window.evaluate(() => page.fake.held.set('getState', new Promise(() => {})));
  await window.click('#rooms-trigger');
  await window.click('.room-choice:not(.active)');
  await window.click('.rail [data-section=sound]');
  await window.waitForSelector('#room-lock:not([hidden])');
  assert.equal(await window.textContent('#lock-title'), 'Đang mở…');
  assert.equal(await window.isVisible('#enter-password'), false);
});
