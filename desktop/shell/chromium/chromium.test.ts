/*
 * Tests the Chromium shell in a launched app, from two sides at once. `app.run` calls into the
 * app's process, where the shell and its windows are, while Playwright connects to the same
 * browser and acts as the user does: it presses keys, answers dialogs and reads pages. `openMain`
 * sets this up anew for each test, with a profile of its own, so nothing carries over from one to
 * the next.
 */
import assert from 'node:assert/strict';
import { mkdir, readFile, writeFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { type TestContext, test } from 'node:test';
import { setTimeout as wait } from 'node:timers/promises';
import { chromium, type Page } from 'playwright-core';
import { type LaunchedApp, launchApp, makeProfile } from '../testing/launch.ts';

/* What this shell does by itself where Electron leaves it to the operating system. */

async function openMain(t: TestContext): Promise<{ app: LaunchedApp; page: Page; folder: string }> {
  const folder = await makeProfile(t);
  const app = await launchApp(folder);
  await app.run(({ open }) => open({ path: 'main.html' }).then(() => {}));
  // Chromium writes this file itself; the port stands on its first line, and a path follows on the
  // second.
  const [port] = (await readFile(join(folder, 'profile/chromium/DevToolsActivePort'), 'utf8')).split('\n');
  const browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`, { isLocal: true });
  t.after(() => browser.close());
  const page = browser.contexts()[0]?.pages()[0];
  assert.ok(page);
  return { app, page, folder };
}

test('registered keys fire in every frame and stay hidden from the page; the browser has no keys of its own', async (t) => {
  const { app, page } = await openMain(t);
  // Another port makes this another origin, so the frame below is foreign to the page.
  const site = createServer((_request, response) => {
    response.setHeader('content-type', 'text/html').end('<input>');
  }).listen(0, '127.0.0.1');
  t.after(() => site.close());
  await app.run(({ shell, log }) => {
    shell.keys.register('Ctrl+Alt+0', () => log.push('stop'));
    shell.keys.register('S', () => log.push('pad'));
    // Registered and given back at once: its callback must stay silent, and the page must see the
    // key again.
    shell.keys.register('F9', () => log.push('never'));
    shell.keys.unregister('F9');
  });
  const seen: string[] = [];
  await page.exposeFunction('seen', (key: string) => seen.push(key));
  await page.evaluate(
    (address) => {
      // Listens in the top page alone; keys pressed inside the frame don't bubble out to it.
      addEventListener('keydown', ({ key }) => Reflect.get(globalThis, 'seen')(key));
      const frame = document.createElement('iframe');
      frame.src = address;
      document.body.append(frame);
    },
    `http://127.0.0.1:${(site.address() as AddressInfo).port}`,
  );

  await page.keyboard.press('Control+Alt+0');
  await page.keyboard.press('F9');
  // The shell reaches a frame of another site a moment after its page is there.
  let log: string[] = [];
  // Pressing goes on until the shell has the key in the frame. One or more presses may count, so
  // the log is compared without its repeats.
  while (!log.includes('pad')) {
    await page.frameLocator('iframe').locator('input').press('s');
    await wait(50);
    log = await app.run((given) => given.log);
  }
  assert.deepEqual([...new Set(log)], ['stop', 'pad']);
  // The modifiers reach the page, but the "0" that completes the shortcut is missing. F9 is there
  // because it was unregistered.
  assert.deepEqual(seen, ['Control', 'Alt', 'F9']);

  const refused = await page.evaluate(() =>
    ['F5', 'r', 'c', 'a'].filter((key) => {
      // `dispatchEvent` returns false when a listener has called `preventDefault`, so the filter
      // keeps the refused keys. Ctrl is held for "r" alone: reloading is refused, while plain "c"
      // and "a" pass.
      const press = new KeyboardEvent('keydown', { key, ctrlKey: key === 'r', bubbles: true, cancelable: true });
      return !document.body.dispatchEvent(press);
    }),
  );
  assert.deepEqual(refused, ['F5', 'r']);
});

