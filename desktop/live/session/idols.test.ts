/*
 * Drives the live service end to end with fake sources and a fake clock, and checks how guests of
 * a live are paired with Dancers. Raw messages and gifts go in through the source or the gift
 * simulator, and the results are read back from snapshots, room settings, overlays and reports.
 * Several tests restart the service midway to prove that a choice or a count was stored. The later
 * tests cover pictures, interaction counts and bonus points.
 */
import assert from 'node:assert/strict';
import { randomUUID } from 'node:crypto';
import { once } from 'node:events';
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { type TestContext, test } from 'node:test';
import { setImmediate as otherWork } from 'node:timers/promises';
import type { LiveServiceOptions } from '../live-service.ts';
import { giftPayload } from '../sources/gift-replay.ts';
import { openLive } from '../testing/open-live.ts';

/**
 * Only the first eight bytes are those of a PNG; the text behind them tells one picture from
 * another.
 */
const png = (content: string) => Buffer.concat([Buffer.from('89504e470d0a1a0a', 'hex'), Buffer.from(content)]);
const face = (name: string) => `https://p16.tiktokcdn.com/${name}`;

/** A room that captures a live. */
function goLive(t: TestContext, options: Partial<LiveServiceOptions> = {}) {
  const opened = openLive(t, options);
  const { live, sources, timers } = opened;
  // "Mai" is also part of "Mai Anh", so that one name can fit two Dancers.
  const roster = ['Lan', 'Mai', 'Mai Anh'].map((name, index) => ({ id: `d${index}`, name }));
  // The key and the account must both be there before the start, which refuses without them.
  live.capture.setKey('khoa-euler');
  live.rooms.setRoomConfig('phong', { account: 'studio', roster });
  live.capture.start('phong');
  const say = (type: string, data: object) => sources[0]?.emit('message', { type, data }, timers.now());
  const gift = (receiver: object) => {
    // A msgId of its own keeps each call a separate gift, even when the rest is the same.
    const data = { ...giftPayload({ userId: 'an', giftId: 'hoa', diamonds: 5, msgId: randomUUID() }), ...receiver };
    // The message goes out before the gift, so that a receiver can be learnt and paired by the
    // time her gift is booked.
    say('WebcastGiftMessage', data);
    sources[0]?.emit('gift', data, timers.now());
  };
  return { ...opened, say, gift };
}

test("an idol whose name fits one Dancer is paired before her gift is booked; the host's gifts make no idol", (t) => {
  const { live, gift, say, restart, dir } = goLive(t);
  const cued: string[][] = [];
  live.on('gift', ({ dancerIds }) => cued.push([...dancerIds]));
  gift({ toMemberId: '', toMemberIdInt: '0', toMemberNickname: '' });
  gift({ toMemberId: '0' });
  gift({ toMemberId: '71', toMemberNickname: '✨ Lan ✨' });
  gift({ toMemberId: '72', toMemberNickname: 'Mai Anh' });
  gift({ toMemberId: '73', toMemberNickname: '🐰' });
  // The first two gifts are the host's. Of the guests only Lan is clear at once: "Mai Anh" fits
  // two Dancers, and the rabbit fits none.
  assert.deepEqual(cued, [[], [], ['d0'], [], []]);

  // With Mai taken, only one Dancer is left who fits the other.
  say('WebcastLinkMessage', { guests: [{ user: { userId: '73', uniqueId: 'mai.xinh' } }] });
  // The account name mai.xinh gives guest 73 to Mai (d1), which leaves Mai Anh (d2) for guest 72.
  const snapshot = live.snapshot('phong');
  assert.deepEqual(
    snapshot.idols.map(({ memberId, uniqueId }) => [memberId, uniqueId, snapshot.config.receivers[memberId]?.dancerId]),
    [
      ['71', null, 'd0'],
      ['72', null, 'd2'],
      ['73', 'mai.xinh', 'd1'],
    ],
  );
  // One gift of 5 for each. Those of 72 and 73 were booked without a Dancer and moved once the
  // pairs were known; the host's two count for nobody.
  assert.deepEqual(
    snapshot.session && snapshot.scoreboard.map(({ total }) => total),
    [5, 5, 5],
    'their earlier gifts follow',
  );

  // A namesake has this one's Dancer, so that nobody has taken her off.
  gift({ toMemberId: '74', toMemberNickname: 'Mai' });
  // The MC takes Lan off: that her account is learnt only now makes her nobody else.
  const { 71: _, ...others } = snapshot.config.receivers;
  live.rooms.setRoomConfig('phong', { receivers: others });
  say('WebcastMemberMessage', { user: { userId: '71', uniqueId: 'lan.2k', nickname: '✨ Lan ✨' } });
  // Her nickname still fits Lan, yet the MC's removal outweighs it.
  assert.deepEqual(live.rooms.roomConfig('phong').receivers, others);

  // Once, rooms didn't say who was taken off.
  const file = join(dir, 'live-config.json');
  const forget = () => writeFileSync(file, readFileSync(file, 'utf8').replace('"takenOff"', '"unknown"'));
  // Guest 74 has no pair either, but only 71 is taken for one whom the MC removed.
  assert.deepEqual(restart(forget).rooms.roomConfig('phong').takenOff, ['71']);
});

