/*
 * Checks a room's tournament setup: its contestants, its stages and the few settings of the
 * ranking. normalizeGiai merges the change with what stands, maps both lists through their
 * checkers, and then lets giveIds() fill in the ids that the checkers left empty. Repeated
 * contestant codes are looked for last, once the texts are tidied. A fault anywhere throws through
 * refuse(), with a sentence that names the contestant or stage by its place until its name is
 * known, and by that name afterwards.
 */
import {
  GIAI_DEFAULTS,
  GIAI_LIMITS,
  type GiaiContestant,
  type GiaiSetup,
  type GiaiStage,
  STAGE_DEFAULTS,
} from '../../../../common/live/game-settings.ts';
import { isUploadRef } from '../../../../common/live/ids.ts';
import { isHexColor, isRecord, isWhole } from '../../../../common/record-checks.ts';
import { flag, isText, layOver, oneOf, refuse } from '../../checks.ts';

/** The colours of contestants who have none of their own; those of one team share one. */
const PALETTE = [
  '#e53950',
  '#2989ed',
  '#2fb36b',
  '#f2a516',
  '#a259ff',
  '#ff7a1a',
  '#00b8a9',
  '#e056fd',
  '#7d8ca3',
  '#c2356b',
  '#1d4ed8',
  '#0f766e',
  '#d97706',
  '#6b55c9',
  '#b3261e',
  '#2db7f5',
] as const;

/**
 * Lays a change over a room's tournament. Contestants and stages are replaced as whole lists; those without an id get
 * one that is not `spent`, and the others keep theirs.
 */
export function normalizeGiai(change: unknown, current = GIAI_DEFAULTS, spent: readonly string[] = []): GiaiSetup {
  // The defaults lie beneath `current`, so that a setup which lacks a field still has a value for
  // it to be checked.
  const setup = layOver(change, { ...GIAI_DEFAULTS, ...current }, 'Cấu hình giải đấu không hợp lệ.');
  const { contestants, stages } = setup;
  if (!Array.isArray(contestants) || contestants.length > GIAI_LIMITS.contestants) {
    refuse(`Giải có tối đa ${GIAI_LIMITS.contestants} thí sinh.`);
  }
  if (!Array.isArray(stages) || stages.length > GIAI_LIMITS.stages) {
    refuse(`Giải có tối đa ${GIAI_LIMITS.stages} chặng.`);
  }
  const showScores = flag(setup.showScores, 'Cài đặt bảng xếp hạng không hợp lệ.');
  const cut = flag(setup.cut, 'Cài đặt bảng xếp hạng không hợp lệ.');
  // giveIds() needs the finished list: it has to know the ids of later elements before it makes
  // one for an earlier element.
  const checked = {
    contestants: giveIds(contestants.map(checkContestant), 'c', spent),
    stages: giveIds(stages.map(normalizeStage), 's', spent),
  };
  // Contestants without a code are left out, so that any number of them can go without. For the
  // codes 7, 3, 7 the third is found, as its first place, 0, is before its own, 2.
  const codes = checked.contestants.map(({ code }) => code).filter(Boolean);
  const repeated = codes.find((code, index) => codes.indexOf(code) < index);
  if (repeated !== undefined) refuse(`Mã thí sinh bị trùng: ${repeated}.`);
  return {
    name: words(setup.name, 'Tên giải', GIAI_LIMITS.event),
    ...checked,
    rows: wholeNumber(setup.rows, 'Số dòng bảng xếp hạng', 3, 50),
    showScores,
    cut,
  };
}

function checkContestant(value: unknown, index: number): GiaiContestant {
  const place = index + 1;
  if (!isRecord(value)) refuse(`Thí sinh thứ ${place} không hợp lệ.`);
  const id = checkId(value.id, `Mã nội bộ của thí sinh thứ ${place} không hợp lệ.`);
  const name = words(value.name, `Tên thí sinh thứ ${place}`, GIAI_LIMITS.name, { required: true });
  const team = words(value.team, `Đội của ${name}`, GIAI_LIMITS.team);
  // Numeric strings from a form are taken as well, and null or a missing seed counts as 0.
  const seed = Number(value.seed ?? 0);
  // Written as a negated range because NaN fails every comparison: for 'x' the test `seed < 0 ||
  // seed > 1e12` would let NaN through.
  if (!(seed >= 0 && seed <= 1e12)) refuse(`Điểm đầu vào của ${name} không hợp lệ.`);
  // An empty string means nobody, just like null. The photo below is read in the same way.
  const dancerId = value.dancerId || null;
  if (dancerId !== null && !isText(dancerId, 80)) refuse(`Dancer gắn với ${name} không hợp lệ.`);
  const photo = value.photo || null;
  if (photo !== null && !isUploadRef(photo)) refuse(`Ảnh của ${name} không hợp lệ.`);
  const code = words(value.code, `Mã của ${name}`, GIAI_LIMITS.code);
  // The derived colour is stored with the contestant. If it comes back with a later change it
  // counts as their own, and no longer follows the team or the place.
  const color = isHexColor(value.color) ? value.color : colorOf(team, index);
  // The seed is rounded to six decimals: 1.23456789 becomes 1.234568.
  return { id, name, code, team, color, dancerId, photo, seed: Math.round(seed * 1e6) / 1e6 };
}

