/*
 * Checks what the decode cache decodes ahead, keeps and drops, by comparing the file ids that
 * `settled` reports between steps. Each test opens its own cache inside one shared browser page
 * and brings plain results back to Node for the assertions.
 */
import assert from 'node:assert/strict';
import { after, test } from 'node:test';
import { openTestPage } from '../../scripts/testing/pages.ts';

/**
 * Exists in the browser alone: callbacks given to `run` execute there and can't use this file's
 * variables.
 */
declare const page: typeof import('./testing/decode-cache.page.ts');

const browser = await openTestPage('desktop/audio/testing/decode-cache.page.ts');
after(browser.close);
const run = browser.page.evaluate.bind(browser.page);

test('files are prepared one at a time, behind what was asked for, and a lost one is tried once', async () => {
  const steps = await run(async () => {
    const { cache, held, settled } = page.openCache();
    const [asked, first] = [Promise.withResolvers<void>(), Promise.withResolvers<void>()];
    held.set('asked', asked.promise).set('first', first.promise);
    cache.prepare(['first', 'lost', 'second']);
    // Asked for after `prepare` but in the same task, so it still goes first: preparing begins
    // with a timeout.
    void cache.get('asked');
    const steps = [await settled()];
    asked.resolve();
    steps.push(await settled());
    await cache.get('pad');
    const joined = cache.get('first');
    first.resolve();
    await joined;
    steps.push(await settled());
    // 'lost' stays wanted, so its failure is remembered and no further load follows.
    cache.prepare(['second', 'lost']);
    await cache.get('second');
    return [...steps, await settled()];
  });
  assert.deepEqual(steps, [['asked'], ['first'], ['pad', 'lost', 'second'], []]);
});

test('a more urgent file finds its room among those prepared before it, and a broken one is known', async () => {
  const { steps, failures } = await run(async () => {
    const { cache, settled } = page.openCache();
    const prepare = (...ids: string[]) => {
      cache.prepare(ids);
      return settled();
    };
    // Two thirds of 256 MiB is about 170: 90 + 80 fits, the second 80 doesn't. So 'b:80' is the
    // one dropped when 'pad:80' needs room.
    const steps = [await prepare('a:80', 'b:80'), await prepare('lost', 'song:90', 'a:80', 'b:80')];
    await cache.get('song:90');
    await cache.get('a:80');
    const failures = ['lost', 'song:90'].map((id) => cache.failureOf(id));
    // Once the song is over, there is room for all again.
    await cache.get('pad:80');
    return { steps: [...steps, await settled(), await prepare('a:80', 'b:80')], failures: failures.map(String) };
  });
  assert.deepEqual(steps, [['a:80', 'b:80'], ['lost', 'song:90'], ['pad:80'], ['b:80']]);
  assert.deepEqual(failures, ['Error: Không có tệp.', 'undefined']);
});

test('prepared files take two thirds of the cache at most, and give way last', async () => {
  const { prepared, again, tooLarge, afterSong } = await run(async () => {
    const { cache, settled } = page.openCache();
    const names = (prefix: string) => Array.from({ length: 20 }, (_, index) => `${prefix}${index}`);
    const play = async (ids: string[]) => {
      await settled();
      for (const id of ids) await cache.get(id);
      return settled();
    };
    cache.prepare(names('track'));
    const prepared = await settled();
    await play(names('pad'));
    // 16 prepared files leave 8 of the 24 places, enough for the last 8 pads.
    const again = await play([...prepared, ...names('pad').slice(-8)]);

    // 80 + 80 + 10 fits. 'c:80' is decoded once, which tells its size, but not kept, so playing it
    // loads it again.
    cache.prepare(['a:80', 'b:80', 'c:80', 'd:10']);
    const tooLarge = await play(['a:80', 'b:80', 'd:10', 'c:80']);
    await play(['song:200']);
    return { prepared: prepared.length, again, tooLarge, afterSong: await play(['song:200']) };
  });
  assert.deepEqual([prepared, again, tooLarge, afterSong], [16, [], ['c:80'], []]);
});
