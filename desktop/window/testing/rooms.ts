/*
 * Builds rooms, pads and assets for the tests of the window, from a single pad up to a full
 * library. The helpers fill in plain defaults and let the caller's fields win; the rooms are put
 * together from them. Assets are referred to by fixed ids, "a0" to "a3" and "music", which
 * `testAssets` lists, so a room and that list belong together. Each call makes new objects, which
 * lets a test change a room without touching another one.
 */
import type { ShownRoom } from '../../../common/bridge.ts';
import type { Asset } from '../../../common/room/library.ts';
import type { Dancer, DancerTrack, Pad } from '../../../common/room/room.ts';
import { GIFT_CATEGORY_ID, makeRoom } from '../../../common/room/room-rules.ts';
import { trackFromAsset } from '../model/dancer-tracks.ts';

/**
 * One name is far longer than the others, to show how the page copes with it; the titles below do
 * the same.
 */
const NAMES = [
  'Ngọc Anh',
  'Thảo My',
  'Bảo Trân',
  'Nguyễn Hoàng Phương Uyên (Bé Uyên Sài Gòn)',
  'Linh Chi',
  'Hà Vy',
  'Kim Ngân',
  'Mai Phương',
];
const TITLES = [
  'Đèn vàng',
  'Nhịp tim thành phố',
  'Cảm ơn anh chị đã tặng quà cho đội mình tối nay',
  'Lá rơi',
  'Mưa tháng sáu (bản nhanh)',
  'Đếm ngược 3 2 1',
];
const COLORS = ['#e5679b', '#8f7cf0', '#2fa9d8', '#37a877', '#e08a3c', '#c9596a', '#b39a2e', '#2989ed'];

/**
 * Starts over at the end of the list: index 7 of the six titles gives the second one. The list
 * must not be empty, nor the index negative.
 */
const pick = <Item>(items: readonly Item[], index: number): Item => items[index % items.length]!;

/**
 * Size and date are constant, so the same arguments give equal assets and tests can compare them
 * whole.
 */
export function testAsset(id: string, name: string, category: Asset['category'] = 'effect'): Asset {
  return { id, name, mime: 'audio/wav', size: 52_964, category, createdAt: '2026-01-01T00:00:00.000Z' };
}

/**
 * The color follows the slot unless `more` names one: slot 9 wraps round the eight colors to the
 * second. `more` replaces whole fields, so a `playback` in it must be complete.
 */
export function testPad(id: string, label: string, slot: number, more: Partial<Pad> = {}): Pad {
  const playback = { playbackRate: 1, trimStart: 0, trimEnd: null, fadeInMs: 0 };
  const look = { shortcut: '', color: pick(COLORS, slot), volume: 1 };
  return { id, label, assetId: 'a0', categoryId: 'default', slot, playback, ...look, ...more };
}

/**
 * Open and without a password by default; `more` comes last, which is how `lockedRoom` turns both
 * around.
 */
function shown(name: string, more: Partial<ShownRoom>): ShownRoom {
  return { ...makeRoom(name), access: { protected: false, version: 1 }, locked: false, ...more };
}

/** What a new PC starts with. */
export function sampleRoom(): ShownRoom {
  // Each label becomes a pad with its own asset: slot 0 gives "pad-1", which plays "a0" on
  // CommandOrControl+Alt+1.
  const labels = ['Mở màn · mẫu', 'Chuyển cảnh · mẫu', 'Thông báo · mẫu', 'Kết thúc · mẫu'];
  return shown('Phòng live 01', {
    id: 'sample',
    pads: labels.map((label, slot) =>
      testPad(`pad-${slot + 1}`, label, slot, {
        assetId: `a${slot}`,
        shortcut: `CommandOrControl+Alt+${slot + 1}`,
        color: pick(['#3dd6c6', '#729aff', '#ffcc71', '#f28fb8'], slot),
      }),
    ),
    playlist: ['music'],
  });
}

