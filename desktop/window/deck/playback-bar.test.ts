import { after, test } from 'node:test';
import { openTestWindow } from '../../../scripts/testing/pages.ts';

test('the seek bar follows the sound again after a hand that let it go where it began', async () => {
  const { page: window, close } = await openTestWindow({ rooms: ['dance'] });
  after(close);
  await window.click('#dancer-board .tile .play');
  const bar = (await window.locator('#music-progress').boundingBox())!;
  const middle = bar.y + bar.height / 2;
  // The handle is at the very left.
  await window.mouse.move(bar.x + 7, middle);
  await window.mouse.down();
  await window.mouse.move(bar.x + 200, middle);
  await window.mouse.move(bar.x + 7, middle);
  await window.mouse.up();
  await window.waitForFunction(() => document.querySelector<HTMLInputElement>('#music-progress')!.valueAsNumber > 40);
});
