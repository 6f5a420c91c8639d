/*
 * Checks how the guests of a live are labelled for one Dancer, and which of them get bound to
 * Dancers by name alone. Both tests build a snapshot with `liveWith` and compare whole results,
 * notices included.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { LiveSnapshot } from '../../../../common/live/live.ts';
import { bindByName, idolEntry, idolList } from './idols.ts';

/** A live whose guests have the member ids 1, 2 and so on; the first has received three gifts. */
function liveWith(guests: [nickname: string | null, uniqueId?: string][], receivers = {}): LiveSnapshot {
  // Ids follow the position, so key 2 of `receivers` is the second guest.
  const idols = guests.map(([nickname, uniqueId = null], at) => ({ memberId: `${at + 1}`, nickname, uniqueId }));
  return { idols, config: { receivers }, session: {}, receivers: [{ memberId: '1', gifts: 3 }] } as LiveSnapshot;
}
const named = (...names: string[]) => names.map((name) => ({ id: name.toLowerCase(), name }));

test('an idol is listed with all that is known of her', () => {
  const receivers = { 1: { dancerId: 'lan', nickname: 'Tên cũ' }, 2: { dancerId: 'vy', nickname: 'Bống' } };
  const idols = idolList(liveWith([['Mây', 'may_2k'], [null], [null]], receivers));
  // Vy is choosing, so guest 2, already hers, shows no binding. Mây wins over the stored Tên cũ,
  // Bống fills in for a missing nickname, and guest 3 has nothing but her id.
  assert.deepEqual(
    idols.map((idol) => idolEntry(idol, 'vy', (id) => id.toUpperCase())),
    ['Mây · @may_2k · 3 quà · đang gắn LAN', 'Bống', '#3'],
  );
});

test('binding by name adds only what is sure, and names who is left', () => {
  const kept = { 2: { dancerId: 'vy', nickname: 'Bo' } };
  assert.deepEqual(
    bindByName(liveWith([['☁️MAY☁️'], ['Bo'], [null, 'lan.official']], kept), named('Mây', 'Bo', 'Vy', 'Lan')),
    {
      receivers: { ...kept, 1: { dancerId: 'mây', nickname: '☁️MAY☁️' }, 3: { dancerId: 'lan', nickname: '#3' } },
      notice: 'Đã gắn idol cho Mây, Lan. Chưa chắc, chọn tay: Bo.',
    },
  );
  // One guest fits both names, so nothing is paired and the call throws.
  assert.throws(() => bindByName(liveWith([['Mây Trắng Studio']]), named('Mây', 'Mây Trắng')), /Không ghép thêm được/);
});
