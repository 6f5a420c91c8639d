/*
 * Checks which pictures of a room's widget state may leave the PC, under what names and in what
 * order. openRoom imports a Solo pack and a frame pack, gives one Dancer an ordinary picture and
 * the other the reference art, and keeps the private state; publish then makes the public one from
 * it, with parts replaced where a test needs another scene. The tests compare that state with the
 * list of uploads, narrow it to what a server has, and change files after listing to see the reads
 * refused.
 */
import assert from 'node:assert/strict';
import { hash } from 'node:crypto';
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { type TestContext, test } from 'node:test';
import type { SoloView } from '../../../common/live/format-views.ts';
import type { WidgetGiaiView } from '../../../common/live/giai.ts';
import { namedPictures } from '../../../common/live/widget-push.ts';
import { shippedFile } from '../../../common/node/shipped-files.ts';
import { SkinStore } from '../skins/skin-store.ts';
import { openLive } from '../testing/open-live.ts';
import { picture, writeFramePack, writeSoloPack } from '../testing/packs.ts';
import { PublicPictures } from './public-pictures.ts';
import { onlyPictures, publicOverlayState } from './public-state.ts';

const REFERENCE = readFileSync(shippedFile('desktop/live/reference-sample.png'));

/** A room with a Solo pack and three cards; `files` take the place of the packs' own. */
async function openRoom(t: TestContext, files: { solo?: object; frames?: object } = {}) {
  const { live, dir } = openLive(t);
  await live.skins.importFolder(await writeSoloPack(join(dir, 'solo'), {}, files.solo));
  await live.skins.importFolder(await writeFramePack(join(dir, 'frames'), {}, files.frames));
  const faces = { lan: await picture(8, 8), thu: REFERENCE };
  const asAddress = (png: Buffer) => `data:image/png;base64,${png.toString('base64')}`;
  const list = Object.entries(faces).map(([id, png]) => ({ id, avatar: asAddress(png) }));
  await live.avatars.setDancerAvatars(list, () => {});
  // The second card is hidden and the third shows reference art, so neither may add a picture to
  // the upload list.
  const cards = [
    { id: 'the00001', frame: 'khung-mau/khung-1', avatar: { source: 'dancer', ref: 'lan' } },
    { id: 'the00002', frame: 'khung-mau/khung-2', avatar: { source: 'dancer', ref: 'lan' }, visible: false },
    { id: 'the00003', avatar: { source: 'dancer', ref: 'thu' } },
  ];
  const roster = ['lan', 'thu'].map((id) => ({ id, name: id }));
  live.rooms.setRoomConfig('phong', { roster, solo: { skin: 'san-khau' }, extras: { profileBorder: { cards } } });
  const own = live.widgets.overlayState('phong');
  const pictures = new PublicPictures(live);
  const publish = (parts = {}) => publicOverlayState({ ...own, ...parts }, pictures, { skins: true });
  return { live, dir, own, pictures, publish };
}

const fileNames = (assets: { path: string }[]) => assets.map(({ path }) => /([^\\/]*)\.png$/.exec(path)?.[1]);

