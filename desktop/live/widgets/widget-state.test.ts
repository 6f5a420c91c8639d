/*
 * Drives a live service from `openLive` through settings, simulated gifts and rounds, then
 * compares what `overlayState` and `snapshot` answer for one room. Time moves only where a test
 * passes it on the service's own timers, so ends of rounds and decay can be checked to the
 * millisecond. The steps in a test build on each other: gifts add up in the session, and a setting
 * holds until it is set again. `restart` shows what survives outside memory.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { RoomLivePatch } from '../../../common/live/live-config.ts';
import { defaultTeams } from '../../../common/live/sticker-board.ts';
import { openLive } from '../testing/open-live.ts';

const SECOND = 1000;
const roster = ['lan', 'mai', 'thu'].map((id) => ({ id, name: id.toUpperCase(), color: '#112233' }));

test('a room that never went live has a complete state', (t) => {
  const { live } = openLive(t);
  live.rooms.setRoomConfig('phong', { roster });
  const state = live.widgets.overlayState('phong');
  // The strict comparison also proves that `avatar` is left out, since a key holding undefined
  // would fail here.
  assert.deepEqual(state.dancers[0], { id: 'lan', name: 'LAN', color: '#112233', total: 0 });
  const { viewers, round, simulated, collecting, duel } = state;
  assert.deepEqual(
    { viewers, round, simulated, collecting, duel },
    {
      viewers: [],
      round: null,
      simulated: false,
      collecting: false,
      duel: null,
    },
  );
  assert.deepEqual([state.sticker.cells, state.sticker.teams, state.hide.perform], [undefined, undefined, false]);
  const snapshot = live.snapshot('phong');
  assert.equal(snapshot.session, null);
  assert(!('received' in snapshot));
});

test('scores, viewers and stickers are those of the last round, running or ended', (t) => {
  const { live, timers } = openLive(t);
  live.rooms.setRoomConfig('phong', {
    roster,
    giftDancers: { hoa: 'lan', keo: 'mai' },
    sticker: { labels: { lan: 'LAN ơi' }, decaySec: 30 },
    teams: { enabled: true, assign: { lan: 't2', mai: 't2' } },
    gameplayGifts: [{ giftId: 'banh', show: 'both', durationSec: 60 }],
  });
  // `members` names who gets a gift that belongs to no Dancer: `banh` goes to `thu`, while `hoa`
  // and `keo` still go to their owners in `giftDancers`.
  const gift = (giftId: string, diamonds = 1) => live.gifts.simulate('phong', { giftId, diamonds, members: ['thu'] });
  const totals = () => live.widgets.overlayState('phong').dancers.map(({ total }) => total);
  gift('hoa', 7);
  assert.deepEqual(totals(), [7, 0, 0]);
  timers.pass(SECOND);
  live.rounds.startRound('phong', { durationSec: 60 });
  assert.deepEqual(totals(), [0, 0, 0]);
  gift('hoa', 5);
  gift('keo', 4);
  gift('banh', 500);
  const orderedAt = timers.now();
  timers.pass(20 * SECOND);
  assert.deepEqual(totals(), [5, 4, 500]);

  const state = live.widgets.overlayState('phong');
  // 5 + 4 + 500 from the round; the 7 diamonds given before it don't count.
  assert.deepEqual(state.viewers, [{ name: 'Khách thử', diamonds: 509 }]);
  const [lan, , thu] = state.sticker.tiles;
  assert.deepEqual([lan?.label, lan?.giftId, lan?.score, lan?.teamId], ['LAN ơi', 'hoa', 5, 't2']);
  // The 500 that `thu` has in `dancers` paid for an ordered performance, which adds nothing to her
  // tile. She is assigned to no team, so her `teamId` is null.
  assert.deepEqual([thu?.score, thu?.teamId], [0, null]);
  assert.deepEqual(
    state.sticker.teams?.list.map(({ members, score }) => [members, score]),
    [
      [[], 0],
      [['lan', 'mai'], 9],
    ],
  );
  assert.deepEqual(state.sticker.cells, [null, null, 'g:banh', null, null, null, 'd:lan', 'd:mai', 'd:thu']);
  const [cake] = state.extras.groupGifts;
  assert.deepEqual([cake?.name, cake?.count, cake?.endsAt], ['Quà banh', 1, orderedAt + 60 * SECOND]);
  // Equal only because `show` is 'both': 'grid' would drop the gift from `groupGifts`.
  assert.deepEqual(state.sticker.plays, state.extras.groupGifts);

  timers.pass(3600 * SECOND);
  const ended = live.widgets.overlayState('phong');
  // The clock is far beyond the 60 s of the round, yet it ends at its due time, and the scores are
  // read as of that moment.
  assert.equal(ended.round?.endedAt, ended.round?.endsAt);
  assert.equal(ended.sticker.tiles[0]?.score, 0, 'she had received nothing for 30 s when it ended');
  gift('hoa', 2);
  const snapshot = live.snapshot('phong');
  assert(snapshot.session);
  assert.deepEqual([snapshot.outsideRound?.points, snapshot.outsideRound?.round], [2, 1]);
  // For `lan`, the session has 7 + 5 + 2 = 14, the round 5, and the time outside it 7 + 2 = 9.
  assert.deepEqual(
    [snapshot.scoreboard, snapshot.roundBoard, snapshot.outsideBoard].map(
      (board) => board?.find(({ dancerId }) => dancerId === 'lan')?.total,
    ),
    [14, 5, 9],
  );
});

test('a round in teams keeps its result while Dancers rest and the next one is prepared', (t) => {
  const test = openLive(t);
  const set = (patch: RoomLivePatch) => test.live.rooms.setRoomConfig('phong', patch);
  const look = () => {
    const { dancers, sticker } = test.live.widgets.overlayState('phong');
    return [
      dancers.map(({ id, total }) => `${id} ${total}`).join(', '),
      sticker.teams?.list.map(({ name, members, score }) => `${name} ${score}: ${members}`).join(', '),
    ];
  };
  const [, ...present] = roster;
  set({
    roster,
    giftDancers: { hoa: 'lan', keo: 'mai', banh: 'thu' },
    teams: { enabled: true, assign: { lan: 't1', mai: 't1', thu: 't2' } },
  });
  const gift = (giftId: string, diamonds: number) => test.live.gifts.simulate('phong', { giftId, diamonds });
  gift('khac', 1);
  test.live.rounds.startRound('phong');
  gift('hoa', 50);
  gift('keo', 30);
  gift('banh', 60);
  set({ roster: present, onBreak: ['lan'] });
  // `lan` rests but has scored, so she comes last and her 50 still count: 50 + 30 = 80 for a team
  // that lists only `mai`.
  const result = ['mai 30, thu 60, lan 50', 'Đội 1 80: mai, Đội 2 60: thu'];
  assert.deepEqual(look(), result);

  test.live.rounds.endRound('phong');
  const next = defaultTeams(3).map((team) => ({ ...team, name: `${team.name}!` }));
  set({ teams: { list: next, assign: { mai: 't2', thu: 't2' } } });
  // An ended round uses the team sheet kept in its own config, so the three renamed teams don't
  // show yet.
  assert.deepEqual(look(), result);
  set({ teams: { enabled: false } });
  // The kept sheet is looked at before `enabled`, and it has to come back from storage here.
  test.restart();
  assert.deepEqual(look(), result);

  // It goes on in the teams of today, and may end without any.
  test.live.rounds.continueRound('phong');
  // A running round takes its teams from the settings, where they are now switched off; the totals
  // go on unchanged.
  assert.deepEqual(look(), [result[0], undefined]);
  test.live.rounds.endRound('phong');
  assert.deepEqual(look(), [result[0], undefined]);
  set({ teams: { enabled: true } });
  test.timers.pass(SECOND);
  test.live.rounds.startRound('phong');
  set({ onBreak: [] });
  gift('hoa', 5);
  // Who has left the room has no gift of her own: this one follows its viewer.
  const today = ['mai 0, thu 5', 'Đội 1! 0: , Đội 2! 5: mai,thu, Đội 3! 0: '];
  // `lan` is neither in the roster nor on break any more, so she has no line, and the new round
  // starts `mai` at 0 again.
  assert.deepEqual(look(), today);
  // Her guest's gifts are still hers, and don't bring her back.
  set({ receivers: { 71: { dancerId: 'lan', nickname: '' } } });
  test.live.gifts.simulate('phong', { giftId: 'khac', diamonds: 9, to: { id: '71' } });
  // A total above 0 isn't enough to be listed: someone outside the roster must also be in
  // `onBreak`.
  assert.deepEqual(look(), today);
});

test('the links of the widgets stay the same for good', (t) => {
  const test = openLive(t);
  const token = test.live.widgets.overlayToken();
  // 18 random bytes make exactly 24 base64url characters, with no padding.
  assert.match(token, /^[\w-]{24}$/);
  assert.equal(test.restart().widgets.overlayToken(), token);
});
