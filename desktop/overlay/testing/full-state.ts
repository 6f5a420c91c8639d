/*
 * Builds made-up data for trying out the live pages: the sizes of their sources, a room's whole
 * state, and a skin pack. `fullState` derives everything from its arguments without randomness or
 * a clock of its own, so equal arguments give equal states, and a call with more gifts gives the
 * same room later on. A storm function turns the running number of a gift into its receiver and
 * points; `scoreOf` then adds those up for whichever board asks. People are made from an index, so
 * d3 is the same person on all boards that show them. `soloPack` stands apart and shares only the
 * small list helper.
 */
import { AUTO_HIDE_DEFAULTS } from '../../../common/live/auto-hide.ts';
import type { OverlayState } from '../../../common/live/overlay-state.ts';
import type { Slot } from '../../../common/live/packs/manifest.ts';
import type { CardFrameView, LayerView, SoloSkinView } from '../../../common/live/packs/views.ts';
import { GAMEPLAY_EFFECTS, GAMEPLAY_LOOKS, SPECIAL_DEFAULTS } from '../../../common/live/sticker-board.ts';

/** The sources that the live pages suggest, by the query of their link, for the rooms of `fullState`. */
export const SOURCES: Record<string, readonly [width: number, height: number]> = {
  'view=scores': [500, 1324],
  'view=viewers': [500, 700],
  'view=sticker': [1084, 1000],
  'view=teams': [500, 360],
  'view=duel': [520, 330],
  'view=solo': [420, 340],
  'view=multipk': [560, 300],
  'view=tudo': [340, 2650],
  'view=tudo&part=chase': [282, 104],
  'view=giai&scene=card': [420, 200],
  'view=giai&scene=rank': [360, 2270],
  'view=giai&scene=announce': [420, 950],
  'view=profile': [552, 2400],
  'view=rank': [340, 1202],
  'view=tap&top=10': [340, 530],
  'view=group': [320, 926],
  'view=group&style=orbs': [640, 481],
  'view=timer': [420, 220],
  'view=counter': [480, 260],
  'view=goal': [480, 320],
  'view=lucky': [480, 300],
  'view=voting': [520, 360],
};

/**
 * Lengths, accents and an emoji vary on purpose of layout, and the order counts: tests expect
 * person 1 to be Thảo My, person 2 Đặng Thị Quỳnh Hương and person 3 Bảo Trân.
 */
const NAMES = ['Nguyễn Hoàng Phương Uyên', 'Thảo My', 'Đặng Thị Quỳnh Hương', 'Bảo Trân', 'Minh Tuấn 🌸', 'Bé Na'];
/**
 * Seven colours against six names: the same pair of both comes back only after 42 people, so the
 * 24 dancers all differ in name or colour.
 */
const COLORS = ['#ff5c9a', '#8b6cff', '#22b8cf', '#ff8a3d', '#36c275', '#f5c400', '#e5484d'];

/**
 * The index given to `make` starts at 0, and a count of 0 gives an empty list, which is how a room
 * without gifts comes about.
 */
const times = <Item>(count: number, make: (index: number) => Item) => Array.from({ length: count }, (_, i) => make(i));
/**
 * Starts over at the end of the list, so index 7 of six names takes the second. The list must not
 * be empty: the remainder would be NaN and the cast would hide an undefined item.
 */
const pick = <Item>(items: readonly Item[], index: number) => items[index % items.length] as Item;

/**
 * The plate's text area starts at 30, 25 and measures 240 × 60, which leaves 30 at both sides and
 * 25 above and below on a plate of 300 × 110. Several cards share this one object, so a variant
 * has to be a copy, as with `{ ...FRAME, plate: null }`.
 */
export const FRAME: CardFrameView = {
  url: 'skin/khung/frame.png',
  size: [240, 240],
  avatar: [120, 112, 150],
  color: '#ffe9a6',
  nameBox: { bg: '#3a0a1c', border: '#ffc83d' },
  plate: { url: 'skin/khung/plate.png', size: [300, 110], text: [30, 25, 240, 60] },
  reference: false,
};

