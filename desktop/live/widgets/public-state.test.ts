import assert from 'node:assert/strict';
import { readFileSync } from 'node:fs';
import { test } from 'node:test';
import { readReferenceHashes } from '../../../common/node/reference-pictures.ts';
import { shippedFile } from '../../../common/node/shipped-files.ts';
import { openLive } from '../testing/open-live.ts';
import { onlyPictures, publicOverlayState } from './public-state.ts';

test('a picture leaves this PC under its hash, once, and never one of the reference list', async (t) => {
  const { live } = openLive(t);
  const sample = readFileSync(shippedFile('desktop/live/reference-sample.png'));
  const own = Buffer.concat([sample, Buffer.of(0)]);
  const pictures = { lan: own, mai: own, thu: sample };
  const roster = Object.keys(pictures).map((id) => ({ id, name: id }));
  live.rooms.setRoomConfig('phong', { roster: [...roster, { id: 'vy', name: 'vy' }] });
  const list = Object.entries(pictures).map(([id, png]) => ({
    id,
    avatar: `data:image/png;base64,${png.toString('base64')}`,
  }));
  await live.avatars.setDancerAvatars(list, () => {});
  const state = live.widgets.overlayState('phong');
  const shown = ({ dancers }: typeof state) => dancers.map(({ avatar }) => avatar);

  const relayed = publicOverlayState(state, live.avatars, readReferenceHashes());
  const [asset] = relayed.assets;
  assert(asset);
  assert.match(asset.key, /^avatar\/[0-9a-f]{64}\.png$/);
  assert.deepEqual([relayed.assets.length, asset.bytes], [1, own.length]);
  assert.deepEqual(shown(relayed.state), [`asset/${asset.key}`, `asset/${asset.key}`, undefined, undefined]);
  assert.deepEqual(shown(onlyPictures(relayed.state, new Set([asset.key]))), shown(relayed.state));
  assert.deepEqual(shown(onlyPictures(relayed.state, new Set())), Array(4).fill(undefined));

  const unknown = publicOverlayState(state, live.avatars, readReferenceHashes('/nowhere'));
  assert.deepEqual([shown(unknown.state), unknown.assets], [Array(4).fill(undefined), []]);
});
