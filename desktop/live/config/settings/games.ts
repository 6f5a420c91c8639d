/*
 * Checks changes to the settings of the game modes and returns complete settings objects. The
 * normalizers work alike: layOver() fills what a change leaves out from the settings that stand,
 * and the merged object is then checked field by field. Standing values pass through the same
 * checks, so one that is out of range refuses a change to another field too. Solo's stages and
 * skin, and the ids in the order of normalizeTudo, have rules of their own in the helpers.
 */
import {
  DUEL_DEFAULTS,
  type DuelSettings,
  GAME_RANGES,
  MULTIPK_DEFAULTS,
  type MultiPkSettings,
  NO_REVIVE,
  SOLO_DEFAULTS,
  SOLO_STAGE_NAME,
  type SoloSettings,
  TUDO_DEFAULTS,
  type TudoSettings,
} from '../../../../common/live/game-settings.ts';
import { validPackId } from '../../../../common/live/packs/names.ts';
import { isRecord, isWhole } from '../../../../common/record-checks.ts';
import { flag, layOver, lineUp, oneOf, refuse, whole } from '../../checks.ts';

// Each takes a change and lays it over the settings that stand now. The first fault in the order of the fields refuses
// it as a whole.

export function normalizeDuel(change: unknown, current = DUEL_DEFAULTS): DuelSettings {
  const duel = layOver(change, current, 'Cấu hình Duel không hợp lệ.');
  // The literal is evaluated from top to bottom, so the order of its fields decides which sentence
  // the MC reads. With a repeated id in `order` and an unknown tiePolicy, it is the one about the
  // order.
  return {
    order: lineUp(duel.order, 24, 'Thứ tự Duel không hợp lệ.'),
    tiePolicy: oneOf(duel.tiePolicy, ['defender', 'challenger', 'draw'], 'Cách phân xử hòa không hợp lệ.'),
    pointMode: oneOf(duel.pointMode, ['own', 'split', 'defender'], 'Cách phân điểm Duel không hợp lệ.'),
    boutSec: whole(duel.boutSec, ...GAME_RANGES.countdownSec, 'Thời lượng lượt Duel phải từ 0 đến 3600 giây.'),
    reviveStreak: whole(duel.reviveStreak, 1, NO_REVIVE, 'Chuỗi thắng để hồi sinh phải từ 1 đến 99.'),
    reviveSec: whole(duel.reviveSec, ...GAME_RANGES.reviveSec, 'Thời gian hồi sinh phải từ 5 đến 600 giây.'),
  };
}

export function normalizeSolo(change: unknown, current = SOLO_DEFAULTS): SoloSettings {
  const solo = layOver(change, current, 'Cấu hình Solo không hợp lệ.');
  // The Fever values have to fit even while feverEnabled is false.
  return {
    submode: oneOf(solo.submode, ['free', 'stage'], 'Kiểu Solo không hợp lệ.'),
    baseSec: whole(solo.baseSec, ...GAME_RANGES.countdownSec, 'Thời gian Solo phải từ 0 đến 3600 giây.'),
    stages: checkSoloStages(solo.stages),
    feverEnabled: flag(solo.feverEnabled, 'Cấu hình Fever không hợp lệ.'),
    feverOverflow: flag(solo.feverOverflow, 'Cấu hình Fever không hợp lệ.'),
    feverSec: whole(solo.feverSec, ...GAME_RANGES.feverSec, 'Thời gian Fever phải từ 5 đến 600 giây.'),
    skin: checkSkin(solo.skin),
  };
}

function checkSoloStages(value: unknown): SoloSettings['stages'] {
  if (!Array.isArray(value) || !isWhole(value.length, ...GAME_RANGES.soloStages)) refuse('Solo cần từ 1 đến 6 mức.');
  // A stage that isn't a record gets an empty name, so it is refused by the check of the names
  // below.
  const stages = value.map((stage: unknown) => {
    const { name, target } = isRecord(stage) ? stage : {};
    return { name: typeof name === 'string' ? name.trim() : '', target };
  });
  if (stages.some(({ name }) => !name || name.length > SOLO_STAGE_NAME)) refuse('Tên mức Solo từ 1 đến 20 ký tự.');
  // Names are compared after trimming, so 'A' and ' A ' clash, while 'a' and 'A' don't.
  if (new Set(stages.map(({ name }) => name)).size < stages.length) refuse('Tên các mức Solo không được trùng.');
  // The target of the stage before. The next has to be at least one more: the first needs 1 or
  // more, and after a 5 the second needs 6, so 5 and 5 are refused. This relies on map() walking
  // the stages in order.
  let above = 0;
  return stages.map(({ name, target }) => {
    above = whole(target, above + 1, Number.MAX_SAFE_INTEGER, 'Điểm mục tiêu các mức phải là số dương, tăng dần.');
    return { name, target: above };
  });
}

/** The id of a picture pack, which need not be installed. */
function checkSkin(value: unknown): string | null {
  // Null and an empty string both mean that no pack is chosen, and are kept as null.
  if (value === null || value === '') return null;
  return validPackId(value) ? value : refuse('Bộ hình Solo không hợp lệ.');
}

export function normalizeMultiPk(change: unknown, current = MULTIPK_DEFAULTS): MultiPkSettings {
  const refusal = 'Cấu hình Multi-PK không hợp lệ.';
  const multipk = layOver(change, current, refusal);
  return {
    order: lineUp(multipk.order, 24, 'Thứ tự Multi-PK không hợp lệ.'),
    slots: whole(multipk.slots, ...GAME_RANGES.slots, 'Multi-PK có từ 3 đến 5 vị trí.'),
    roundSec: whole(multipk.roundSec, ...GAME_RANGES.countdownSec, 'Thời lượng PK phải từ 0 đến 3600 giây.'),
    fog: flag(multipk.fog, refusal),
    showParticipants: flag(multipk.showParticipants, refusal),
  };
}

export function normalizeTudo(change: unknown, current = TUDO_DEFAULTS): TudoSettings {
  const tudo = layOver(change, current, 'Cấu hình Chế độ tự do không hợp lệ.');
  // `target` is checked whatever targetOn says, so a 0 is refused even while the target is off.
  // The order is given a test of its own for the ids, isStageId.
  return {
    turnSec: whole(tudo.turnSec, ...GAME_RANGES.countdownSec, 'Thời gian mỗi lượt phải từ 0 đến 3600 giây.'),
    targetOn: flag(tudo.targetOn, 'Cài đặt điểm mục tiêu không hợp lệ.'),
    target: whole(tudo.target, ...GAME_RANGES.target, 'Điểm mục tiêu phải là số nguyên dương.'),
    onReach: oneOf(tudo.onReach, ['continue', 'stop'], 'Cách xử lý khi đạt mục tiêu không hợp lệ.'),
    rank: oneOf(tudo.rank, ['sum', 'best'], 'Cách xếp hạng không hợp lệ.'),
    showScores: flag(tudo.showScores, 'Cài đặt hiện điểm không hợp lệ.'),
    rows: whole(tudo.rows, ...GAME_RANGES.rows, 'Số dòng bảng xếp hạng phải từ 3 đến 50.'),
    order: lineUp(tudo.order, 64, 'Thứ tự lên sân không hợp lệ.', isStageId),
  };
}

/**
 * Plain letters of either case, digits and _ . : - are let through, 1 to 80 of them. 'có dấu'
 * fails on its accents and on the blank.
 */
function isStageId(value: unknown): value is string {
  return typeof value === 'string' && /^[A-Za-z0-9_.:-]{1,80}$/.test(value);
}
