import assert from 'node:assert/strict';
import { test } from 'node:test';
import { launchApp } from '../testing/launch-app.ts';
import { makeFolder } from '../testing/pc.ts';

test("a pad's key plays it in the app, and an open dialog leaves only the emergency stop", async (t) => {
  const app = await launchApp(await makeFolder(t), { program: 'desktop/main/main.ts' });
  t.after(() => app.process.kill('SIGKILL'));
  const { page } = app;
  const plays = (name: string, timeout = 30_000) =>
    page.waitForFunction((text) => document.getElementById('now-title')?.textContent === text, name, { timeout });
  // The page itself never hears a key that is registered.
  const heard = () => page.getAttribute('body', 'data-heard');
  await page.waitForFunction(() => document.body.dataset.ready);
  await page.evaluate(() => addEventListener('keydown', ({ key }) => document.body.setAttribute('data-heard', key)));

  await page.click('#music-play');
  await page.click('#shortcuts-toggle');
  await t.waitFor(
    async () => {
      await page.keyboard.press('Control+Alt+1');
      await plays('Mở màn · mẫu', 1000);
    },
    { timeout: 30_000 },
  );

  await plays('Giai điệu thử âm.wav');
  await page.click('text=+ Thêm dancer');
  await t.waitFor(
    async () => {
      await page.keyboard.press('F9');
      assert.equal(await heard(), 'F9');
    },
    { timeout: 30_000 },
  );
  await page.keyboard.press('Control+Alt+1');
  assert.equal(await heard(), '1');
  await page.keyboard.press('Control+Alt+0');
  await plays('Chưa phát');
  assert.notEqual(await heard(), '0');
  await app.quit();
  assert.equal(app.errors(), '');
});