test('an idol of a test gift is learnt, and paired only where the MC allows it', (t) => {
  // No capture is started here, since a test gift is refused while the room has a real session
  // open.
  const { live, restart } = openLive(t);
  live.rooms.setRoomConfig('phong', { roster: [{ id: 'lan', name: 'Lan' }], idolAuto: false });
  const send = (uniqueId = 'lan.2k') =>
    live.gifts.simulate('phong', { giftId: 'hoa', to: { id: '71', nickname: 'Bé', uniqueId } });
  send();
  assert.deepEqual(live.snapshot('phong').idols, [
    { memberId: '71', uniqueId: 'lan.2k', nickname: 'Bé', picture: null },
  ]);
  assert.deepEqual(live.rooms.roomConfig('phong').receivers, {});
  live.rooms.setRoomConfig('phong', { idolAuto: true });
  send();
  // Two gifts of one unit at a price of 1: the one sent while pairing was off follows as well.
  assert.equal(live.widgets.overlayState('phong').dancers[0]?.total, 2);

  // The MC takes her off again, and that holds until she goes by another name.
  live.rooms.setRoomConfig('phong', { receivers: {} });
  const { gifts, rooms } = restart();
  const paired = (uniqueId: string) => {
    gifts.simulate('phong', { giftId: 'hoa', to: { id: '71', nickname: 'Bé', uniqueId } });
    return Object.keys(rooms.roomConfig('phong').receivers);
  };
  // The calls run in this order: the known name leaves her unpaired, then the new account name,
  // which still contains "lan", pairs her again. The nickname stays the same.
  assert.deepEqual([paired('lan.2k'), paired('be.lan')], [[], ['71']]);
});

test('a guest of earlier lives is paired with a Dancer who is added later', (t) => {
  const { live, restart } = openLive(t);
  const gift = { giftId: 'hoa', to: { id: '71', nickname: 'Lan' } };
  // The room has no Dancers yet, so this gift finds nobody to go to.
  live.gifts.simulate('phong', gift);
  const { rooms, gifts, widgets } = restart();
  rooms.setRoomConfig('phong', { roster: [{ id: 'lan', name: 'Lan' }] });
  gifts.simulate('phong', gift);
  // Both gifts count, the one from before the restart too.
  assert.equal(widgets.overlayState('phong').dancers[0]?.total, 2);
});

