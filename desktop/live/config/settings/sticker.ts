/*
 * Checks the settings of the Sticker board, its special gifts, their widget and the teams.
 * `normalizeSticker`, `normalizeSpecial` and `normalizeTeams` lay a change over the current
 * settings, check the merged fields and build a new object from the known ones, so other keys drop
 * out. A value that can't be accepted ends in `refuse`, which doesn't return. `savedGameplay`
 * reads a stored list by the opposite rule: it puts a default in place of a bad field and leaves
 * out entries without a usable id, so old data doesn't stop the program.
 */
import { isGiftId } from '../../../../common/live/ids.ts';
import {
  type CellReference,
  GAMEPLAY_CREDITS,
  GAMEPLAY_EFFECTS,
  GAMEPLAY_GLOWS,
  GAMEPLAY_LOOKS,
  GAMEPLAY_MAX,
  GAMEPLAY_SHOWS,
  type GameplayGift,
  SPECIAL_DEFAULTS,
  type SpecialSettings,
  STICKER_CELLS,
  STICKER_DEFAULTS,
  STICKER_RANGES,
  STICKER_TEXTS,
  type StickerSettings,
  TEAM_COLORS,
  TEAM_DEFAULTS,
  TEAM_MAX_COLUMNS,
  type TeamSettings,
} from '../../../../common/live/sticker-board.ts';
import { isHexColor, isRecord, isWhole } from '../../../../common/record-checks.ts';
import { flag, isText, layOver, oneOf, refuse, text, whole } from '../../checks.ts';

/**
 * The checks run on the merged settings and not on the change alone, so a current value outside
 * its range is refused even when the change doesn't mention it.
 */
export function normalizeSticker(change: unknown, current = STICKER_DEFAULTS): StickerSettings {
  const sticker = layOver(change, current, 'Cấu hình Sticker Dance không hợp lệ.');
  return {
    layout: normalizeLayout(sticker.layout),
    columns: whole(sticker.columns, ...STICKER_RANGES.columns, 'Số cột Sticker phải từ 2 đến 8.'),
    scoreDisplay: oneOf(sticker.scoreDisplay, ['score', 'count'], 'Kiểu hiện điểm Sticker không hợp lệ.'),
    decaySec: whole(sticker.decaySec, ...STICKER_RANGES.decaySec, 'Thời gian suy giảm phải từ 0 đến 3600 giây.'),
    labels: checkLabels(sticker.labels),
  };
}

/** The cells of an arranged grid, without the empty ones at its end. */
export function normalizeLayout(value: unknown): CellReference[] {
  const refusal = 'Bố cục lưới Sticker không hợp lệ.';
  // A shorter list is fine, as the cells that are missing at its end count as empty.
  if (!Array.isArray(value) || value.length > STICKER_CELLS) refuse(refusal);
  const cells = value.map((cell: unknown) => {
    // An empty cell may come in as null. From here on it is an empty string, which the filter and
    // the trimming below rely on.
    const reference = cell ?? '';
    return isCellReference(reference) ? reference : refuse(refusal);
  });
  // Empty cells may repeat, but a Dancer or a gift has one place: `['d:a', '', 'd:a']` has two
  // filled cells and one distinct reference, and is refused.
  const used = cells.filter(Boolean);
  if (new Set(used).size < used.length) refuse(refusal);
  // Empty cells before the last filled one stay, because the index is the place in the grid: `['',
  // 'd:a', '', '']` becomes `['', 'd:a']`. With no filled cell the index is -1, and the slice is
  // empty.
  return cells.slice(0, cells.findLastIndex(Boolean) + 1);
}

/**
 * Accepts an empty cell, `d:` with a non-empty id, or `g:` with a gift id. The prefix is part of
 * the value, so equal ids of both kinds remain two different references.
 */
function isCellReference(value: unknown): value is CellReference {
  if (typeof value !== 'string') return false;
  // Cut before the prefix is known, but used only after one of the two has matched.
  const id = value.slice(2);
  return (
    value === '' || (value.startsWith('d:') ? isText(id, 80) && id !== '' : value.startsWith('g:') && isGiftId(id))
  );
}

function checkLabels(value: unknown): Record<string, string> {
  const refusal = 'Nhãn Sticker không hợp lệ.';
  const labels = isRecord(value) ? Object.entries(value) : refuse(refusal);
  // Counts the entries as they came in, blank labels included.
  if (labels.length > 24) refuse(refusal);
  const checked = labels.map(([dancerId, label]): [string, string] => {
    if (!isText(dancerId, 80)) refuse(refusal);
    return [dancerId, text(label, STICKER_TEXTS.label, refusal).trim()];
  });
  // A label of spaces alone is empty after the trim and drops out, so blanking a label removes it.
  return Object.fromEntries(checked.filter(([, label]) => label));
}