test('pictures leave under their hash, each once, and what a widget shows now goes first', async (t) => {
  const { own, publish } = await openRoom(t);
  const { state, assets } = publish();
  const [frame, plate, face] = assets;
  assert(frame && plate && face);
  // The third entry, the face, is taken out; the Solo pack's files follow the card's, with those
  // shown now ahead of nen-t2. khung-2 is absent because its card is hidden.
  assert.deepEqual(fileNames(assets).toSpliced(2, 1), ['khung-1', 'chu-ngang', 'nen-t1', 'thanh', 'sao', 'nen-t2']);
  assert.equal(frame.key, `frame/${hash('sha256', readFileSync(frame.path))}.png`);
  assert.deepEqual([frame.after, plate.after], [null, [frame.key]]);
  assert.deepEqual(namedPictures(JSON.stringify(state)), new Set(assets.map(({ key }) => key)));
  // A public address starts with asset/, so a quote straight before skin/ or avatar/ would betray
  // one of the PC's own.
  assert.doesNotMatch(JSON.stringify(state), /"(skin|avatar)\//);
  const [, hidden, ofReference] = state.extras.profileBorder.cards;
  assert.deepEqual([hidden?.frame, hidden?.avatar.url, ofReference?.avatar.url], [null, null, null]);
  // The second Dancer loses the field itself, not just its value.
  assert.deepEqual([state.dancers[0]?.avatar, state.dancers[1]?.avatar], [`asset/${face.key}`, undefined]);

  const namedWith = (...sent: string[]) => [...namedPictures(JSON.stringify(onlyPictures(state, new Set(sent))))];
  // The plate alone names nothing, because a card without its frame is blank and drops the plate
  // too.
  assert.deepEqual([namedWith(), namedWith(plate.key), namedWith(frame.key)], [[], [], [frame.key]]);

  const solo = { phase: 'fever', submode: 'free', performer: { avatar: own.dancers[0]?.avatar } } as SoloView;
  const inFever = publish({ solo });
  // The first three are the card's frame, plate and face; in fever nen-t2 moves to the front of
  // the pack.
  assert.deepEqual(fileNames(inFever.assets).slice(3), ['nen-t2', 'thanh', 'nen-t1', 'sao']);
  assert.equal(inFever.state.solo?.performer.avatar, `asset/${face.key}`);
});

test('of a tournament only those whom a scene shows keep their pictures', async (t) => {
  const { own, publish } = await openRoom(t);
  const person = { avatar: own.dancers[0]?.avatar };
  const ranking = [false, false, true].map((now) => ({ ...person, now }));
  const giai = { rows: 1, turn: { contestant: person }, next: person, advanced: [person], queue: [person], ranking };
  const shown = ({ turn, next, advanced, queue, ranking }: WidgetGiaiView) =>
    [turn?.contestant, next, advanced?.[0], ...queue, ...ranking]
      .map((entry) => (entry?.avatar ? entry.avatar.split('/')[0] : '-'))
      .join(' ');

  const { state } = publish({ giai });
  assert(state.giai);
  // In order: turn, next, advanced, queue, then the ranking, where the first is within rows and
  // the third has now set.
  assert.equal(shown(state.giai), 'asset asset asset - asset - asset');
  // Nobody's picture has arrived, so even those whom a scene shows lose the field.
  assert.doesNotMatch(JSON.stringify(onlyPictures(state, new Set()).giai), /avatar/);
});

test('reference art never leaves, and nothing does while its list is unknown', async (t) => {
  const withPlate = await openRoom(t, { solo: { 'unused.png': REFERENCE }, frames: { 'chu-ngang.png': REFERENCE } });
  const { state, assets } = withPlate.publish();
  // No layer uses unused.png, yet it keeps the whole Solo pack here; a reference plate costs the
  // frame only its plate.
  assert.deepEqual([state.skins.solo, assets.map(({ kind }) => kind)], [null, ['frame', 'avatar']]);
  assert.partialDeepStrictEqual(state.extras.profileBorder.cards[0]?.frame, { plate: null, reference: false });

  const { live, dir, own, pictures, publish } = await openRoom(t, { frames: { 'khung-1.png': REFERENCE } });
  assert.equal(publish().state.extras.profileBorder.cards[0]?.frame, null);
  const [face, layer] = publish().assets;
  assert(face?.kind === 'avatar' && layer?.kind === 'skin');
  const skins = new SkinStore({ dir: join(dir, 'skins'), referenceFile: join(dir, 'nowhere') });
  // The pack itself is readable, so the empty list below comes from the unknown reference hashes.
  assert.ok(skins.get('san-khau'));
  const unknowing = new PublicPictures({ avatars: live.avatars, skins });
  assert.deepEqual(publicOverlayState(own, unknowing, { skins: true }).assets, []);

  // What was listed has changed before its turn.
  await Promise.all([pictures.read(face), pictures.read(layer)]);
  // The listed hash no longer fits the bytes on disk, so read refuses.
  writeFileSync(face.path, REFERENCE);
  // The listed layer need not be reference art itself: one such picture in the new version bars
  // the whole pack.
  await live.skins.importFolder(await writeSoloPack(join(dir, 'solo'), { version: 2 }, { 'unused.png': REFERENCE }));
  for (const upload of [face, layer]) await assert.rejects(pictures.read(upload), /Thiếu nội dung ảnh đã kiểm/);
});
