/*
 * These tests drive phần chơi through a live opened by `openLive`: they change settings and
 * presets as the MC would, then read back the snapshot, the room's settings or the refusal.
 * Several tests build each step on the state left by the one before, so the order of their lines
 * matters. Two of them also restart the live, to see what is kept on disk and how an edited file
 * is read.
 */
import assert from 'node:assert/strict';
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { test } from 'node:test';
import type { LiveService } from '../live-service.ts';
import { openLive } from '../testing/open-live.ts';

/**
 * Undefined when no entry of that mode is active, as after the last one of the mode was deleted.
 */
const inUse = (live: LiveService, mode: string) =>
  live.snapshot('phong').presets.list.find((entry) => entry.mode === mode && entry.active)?.id;

test('each phần chơi keeps the settings that were made while it was in use', (t) => {
  const { live, restart } = openLive(t);
  // `presetFor` names the phần chơi that the caller believes to be in use, null for none; a change
  // made for another one is refused.
  const setBout = (boutSec: number, id: string | null) =>
    live.rooms.setRoomConfig('phong', { duel: { boutSec }, presetFor: { mode: 'duel', id } });
  const bout = () => live.rooms.roomConfig('phong').duel.boutSec;
  setBout(10, 'm-duel');
  // White space at the ends goes and runs inside shrink to one space. The new p1 copies the 10
  // seconds now in use, but m-duel stays active.
  assert.equal(live.presets.presetAdd('phong', '  Duel   nhanh ', 'duel'), 'p1');
  assert.deepEqual(live.snapshot('phong').presets.list.at(-1), {
    id: 'p1',
    name: 'Duel nhanh',
    mode: 'duel',
    active: false,
  });
  assert.deepEqual(live.presets.presetApply('phong', 'p1'), { mode: 'duel', changed: true });
  assert.deepEqual(live.presets.presetApply('phong', 'p1'), { mode: 'duel', changed: false });
  // These 20 seconds go to p1 alone. m-duel keeps its 10, which the copy made of it below brings
  // back.
  setBout(20, 'p1');
  assert.throws(() => setBout(30, 'm-duel'), /Phần chơi đang dùng đã đổi/);
  // With `copyOf` given, the mode argument has no say: p2 becomes a Duel with m-duel's 10 seconds,
  // not a Solo.
  assert.equal(live.presets.presetAdd('phong', 'Bản sao', 'solo', 'm-duel'), 'p2');
  live.presets.presetApply('phong', 'p2');
  assert.equal(bout(), 10);

  // p2 is in use here, so m-duel goes without any effect on the settings. Deleting p2 then puts p1
  // in use, with its 20 seconds.
  live.presets.presetDelete('phong', 'm-duel');
  live.presets.presetDelete('phong', 'p2');
  assert.deepEqual([inUse(live, 'duel'), bout()], ['p1', 20]);
  // No Duel entry is left to follow, so none is in use and the room simply keeps its 20 seconds.
  live.presets.presetDelete('phong', 'p1');
  assert.deepEqual([inUse(live, 'duel'), bout()], [undefined, 20]);
  setBout(40, null);
  const again = restart();
  // p1 and p2 are gone, yet the last number given outlives the restart. As the only Duel entry, p3
  // is in use at once, with the 40 seconds it was copied from.
  assert.equal(again.presets.presetAdd('phong', 'Mới', 'duel'), 'p3', 'no id is given twice');
  assert.deepEqual([inUse(again, 'duel'), again.rooms.roomConfig('phong').duel.boutSec], ['p3', 40]);
});

test('names, orders and counts are kept within their bounds', (t) => {
  const { presets, rooms } = openLive(t).live;
  const ids = () => presets.presetsView('phong').list.map(({ id }) => id);
  // m-free stands last at first, so it leads here; the steps below rely on that.
  const backwards = ids().reverse();
  // `constructor` is a name that plain objects inherit, so a careless lookup would take it for a
  // mode. The name of 41 characters is one too long. The order with m-duel in place of m-free has
  // the right length, but holds one id twice and lacks another.
  const refused: [() => unknown, RegExp][] = [
    [() => presets.presetAdd('phong', 'A', 'constructor'), /Chế độ không hợp lệ/],
    [() => presets.presetAdd('phong', 'A', 'duel', 'p9'), /Không có phần chơi này/],
    [() => presets.presetRename('phong', 'm-duel', ' '), /Tên phần chơi từ 1 đến 40 ký tự/],
    [() => presets.presetRename('phong', 'm-duel', 'x'.repeat(41)), /Tên phần chơi/],
    [() => presets.presetReorder('phong', backwards.with(0, 'm-duel')), /Thứ tự phần chơi/],
    [() => presets.presetReorder('phong', null), /Thứ tự phần chơi/],
    [() => rooms.setRoomConfig('phong', { presetFor: { mode: 'duel' } }), /Phần chơi của thay đổi không hợp lệ/],
  ];
  for (const [change, refusal] of refused) assert.throws(change, refusal);
  presets.presetReorder('phong', backwards);
  assert.deepEqual(ids(), backwards);
  // Leaves m-free alone, the first of the reversed order.
  for (const id of backwards.slice(1)) presets.presetDelete('phong', id);
  assert.throws(() => presets.presetDelete('phong', 'm-free'), /ít nhất một phần chơi/);
  // Starts from one entry, so 39 are added before the next is refused.
  while (ids().length < 40) presets.presetAdd('phong', 'A', 'free');
  assert.throws(() => presets.presetAdd('phong', 'A', 'free'), /Tối đa 40 phần chơi/);
});

