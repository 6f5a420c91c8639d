import { openTestWindow } from '../../../scripts/testing/pages.ts';

declare const page: typeof import('../testing/fake-studio.page.ts');

const { page: window, close } = await openTestWindow({ rooms: ['full'] }, { viewport: { width: 1920, height: 1080 } });

const times = await window.evaluate(async () => {
  const time = async (work: () => void) => {
    await new Promise(requestAnimationFrame);
    const start = performance.now();
    work();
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
  // The main process that is played here copies all of it twice.
  const copyMs = await time(() => structuredClone(structuredClone(data)));

  return {
    'a library of 10,000 files and a playlist of 500 come in': (await time(() => page.fake.push())) - copyMs,
    'the library is opened': await time(() => click('#tab-library')),
    'a letter is typed in its search': await time(() => {
      const search = document.querySelector<HTMLInputElement>('#library-search')!;
      search.value = 'bài 99';
      search.dispatchEvent(new Event('input'));
    }),
    'the playlist is opened': await time(() => click('#tab-music')),
  };
});
for (const [what, ms] of Object.entries(times)) console.log(`${what}: ${ms.toFixed(1)} ms (aim: under 50 ms)`);
await close();
