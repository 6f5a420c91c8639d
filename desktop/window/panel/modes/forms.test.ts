/*
 * Checks the pure functions behind the mode pages: the way from stored settings to a form and back
 * to a patch, and the arithmetic of the sticker grid. The forms are built from the shared
 * defaults, and each test spreads its changes into a copy, so the tests share no altered state.
 * The error tests match part of the Vietnamese message, so a reworded message breaks them.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { DUEL_DEFAULTS, SOLO_DEFAULTS } from '../../../../common/live/game-settings.ts';
import { type CellReference, STICKER_DEFAULTS, TEAM_DEFAULTS } from '../../../../common/live/sticker-board.ts';
import { moveSticker, withSpareRow } from './cells.ts';
import { duelForm, duelPatch, soloPatch, stickerForm, stickerPatch, withNextStage, withTeamCount } from './forms.ts';

/**
 * The hidden dancer is still in the room: she keeps her place in an order and her label, but not
 * her team.
 */
const dancers = [{ id: 'an' }, { id: 'my', hidden: true }];
const sticker = stickerForm({ sticker: STICKER_DEFAULTS, teams: TEAM_DEFAULTS });
/**
 * `stickerPatch` returns a function that wants the config as it is at saving time; this is the
 * least it needs.
 */
const unlabelled = { sticker: STICKER_DEFAULTS };

test('a number behind a switch that is off is offered, but not saved', () => {
  const duel = duelForm(DUEL_DEFAULTS);
  assert.deepEqual([duel.reviveStreak, sticker.decaySec], [3, 30]);
  assert.deepEqual(duelPatch(duel, dancers), { duel: DUEL_DEFAULTS });
  assert.equal(duelPatch({ ...duel, reviveOn: true }, dancers).duel?.reviveStreak, 3);
  // With the switch off the typed 9999 is replaced by 0 before the range is checked, so it does
  // not throw.
  assert.equal(stickerPatch({ ...sticker, decaySec: 9999 }, dancers)(unlabelled).sticker?.decaySec, 0);
  assert.equal(stickerPatch({ ...sticker, decayOn: true }, dancers)(unlabelled).sticker?.decaySec, 30);
});

test('who has left the room is saved nowhere, and who is on break is in no team', () => {
  assert.deepEqual(duelPatch({ ...duelForm(DUEL_DEFAULTS), order: ['my', 'gone', 'an'] }, dancers).duel?.order, [
    'my',
    'an',
  ]);
  // Each id covers one case: `an` has a typed label and a team, `my` is hidden, and `gone` is no
  // longer among the dancers.
  const form = { ...sticker, typedLabels: { an: ' Sao ' }, assign: { an: 't2', my: 't1', gone: 't1' } };
  const patch = stickerPatch(form, dancers)({ sticker: { labels: { an: 'Cũ', my: 'Trăng', gone: 'Mây' } } });
  // The typed label wins over the saved one and is trimmed, while `my` keeps hers because nothing
  // was typed for it.
  assert.deepEqual(patch.sticker?.labels, { an: 'Sao', my: 'Trăng' });
  assert.deepEqual(patch.teams?.assign, { an: 't2' });
});

test('the page refuses a decay out of range, and a team or a level without a name', () => {
  const teams = sticker.teams.map((team) => ({ ...team, name: ' ' }));
  // The error comes from the first call, before any config is given, so the MC learns of it at
  // once.
  assert.throws(() => stickerPatch({ ...sticker, decayOn: true, decaySec: 3601 }, dancers), /suy giảm/);
  assert.throws(() => stickerPatch({ ...sticker, teamsOn: true, teams }, dancers), /từng đội/);
  // Blank team names are refused only while teams are switched on.
  assert.doesNotThrow(() => stickerPatch({ ...sticker, teams }, dancers));
  assert.throws(() => soloPatch({ ...SOLO_DEFAULTS, stages: [{ name: ' ', target: 1 }] }), /từng mức/);
});

test('a level that is added never takes a name that another has', () => {
  // The count starts at 4 for three levels, finds Lv4 taken and goes on to Lv5. The target is the
  // last one plus 1000.
  const levels = ['Lv1', 'Lv3 ', 'Lv4'].map((name) => ({ name, target: 5 }));
  assert.deepEqual(withNextStage(levels).at(-1), { name: 'Lv5', target: 1005 });
  assert.equal(withNextStage(levels.slice(0, 1)).at(-1)?.name, 'Lv2');
});

test('another number of teams keeps the names, and the members and columns that still fit', () => {
  const named = { ...sticker, teams: sticker.teams.map((team) => ({ ...team, name: 'Lửa' })), teamColumns: 4 };
  // Four columns do not fit three teams, so the choice falls back to 0, which is automatic.
  const three = { ...named, ...withTeamCount(named, 3) };
  assert.deepEqual([three.teams.map(({ name }) => name), three.teamColumns], [['Lửa', 'Lửa', 'Đội 3'], 0]);
  const two = withTeamCount({ ...three, teamColumns: 3, assign: { an: 't3', my: 't1' } }, 2);
  assert.deepEqual([two.teams?.length, two.teamColumns, two.assign], [2, 3, { my: 't1' }]);
});

test('the grid has whole rows and a spare one, within 64 cells', () => {
  const drawn = (cells: number, columns: number) => withSpareRow(Array(cells).fill(''), columns).length;
  // Six cells in rows of four need two rows, plus the spare one: 12. For 64 cells in rows of five
  // that would be 70, cut to 64.
  assert.deepEqual([drawn(6, 6), drawn(6, 4), drawn(0, 3), drawn(64, 5)], [12, 12, 6, 64]);
});

test('a sticker swaps places, leaves a gap, and comes in from beyond the last cell', () => {
  const cells: CellReference[] = ['d:an', 'g:1', 'd:my'];
  assert.deepEqual(moveSticker(cells, 'd:an', 2), ['d:my', 'g:1', 'd:an']);
  // Cell 4 is past the end of the list, so nothing comes back in exchange and cell 1 is left
  // empty.
  assert.deepEqual(moveSticker(cells, 'g:1', 4), ['d:an', '', 'd:my', '', 'g:1']);
  assert.deepEqual(moveSticker(['', 'd:an'], 'd:an', 0), ['d:an']);
  // `d:my` stands at index 64, the first one outside the 64 cells. Moved to cell 1 she enters the
  // layout; `d:vy` at 65 stays out of it.
  const overfull: CellReference[] = ['d:an', ...Array(63).fill(''), 'd:my', 'd:vy'];
  assert.deepEqual(moveSticker(overfull, 'd:my', 1), ['d:an', 'd:my']);
});