/** As much as a room may hold: 24 Dancers, 2000 tracks, 96 pads, half of them for gifts. */
export function fullRoom(): ShownRoom {
  // With a prefix, two of every three tracks get a shortcut: for "A", index 0 has none, index 1
  // has "A+2", index 2 has "A+3", and index 3 has none again. An empty prefix gives none at all.
  const tracks = (count: number, dancer: number, prefix: string, list: string): DancerTrack[] =>
    Array.from({ length: count }, (_, index) => ({
      ...trackFromAsset(testAsset(`a${index % 4}`, pick(TITLES, index)), `t${dancer}-${list}-${index}`),
      shortcut: prefix && index % 3 > 0 ? `${prefix}+${index + 1}` : '',
    }));
  // The counts add up to exactly 2000: 24 × 40 in `s15`, 8 × 23 + 16 × 22 in `s30`, 24 × 20 in
  // `s60` and 24 × 1 in `special`, so 960 + 536 + 480 + 24. Changing one of them breaks the total.
  // From the ninth Dancer on, names repeat with the index added, as in "Ngọc Anh 8".
  const dancers = Array.from({ length: 24 }, (_, index): Dancer => {
    // Runs from A to X, one letter for each of the 24.
    const prefix = String.fromCharCode(65 + index);
    return {
      id: `dancer-${index}`,
      name: index < NAMES.length ? pick(NAMES, index) : `${pick(NAMES, index)} ${index}`,
      color: pick(COLORS, index),
      avatar: '',
      prefix,
      hidden: false,
      pinned: false,
      icon: 'letter',
      lists: {
        s15: tracks(40, index, prefix, 's15'),
        s30: tracks(index < 8 ? 23 : 22, index, '', 's30'),
        s60: tracks(20, index, '', 's60'),
        special: tracks(1, index, '', 'special'),
      },
    };
  });
  // The slot starts again at 0 with the 49th pad, which is the first in the gift category, so both
  // categories are filled to their 48 slots. The first twelve pads take F1 to F12.
  const pads = Array.from({ length: 96 }, (_, index) =>
    testPad(`pad-${index + 1}`, pick(TITLES, index), index % 48, {
      assetId: `a${index % 4}`,
      categoryId: index < 48 ? 'default' : GIFT_CATEGORY_ID,
      shortcut: index < 12 ? `F${index + 1}` : '',
    }),
  );
  // "crowd" has 40 slots and no pads, so the room also shows an empty category beside the full
  // ones.
  return shown('Phòng TikTok 01 – Đội nhảy Hoàng Hôn Sài Gòn phát sóng mỗi tối', {
    id: 'full',
    categories: [
      { id: 'default', name: 'Hiệu ứng', slots: 48 },
      { id: 'crowd', name: 'Tiếng khán giả và tràng vỗ tay rất dài', slots: 40 },
      { id: GIFT_CATEGORY_ID, name: 'Hiệu ứng quà tặng', slots: 48 },
    ],
    pads,
    dancers,
    playlist: ['music'],
  });
}

/** A small evening: two Dancers at work and one who rests, with their letters A to C, and a board that they share. */
export function danceRoom(): ShownRoom {
  // Tracks here all play "a0" and differ only in id, label and shortcut.
  const track = (id: string, label: string, shortcut = ''): DancerTrack => ({
    ...trackFromAsset(testAsset('a0', label), id),
    shortcut,
  });
  const record = (id: string, name: string, more: Partial<Dancer>): Dancer => {
    const lists = { s15: [], s30: [], s60: [], special: [] };
    const look = { color: '#e5679b', avatar: '', prefix: '', hidden: false, pinned: false, icon: 'letter' } as const;
    return { id, name, ...look, lists, ...more };
  };
  const lists = (s15: DancerTrack[]) => ({ s15, s30: [], s60: [], special: [] });
  // Thirty tracks are made for each, but only "an" uses them all, with "an-0" in front, which
  // makes 31. "my" keeps three and "vy" one.
  const [an, my, vy] = ['an', 'my', 'vy'].map((id) =>
    Array.from({ length: 30 }, (_, index) => track(`${id}-${index + 1}`, `Bài ${index + 1}`)),
  );
  return shown('Phòng tối thứ bảy', {
    id: 'dance',
    dancers: [
      record('an', 'Ngọc Anh', { prefix: 'A', lists: lists([track('an-0', 'Đèn vàng', 'A+7'), ...an!]) }),
      record('my', 'Thảo My', { prefix: 'B', pinned: true, lists: lists(my!.slice(0, 3)) }),
      record('vy', 'Hà Vy', { prefix: 'C', hidden: true, lists: lists(vy!.slice(0, 1)) }),
      record('board', 'Nhạc nhóm', {
        kind: 'board',
        lists: lists([track('all-1', 'Mở màn', 'Ctrl+9'), track('all-2', 'Kết')]),
      }),
    ],
  });
}

/** A room with a password that this PC hasn't opened: nothing of it is told. */
export function lockedRoom(): ShownRoom {
  return shown('Phòng riêng', { id: 'locked', locked: true, access: { protected: true, version: 1 } });
}

/**
 * Five assets, the number that `FakeStudio` reports as ready in its local library.
 */
export function testAssets(): Asset[] {
  const effects = Array.from({ length: 4 }, (_, index) => testAsset(`a${index}`, `${pick(TITLES, index)}.wav`));
  return [...effects, testAsset('music', 'Giai điệu thử âm.wav', 'music')];
}
