/*
 * Checks how gifts are credited and how rules and allocation parts from outside are taken in. The
 * allocation cases go through a table of inputs, with results flattened to short strings. The
 * checks on input compare the whole copy that comes back, or the exact message of a refusal. No
 * ledger or database is involved, since these functions work on plain values.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Allocation } from '../../../common/live/ledger-records.ts';
import { allocate, checkParts, normalizeRules } from './rules.ts';

test('the first rule that fits credits a gift', () => {
  // The gifts overlap on purpose: "tap" is uncounted, a group gift and lan's own, and "crown" is
  // both held and lan's. Only the order of the rules decides between them.
  const rules = normalizeRules({
    uncountedGifts: ['tap'],
    heldGifts: ['crown'],
    groupGifts: ['cake', 'tap'],
    members: ['lan', 'mai'],
    giftDancers: { tap: 'lan', crown: 'lan', cake: 'lan', rose: 'lan' },
    receivers: { 77: 'thu' },
  });
  // Without members the group rule is passed over, so "cake" falls through to its owner lan
  // instead of being split over nobody.
  const noMembers = { ...rules, members: [] };
  // "kiss" is in no list or map, so it shows the last steps: guest 77 is known as thu, while 78 is
  // unknown and leaves the gift to the viewer's Dancer. "constructor" and "toString" are names
  // that plain objects inherit; a lookup that didn't ask for own keys would find a function there.
  const cases: [
    rules: typeof rules,
    giftId: string,
    viewerDancer: string | null,
    guest: string | null,
    credited: string,
  ][] = [
    [rules, 'tap', 'hoa', '77', 'gameplay'],
    [rules, 'crown', 'hoa', null, 'pending'],
    [rules, 'crown', 'hoa', '78', 'pending'],
    [rules, 'crown', 'hoa', '77', 'receiver thu'],
    [rules, 'cake', 'hoa', '77', 'group lan mai'],
    [noMembers, 'cake', 'hoa', '77', 'gift-map lan'],
    [rules, 'rose', 'hoa', '77', 'gift-map lan'],
    [rules, 'kiss', 'hoa', '77', 'receiver thu'],
    [rules, 'kiss', 'hoa', '78', 'viewer hoa'],
    [rules, 'constructor', null, 'toString', 'pending'],
  ];
  // Weights are left out of the text, so these cases prove the rule and the order of the Dancers
  // only.
  const text = (allocation: Allocation | null) =>
    allocation ? [allocation.rule, ...allocation.parts.map(({ dancerId }) => dancerId)].join(' ') : 'pending';
  for (const [given, giftId, viewerDancer, guest, credited] of cases) {
    assert.equal(text(allocate(given, giftId, viewerDancer, guest)), credited, `${giftId} to ${guest}`);
  }
});

test('rules are copied without repeats and unknown fields, or refused with the reason', () => {
  // The strict comparison also proves that the three optional lists are absent, not present as
  // undefined.
  assert.deepEqual(normalizeRules(), { giftDancers: {}, groupGifts: [], members: [], giftPoints: {}, autoBind: true });
  // JSON.parse makes "__proto__" an ordinary key of its own, whereas an object literal would set
  // the prototype.
  const hostile = JSON.parse('{ "giftDancers": { "__proto__": "lan" }, "groupGifts": ["a", "b", "a"], "other": 1 }');
  assert.equal(
    JSON.stringify(normalizeRules(hostile)),
    '{"giftDancers":{"__proto__":"lan"},"groupGifts":["a","b"],"members":[],"giftPoints":{},"autoBind":true}',
  );
  // Repeated members are refused, while repeated gifts are merged as above: a member listed twice
  // would get two parts of a group gift.
  const refused: [rules: unknown, message: string][] = [
    [[], 'Luật tính điểm không hợp lệ.'],
    [{ giftDancers: { rose: '' } }, 'Bảng quà đại diện không hợp lệ.'],
    [{ giftPoints: { rose: 0.5 } }, 'Bảng điểm quà không hợp lệ.'],
    [{ groupGifts: 'rose' }, 'Danh sách quà Group không hợp lệ.'],
    [{ members: ['lan', 'lan'] }, 'Danh sách Dancer đang hoạt động không hợp lệ.'],
    [{ autoBind: 1 }, 'Luật gắn người xem không hợp lệ.'],
    [{ receivers: { 77: 'x'.repeat(81) } }, 'Bảng idol nhận quà không hợp lệ.'],
    [{ heldGifts: [7] }, 'Danh sách quà gameplay không hợp lệ.'],
    [{ uncountedGifts: {} }, 'Danh sách quà gameplay không hợp lệ.'],
  ];
  for (const [rules, message] of refused) {
    assert.throws(() => normalizeRules(rules), { code: 'GIFT_LEDGER_INPUT', message });
  }
});

test('parts are Dancer ids or weights', () => {
  const parts = [
    { dancerId: 'lan', weight: 2 },
    { dancerId: 'mai', weight: 1 },
  ];
  // The extra field is dropped and the bare id becomes a part of weight 1.
  assert.deepEqual(checkParts([{ ...parts[0], other: 1 }, 'mai']), parts);
  // An object must bring its own weight; the default of 1 is for bare ids. The 101 equal ids get
  // the general message because the limit of 100 is checked before repeats are.
  for (const bad of [
    null,
    ['lan', ''],
    [{ dancerId: 'lan', weight: 0 }],
    [{ dancerId: 'lan' }],
    Array(101).fill('lan'),
  ]) {
    assert.throws(() => checkParts(bad), { message: 'Danh sách Dancer nhận quà không hợp lệ.' });
  }
  assert.throws(() => checkParts(['lan', 'lan']), { message: 'Một Dancer chỉ xuất hiện một lần trong phân bổ.' });
});
