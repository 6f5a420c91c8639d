/*
 * Drives the settings in a real browser window against a fake studio, and checks the output
 * figures directly as a plain function. The window tests act through clicks and keys, then compare
 * what the page shows with what was stored or what the fake received. Saving often ends after the
 * click has returned, so many checks first wait for a text, a class or a message.
 */
import assert from 'node:assert/strict';
import { after, test } from 'node:test';
import type { Page } from 'playwright-core';
import { openTestWindow } from '../../../scripts/testing/pages.ts';
import type { FakeOptions } from '../testing/fake-studio.page.ts';
import { outputFigures } from './output-figures.ts';

/**
 * Only a type for the compiler: the callbacks given to `evaluate` run inside the window, where
 * `page` exists.
 */
declare const page: typeof import('../testing/fake-studio.page.ts');

/**
 * Opens a window of its own for the test that calls it and brings up one page of the settings.
 */
async function openSettings(name: string, testOptions: FakeOptions = {}): Promise<Page> {
  const { page: window, close } = await openTestWindow(testOptions);
  after(close);
  // A locked room asks for its password.
  if (testOptions.rooms?.includes('locked')) await window.press('dialog[open]', 'Escape');
  // The tabs are inside the settings, so these have to be opened before a tab can be pressed.
  await window.click('#settings-button');
  await window.click(`#settings-tabs [data-page="${name}"]`);
  return window;
}

/**
 * Reads what was really saved, not what the controls show; an empty object when nothing has been
 * saved yet.
 */
const stored = (window: Page) => window.evaluate(() => JSON.parse(localStorage.getItem('device-settings') ?? '{}'));

test('numbers go to the nearest value that they may have', async () => {
  const window = await openSettings('general');
  for (const [entry, value] of [
    ['23', '25'],
    ['2', '5'],
    ['250', '100'],
    ['', '5'],
  ] as const) {
    await window.fill('#volume-step', entry);
    // Filling alone doesn't save: the page listens for `change`, which comes when the field loses
    // the focus.
    await window.locator('#volume-step').blur();
    assert.equal(await window.inputValue('#volume-step'), value);
  }
  await window.click('#settings-tabs [data-page="ducking"]');
  await window.fill('#duck-speed', '9');
  // Filling the second field takes the focus from the first, which saves the speed without a blur
  // of its own.
  await window.fill('#duck-manual-level', '31');
  await window.locator('#duck-manual-level').blur();
  const { volumeStep, manualDuck } = await stored(window);
  // The 5 is left from the empty entry, the last one of the loop. The speed of 9 stops at 4, and
  // 31 percent at 0.3.
  assert.deepEqual([volumeStep, manualDuck.speed, manualDuck.level], [5, 4, 0.3]);
});

test('a preference that can’t be saved goes back to what holds', async () => {
  const window = await openSettings('general');
  // Makes the fake refuse this one call with the given message.
  await window.evaluate(() => page.fake.failures.set('setPreferences', 'Cửa sổ chính đã đóng.'));
  await window.click('#floating-enabled');
  await window.waitForSelector('#toast.error:popover-open');
  // The click had ticked the box; the refusal takes the tick away again.
  assert.equal(await window.isChecked('#floating-enabled'), false);
  // From here on saving works, so the second half shows a choice that holds both in the window and
  // in the fake's preferences.
  await window.evaluate(() => page.fake.failures.clear());
  await window.selectOption('#playback-motion', 'static');
  await window.waitForSelector('[data-playback-motion="static"]');
  assert.equal((await window.evaluate(() => page.fake.preferences)).playbackMotion, 'static');
});

test('a command takes a key that nothing else has, one in each mode', async () => {
  const window = await openSettings('keys');
  const status = () => window.textContent('#command-status');
  const choose = (id: string) => window.click(`#command-list [data-command="${id}"]`);
  // Goes the user's way: the field captures the key, and only the button tries to save it.
  const press = async (key: string) => {
    await window.focus('#command-key');
    await window.keyboard.press(key);
    await window.click('#command-save');
  };
  await choose('__music_toggle');
  // This key belongs to a sound pad, so the message can't name a command.
  await press('Control+Alt+1');
  await window.waitForSelector('#toast.error:popover-open');
  assert.equal(await window.textContent('#toast'), 'Phím này đã được gán cho một ô âm thanh.');
  // Takes the place of the refused key, which was still pending.
  await press('Control+Shift+K');
  await window.waitForFunction(() => document.getElementById('command-status')?.textContent?.startsWith('Đã lưu'));
  assert.equal(await status(), 'Đã lưu Ctrl+Shift+K trên PC.');
  await choose('__music_up');
  await press('Control+Shift+K');
  // The message names the command that got the key a moment ago, `__music_toggle`.
  await window.waitForFunction(() => document.getElementById('toast')?.textContent?.includes('Phát / tạm dừng'));

  await choose('__hide_toggle');
  // F9 is shown although nothing was stored for this command, as the sets compared below confirm.
  assert.equal(await window.inputValue('#command-key'), 'F9');
  await window.click('#command-clear');
  await window.waitForFunction(() => document.getElementById('command-status')?.textContent === 'Đã xóa gán phím.');
  assert.equal(await window.inputValue('#command-key'), '');
  await window.selectOption('#shortcut-mode', 'local');
  // The key was cleared in the global set only, so the local one still shows F9.
  await window.waitForFunction(() => document.querySelector<HTMLInputElement>('#command-key')?.value === 'F9');
  const { commandKeysGlobal, commandKeysLocal } = await stored(window);
  // Holds just the commands that were changed: the cleared one as an empty string, and nothing for
  // `__music_up`, whose key was refused.
  assert.deepEqual(commandKeysGlobal, { __music_toggle: 'Ctrl+Shift+K', __hide_toggle: '' });
  assert.deepEqual(commandKeysLocal, {});

  await choose('__stop_all');
  assert.equal(await window.isDisabled('#command-key'), true);
});

