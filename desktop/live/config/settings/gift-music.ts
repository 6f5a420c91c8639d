/*
 * Keeps the settings for music played on gifts, with two ways in. normalizeGiftMusic takes a
 * change from the MC and refuses it on a fault; savedGiftMusic reads what was stored and repairs
 * it without refusing. Both return settings in which bigMin < mid < top and minDiamonds is at most
 * bigMin.
 */
import { GIFT_MUSIC_DEFAULTS, GIFT_MUSIC_MAX, type GiftMusicSettings } from '../../../../common/live/gift-music.ts';
import { isRecord } from '../../../../common/record-checks.ts';
import { flag, isText, layOver, refuse, text, whole, wholeOr } from '../../checks.ts';

const { bigMin: MAX_BIG_MIN, level: MAX_LEVEL, cutAfterSec: CUT_AFTER_MAX } = GIFT_MUSIC_MAX;

export function normalizeGiftMusic(change: unknown, current = GIFT_MUSIC_DEFAULTS): GiftMusicSettings {
  const music = layOver(change, current, 'Cài đặt nhạc theo quà không hợp lệ.');
  const levels = 'Mức quà lớn phải từ 1 đến 1.000.000 kim cương.';
  const bigMin = whole(music.bigMin, 1, MAX_BIG_MIN, levels);
  const mid = whole(music.mid, 1, MAX_LEVEL, levels);
  const top = whole(music.top, 1, MAX_LEVEL, levels);
  // The merged levels are compared, so a change of one can clash with another that stands: a mid
  // of 400 is refused while bigMin is 500.
  if (bigMin >= mid || mid >= top) refuse('Ba mức quà lớn phải tăng dần.');
  const cutPadId = text(music.cutPadId, 80, 'Tiếng ngắt không hợp lệ.');
  const bigPads = checkBigPads(music.bigPads);
  const clapPadId = text(music.clapPadId, 80, 'Tiếng vỗ tay không hợp lệ.');
  const lock = flag(music.lock, 'Cài đặt biểu diễn toàn bài không hợp lệ.');
  const catchUp = flag(music.catchUp, 'Cài đặt biểu diễn toàn bài không hợp lệ.');
  const cutAfterSec = whole(
    music.cutAfterSec,
    0,
    CUT_AFTER_MAX,
    `Thời gian nghe trước khi ngắt phải từ 0 đến ${CUT_AFTER_MAX} giây.`,
  );
  const bigLoop = flag(music.bigLoop, 'Cài đặt lặp tiếng quà lớn không hợp lệ.');
  // A minDiamonds that the change names must not exceed bigMin. One that merely stands may, as it
  // is lowered below: with 100 standing, a new bigMin of 20 goes through and gives 20, whereas
  // naming 30 along with it is refused.
  const isNamed = isRecord(change) && change.minDiamonds !== undefined;
  const minDiamonds = whole(
    music.minDiamonds,
    0,
    isNamed ? bigMin : Number.MAX_SAFE_INTEGER,
    'Mức tối thiểu phát nhạc 15s phải từ 0 đến mức quà lớn.',
  );
  return {
    // One that stands from before follows the big gifts down.
    minDiamonds: Math.min(minDiamonds, bigMin),
    bigMin,
    cutPadId,
    mid,
    top,
    bigPads,
    lock,
    catchUp,
    clapPadId,
    cutAfterSec,
    bigLoop,
  };
}

function checkBigPads(value: unknown): GiftMusicSettings['bigPads'] {
  const refusal = 'Tiếng hiệu ứng quà lớn không hợp lệ.';
  if (!Array.isArray(value) || value.length !== 3) refuse(refusal);
  return [text(value[0], 80, refusal), text(value[1], 80, refusal), text(value[2], 80, refusal)];
}

/** Reads stored settings field by field, so that one damaged field, or a room from before the levels, loses no other. */
export function savedGiftMusic(stored: unknown): GiftMusicSettings {
  const saved: Record<string, unknown> = isRecord(stored) ? stored : {};
  const byDefault = GIFT_MUSIC_DEFAULTS;
  const flagOr = (value: unknown, otherwise: boolean) => (typeof value === 'boolean' ? value : otherwise);
  // A pad that can't be read becomes '' and not the default one.
  const padOr = (value: unknown) => (isText(value, 80) ? value : '');

  const bigMin = wholeOr(saved.bigMin, { min: 1, max: MAX_BIG_MIN }, byDefault.bigMin);
  // Worked out from the lowest level upwards, since each is raised to at least one above the level
  // before. A stored bigMin of 20000 lifts the default mid of 5000 to 20001, and the default top
  // of 10001 to 20002.
  const mid = Math.max(wholeOr(saved.mid, { min: 1, max: MAX_LEVEL }, byDefault.mid), bigMin + 1);
  const top = Math.max(wholeOr(saved.top, { min: 1, max: MAX_LEVEL }, byDefault.top), mid + 1);
  // Places missing from the list read as undefined and become '', so there are three pads whatever
  // was stored.
  const pads: unknown[] = Array.isArray(saved.bigPads) ? saved.bigPads : [];
  return {
    minDiamonds: Math.min(wholeOr(saved.minDiamonds, { min: 0 }, byDefault.minDiamonds), bigMin),
    bigMin,
    cutPadId: padOr(saved.cutPadId),
    mid,
    top,
    bigPads: [padOr(pads[0]), padOr(pads[1]), padOr(pads[2])],
    lock: flagOr(saved.lock, byDefault.lock),
    catchUp: flagOr(saved.catchUp, byDefault.catchUp),
    clapPadId: padOr(saved.clapPadId),
    cutAfterSec: wholeOr(saved.cutAfterSec, { min: 0, max: CUT_AFTER_MAX }, byDefault.cutAfterSec),
    bigLoop: flagOr(saved.bigLoop, byDefault.bigLoop),
  };
}