test('picked and dropped files come with their paths', async (t) => {
  const { app, page, folder } = await openMain(t);
  // The accents and the nested folder check that paths come through unharmed.
  const music = join(folder, 'nhạc');
  await mkdir(join(music, 'chậm'), { recursive: true });
  const files = [join(music, 'a.mp3'), join(music, 'chậm', 'b.mp3')];
  for (const file of files) await writeFile(file, 'x');

  let chosen: string | string[] = files;
  // The handler reads `chosen` when a dialog opens, so the assignment further down changes the
  // answer from the files to the folder.
  page.on('filechooser', (chooser) => chooser.setFiles(chosen));
  await page.evaluate(() => {}); // from here on Playwright answers the dialogs
  const picked = await app.run(({ windows }) =>
    windows.get('main.html')?.pickFiles({ title: '', filters: [{ name: '', extensions: ['mp3'] }], many: true }),
  );
  assert.deepEqual(picked, files);
  chosen = music;
  assert.equal(await app.run(({ windows }) => windows.get('main.html')?.pickFolder({ title: '' })), music);

  await page.setContent('<input type="file" multiple>');
  await page.setInputFiles('input', files);
  const paths = await page.evaluate(() => {
    const chosen = document.querySelector('input')?.files ?? [];
    // A `File` made by a script has no place on the disk, so its path must be the empty string, in
    // its own position of the list.
    return port.pathsOf([...chosen, new File([], 'made-here.mp3')]);
  });
  assert.deepEqual(paths, [...files, '']);
});

test('a file is saved under the name that the user gives', async (t) => {
  const { app, page, folder } = await openMain(t);
  const browser = await page.context().browser()?.newBrowserCDPSession();
  // Sends downloads to the test's folder. That is why the result is expected there and not under
  // `/somewhere`, of which just the last part, the name, is used.
  await browser?.send('Browser.setDownloadBehavior', { behavior: 'allow', downloadPath: folder, eventsEnabled: true });
  const save = (name: string) =>
    app.run(({ windows }, defaultPath) => {
      const filters = [{ name: 'Excel', extensions: ['xlsx'] }];
      return windows.get('main.html')?.saveFile({ title: '', filters, defaultPath }, Buffer.from('PK sổ'));
    }, name);
  // The first name holds accents, a space, brackets and an apostrophe, and its extension in
  // capitals must count as one. The second has none and must get `.xlsx`.
  for (const name of ["báo cáo (1)'s.XLSX", 'no-extension']) {
    const path = await save(`/somewhere/${name}`);
    assert.equal(path, join(folder, name.endsWith('XLSX') ? name : `${name}.xlsx`));
    assert.equal(await readFile(path ?? '', 'utf8'), 'PK sổ');
  }
  // The download mustn't have led the page away: its `port` is still there.
  assert.equal(await page.evaluate(() => typeof port), 'object');
});

test('text is copied', async (t) => {
  const { app, page } = await openMain(t);
  // A line break and accents show whether the text survives as it is.
  await app.run(({ shell }) => shell.copyText('mã khôi phục\n123'));
  await page.evaluate(() => document.body.append(document.createElement('textarea')));
  await page.locator('textarea').press('Control+v');
  assert.equal(await page.locator('textarea').inputValue(), 'mã khôi phục\n123');
});

test('a page that crashes comes back with its bridge', async (t) => {
  const { app, page } = await openMain(t);
  // A mark on the old page's global object. A page that was loaded anew lacks it, which is how
  // `isNew` tells them apart.
  await page.evaluate(() => Object.assign(globalThis, { before: true }));
  const session = await page.context().newCDPSession(page);
  // Not awaited, since the crash may leave the command itself without an answer.
  session.send('Page.crash').catch(() => {});
  // What is sent to a crashed page gets no answer.
  const isNew = () => Promise.race([app.inPage('main.html', () => !('before' in globalThis)), wait(200, false)]);
  // A try that gets no answer counts as false after 200 ms, and the next one asks again.
  while (!(await isNew()));
});

test('one window at a time has the focus', async (t) => {
  const { app } = await openMain(t);
  const log = await app.run(async ({ open, windows, log }) => {
    await open({ path: 'other.html' });
    // The listeners are added once both windows are open, so the events of the opening itself stay
    // out of the log.
    for (const [path, window] of windows) {
      for (const event of ['focus', 'blur'] as const) window.on(event, () => log.push(`${path} ${event}`));
    }
    for (const path of ['other.html', 'main.html', 'other.html']) windows.get(path)?.focus();
    windows.get('other.html')?.minimize();
    // The first `focus()` may log something or nothing, depending on which window had the focus.
    // The five entries after it are certain: two for each of the two changes, and one for the
    // minimizing.
    return log.slice(-5);
  });
  assert.deepEqual(log, [
    'other.html blur',
    'main.html focus',
    'main.html blur',
    'other.html focus',
    'other.html blur',
  ]);
});
