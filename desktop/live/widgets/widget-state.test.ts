import assert from 'node:assert/strict';
import { test } from 'node:test';
import { openLive } from '../testing/open-live.ts';

const SECOND = 1000;
const roster = ['lan', 'mai', 'thu'].map((id) => ({ id, name: id.toUpperCase(), color: '#112233' }));

test('a room that never went live has a complete state', (t) => {
  const { live } = openLive(t);
  live.rooms.setRoomConfig('phong', { roster });
  const state = live.widgets.overlayState('phong');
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
  assert.deepEqual(state.viewers, [{ name: 'Khách thử', diamonds: 509 }]);
  const [lan, , thu] = state.sticker.tiles;
  assert.deepEqual([lan?.label, lan?.giftId, lan?.score, lan?.teamId], ['LAN ơi', 'hoa', 5, 't2']);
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
  assert.deepEqual(state.sticker.plays, state.extras.groupGifts);

  timers.pass(3600 * SECOND);
  const ended = live.widgets.overlayState('phong');
  assert.equal(ended.round?.endedAt, ended.round?.endsAt);
  assert.equal(ended.sticker.tiles[0]?.score, 0, 'she had received nothing for 30 s when it ended');
  gift('hoa', 2);
  const snapshot = live.snapshot('phong');
  assert(snapshot.session);
  assert.deepEqual([snapshot.outsideRound?.points, snapshot.outsideRound?.round], [2, 1]);
  assert.deepEqual(
    [snapshot.scoreboard, snapshot.roundBoard, snapshot.outsideBoard].map(
      (board) => board?.find(({ dancerId }) => dancerId === 'lan')?.total,
    ),
    [14, 5, 9],
  );
});

test('the links of the widgets stay the same for good', (t) => {
  const test = openLive(t);
  const token = test.live.widgets.overlayToken();
  assert.match(token, /^[\w-]{24}$/);
  assert.equal(test.restart().widgets.overlayToken(), token);
});