/** Checks a stage; `index` is its place in the list, from 0. Its id is empty when it has none. */
function normalizeStage(value: unknown, index: number): GiaiStage {
  const defaults: Omit<GiaiStage, 'id' | 'name'> & { id: string; name: string } = {
    id: '',
    name: '',
    ...STAGE_DEFAULTS,
  };
  // The stage is laid over the defaults and not over its former self. A field that the change
  // leaves out of a stage goes back to its default, so the whole stage has to be sent.
  const stage = layOver(value, defaults, `Chặng thứ ${index + 1} không hợp lệ.`);
  // The name is checked first because the later refusals quote it. An absent name becomes '' from
  // the defaults and is refused here.
  const name = words(stage.name, `Tên chặng thứ ${index + 1}`, GIAI_LIMITS.name, { required: true });
  const id = checkId(stage.id, `Chặng ${name}: mã không hợp lệ.`);
  const targetOn = flag(stage.targetOn, `Chặng ${name}: cài đặt điểm mục tiêu không hợp lệ.`);
  // Fields are checked whether or not the choices beside them use them: `part` has to be 1 to 100
  // even when `start` is 'reset'.
  return {
    id,
    name,
    kind: oneOf(stage.kind, ['tung', 'nghi'], `Chặng ${name}: kiểu lượt không hợp lệ.`),
    entrants: oneOf(stage.entrants, ['all', 'advanced'], `Chặng ${name}: ai lên sân không hợp lệ.`),
    order: oneOf(
      stage.order,
      ['list', 'low-first', 'high-first', 'random', 'manual'],
      `Chặng ${name}: thứ tự lên sân không hợp lệ.`,
    ),
    turnSec: wholeNumber(stage.turnSec, `Chặng ${name}: thời gian lượt (giây)`, 0, 3600),
    targetOn,
    target: wholeNumber(stage.target, `Chặng ${name}: điểm mục tiêu`, 1, 100_000_000),
    onReach: oneOf(stage.onReach, ['continue', 'stop'], `Chặng ${name}: khi đạt mục tiêu không hợp lệ.`),
    start: oneOf(stage.start, ['reset', 'carry', 'part'], `Chặng ${name}: điểm đầu chặng không hợp lệ.`),
    part: wholeNumber(stage.part, `Chặng ${name}: phần trăm mang theo`, 1, 100),
    advance: oneOf(stage.advance, ['top', 'top-team', 'min', 'all'], `Chặng ${name}: ai đi tiếp không hợp lệ.`),
    n: wholeNumber(stage.n, `Chặng ${name}: số người đi tiếp`, 1, 200),
    min: wholeNumber(stage.min, `Chặng ${name}: mức điểm đi tiếp`, 0, 100_000_000),
    tie: oneOf(stage.tie, ['first', 'list'], `Chặng ${name}: cách xử lý bằng điểm không hợp lệ.`),
    retake: oneOf(stage.retake, ['last', 'best'], `Chặng ${name}: khi thi lại không hợp lệ.`),
    title: words(stage.title, `Chặng ${name}: chữ trên widget`, GIAI_LIMITS.title),
  };
}

/** Gives an id to every element that has none, or that of one before it. */
function giveIds<Element extends { id: string }>(list: Element[], prefix: string, spent: readonly string[]): Element[] {
  // Holds the ids of the whole list, later elements included, and the spent ones. An element that
  // brings a spent id still keeps it; the set just limits what is newly made.
  const given = new Set([...list.map(({ id }) => id), ...spent]);
  const taken = new Set<string>();
  let number = 1;
  return list.map((element) => {
    let { id } = element;
    if (!id || taken.has(id)) {
      // For the ids c2, none, c2, none: the first keeps c2, the second gets c1, the repeated c2
      // skips over c2 to c3, and the last gets c4. The number moves on after use, so new ids
      // needn't be added to `given`.
      while (given.has(prefix + number)) number++;
      id = prefix + number++;
    }
    taken.add(id);
    return { ...element, id };
  });
}

/**
 * An absent id becomes '', which giveIds() takes as a request for one. Others have 1 to 40 small
 * letters, digits and hyphens, and don't start with a hyphen.
 */
function checkId(value: unknown, refusal: string): string {
  if (value === undefined || value === null || value === '') return '';
  return typeof value === 'string' && /^[a-z0-9][a-z0-9-]{0,39}$/.test(value) ? value : refuse(refusal);
}

function colorOf(team: string, index: number): string {
  let hash = 7;
  // The remainder keeps the hash below 2 ** 32, so the next product stays an exact integer. The
  // same team name gives the same colour in any room, but two teams can fall on one colour.
  for (const character of team) hash = (hash * 31 + (character.codePointAt(0) ?? 0)) % 2 ** 32;
  return PALETTE[(team ? hash : index) % PALETTE.length] ?? PALETTE[0];
}

/** A text with single blanks between its words. One that is absurdly long is refused before it is tidied. */
function words(value: unknown, label: string, maximum: number, { required = false } = {}): string {
  const given = value ?? '';
  // Twice the maximum leaves room for surplus blanks. With a maximum of 40, a text of 41 letters
  // gets past this and is told the limit below, while 90 blanks are refused here.
  if (!isText(given, 2 * maximum)) refuse(`${label} không hợp lệ.`);
  const tidy = given.trim().replace(/\s+/g, ' ');
  if (tidy.length > maximum) refuse(`${label} tối đa ${maximum} ký tự.`);
  if (required && !tidy) refuse(`${label} không được để trống.`);
  return tidy;
}

function wholeNumber(value: unknown, label: string, minimum: number, maximum: number): number {
  return isWhole(value, minimum, maximum) ? value : refuse(`${label} phải là số nguyên từ ${minimum} đến ${maximum}.`);
}
