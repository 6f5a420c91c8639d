/*
 * Runs the corrections on a real ledger held in memory. Before each test, a fresh session books
 * five gifts that end up credited by different rules or left pending, and `credited` turns their
 * present state into short strings that can be compared with `booked`. The tests then correct
 * something and check the credits, the returned counts and how many `changed` events came. A
 * refused correction has to throw its exact message, since that is what the user reads.
 */
import assert from 'node:assert/strict';
import { beforeEach, test } from 'node:test';
import { GiftLedger } from './gift-ledger.ts';

const actor = 'mc';
const reason = 'khán giả nhắn';
const change = { actor, reason, at: 1000 };

/**
 * Shared by the tests and replaced before each one, which works because the tests of one file run
 * one after another.
 */
let ledger: GiftLedger;
let session: string;
let changes: number;

/** Gifts 1 to 5: pending, by the viewer's binding, a Dancer's own, split over the group, held for the MC. */
beforeEach(() => {
  ledger = new GiftLedger(':memory:');
  const rules = { giftDancers: { rose: 'lan' }, groupGifts: ['cake'], members: ['lan', 'mai'], heldGifts: ['crown'] };
  session = ledger.sessions.openSession({ teamId: 'room', tiktokAccount: 'studio', rules, actor, at: 0 });
  const gifts = [
    { userId: 'binh', giftId: 'kiss', toMemberId: '77' },
    { userId: 'an', giftId: 'kiss', toMemberId: '77' },
    { userId: 'an', giftId: 'rose', toMemberId: '77' },
    { userId: 'an', giftId: 'cake' },
    { userId: 'an', giftId: 'crown', toMemberId: '77' },
  ];
  // The binding starts at 10 and the gifts come at 10, 20, 30, 40 and 50, so gift 2 already
  // follows it. Gift 1 comes from another viewer and names a guest whom no rule pairs yet, so it
  // stays pending.
  ledger.corrections.bindViewer(session, 'an', 'hoa', { actor, at: 10 });
  for (const [index, gift] of gifts.entries()) {
    ledger.booking.ingest(session, { msgId: index + 1, diamondCount: 1, ...gift }, { receivedAt: 10 * (index + 1) });
  }
  // The listeners are attached after the five bookings. Any earlier, the `gift` listener would
  // fail the setup itself, because booking does announce gifts.
  changes = 0;
  ledger.on('changed', () => changes++);
  ledger.on('gift', () => assert.fail('a correction announces no gift'));
});

/** How gifts 1 to 5 are credited. */
function credited(): string[] {
  return [1, 2, 3, 4, 5].map((giftRef) => {
    const allocation = ledger.booking.activeAllocation(giftRef);
    return allocation ? [allocation.rule, ...allocation.parts.map((part) => part.dancerId)].join(' ') : 'pending';
  });
}

/**
 * Viewer `an` is bound to `hoa`, yet only gift 2 shows it: the gift map and the group split win
 * over a binding, and `crown` is held.
 */
const booked = ['pending', 'viewer hoa', 'gift-map lan', 'group lan mai', 'pending'];

test('the MC gives a gift to Dancers or takes it back, and its history stays', () => {
  assert.deepEqual(credited(), booked);
  ledger.corrections.assignGift(3, [{ dancerId: 'mai', weight: 2 }, 'thu'], change);
  ledger.corrections.assignGift(3, [], { ...change, at: 2000 });
  assert.deepEqual(credited(), ['pending', 'viewer hoa', 'pending', 'group lan mai', 'pending']);
  assert.deepEqual(
    ledger.corrections.pendingGifts(session).map(({ id }) => id),
    [1, 3, 5],
  );
  // Taking the gift back closes the manual entry at 2000 and adds none of its own, so two
  // corrections after the booking leave two entries.
  const history = ledger.records
    .giftHistory(3)
    .map((entry) => [entry.rule, entry.actor, entry.reason, entry.supersededAt]);
  assert.deepEqual(history, [
    ['gift-map', 'system', null, 1000],
    ['manual', actor, reason, 2000],
  ]);
  assert.equal(changes, 2);

  const refusals: [step: () => void, message: string][] = [
    [() => ledger.corrections.assignGift(9, ['lan'], change), 'Không tìm thấy bản ghi quà.'],
    [() => ledger.corrections.assignGift(1, ['lan', 'lan'], change), 'Một Dancer chỉ xuất hiện một lần trong phân bổ.'],
    [() => ledger.corrections.assignGift(1, ['lan'], { ...change, reason: '  ' }), 'Cần ghi lý do chỉnh sửa.'],
    [
      () => ledger.corrections.assignGift(1, ['lan'], { ...change, reason: 'x'.repeat(501) }),
      'Cần ghi lý do chỉnh sửa.',
    ],
  ];
  for (const [step, message] of refusals) assert.throws(step, { message });
  // Gift 1 is still pending here, so it is the ended session alone that refuses this otherwise
  // valid call.
  ledger.sessions.endSession(session, { actor });
  assert.throws(() => ledger.corrections.assignGift(1, ['lan'], change), { message: 'Phiên thu quà đã kết thúc.' });
});

