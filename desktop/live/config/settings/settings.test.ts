/*
 * Tests the settings checkers of this folder through their exported functions, without a room or
 * stored data. The first test is a table of bad changes and the exact sentence that each is
 * refused with; the others look at what a good change does to the settings that stand, to ids and
 * to texts. Where a call gives no standing settings, the change is laid over the defaults, so
 * several expected numbers depend on those defaults and have to move with them.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { normalizeAutoHide } from './auto-hide.ts';
import { normalizeExtras } from './extras.ts';
import { normalizeDuel, normalizeMultiPk, normalizeSolo, normalizeTudo } from './games.ts';
import { normalizeGiai } from './giai.ts';
import { normalizeGiftMusic, savedGiftMusic } from './gift-music.ts';
import { normalizeReceivers, normalizeRoster, normalizeWidgetPictures } from './people.ts';
import { normalizeGameplay, normalizeLayout, normalizeSpecial, normalizeSticker, normalizeTeams } from './sticker.ts';

test('a change is refused with the sentence of its first fault', () => {
  const level = (name: string, target: number) => ({ name, target });
  // Valid on its own, so that in the rows that add a frame or an avatar to it the refusal comes
  // from that field. Used twice in one list, it gives the repeated id.
  const card = { id: 'abcd1234' };
  // The ids all differ, so a list that is one too long is refused for its length and not for a
  // repeat.
  const many = (count: number) => Array.from({ length: count }, (_, index) => `d${index}`);
  // Rows with two faults pin down the order of the checks: a repeated id in `order` is reported
  // before the unknown tiePolicy beside it. Others sit just past a limit, such as a reviveSec of 4
  // or 41 letters in a name. { mid: 400 } is a fault only because the default bigMin is 500.
  const refusals: [check: (change: unknown) => unknown, change: unknown, message: string][] = [
    [normalizeDuel, [], 'Cấu hình Duel không hợp lệ.'],
    [normalizeDuel, { order: ['lan', 'lan'], tiePolicy: 'x' }, 'Thứ tự Duel không hợp lệ.'],
    [normalizeDuel, { tiePolicy: 'x', boutSec: -1 }, 'Cách phân xử hòa không hợp lệ.'],
    [normalizeDuel, { reviveSec: 4 }, 'Thời gian hồi sinh phải từ 5 đến 600 giây.'],
    [normalizeSolo, { stages: [] }, 'Solo cần từ 1 đến 6 mức.'],
    [normalizeSolo, { stages: [level('A', 5), level(' A ', 9)] }, 'Tên các mức Solo không được trùng.'],
    [normalizeSolo, { stages: [level('A', 5), level('B', 5)] }, 'Điểm mục tiêu các mức phải là số dương, tăng dần.'],
    [normalizeSolo, { stages: [null] }, 'Tên mức Solo từ 1 đến 20 ký tự.'],
    [normalizeSolo, { skin: 'custom' }, 'Bộ hình Solo không hợp lệ.'],
    [normalizeMultiPk, { slots: 6 }, 'Multi-PK có từ 3 đến 5 vị trí.'],
    [normalizeTudo, { order: ['có dấu'] }, 'Thứ tự lên sân không hợp lệ.'],
    [normalizeTudo, { target: 0 }, 'Điểm mục tiêu phải là số nguyên dương.'],
    [normalizeSticker, { columns: 9 }, 'Số cột Sticker phải từ 2 đến 8.'],
    [normalizeSticker, { labels: { lan: 'x'.repeat(41) } }, 'Nhãn Sticker không hợp lệ.'],
    [normalizeLayout, ['d:lan', 'd:lan'], 'Bố cục lưới Sticker không hợp lệ.'],
    [normalizeLayout, many(65).map((id) => `d:${id}`), 'Bố cục lưới Sticker không hợp lệ.'],
    [normalizeGameplay, [{ giftId: 1 }, { giftId: '1' }], 'Quà đặc biệt không hợp lệ hoặc bị trùng.'],
    [normalizeGameplay, many(13).map((giftId) => ({ giftId })), 'Tối đa 12 quà đặc biệt.'],
    [normalizeSpecial, { color: 'red' }, 'Màu chữ widget Quà đặc biệt không hợp lệ.'],
    [normalizeTeams, { list: [{ name: 'A' }] }, 'Chế độ đội cần từ 2 đến 4 đội.'],
    [normalizeRoster, many(25).map((id) => ({ id, name: id })), 'Danh sách Dancer không hợp lệ.'],
    [normalizeReceivers, { 1: { dancerId: 'lan' }, 2: { dancerId: 'lan' } }, 'Mỗi Dancer chỉ gắn với một idol.'],
    [normalizeWidgetPictures, { lan: { source: 'upload' } }, 'Ảnh trên widget của Dancer không hợp lệ.'],
    [normalizeAutoHide, { fadeMs: 3001 }, 'Thời gian mờ đi (ms) phải từ 0 đến 3000.'],
    [normalizeAutoHide, { widgets: { rank: { style: 'up' } } }, 'Kiểu ẩn không hợp lệ.'],
    [normalizeAutoHide, { modes: { duel: 1 } }, 'Cài đặt thể thức không hợp lệ.'],
    [normalizeExtras, { giftCounter: { giftIds: ['a b'] } }, 'Danh sách quà của bộ đếm không hợp lệ.'],
    [
      normalizeExtras,
      { voting: { options: [{ keyword: 'A' }, { keyword: 'a' }] } },
      'Từ khóa bình chọn không được trùng.',
    ],
    [normalizeExtras, { profileBorder: { cards: [card, card] } }, 'Mã thẻ hồ sơ bị trùng.'],
    [
      normalizeExtras,
      { profileBorder: { cards: [{ ...card, frame: 'custom/a' }] } },
      'Khung của thẻ hồ sơ không hợp lệ.',
    ],
    [
      normalizeExtras,
      { profileBorder: { cards: [{ ...card, avatar: { source: 'auto' } }] } },
      'Ảnh của thẻ hồ sơ không hợp lệ.',
    ],
    [normalizeGiftMusic, { mid: 400 }, 'Ba mức quà lớn phải tăng dần.'],
    [normalizeGiftMusic, { bigMin: 20, minDiamonds: 30 }, 'Mức tối thiểu phát nhạc 15s phải từ 0 đến mức quà lớn.'],
    [normalizeGiftMusic, { bigPads: ['a', 'b'] }, 'Tiếng hiệu ứng quà lớn không hợp lệ.'],
    [normalizeGiai, { contestants: [{ name: 'x'.repeat(41) }] }, 'Tên thí sinh thứ 1 tối đa 40 ký tự.'],
    [normalizeGiai, { contestants: [{ name: ' '.repeat(90) }] }, 'Tên thí sinh thứ 1 không hợp lệ.'],
    [normalizeGiai, { contestants: [{ name: 'An', seed: 'x' }] }, 'Điểm đầu vào của An không hợp lệ.'],
    [normalizeGiai, { contestants: ['An', 'Bình'].map((name) => ({ name, code: '7' })) }, 'Mã thí sinh bị trùng: 7.'],
    [normalizeGiai, { stages: [{ name: 'Một', n: 0 }] }, 'Chặng Một: số người đi tiếp phải là số nguyên từ 1 đến 200.'],
    [normalizeGiai, { stages: [{ name: 'Một', tie: 'x' }] }, 'Chặng Một: cách xử lý bằng điểm không hợp lệ.'],
  ];
  // The message has to match in full, so a reworded sentence in a checker needs the same change
  // here. The last argument names the row when nothing is thrown.
  for (const [check, change, message] of refusals) assert.throws(() => check(change), { message }, message);
});

test('a change names what it changes, and nothing else moves', () => {
  // The inner call makes the settings that stand. An undefined tiePolicy counts as not named, so
  // 'defender' stays and isn't refused.
  const duel = normalizeDuel({ boutSec: 90, tiePolicy: undefined }, normalizeDuel({ order: ['lan'], reviveStreak: 3 }));
  assert.deepEqual([duel.boutSec, duel.tiePolicy, duel.order, duel.reviveStreak], [90, 'defender', ['lan'], 3]);
  // The text '2.4' is read as a number and rounded to 2. Naming just the style of one widget
  // leaves its two flags on.
  const hide = normalizeAutoHide({ afterSec: '2.4', widgets: { rank: { style: 'corner' } } });
  assert.deepEqual([hide.afterSec, hide.widgets.rank], [2, { perform: true, mode: true, style: 'corner' }]);
  // The timer is merged field by field: the new label is trimmed, and the 60 seconds stay although
  // the change doesn't mention them.
  const extras = normalizeExtras({ timer: { label: ' Nghỉ ' } }, normalizeExtras({ timer: { durationSec: 60 } }));
  assert.deepEqual(extras.timer, { label: 'Nghỉ', durationSec: 60, showLabel: true });
  // A list that the change doesn't name stays whole; naming `contestants` would replace it.
  const giai = normalizeGiai({ rows: 5 }, normalizeGiai({ contestants: [{ name: 'An' }], cut: false }));
  assert.deepEqual([giai.rows, giai.cut, giai.contestants.length], [5, false, 1]);
});

test('the levels of big gifts rise, and the lowest price for music follows them down', () => {
  const levels = ({ minDiamonds, bigMin, mid, top }: ReturnType<typeof savedGiftMusic>) => [
    minDiamonds,
    bigMin,
    mid,
    top,
  ];
  // The default minDiamonds of 10 is already below the new bigMin of 20, so it doesn't move.
  assert.deepEqual(levels(normalizeGiftMusic({ bigMin: 20 })), [10, 20, 5000, 10001]);
  // Here 100 stands, which is fine under the default bigMin of 500 but not under 20, so it comes
  // down to 20 without a refusal.
  assert.deepEqual(
    levels(normalizeGiftMusic({ bigMin: 20 }, normalizeGiftMusic({ minDiamonds: 100 }))),
    [20, 20, 5000, 10001],
  );
  // Very high levels, one apart, have to come back from storage unchanged. A lower limit in
  // savedGiftMusic than in normalizeGiftMusic would show up here.
  const highest = normalizeGiftMusic({ bigMin: 999_999, mid: 1_000_000, top: 1_000_001 });
  assert.deepEqual(savedGiftMusic(highest), highest);
  // Nothing stored gives the defaults. A bigMin of 6000 passes the default mid and lifts it to
  // 6001, while the top of 10001 is still high enough; 20000 lifts both. The unreadable `lock` in
  // the last row must not disturb the levels.
  const read: [stored: unknown, levels: number[]][] = [
    [null, [10, 500, 5000, 10001]],
    [{ bigMin: 6000 }, [10, 6000, 6001, 10001]],
    [{ bigMin: 20_000, lock: 'yes' }, [10, 20_000, 20_001, 20_002]],
  ];
  for (const [stored, expected] of read) assert.deepEqual(levels(savedGiftMusic(stored)), expected);
});

test('teams keep a choice of columns only while it fits', () => {
  const teams = (count: number) => Array.from({ length: count }, (_, index) => ({ name: ` Đội ${index} ` }));
  // There is no ninth team, so the assignment of mai is dropped while that of lan stays. The names
  // count from 0, which makes 'Đội 2' the third team.
  const three = normalizeTeams({ list: teams(3), columns: 3, assign: { lan: 't3', mai: 't9' } });
  assert.deepEqual([three.columns, three.assign, three.list[2]?.name], [3, { lan: 't3' }, 'Đội 2']);
  // The 3 columns that stand don't fit four teams, and fall back to 0 without a refusal because
  // this change didn't ask for them.
  assert.equal(normalizeTeams({ list: teams(4) }, three).columns, 0);
  // The same 3 is refused when the change itself names it.
  assert.throws(() => normalizeTeams({ list: teams(4), columns: 3 }, three), {
    message: 'Với 4 đội, mỗi đội tối đa 2 cột.',
  });
});

test('contestants and stages keep their ids; new ones get the first that nobody has had', () => {
  // The repeated c2 and the two absent ids go through giveIds(), and the name with surplus blanks
  // through words().
  const contestants = [{ id: 'c2' }, {}, { id: 'c2' }, {}].map((given) => ({ ...given, name: ' Lê   An ' }));
  const giai = normalizeGiai({ contestants, stages: [{ name: 'Chung kết', kind: 'nghi' }] });
  assert.deepEqual(
    giai.contestants.map(({ id, name }) => [id, name]),
    ['c2', 'c1', 'c3', 'c4'].map((id) => [id, 'Lê An']),
  );
  // Without a team the colour goes by place: the fourth contestant, index 3, gets the fourth
  // colour of the palette.
  assert.equal(giai.contestants[3]?.color, '#f2a516');
  // Fields that the new stage leaves out come from the stage defaults, as the 120 seconds do.
  assert.deepEqual([giai.stages[0]?.id, giai.stages[0]?.kind, giai.stages[0]?.turnSec], ['s1', 'nghi', 120]);
  // Both contestants are first in their own list, so the difference in colour can come only from
  // the team. The two names differ by one in their last character, and so land on neighbouring
  // colours of the palette.
  const colors = ['Đội A', 'Đội B'].map(
    (team) => normalizeGiai({ contestants: [{ name: 'An', team }] }).contestants[0],
  );
  assert.deepEqual(
    colors.map((contestant) => contestant?.color),
    ['#1d4ed8', '#0f766e'],
  );
});

test('the text of a profile card has two lines of 40 characters in all', () => {
  const read = (text: string) =>
    normalizeExtras({ profileBorder: { cards: [{ id: 'abcd1234', text }] } }).profileBorder.cards[0]?.text;
  // Both kinds of line end split the text, and what follows the first line is joined by a blank.
  assert.equal(read(' Một \r\n hai \r ba '), 'Một\nhai ba');
  // The 38 letters and the line break make 39, which leaves room for one letter of the second
  // line.
  assert.equal(read(`${'x'.repeat(38)}\nhai`), `${'x'.repeat(38)}\nh`);
});