test('a command takes no other one’s key while the room is locked either', async () => {
  // `openSettings` dismisses the password dialog with Escape, so the room stays locked during the
  // test.
  const window = await openSettings('keys', { rooms: ['locked'] });
  await window.click('#command-list [data-command="__music_toggle"]');
  await window.focus('#command-key');
  await window.keyboard.press('F9');
  await window.click('#command-save');
  // F9 is held by the command that this name belongs to, and the lock doesn't hide it from the
  // comparison.
  await window.waitForFunction(() => document.getElementById('toast')?.textContent?.includes('Ẩn / hiện lớp nền'));
});

test('turning the output off keeps the chosen device, and choosing one turns it on again', async () => {
  const window = await openSettings('output');
  const cards = window.locator('.output-card');
  // The first card is the one for no output.
  await cards.first().click();
  await window.waitForSelector('.output-muted');
  // The mark moves to the first card, and the device's card stays in the list.
  assert.deepEqual(await cards.allTextContents(), ['Tắt đầu ra · Đang chọn', 'Mặc định hệ thống']);
  assert.equal(await window.textContent('[data-figure="peakLabel"]'), 'Đỉnh tín hiệu · Đã tắt đầu ra');
  await window.click('#output-test');
  // With the output off, the test button explains itself instead of playing a tone.
  assert.match((await window.textContent('#toast')) ?? '', /^Đang tắt đầu ra/);
  assert.equal((await stored(window)).outputMuted, true);
  // This device was already the chosen one; pressing its card still has to end the mute.
  await cards.last().click();
  await window.waitForSelector('body:not(.output-muted)');
  assert.equal((await stored(window)).outputMuted, false);
});

test('the output’s figures say what is known, and the meter ends where the signal does', () => {
  // A full set of readings, from which the cases below change one or a few values at a time.
  const known = {
    sampleRate: 48_000,
    baseLatency: 0.08,
    outputLatency: null,
    contextState: 'running',
    sinkId: '',
    latencyHint: 0.08,
    protection: 'ready',
    inputPeak: 1.2,
    outputPeak: 1,
    reductionDb: 1.58,
    lookaheadMs: 5,
  } as const;
  // An output peak of 1 is exactly 0 dB: the meter is full and near its limit. Thousands are
  // grouped with a dot, the Vietnamese way.
  const full = outputFigures(known, false);
  const { sampleRate, baseLatency, outputLatency, peak, reduction } = full.texts;
  assert.deepEqual(
    [sampleRate, baseLatency, outputLatency, peak, reduction],
    ['48.000 Hz', '80.0 ms', '—', '0.0 dBFS', '1.6 dB'],
  );
  assert.deepEqual([full.meterFill, full.isNearLimit], [1, true]);
  // The amplitude for −30 dB, halfway up a meter of 60 dB. The fill is compared as text because
  // the logarithm may not come out exact.
  const half = outputFigures({ ...known, outputPeak: 10 ** (-30 / 20) }, false);
  assert.deepEqual([half.texts.peak, half.meterFill.toFixed(3), half.isNearLimit], ['-30.0 dBFS', '0.500', false]);
  // The peak is still 1 here, so only the mute can bring the meter down to 0.
  const muted = outputFigures(known, true);
  assert.deepEqual([muted.texts.peak, muted.meterFill], ['−∞ dBFS', 0]);
  // Before the sound is started there is no context and no peak. "Loading" then reads as not
  // started yet, and the meter rests at −60.
  const unopened = outputFigures(
    { ...known, contextState: null, protection: 'loading', outputPeak: Number.NaN },
    false,
  );
  assert.deepEqual(
    [unopened.texts.protection, unopened.texts.contextState, unopened.texts.peak, unopened.meterDb],
    ['Chưa khởi động âm thanh', '—', '—', -60],
  );
});

test('a theme is chosen by key, tints with the room’s colour, and stays', async () => {
  const window = await openSettings('general');
  await window.evaluate(() => {
    page.fake.data.rooms[0]!.appearance = { color: '#2989ed' };
    // The window learns of the new colour only when the fake pushes its data.
    page.fake.push();
  });
  const background = () => window.evaluate(() => document.documentElement.style.getPropertyValue('--bg'));
  assert.equal(await background(), '#061321');
  await window.focus('#theme-button');
  // The first press opens the menu, where the focus goes to the chosen theme; the second moves on
  // to the next one, and Enter takes it.
  await window.keyboard.press('ArrowDown');
  await window.keyboard.press('ArrowDown');
  await window.keyboard.press('Enter');
  assert.equal(await background(), '#ecf4fd');
  // Closing the menu gives the focus back to the button, so the keyboard user doesn't lose the
  // place.
  assert.equal(await window.evaluate(() => document.activeElement?.id), 'theme-button');
  assert.equal(await window.getAttribute('#theme-button', 'aria-expanded'), 'false');
  // A reload forgets everything held in memory, so the theme can only come back from where it was
  // saved.
  await window.reload();
  await window.waitForSelector('[data-theme="blue"]');
});
