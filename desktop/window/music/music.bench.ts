/*
 * Times a full-size library and playlist in a test window: their arrival, then opening the
 * library, searching it and opening the playlist. The steps share one page and run in the order
 * written, each on what the last one left.
 */
import { figure } from '../../../scripts/testing/figures.ts';
import { openTestWindow } from '../../../scripts/testing/pages.ts';

declare const page: typeof import('../testing/fake-studio.page.ts');

const { page: window, close } = await openTestWindow({ rooms: ['full'] }, { viewport: { width: 1920, height: 1080 } });

const times = await window.evaluate(async () => {
  const time = async (work: () => void) => {
    await new Promise(requestAnimationFrame);
    const start = performance.now();
    work();
    // Reading a box forces the pending layout, so its cost falls within the measured time.
    document.body.getBoundingClientRect();
    return performance.now() - start;
  };
  const click = (selector: string) => document.querySelector<HTMLElement>(selector)?.click();

  // As much as a library and a playlist may hold.
  const { data } = page.fake;
  const asset = data.assets.at(-1)!;
  const songs = Array.from({ length: 10_000 }, (_, index) => ({ ...asset, id: `m${index}`, name: `Bài ${index}.mp3` }));
  data.assets.push(...songs);
  data.rooms[0]!.playlist = songs.slice(0, 500).map(({ id }) => id);
  // The main process that is played here copies all of it: those very copies are taken out of the time.
  let copyMs = 0;
  // Kept because the wrapper below takes the global's place and would otherwise call itself.
  const clone = structuredClone;
  globalThis.structuredClone = (value) => {
    const start = performance.now();
    const copy = clone(value);
    copyMs += performance.now() - start;
    return copy;
  };
  const pushMs = await time(() => {
    // Reset here, after the awaited frame, so that earlier copies aren't subtracted.
    copyMs = 0;
    page.fake.push();
  });

  return {
    'a library of 10,000 files and a playlist of 500 come in': pushMs - copyMs,
    'the library is opened': await time(() => click('#tab-library')),
    'a letter is typed in its search': await time(() => {
      // A value set by script fires no `input` event, so one is sent by hand.
      const search = document.querySelector<HTMLInputElement>('#library-search')!;
      search.value = 'bài 99';
      search.dispatchEvent(new Event('input'));
    }),
    'the playlist is opened': await time(() => click('#tab-music')),
  };
});
for (const [what, ms] of Object.entries(times)) figure(what, ms, 'ms', { under: 50 });
await close();