/** Checks a new list of the gifts that order a performance. What an entry leaves out of its look stays as it was. */
export function normalizeGameplay(value: unknown, current: readonly GameplayGift[] = []): GameplayGift[] {
  if (!Array.isArray(value) || value.length > GAMEPLAY_MAX) refuse(`Tối đa ${GAMEPLAY_MAX} quà đặc biệt.`);
  // The ids met so far in the new list.
  const ids = new Set<string>();
  return value.map((entry: unknown) => {
    // A number is taken as its digits, so 5655 and '5655' are the same gift and count as a
    // duplicate. An entry that is no record gives false here, which fails the id check.
    const given = isRecord(entry) && (typeof entry.giftId === 'number' ? String(entry.giftId) : entry.giftId);
    if (!isGiftId(given) || ids.has(given)) refuse('Quà đặc biệt không hợp lệ hoặc bị trùng.');
    ids.add(given);
    // Found by id and not by position, so a reordered list keeps its looks. Only `show`, `glow`
    // and `look` carry over: a name, credit, duration or effect left out goes back to the default.
    const before = current.find(({ giftId }) => giftId === given);
    const gift = layOver(
      entry,
      {
        ...newGameplayGift(given),
        ...(before && { show: before.show, glow: before.glow, look: before.look }),
      },
      '',
    );
    // The id is `given` and not the merged `giftId`, which may still be a number.
    return {
      giftId: given,
      name: text(gift.name, STICKER_TEXTS.giftName, 'Tên quà đặc biệt tối đa 20 ký tự.').trim(),
      credit: oneOf(gift.credit, GAMEPLAY_CREDITS, 'Cách tính điểm của quà đặc biệt không hợp lệ.'),
      durationSec: whole(
        gift.durationSec,
        ...STICKER_RANGES.durationSec,
        'Thời lượng quà đặc biệt phải từ 0 đến 3600 giây.',
      ),
      effect: oneOf(gift.effect, GAMEPLAY_EFFECTS, 'Hiệu ứng của quà đặc biệt không hợp lệ.'),
      show: oneOf(gift.show, GAMEPLAY_SHOWS, 'Chỗ hiện của quà đặc biệt không hợp lệ.'),
      glow: oneOf(gift.glow, GAMEPLAY_GLOWS, 'Độ sáng của quà đặc biệt không hợp lệ.'),
      look: oneOf(gift.look, GAMEPLAY_LOOKS, 'Kiểu hiệu ứng của quà đặc biệt không hợp lệ.'),
    };
  });
}

/**
 * The shared defaults of a new entry, a stored entry with unreadable fields and a gift added by
 * `withGroupGifts`. Changing one also changes how stored lists that lack the field are read.
 */
function newGameplayGift(giftId: string, name = ''): GameplayGift {
  return {
    giftId,
    name,
    credit: 'stage',
    durationSec: 0,
    effect: 'vang',
    glow: 'manh',
    show: 'widget',
    look: 'bong',
  };
}

/** Reads a stored list entry by entry and field by field. `show` is where a gift that doesn't say it appears. */
export function savedGameplay(stored: unknown, show: GameplayGift['show']): GameplayGift[] {
  const list: unknown[] = Array.isArray(stored) ? stored : [];
  // Answers the matching choice or undefined, so that `??` can put in the default. The comparison
  // is strict: nothing is converted.
  const known = <Choice>(choices: readonly Choice[], value: unknown) => choices.find((choice) => choice === value);
  // An empty array removes the entry from the result, while a plain object is kept as one element.
  return list.flatMap((entry) => {
    if (!isRecord(entry) || typeof entry.giftId !== 'string') return [];
    const byDefault = newGameplayGift(entry.giftId);
    // A duration may be any whole number from 0 here; its upper limit is applied in
    // `normalizeGameplay`.
    return {
      ...byDefault,
      name: typeof entry.name === 'string' ? entry.name : '',
      credit: known(GAMEPLAY_CREDITS, entry.credit) ?? byDefault.credit,
      durationSec: isWhole(entry.durationSec, 0, Number.MAX_SAFE_INTEGER) ? entry.durationSec : 0,
      effect: known(GAMEPLAY_EFFECTS, entry.effect) ?? byDefault.effect,
      glow: known(GAMEPLAY_GLOWS, entry.glow) ?? byDefault.glow,
      show: known(GAMEPLAY_SHOWS, entry.show) ?? show,
      look: known(GAMEPLAY_LOOKS, entry.look) ?? byDefault.look,
    };
  });
}