test('the phần chơi of what is being played stays', (t) => {
  const { live } = openLive(t);
  const { presets } = live;
  live.gifts.simulate('phong', { giftId: 'hoa' });
  // Both copies are added beside the entry in use of their mode, so neither is active yet.
  const [sticker = '', duel = ''] = ['sticker', 'duel'].map((mode) => presets.presetAdd('phong', 'Khác', mode));
  live.rounds.startRound('phong');
  // The round started here locks two modes, since a free round is played by the sticker settings
  // too.
  assert.deepEqual(presets.presetsView('phong').locked, ['sticker', 'free']);
  assert.throws(() => presets.presetApply('phong', sticker), /Kết thúc vòng trước khi đổi phần chơi/);
  assert.throws(() => presets.presetDelete('phong', 'm-sticker'), /trước khi xóa phần chơi đang dùng/);
  // A copy that isn't in use may go even while its mode is locked.
  presets.presetDelete('phong', sticker);
  assert.equal(presets.presetApply('phong', duel).changed, true);
});

test('a Solo frees its phần chơi when it is over, the free mode only when it is closed', (t) => {
  const { presets, rooms, gifts, formats } = openLive(t).live;
  rooms.setRoomConfig('phong', { roster: [{ id: 'lan', name: 'Lan' }] });
  gifts.simulate('phong', { giftId: 'hoa' });
  const [solo = '', tudo = ''] = ['solo', 'tudo'].map((mode) => presets.presetAdd('phong', 'Khác', mode));
  formats.solo.soloStart('phong', 'lan');
  assert.throws(() => presets.presetApply('phong', solo), /Đang chạy Solo/);
  formats.solo.soloFinish('phong');
  // After `soloFinish` the Solo is no longer under way, which is enough to free its settings.
  assert.equal(presets.presetApply('phong', solo).changed, true);
  formats.tudo.tudoStart('phong', 'lan');
  assert.deepEqual(presets.presetsView('phong').locked, ['tudo']);
  formats.tudo.tudoEnd('phong');
  // `tudoEnd` isn't enough: the mode still stands until it is closed, and that alone keeps it
  // busy.
  assert.throws(() => presets.presetApply('phong', tudo), /Chế độ tự do đang mở/);
});

test('an edited file is read without what is broken, and puts nothing in use that it may not', (t) => {
  const { live: first, dir, restart } = openLive(t);
  first.rooms.setRoomConfig('phong', { account: 'studio' });
  // The callback edits the saved file before the live is opened again.
  const live = restart(() => {
    const path = join(dir, 'live-config.json');
    const file = JSON.parse(readFileSync(path, 'utf8'));
    const entry = (id: string, rest = {}) => ({ id, name: id, mode: 'duel', config: {}, ...rest });
    // Dropped on reading: the second p1 for its repeated id, p2 for its unknown mode and p3 for
    // its blank name. p4 stays although its settings are invalid, as those are refused only when
    // it is applied.
    const list = [
      entry('p1'),
      entry('p1', { mode: 'solo' }),
      entry('p2', { mode: 'lạ' }),
      entry('p3', { name: ' ' }),
      entry('p4', { config: { duel: { tiePolicy: 'tung xu' } } }),
      entry('p7', { config: { duel: { boutSec: 5 }, account: 'khac' } }),
    ];
    // The active id points to p2, which is dropped, so p1 is in use instead.
    file.rooms.phong.presets = { list, active: { duel: 'p2' } };
    writeFileSync(path, JSON.stringify(file));
  });
  assert.deepEqual(
    live.snapshot('phong').presets.list.map(({ id }) => id),
    ['p1', 'p4', 'p7'],
  );
  assert.throws(() => live.presets.presetApply('phong', 'p4'), /Cách phân xử hòa không hợp lệ/);
  assert.equal(inUse(live, 'duel'), 'p1');
  live.presets.presetApply('phong', 'p7');
  const { account, duel } = live.rooms.roomConfig('phong');
  // Only the Duel part of p7 is taken over: the account stays `studio`. The file gives no last
  // number, yet the next id is p8, past the highest one left, rather than the free p2.
  assert.deepEqual([account, duel.boutSec, live.presets.presetAdd('phong', 'A', 'free')], ['studio', 5, 'p8']);
});
