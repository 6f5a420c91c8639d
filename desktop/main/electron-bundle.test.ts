import assert from 'node:assert/strict';
import { existsSync } from 'node:fs';
import { registerHooks } from 'node:module';
import { join } from 'node:path';
import { test } from 'node:test';
import { pathToFileURL } from 'node:url';
import sharp from 'sharp';
import type { Studio } from '../../common/bridge.ts';
import type { LiveEvent } from '../../common/live/live.ts';
import { bundleForElectron } from '../../scripts/electron.ts';
import { becomeReady, standIn } from './testing/electron-stand-in.ts';
import { makeFolder } from './testing/pc.ts';

test('the bundle that Electron runs starts, serves its window with plain data, and quits in order', async (t) => {
  const profileDir = await makeFolder(t);
  const script = await bundleForElectron('desktop/main/main.ts', 'desktop');
  const standInUrl = import.meta.resolve('./testing/electron-stand-in.ts');
  // Resolves to the URL that this test imports too, so bundle and test share one module instance
  // and `standIn` shows what the app did.
  registerHooks({ resolve: (name, context, next) => next(name === 'electron' ? standInUrl : name, context) });
  Object.assign(process.versions, { electron: '45.0.0' });
  // Nothing answers there: the app must not need TikTok.
  const nowhere = 'http://127.0.0.1:9';
  Object.assign(process.env, { KESTRUNE_PROFILE: profileDir, TIKTOK_WEB_URL: nowhere, TIKTOK_WEBCAST_URL: nowhere });

  await import(pathToFileURL(script).href);
  becomeReady();
  const { studio } = (await standIn.page.promise) as { studio: Studio };
  const { live } = studio;
  try {
    const { rooms, assets } = await studio.getState();
    const roomId = rooms[0]!.id;
    assert.equal((await studio.loadAsset(assets[0]!.id)).length, assets[0]!.size);
    assert(standIn.windows[0]?.isVisible(), 'shown, also when Windows has kept it hidden');
    await studio.setShortcuts([{ id: '__stop_all', shortcut: 'Ctrl+Alt+0' }], true);
    assert.ok(standIn.keys.size > 0, 'the emergency stop is registered');

    const events: LiveEvent[] = [];
    live.onEvent((event) => events.push(event));
    const roster = ['an', 'binh'].map((id) => ({ id, name: id, color: '#2989ed' }));
    await live.setRoom(roomId, { roster, giftDancers: { 5655: 'an' } });
    await live.simulate(roomId, '5655', ['an', 'binh']);
    await live.solo(roomId, 'start', 'an');
    await live.simulate(roomId, '5655', ['an', 'binh']);
    const snapshot = await live.snapshot(roomId);
    // Without a session the left side would be no pair at all, so this line also proves that one
    // is open.
    assert.deepEqual(snapshot.session && [snapshot.scoreboard[0]?.total, snapshot.solo?.phase], [2, 'base']);
    // One event for each of the two `simulate` calls, though each call names two dancers.
    assert.equal(events.filter(({ kind }) => kind === 'gift').length, 2);
    // The solo started above is still in its `base` phase, which is what refuses the duel.
    await assert.rejects(live.duel(roomId, 'ready'), /Vòng trước chưa kết thúc\./);
    assert.equal((await live.backup('run')).today, true);

    const photo = join(profileDir, 'ảnh.webp');
    await sharp({ create: { width: 600, height: 400, channels: 3, background: '#c84' } }).toFile(photo);
    standIn.picked = [photo];
    assert.match((await studio.pickAvatar()) ?? '', /^data:image\/png;base64,/);
    const uploaded = await live.uploadAvatar();
    const served = await fetch(`${snapshot.overlayUrl}${uploaded?.url}`);
    assert.equal((await sharp(await served.bytes()).metadata()).width, 256);
    assert.match(await (await fetch(`${snapshot.overlayUrl}`)).text(), /overlay\.js/);
    // SQLite keeps this file while the ledger is open and removes it on a clean close, which gives
    // the check after the exit its meaning.
    assert.ok(existsSync(join(profileDir, 'live', 'ledger.sqlite-wal')));
  } finally {
    // In `finally`, so that a failed assertion still shuts the app down instead of leaving its
    // server and ledger open.
    standIn.windows[0]?.close();
    await standIn.exited.promise;
  }
  assert.equal(standIn.keys.size, 0);
  const leftOpen = ['live/ledger.sqlite-wal', 'local-server/.server-lock.json'];
  assert.deepEqual(
    leftOpen.filter((file) => existsSync(join(profileDir, file))),
    [],
  );
});
