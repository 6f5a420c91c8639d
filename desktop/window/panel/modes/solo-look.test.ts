/*
 * Checks the texts and sizes the MC gets for a chosen Solo picture pack, without opening a panel.
 * A small snapshot is built per case from defaults plus the fields that matter to it, and the
 * result is matched by telling fragments of the notes.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { SOLO_DEFAULTS } from '../../../../common/live/game-settings.ts';
import type { SkinPackSummary } from '../../../../common/live/packs/views.ts';
import { packChoices, soloLook } from './solo-look.ts';

type Known = Parameters<typeof soloLook>[0];

/**
 * The suggested size differs from the canvas on purpose, so an expected 720 × 1280 shows that the
 * suggestion wins.
 */
const pack: SkinPackSummary = {
  id: 'sao',
  kind: 'solo',
  name: 'Sao',
  version: 1,
  owner: null,
  license: null,
  author: null,
  files: 3,
  bytes: 300,
  reference: 0,
  canvas: [400, 200],
  suggest: [720, 1280],
  tiers: 3,
};
const chosen = { ...SOLO_DEFAULTS, skin: 'sao' };
/**
 * Nothing is saved by default: the room still has the default look, so `chosen` stands for a
 * choice in the draft until a case adds `saved`.
 */
const room = (known: Partial<Known> = {}): Known => ({
  skins: [pack],
  relaySolo: null,
  publicOverlayUrl: 'https://widget.example/w/t/room/',
  widgetSync: null,
  config: { solo: SOLO_DEFAULTS },
  ...known,
});
const saved = { config: { solo: chosen } };

// In order: unsaved and not refused, saved and relayed, saved but not relayed, refused with a
// reason, a server that takes no packs, reference pictures, and no public link. The OBS size is
// the same in all seven, while the LIVE Studio size falls back to the plain one in the last five.
test('the MC is told whether LIVE Studio draws the pack, and why not', () => {
  const cases: [Partial<Known>, pubSize: string, note: RegExp, linkNote: RegExp][] = [
    [{}, '720 × 1280', /khi mọi ảnh/, /và nguồn LIVE Studio 720 × 1280/],
    [
      { ...saved, relaySolo: { id: 'sao', version: 1, files: 3, bytes: 300 } },
      '720 × 1280',
      /khi mọi ảnh/,
      /và nguồn LIVE/,
    ],
    [saved, '420 × 340', /quá 12 MB/, /CSS \(420 × 340\)/],
    [
      { ...saved, widgetSync: { ok: true, at: 0, pictures: true, skins: true, refused: 'Hết chỗ.' } },
      '420 × 340',
      /LIVE Studio còn thiếu ảnh: Hết chỗ\./,
      /CSS \(420/,
    ],
    [{ widgetSync: { ok: true, at: 0, pictures: true, skins: false } }, '420 × 340', /cập nhật máy chủ/, /CSS \(420/],
    [{ skins: [{ ...pack, reference: 2 }], publicOverlayUrl: null }, '420 × 340', /Ảnh tham khảo/, /CSS \(420/],
    [{ ...saved, publicOverlayUrl: null }, '420 × 340', /khi mọi ảnh/, /720 × 1280, đổi cỡ nguồn khi đổi bộ hình\.$/],
  ];
  for (const [known, pubSize, note, linkNote] of cases) {
    const look = soloLook(room(known), chosen);
    assert.deepEqual([look.size, look.pubSize], ['720 × 1280', pubSize]);
    assert.match(look.notes[0] ?? '', note);
    assert.match(look.linkNote ?? '', linkNote);
  }
});

// The pack has 3 tiers. The default stages fit into them, but the free style raises the count to
// 4, and 3 is less than 4.
test('the free style needs one tier more than it has levels', () => {
  assert.doesNotMatch(soloLook(room(), chosen).notes.join(), /bậc/);
  assert.match(soloLook(room(), { ...chosen, submode: 'free' }).notes.join(), /Bộ có 3 bậc/);
});

test('a saved pack that is broken or gone stays in the list, and the plain look stands in', () => {
  // A null kind with an error is how a pack that can't be read looks in the list. It keeps its
  // name there, whereas a deleted one is left with its id.
  const broken = room({ ...saved, skins: [{ ...pack, kind: null, error: 'Thiếu tệp.' }] });
  assert.deepEqual(packChoices(broken).slice(1), [['sao', '(lỗi) Sao']]);
  assert.deepEqual(packChoices(room({ ...saved, skins: [] })).slice(1), [['sao', '(đã xóa) sao']]);
  assert.equal(soloLook(broken, chosen).size, '420 × 340');
  assert.match(soloLook(broken, chosen).notes.join(), /không còn dùng được/);
});