/** The nth gift of a storm: whose turn it is to get it, its points, and whether it orders a performance. */
export type Storm = (nth: number) => { turn: number; points: number; isSpecial: boolean };

/**
 * As TikTok's rooms send them: nearly all gifts are worth one diamond, and come twice in a row on average. It has more
 * big gifts than they, and no favourite: all get theirs in turn.
 */
export const LIVE_STORM: Storm = (nth) => {
  // `nth` counts from 1, so gifts 10, 20 and 30 are the big ones. Ten gifts in a row bring 9 × 1 +
  // 50 = 59 points.
  const isBig = nth % 10 === 0;
  // Halving puts two neighbours into one turn: gifts 1 to 5 have the turns 0, 1, 1, 2, 2. Only the
  // big ones order a performance.
  return { turn: nth >> 1, points: isBig ? 50 : 1, isSpecial: isBig };
};

/** Every gift orders a performance and goes to somebody else, who then overtakes up to half of the board. */
export const WORST_STORM: Storm = (nth) => ({ turn: nth, points: 50, isSpecial: true });

/** A room in which every widget is at its fullest, after so many gifts. `top`: about the highest figure. */
export function fullState(now: number, gifts = 0, top = 90_000_000, storm = WORST_STORM) {
  // Passes 1 for the first gift, not 0, as a storm that tests `nth % 10` would otherwise begin
  // with a big one. The list for 400 gifts begins with the same entries as that for 100, so scores
  // can only grow from one state to a later one.
  const sent = times(gifts, (index) => storm(index + 1));
  // The counts of the performances below are made from these alone: under `WORST_STORM` that is
  // the whole list, under `LIVE_STORM` a tenth of it.
  const special = sent.filter(({ isSpecial }) => isSpecial);
  // Starts from a third of the one before, then adds the gifts whose turn falls to this index.
  // With a top of 9000 the starts are 9000, 3000, 1000, 333. Among 24, index 1 gets the turns 17,
  // 41 and so on, as 17 + 7 = 24. The factor 7 shares no divisor with the board sizes used here,
  // so a gift goes to exactly one row of a board; a board of 7 or 14 would break that.
  const scoreOf = (index: number, among: number, counted = sent) =>
    counted
      .filter(({ turn }) => (turn + index * 7) % among === 0)
      .reduce((sum, { points }) => sum + points, Math.floor(top / 3 ** Math.min(index, 20)));
  // The id and the picture addresses are unique to the index, while name and colour repeat.
  // Anything that has to tell people apart must therefore go by id.
  const person = (index: number) => ({
    id: `d${index}`,
    name: pick(NAMES, index),
    color: pick(COLORS, index),
    icon: `icon/${index}`,
    avatar: `avatar/d/${index}`,
  });
  // The code is one higher than the index, so d2 wears SBD 3. It belongs to the person and stays
  // when gifts change their place in the ranking.
  const contestant = (index: number) => ({
    ...person(index),
    code: `SBD ${index + 1}`,
    team: 'Sài Gòn',
    dancerId: null,
  });
  // The mark `now` is set before sorting, so it stays with d2 wherever that row lands, whereas
  // `place` is given after sorting and runs from 1 to 50. Equal scores keep the order of their
  // indices, since the sort is stable.
  const ranking = times(50, (index) => ({ ...contestant(index), score: scoreOf(index, 50), now: index === 2 }))
    .sort((a, b) => b.score - a.score)
    .map((row, index) => ({ ...row, place: index + 1, total: row.score, best: row.score, turns: 1, going: true }));
  // Left in the order of the index, not sorted by total: after many gifts the totals no longer
  // fall from first to last. `viewers` takes the first ten as they stand.
  const dancers = times(24, (index) => ({ ...person(index), total: scoreOf(index, 24) }));
  // Grows by one with each gift whatever its points, so it is not the sum of a board: 999 gifts on
  // a top of 3,400,000 give 3,400,999.
  const total = top + gifts;
  // A tenth above the top, so that a room without gifts is just short of it: 9900 for a top of
  // 9000. Rounding keeps it whole, as the product with 1.1 may carry a tiny fraction.
  const target = Math.round(top * 1.1);
  // The countdowns share this one moment, 95 seconds ahead, which reads as 1:35 or 01:35.
  const endsAt = now + 95_000;
  // Common to the free mode and the tournament, which each spread it and add what is their own,
  // such as the performer or the contestant. `chase` repeats the same total and goal, so a test
  // that changes `total` alone leaves the chase as it was.
  const turn = {
    number: 12,
    startedAt: now,
    endsAt,
    endedAt: null,
    total,
    target,
    reachedAt: null,
    result: null,
    chase: { kind: 'target', value: total, goal: target, place: 3, startPlace: 9 },
  } as const;
  // Twelve performances with mixed looks, effects and prices. Only those at 0, 5 and 10 have an
  // end and so a clock to show; the others leave `endsAt` null. Counts take the indices 6 to 17,
  // which begin low (90,000,000 / 729 is 123,456) and still cover all twelve turns once.
  const plays = times(12, (index) => ({
    giftId: String(100 + index),
    name: pick(['Cả nhóm xoay vòng', 'Nhảy đôi', 'Cưỡi sóng'], index),
    giftName: 'Hoa hồng',
    icon: `icon/${100 + index}`,
    diamonds: pick([34_999, 199, 20], index),
    credit: 'none' as const,
    show: 'both' as const,
    effect: pick(GAMEPLAY_EFFECTS, index),
    glow: index % 5 === 4 ? ('nhe' as const) : ('manh' as const),
    look: pick(GAMEPLAY_LOOKS, index),
    durationSec: 120,
    count: scoreOf(index + 6, 12, special),
    lastAt: now,
    endsAt: index % 5 === 0 ? endsAt : null,
  }));
  // The seventh winner has the name of the first but another `userId`, and `at` rises with the
  // index, so the last in the list is the latest.
  const winners = times(7, (index) => ({ userId: `u${index}`, name: pick(NAMES, index), diamonds: 1, at: index }));
  // Six equal steps up to the target. For 9900 they are 1650, 3300, 4950, 6600, 8250 and 9900, so
  // a total of 9000 lies past the fifth, which agrees with `stageIndex: 4` and a `nextTarget` of
  // the whole target.
  const stages = times(6, (index) => ({
    name: `Ngôi sao ${index + 1}`,
    target: Math.round((target * (index + 1)) / 6),
  }));
  // The percentage is written out, not computed: 9000 of 9900 is 90.9. It holds for a room without
  // gifts and stays the same when the total grows.
  const gauge = { value: total, target, percent: 90.9, reached: false };

  // Parts share their lists: `plays` serves the sticker board and the group gifts, `ranking` both
  // competitions. A test should spread a changed copy, not write into the state. The four teams
  // split the 24 dancers without a rest, d0 to d5 first. `satisfies` checks the shape yet keeps
  // the exact types, so tests can read parts that the general type may leave empty.
  return {
    dancers,
    viewers: dancers.slice(0, 10).map(({ name, total }) => ({ name, diamonds: total })),
    round: { id: 1, number: 3, mode: 'free', startedAt: now, endedAt: null, endsAt, durationSec: 120 },
    simulated: false,
    collecting: true,
    sticker: {
      columns: 7,
      scoreDisplay: 'score',
      decaySec: 0,
      tiles: dancers.map((one) => ({
        ...one,
        label: one.name,
        giftId: '1',
        giftName: 'Hoa',
        score: one.total,
        lastAt: now,
      })),
      plays,
      teams: {
        pkBar: true,
        columns: 2,
        list: times(4, (index) => ({
          ...person(index),
          name: `Đội ${pick(NAMES, index)}`,
          members: times(6, (member) => `d${index * 6 + member}`),
          score: scoreOf(index, 4),
        })),
      },
    },
    duel: {
      phase: 'bout',
      bout: 4,
      streak: 3,
      queue: 0,
      reviveAvailable: false,
      defender: person(0),
      challenger: person(1),
      votes: { defender: scoreOf(0, 2), challenger: scoreOf(1, 2) },
      winner: null,
      revive: null,
      endsAt,
      endedAt: null,
      points: [],
      tiePolicy: 'defender',
      pointMode: 'own',
    },
    solo: {
      phase: 'base',
      submode: 'stage',
      stages,
      feverEnabled: true,
      performer: person(0),
      base: { score: total, endsAt, endedAt: null },
      fever: null,
      total,
      stageIndex: 4,
      stageName: 'Nữ hoàng sân khấu',
      nextTarget: target,
      finalReached: false,
      feverAvailable: false,
    },
    multipk: {
      phase: 'pk',
      number: 2,
      endsAt,
      endedAt: null,
      fog: false,
      showParticipants: true,
      slots: times(5, (index) => ({ ...person(index), votes: scoreOf(index, 5), participants: 1200 >> (2 * index) })),
      leaderId: 'd0',
      winnerId: null,
    },
    tudo: {
      phase: 'turn',
      turns: 50,
      rank: 'sum',
      showScores: true,
      rows: 50,
      turn: { ...turn, performer: person(2), onReach: 'continue' },
      next: person(3),
      ranking,
    },
    giai: {
      name: 'Giải nhảy mùa xuân',
      phase: 'turn',
      scene: 'card',
      rows: 50,
      showScores: true,
      cutLine: true,
      stages: ['Vòng loại', 'Bán kết'].map((name, index) => ({
        id: name,
        name,
        kind: 'tung',
        done: false,
        now: index === 0,
      })),
      stage: {
        index: 0,
        count: 2,
        id: 's1',
        name: 'Vòng loại',
        kind: 'tung',
        title: 'VÒNG LOẠI',
        turnSec: 120,
        target,
        advance: 'top',
        n: 6,
        min: 0,
      },
      turn: { ...turn, of: 50, contestant: contestant(2) },
      next: null,
      queue: [],
      ranking,
      going: 6,
      ties: [],
      advanced: times(24, contestant),
    },
    extras: {
      timer: {
        status: 'running',
        label: 'Thử thách nhảy liên tục không nghỉ tối nay',
        totalSec: 120,
        remainingMs: 95_000,
        endsAt,
      },
      giftCounter: {
        ...gauge,
        title: 'Một nghìn bông hồng',
        unit: 'diamonds',
        gifts: times(10, (index) => ({
          giftId: String(index),
          name: 'Hoa',
          count: scoreOf(index + 6, 10),
          diamonds: 1,
        })),
      },
      goal: {
        title: 'Mục tiêu tối nay',
        items: [
          { ...gauge, key: 'diamonds', label: 'Kim cương' },
          { ...gauge, key: 'likes', label: 'Tim', target: top, percent: 100, reached: true },
          { ...gauge, key: 'follows', label: 'Theo dõi', value: 312, target: 500, percent: 62.4 },
          { ...gauge, key: 'shares', label: 'Chia sẻ', value: 0, target: 200, percent: 0 },
        ],
      },
      luckyDraw: { title: 'Quay số may mắn', winners, last: winners.at(-1) ?? null, candidates: 90 },
      voting: {
        title: 'Bài nhảy kế tiếp',
        active: true,
        startedAt: now,
        endedAt: null,
        total,
        options: times(8, (index) => ({
          id: String(index),
          keyword: String(index + 1),
          label: pick(NAMES, index),
          votes: scoreOf(index + 4, 8),
          percent: Math.round(666 / 3 ** index) / 10,
          leading: index === 0,
        })),
      },
      interactions: { likes: 0, follows: 0, shares: 0, comments: 0 },
      likers: dancers.slice(0, 20).map(({ id, name, total }) => ({ userId: id, name, likes: total })),
      profileBorder: {
        cards: dancers.map(({ id, name, color, avatar }, index) => ({
          id,
          label: id,
          visible: true,
          layout: index % 4 === 3 ? 'doc' : 'ngang',
          text: pick(['MVP tuần', 'Cảm ơn cả nhà đã thả tim cho em tối nay', 'Top 1\nNữ hoàng'], index),
          name,
          frame: pick([FRAME, FRAME, { ...FRAME, plate: null }, FRAME, null], index),
          avatar: { url: avatar, letter: name.slice(0, 1), color },
          gifts: times(index % 7, (gift) => ({ giftId: String(gift), name: 'Hoa', icon: `icon/${gift}` })),
        })),
      },
      groupGifts: plays,
      special: SPECIAL_DEFAULTS,
    },
    hide: { ...AUTO_HIDE_DEFAULTS, perform: false, mode: null, manual: null },
    skins: { solo: null },
  } satisfies OverlayState;
}