test('Dancers who have left make room for new pairs and pictures, and nobody who is still there loses hers', (t) => {
  const { live } = openLive(t);
  const set = (patch: Record<string, unknown>) => live.rooms.setRoomConfig('phong', patch);
  const choicesOf = (ids: readonly string[]) => ({
    receivers: Object.fromEntries(ids.map((dancerId) => [`khach-${dancerId}`, { dancerId }])),
    widgetPictures: Object.fromEntries(ids.map((id) => [id, { source: 'tiktok' }])),
  });
  set(choicesOf(['nghi']));
  // Each round replaces all 23 Dancers while "nghi" stays on break. Were nothing dropped, four
  // rounds would leave 1 + 4 × 23 = 93 pairs.
  for (const month of ['mot', 'hai', 'ba', 'tu']) {
    const roster = Array.from({ length: 23 }, (_, at) => ({ id: `${month}${at}`, name: `${month}${at}` }));
    const { receivers, widgetPictures } = set({ roster, onBreak: ['nghi'] });
    // The first Dancer is left for pairing by name through the gift below; the other 22 get their
    // pairs and pictures by hand.
    const [byName = '', ...byHand] = roster.map(({ id }) => id);
    const added = choicesOf(byHand);
    set({
      receivers: { ...receivers, ...added.receivers },
      widgetPictures: { ...widgetPictures, ...added.widgetPictures },
    });
    live.gifts.simulate('phong', { giftId: 'hoa', to: { id: month, nickname: byName } });
    // A room that isn't loaded yet seems to be empty.
    const now = set({ roster: [], onBreak: [] });
    const paired = new Set(Object.values(now.receivers).map(({ dancerId }) => dancerId));
    const lacking = ['nghi', byName, ...byHand].filter((id) => !paired.has(id));
    // The Dancer paired by name is left out, because she was never given a picture choice.
    const faceless = ['nghi', ...byHand].filter((id) => !now.widgetPictures[id]);
    assert.deepEqual([lacking, faceless, now.takenOff], [[], [], []], month);
    // The version before would read none of a longer list, and lose it with its next pair.
    const longest = Math.max(...[now.receivers, now.widgetPictures].map((choices) => Object.keys(choices).length));
    assert.ok(longest <= 48, month);
  }
});

test("an idol's picture is fetched once from TikTok alone, and stands for her Dancer as the MC chose", async (t) => {
  const asked: string[] = [];
  const { live, gift, say } = goLive(t, {
    async fetchImage(address) {
      asked.push(address);
      if (asked.length === 1) throw new Error('no network');
      return new Response('a face');
    },
    pictureToPng: async (bytes) => png(bytes.toString()),
  });
  // Of these three only the last is asked for: the first is on a foreign host, and the JPEG is
  // preferred to the WebP.
  const url = ['https://example.com/a.png', face('a.webp'), face('a.jpeg?x=1')];
  const seen = () =>
    say('WebcastMemberMessage', { user: { userId: '71', nickname: 'Lan 🌸', profilePicture: { url } } });
  seen();
  assert.deepEqual(asked, [], 'so far a viewer like any other');
  gift({ toMemberId: '71' });
  // Lets pending work settle before she is seen again.
  await otherWork();
  seen();
  seen();
  await once(live, 'changed');
  seen();
  // Two requests for one address: the first failed, the second brought the picture, and seeing her
  // again added none.
  assert.deepEqual(asked, [face('a.jpeg?x=1'), face('a.jpeg?x=1')]);

  // Patches add up from call to call, so that idolLook holds until another replaces it. The letter
  // is the second part of the avatar's path: i for the idol's picture, d for the Dancer's own, u
  // for an upload.
  const shown = (patch: Record<string, unknown>) => {
    live.rooms.setRoomConfig('phong', patch);
    const { name, avatar } = live.widgets.overlayState('phong').dancers[0] ?? {};
    return `${name} ${avatar?.split('/')[1]}`;
  };
  assert.equal(shown({ idolLook: { picture: 'missing' } }), 'Lan i');
  await live.avatars.setDancerAvatars(
    [{ id: 'd0', avatar: `data:image/png;base64,${png('own').toString('base64')}` }],
    () => {},
  );
  const ref = await live.avatars.saveUploadedAvatar(png('uploaded'));
  // With "missing", her own picture now goes before the idol's.
  assert.equal(shown({}), 'Lan d');
  assert.equal(shown({ widgetPictures: { d0: { source: 'tiktok' } } }), 'Lan i');
  assert.equal(shown({ widgetPictures: { d0: { source: 'upload', ref } } }), 'Lan u');
  // A ref that matches no saved upload falls back to her own picture.
  assert.equal(shown({ widgetPictures: { d0: { source: 'upload', ref: '0'.repeat(64) } } }), 'Lan d');
  assert.equal(shown({ widgetPictures: {}, idolLook: { picture: 'always', name: 'tiktok' } }), 'Lan 🌸 i');
  // The choice for one Dancer outweighs the room's "always", while the name still comes from
  // TikTok.
  assert.equal(shown({ widgetPictures: { d0: { source: 'dancer' } } }), 'Lan 🌸 d');
});