test('a binding for the whole session moves only gifts that nothing stronger credited', () => {
  // A binding from 1000 on rewrites nothing that is booked, hence 0.
  assert.equal(ledger.corrections.bindViewer(session, 'an', 'thu', { actor, at: 1000 }), 0);
  assert.deepEqual(credited(), booked);
  // Of the gifts from `an`, 2 and 5 are undecided, and 5 is skipped because it is held, so one
  // gift moves. The binding now runs from the start of the session and also replaces the one to
  // `thu` from 1000, as the lookup at 5000 shows.
  assert.equal(ledger.corrections.bindViewer(session, 'an', 'mai', { scope: 'session', actor, at: 1000 }), 1);
  assert.deepEqual(credited(), ['pending', 'viewer mai', ...booked.slice(2)]);
  assert.equal(ledger.booking.boundDancer(session, 'an', 5000), 'mai');
  assert.equal(ledger.corrections.bindViewer(session, 'an', null, { scope: 'session', actor }), 1);
  assert.deepEqual(credited(), ['pending', 'pending', ...booked.slice(2)]);
  const wrong = () => ledger.corrections.bindViewer(session, '', 'mai', { actor });
  assert.throws(wrong, { message: 'Thông tin gắn người xem không hợp lệ.' });
});

test('naming a guest as a Dancer moves her gifts to her, held ones too', () => {
  assert.equal(ledger.corrections.applyReceivers(session, { actor }), 0);
  assert.equal(changes, 0);
  ledger.sessions.updateRules(session, { receivers: { 77: 'thu' } }, { actor });
  // Gifts 1, 2 and 5 went to guest 77 and had no credit or only a viewer's binding. Gift 3 went to
  // her too but keeps its gift map, and gift 4 names no receiver.
  assert.equal(ledger.corrections.applyReceivers(session, { actor }), 3);
  assert.deepEqual(credited(), ['receiver thu', 'receiver thu', 'gift-map lan', 'group lan mai', 'receiver thu']);
  // Three moved gifts make one `changed` event and one audit entry, because they are rewritten in
  // a single transaction.
  assert.deepEqual([changes, ledger.records.auditLog(1)[0]?.after], [1, '{"moved":3}']);
});

test('a pairing that is put right takes along what counted by the one before it, and nothing else', () => {
  const pair = (dancerId: string, corrected?: string) => {
    ledger.sessions.updateRules(session, { receivers: { 77: dancerId } }, { actor });
    ledger.corrections.applyReceivers(session, { actor, at: 1000, corrected });
  };
  const earlier = () => ledger.corrections.earlierGifts(session, '77').map(({ id }) => id);
  pair('thu');
  assert.deepEqual(earlier(), []);
  // From here on gift 2 counts by the MC's own decision, so no later pairing may take it along,
  // even though its Dancer is the same.
  ledger.corrections.assignGift(2, ['thu'], change);
  pair('mai');
  // The new pairing alone moves nothing: gifts 1 and 5 still count for `thu` until `corrected`
  // names the guest.
  assert.deepEqual(earlier(), [1, 5]);
  pair('mai', '77');
  const moved = ['receiver mai', 'manual thu', 'gift-map lan', 'group lan mai', 'receiver mai'];
  assert.deepEqual(credited(), moved);

  // Dancers may take turns at the account, Mai a second one: only the last turn may be a mistake.
  ledger.removeAllListeners('gift');
  // After the first pass the receivers of gifts 1, 5 and 6 are mai, mai, hoa, and after the second
  // mai, mai, hoa, mai. With `lan` paired now, the last run is gift 6, then gift 7. Gifts 1 and 5
  // belong to an earlier turn of `mai` and are left out.
  for (const [index, dancerId] of ['hoa', 'mai'].entries()) {
    pair(dancerId);
    ledger.booking.ingest(session, { msgId: 6 + index, userId: 'binh', giftId: 'kiss', toMemberId: '77' });
    pair('lan');
    assert.deepEqual(earlier(), [6 + index]);
  }
  pair('lan', '77');
  assert.deepEqual(credited(), moved);
});

test('pending gifts are split evenly, in an ended session too; held ones wait on', () => {
  const split = (dancerIds: string[], roundId: number | null = null) =>
    ledger.corrections.splitPending(session, { ...change, dancerIds, roundId });
  // The round starts at 11, just after gift 1 came at 10. Gift 5 lies inside it but is held, so
  // splitting the round finds nothing and announces nothing.
  const round = ledger.sessions.startRound(session, { actor, at: 11 });
  ledger.sessions.endSession(session, { actor, at: 100 });
  changes = 0;
  assert.equal(split(['lan'], round), 0);
  assert.equal(changes, 0);
  assert.equal(split(['thu', 'lan']), 1);
  assert.deepEqual(credited(), ['split thu lan', ...booked.slice(1)]);
  assert.equal(changes, 1);
  // An empty list, a Dancer named twice, and 25 names where 24 are the limit.
  for (const dancerIds of [[], ['lan', 'lan'], Array.from({ length: 25 }, (_, index) => `${index}`)]) {
    assert.throws(() => split(dancerIds), { message: 'Danh sách Dancer chia quà không hợp lệ.' });
  }
});

test('an adjustment belongs to the session or to one of its rounds', () => {
  const other = ledger.sessions.openSession({ teamId: 'other', tiktokAccount: 'studio', actor });
  // This round exists but belongs to the other session, so the refusal below is about ownership
  // and not about an unknown round.
  const round = ledger.sessions.startRound(other, { actor });
  const adjust = (points: number, roundId: number | null) =>
    ledger.corrections.adjust(session, { ...change, dancerId: 'lan', points, roundId });
  adjust(-3, null);
  assert.deepEqual(ledger.records.adjustments(session), [
    { id: 1, roundId: null, dancerId: 'lan', points: -3, ...change },
  ]);
  assert.throws(() => adjust(0, null), { message: 'Điểm điều chỉnh không hợp lệ.' });
  assert.throws(() => adjust(5, round), { message: 'Vòng chơi không thuộc phiên này.' });
});