/** A pack of two tiers with a score bar, its tip and a Fever bar, and so many ornaments in each state. */
export function soloPack(id = 'pack', ornaments = 0): SoloSkinView {
  // Gives a pair of name and layer, ready for `Object.fromEntries`. The box covers the whole
  // picture unless `more`, spread last, replaces it, as the bar does with 20, 0, 340, 30 inside
  // its 380 × 30.
  const layer = (name: string, at: LayerView['at'], size: LayerView['size'], more?: Partial<LayerView>) =>
    [
      name,
      { url: `skin/${id}/${name}`, at, size, dir: 'ltr', anchor: 'start', box: [0, 0, ...size], ...more },
    ] as const;
  // The size follows from the height, so a slot 44 high gets 30.8. `more` comes last and may
  // replace any of the defaults.
  const slot = (x: number, y: number, w: number, h: number, more?: Partial<Slot>): Slot => ({
    ...{ x, y, w, h, size: h * 0.7, color: '#fff', minScale: 0.7 },
    ...more,
  });
  // Steps 9 to the right each time and cycles through three heights, so number 4 sits at 36, 20
  // and overlaps its neighbours.
  const stars = times(ornaments, (index) => layer(`star${index}`, [index * 9, 20 * (index % 3)], [40, 40]));
  // Both tiers list these names after their own full-size layer. Taking the names from the pairs
  // keeps them equal to the keys in `layers`.
  const common = ['bar', 'tip', ...stars.map(([name]) => name)];
  // The names in `states` and in `follow` have to be keys of `layers`, so renaming a layer means
  // changing them too. `fuse` has the place and box of `bar` but is anchored at the end, and it
  // appears only in the fever state, where the bar does not.
  return {
    id,
    version: 1,
    name: id,
    reference: 0,
    canvas: [600, 300],
    tiers: 2,
    layers: Object.fromEntries([
      layer('low', [0, 0], [600, 300]),
      layer('high', [0, 0], [600, 300]),
      layer('fire', [0, 0], [600, 300]),
      layer('bar', [180, 200], [380, 30], { clip: 'score', box: [20, 0, 340, 30] }),
      layer('tip', [0, 195], [40, 40], { follow: 'bar' }),
      layer('fuse', [180, 200], [380, 30], { clip: 'fever', anchor: 'end', box: [20, 0, 340, 30] }),
      ...stars,
    ]),
    states: { t1: ['low', ...common], t2: ['high', ...common], fever: ['fire', 'fuse'] },
    slots: {
      title: slot(200, 22, 200, 44, { color: '#ffe9a6' }),
      name: slot(200, 78, 220, 40, { align: 'left' }),
      level: slot(40, 226, 140, 30),
      score: slot(200, 120, 340, 76, { color: '#ffc83d', stroke: '6px #3a0a1c' }),
      goal: slot(200, 234, 340, 30),
      clock: slot(430, 78, 110, 40, { align: 'right' }),
      avatar: slot(45, 85, 130, 130),
      ready: slot(200, 266, 260, 26),
      bump: slot(400, 26, 150, 44, { color: '#ffe9a6', stroke: '#000' }),
      overflow: slot(30, 40, 160, 30),
    },
    stateSlots: { fever: { score: { color: '#fff' } } },
    hide: { done: ['goal'] },
    titleInArt: {},
  };
}
