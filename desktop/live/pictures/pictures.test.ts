/*
 * Drives picture storage through a whole live opened in a folder of its own, with answers made up
 * here in place of TikTok's. The first test sends gifts through the ledger and lets the icons be
 * fetched in the background, so it waits for a `changed` event and moves the live's clock by hand.
 * The second calls the avatar store directly; its steps build on one another, as each list is
 * compared with the files that the earlier ones left.
 */
import assert from 'node:assert/strict';
import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { test } from 'node:test';
import { setTimeout as wait } from 'node:timers/promises';
import { openLive } from '../testing/open-live.ts';

/**
 * The signature of a PNG and one byte more: `isPng` wants over 8 bytes, so this is the shortest
 * that passes.
 */
const PNG = Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a, 1]);
const asAddress = (bytes: Uint8Array) => `data:image/png;base64,${Buffer.from(bytes).toString('base64')}`;

test('a gift’s picture is copied once, and nothing but a picture is kept', async (t) => {
  const asked: string[] = [];
  // One good picture, whose type must be read without its `; q=1`, and four failures: a wrong
  // type, an empty body, one byte over 1 MiB, and a network error.
  const answers: Record<string, () => Response> = {
    hoa: () => new Response('RIFF', { headers: { 'Content-Type': 'image/webp; q=1' } }),
    trang: () => new Response('<html>', { headers: { 'Content-Type': 'text/html' } }),
    rong: () => new Response('', { headers: { 'Content-Type': 'image/png' } }),
    lon: () => new Response(new Uint8Array(1024 * 1024 + 1), { headers: { 'Content-Type': 'image/png' } }),
    hong: () => Response.error(),
  };
  const test = openLive(t, {
    async fetchImage(address) {
      const name = new URL(address).pathname.slice(1);
      asked.push(name);
      return answers[name]?.() ?? new Response(null, { status: 404 });
    },
  });
  const { live, timers, dir } = test;
  const sessionId = live.ledger.sessions.openSession({ teamId: 'phong', tiktokAccount: 'studio', actor: 'test' });
  const send = () => {
    for (const giftId of Object.keys(answers)) {
      const giftDetails = { giftImage: { url: [`https://p16.tiktokcdn.com/${giftId}`] } };
      live.ledger.booking.ingest(sessionId, { msgId: `${giftId}${timers.now()}`, userId: 'an', giftId, giftDetails });
    }
  };
  const stored = new Promise((resolve) => {
    live.on('changed', () => {
      if (live.icons.iconFile('hoa')) resolve(null);
    });
  });
  send();
  await stored;
  // The others are asked for again, though not with every gift.
  send();
  assert.equal(asked.length, 5);
  // Five requests plus a second try of the four failures make 9. A retry is due once exactly
  // 30,000 ms have passed; the real wait lets the fetches settle, since a gift still being fetched
  // is skipped.
  while (asked.length < 9) {
    timers.pass(30_000);
    send();
    await wait(5);
  }
  assert.equal(asked.filter((giftId) => giftId === 'hoa').length, 1);
  assert.equal(live.icons.iconFile('hoa'), join(dir, 'icons', 'hoa.webp'));
  assert.equal(readFileSync(join(dir, 'icons', 'hoa.webp'), 'utf8'), 'RIFF');
  assert.deepEqual(
    Object.keys(answers).filter((giftId) => live.icons.iconFile(giftId)),
    ['hoa'],
  );
  // The new start finds `hoa.webp` by reading the folder.
  assert.equal(test.restart().icons.iconUrl('hoa'), 'icon/hoa');
});

test('Dancers’ pictures change as a whole list, and their addresses with them', async (t) => {
  const { live, dir } = openLive(t);
  let changes = 0;
  const set = (list: unknown) => live.avatars.setDancerAvatars(list, () => changes++);
  // The file is named by a hash of the id, so slashes and dots in it never reach the path.
  const lan = { id: 'lan/../x', avatar: asAddress(PNG) };
  assert.equal(await set([lan]), 1);
  const url = live.avatars.ownAvatar(lan.id);
  assert.match(url ?? '', /^avatar\/d\/[0-9a-f]{16}\?v=[0-9a-f]{12}$/);
  assert.equal(await set([lan, { id: 'mai', avatar: null }]), 0);
  // Eight bytes are one too few, a GIF address doesn't match, and 9 + 102,400 bytes exceed 100
  // KiB, though their base64 stays below the 140,000 characters allowed.
  for (const avatar of [
    asAddress(PNG.subarray(0, 8)),
    'data:image/gif;base64,aaaa',
    asAddress(Buffer.concat([PNG, new Uint8Array(102_400)])),
  ]) {
    // The valid removal of Lan comes first: it must not happen when a later entry is refused.
    await assert.rejects(
      set([
        { id: lan.id, avatar: null },
        { id: 'mai', avatar },
      ]),
      /Ảnh Dancer phải là PNG tối đa 100 KiB/,
    );
  }
  await assert.rejects(set([{ avatar: null }]), /Danh sách ảnh Dancer không hợp lệ/);
  assert.equal(live.avatars.ownAvatar(lan.id), url);
  // Nine bytes again, so the size can't betray the change: `#keep` has to drop the remembered
  // hash.
  assert.equal(await set([{ id: lan.id, avatar: asAddress(Buffer.from([...PNG.subarray(0, 8), 2])) }]), 1);
  assert.notEqual(live.avatars.ownAvatar(lan.id), url);
  assert.equal(await set([{ id: lan.id, avatar: null }]), 1);
  // Stored, replaced, removed: three changes. The unchanged list and the refused ones called
  // nothing.
  assert.deepEqual([live.avatars.ownAvatar(lan.id), changes], [null, 3]);
  // Sent together, the lists still run in turn: the first writes the file, the second finds and
  // removes it.
  assert.deepEqual(await Promise.all([set([lan]), set([{ id: lan.id, avatar: null }])]), [1, 1]);
  assert.equal(live.avatars.ownAvatar(lan.id), null, 'the latest list holds');

  const ref = await live.avatars.saveUploadedAvatar(PNG);
  assert.equal(live.avatars.avatarInfo('u', ref)?.path, join(dir, 'avatars', 'u', `${ref}.png`));
  // The pattern for hashes refuses a path before any file is looked up.
  assert.equal(live.avatars.avatarInfo('u', '../../live-config.json'), null);
  assert.equal(live.avatars.avatarInfo('x', ref), null);
  assert(existsSync(join(dir, 'avatars', 'i')));
});