test('an idol who was never noted is looked up in the gifts that the ledger holds', (t) => {
  const { live } = goLive(t);
  const toUser = { userId: '71', uniqueId: 'lan.2k', nickname: 'Bé' };
  const message = { ...giftPayload({ userId: 'an', giftId: 'hoa', diamonds: 1, msgId: '1' }), toUser };
  // Booked straight into the ledger, past the source, so that no message has told of her.
  live.ledger.booking.ingest(live.snapshot('phong').session?.id ?? '', message);
  assert.equal(live.snapshot('phong').idols[0]?.uniqueId, 'lan.2k');
  // The nickname "Bé" fits nobody; the account name lan.2k does.
  assert.equal(live.rooms.roomConfig('phong').receivers['71']?.dancerId, 'd0');
});

test('interactions count at once, are told once a second, and stay for the reports', async (t) => {
  const { live, timers, say, restart } = goLive(t);
  let changes = 0;
  live.on('changed', () => changes++);
  const user = { userId: 'an', nickname: 'An' };
  say('WebcastLikeMessage', { user, likeCount: 40 });
  // The room's total lifts the 40 likes to 5000. User 0 isn't listed among the likers.
  say('WebcastLikeMessage', { user: { userId: '0' }, likeCount: 3, totalLikeCount: '5000' });
  // An unreadable count is taken as one like: 5001 for the room and 41 for An. The lower total of
  // 10 takes nothing back.
  say('WebcastLikeMessage', { user, likeCount: 'many', totalLikeCount: 10 });
  say('WebcastSocialMessage', { common: { displayText: { displayType: 'pm_main_follow_message_viewer_2' } } });
  // The type may stand at the top level as well, and in capitals.
  say('WebcastSocialMessage', { displayType: 'pm_mt_guidance_SHARE' });
  say('WebcastSocialMessage', { displayType: 'something else' });
  say('WebcastChatMessage', { comment: 'chào' });
  const counts = { likes: 5001, follows: 1, shares: 1, comments: 1 };
  const { interactions, likers } = live.snapshot('phong').extras;
  assert.deepEqual([interactions, likers, changes], [counts, [{ userId: 'an', name: 'An', likes: 41 }], 0]);
  timers.pass(5000);
  // One notice covers all the messages, and the quiet seconds after it bring no more.
  assert.equal(changes, 1);
  assert.deepEqual((await restart().reports.sessionsSummary())[0]?.interactions, counts);
});

test('a bonus goes to the running round, and is no gift', (t) => {
  const { live } = goLive(t);
  assert.throws(() => live.gifts.adjust('khac', { dancerId: 'd0', points: 1 }), /Chưa có phiên để cộng điểm/);
  // Zero points are refused even with a session open.
  assert.throws(() => live.gifts.adjust('phong', { dancerId: 'd0', points: 0 }), /Điểm điều chỉnh không hợp lệ/);
  live.gifts.adjust('phong', { dancerId: 'd0', points: -2, reason: ' trễ ' });
  live.rounds.startRound('phong');
  live.gifts.adjust('phong', { dancerId: 'd0', points: 10, reason: '  ' });
  const snapshot = live.snapshot('phong');
  assert.ok(snapshot.session);
  // The session holds -2 + 10 = 8, the round only the 10 booked after it began, and the points
  // received from gifts stay at 0.
  assert.deepEqual(
    [snapshot.scoreboard[0]?.total, snapshot.roundBoard?.[0]?.total, snapshot.received.points],
    [8, 10, 0],
  );
  // Newest first. A blank reason gets the standard text, and a given one is trimmed.
  assert.deepEqual(
    snapshot.adjustments.map(({ reason }) => reason),
    ['Điều chỉnh của MC', 'trễ'],
  );
});