/**
 * Brings a gameplay list in line with the gifts that count for the Dancers on stage, which were once a setting of their
 * own: those ids decide which `stage` gifts there are.
 */
export function withGroupGifts(gameplay: readonly GameplayGift[], groupIds: readonly string[]): GameplayGift[] {
  // Shrinks while the gifts are walked through; what is left at the end has no entry yet.
  const ids = new Set(groupIds);
  const kept = gameplay.flatMap((gift): GameplayGift[] => {
    // `delete` answers whether the id was wanted and strikes it off in one go. With gifts a
    // (`stage`) and b (another credit) and the ids b and c, a goes, b becomes `stage`, and c is
    // added at the end.
    if (ids.delete(gift.giftId)) return [{ ...gift, credit: 'stage' }];
    return gift.credit === 'stage' ? [] : [gift];
  });
  return [...kept, ...[...ids].map((giftId) => newGameplayGift(giftId, 'GROUP'))];
}

/**
 * The title is trimmed and the colour put in lower case, so equal colours are stored alike. A bad
 * colour is refused here, whereas `checkTeams` replaces it.
 */
export function normalizeSpecial(change: unknown, current = SPECIAL_DEFAULTS): SpecialSettings {
  const refusal = 'Giao diện widget Quà đặc biệt không hợp lệ.';
  const special = layOver(change, current, refusal);
  return {
    style: oneOf(special.style, ['list', 'row', 'orbs'], 'Kiểu widget Quà đặc biệt không hợp lệ.'),
    title: text(special.title, STICKER_TEXTS.title, 'Tiêu đề widget Quà đặc biệt tối đa 24 ký tự.').trim(),
    color: isHexColor(special.color)
      ? special.color.toLowerCase()
      : refuse('Màu chữ widget Quà đặc biệt không hợp lệ.'),
    panel: flag(special.panel, refusal),
    price: flag(special.price, refusal),
    count: flag(special.count, refusal),
  };
}

export function normalizeTeams(change: unknown, current = TEAM_DEFAULTS): TeamSettings {
  const refusal = 'Cấu hình đội không hợp lệ.';
  const teams = layOver(change, current, refusal);
  const enabled = flag(teams.enabled, refusal);
  const pkBar = flag(teams.pkBar, refusal);
  // Teams come first: their ids decide which members stay, and their number decides how many
  // columns are allowed.
  const list = checkTeams(teams.list);
  const assign = checkMembers(teams.assign, new Set(list.map(({ id }) => id)));
  const most = TEAM_MAX_COLUMNS[list.length] ?? 0;
  // A choice that stands from before gives way to a new team; a new choice is refused.
  const isNamed = isRecord(change) && change.columns !== undefined;
  // Suppose `most` falls from 4 to 3 while 4 is set. A change that only adds a team gets 0, but
  // one that names 4 itself goes to `whole` and is refused.
  const columns =
    isNamed || isWhole(teams.columns, 0, most)
      ? whole(teams.columns, 0, most, `Với ${list.length} đội, mỗi đội tối đa ${most} cột.`)
      : 0;
  return { enabled, list, assign, columns, pkBar };
}

/**
 * Ids follow the place in the list, `t1`, `t2` and so on, and an id that was sent along is
 * ignored. `assign` therefore points to places. A missing or bad colour becomes the standard one
 * of that place.
 */
function checkTeams(value: unknown): TeamSettings['list'] {
  if (!Array.isArray(value) || !isWhole(value.length, ...STICKER_RANGES.teams))
    refuse('Chế độ đội cần từ 2 đến 4 đội.');
  return value.map((team: unknown, index) => {
    const { name, color } = isRecord(team) ? team : {};
    return {
      id: `t${index + 1}`,
      name: text(name, STICKER_TEXTS.teamName, 'Tên đội tối đa 20 ký tự.').trim(),
      color: isHexColor(color) ? color : (TEAM_COLORS[index] ?? ''),
    };
  });
}

/** Dancers of a team that is no more are in none. */
function checkMembers(value: unknown, teamIds: ReadonlySet<unknown>): TeamSettings['assign'] {
  // Anything but a record gives an empty list here, so that the next line can read its length
  // before refusing it.
  const members = isRecord(value) ? Object.entries(value) : [];
  if (!isRecord(value) || members.length > 24) refuse('Cấu hình đội không hợp lệ.');
  // Unknown teams are dropped without an error. Otherwise going from three teams to two would fail
  // as long as a Dancer is still in `t3`.
  const known = members.filter((member): member is [string, string] => isText(member[0], 80) && teamIds.has(member[1]));
  return Object.fromEntries(known);
}
