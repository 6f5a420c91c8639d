/*
 * Turns an unchecked change to a room's extras into a complete settings object. normalizeExtras
 * merges the change with what stands, opens the simpler parts with part(), and hands the lists to
 * checkers of their own. Single values that don't fit mostly fall back to something usable, while
 * faults in gift ids, voting options and profile cards end in refuse() and stop the whole change.
 * The result is built anew, so fields that it doesn't name are dropped.
 */
import {
  EXTRAS_DEFAULTS,
  type ExtrasSettings,
  type ProfileCardConfig,
  TOOL_LIMITS,
  type VotingOption,
} from '../../../../common/live/extras-settings.ts';
import { isGiftId, isUploadRef } from '../../../../common/live/ids.ts';
import { readFrameRef } from '../../../../common/live/packs/names.ts';
import { CARD_LIMITS, isAutoKind } from '../../../../common/live/profile-card.ts';
import { isRecord, isWhole } from '../../../../common/record-checks.ts';
import { cut, isText, layOver, refuse, wholeOr } from '../../checks.ts';

/**
 * Lays a change over a room's extras, part by part and field by field. Most values that don't fit are replaced and not
 * refused: an MC who types during a live must not lose the rest of the form.
 */
export function normalizeExtras(change: unknown, current = EXTRAS_DEFAULTS): ExtrasSettings {
  const extras = layOver(change, current, 'Cấu hình tính năng bổ sung không hợp lệ.');
  // A part may name just some of its fields, so it is laid over the same part of `current` once
  // more. Where durationSec stands at 60, a change of { timer: { label: 'Nghỉ' } } keeps the 60.
  const timer = part(extras.timer, current.timer);
  const counter = part(extras.giftCounter, current.giftCounter);
  const goal = part(extras.goal, current.goal);
  const lucky = part(extras.luckyDraw, current.luckyDraw);
  const voting = part(extras.voting, current.voting);
  // The fallbacks differ: a title that isn't a string keeps the standing one, a timer label
  // becomes empty, and the goal targets are given 0 and not what stands. Flags tested with !==
  // false are on for anything but an explicit false.
  return {
    timer: {
      label: shortText(timer.label, TOOL_LIMITS.text),
      durationSec: wholeOr(timer.durationSec, TOOL_LIMITS.durationSec, current.timer.durationSec),
      showLabel: timer.showLabel !== false,
    },
    giftCounter: {
      title: shortText(counter.title, TOOL_LIMITS.text, current.giftCounter.title),
      giftIds: checkGiftIds(counter.giftIds),
      target: wholeOr(counter.target, TOOL_LIMITS.counterTarget, current.giftCounter.target),
      unit: counter.unit === 'diamonds' ? 'diamonds' : 'count',
    },
    goal: {
      title: shortText(goal.title, TOOL_LIMITS.text, current.goal.title),
      diamondsTarget: wholeOr(goal.diamondsTarget, TOOL_LIMITS.amount, 0),
      likesTarget: wholeOr(goal.likesTarget, TOOL_LIMITS.amount, 0),
      followsTarget: wholeOr(goal.followsTarget, TOOL_LIMITS.amount, 0),
      sharesTarget: wholeOr(goal.sharesTarget, TOOL_LIMITS.amount, 0),
    },
    luckyDraw: {
      title: shortText(lucky.title, TOOL_LIMITS.text, current.luckyDraw.title),
      minDiamonds: wholeOr(lucky.minDiamonds, TOOL_LIMITS.amount, 1),
      scope: lucky.scope === 'round' ? 'round' : 'session',
      excludeWinners: lucky.excludeWinners !== false,
    },
    voting: {
      title: shortText(voting.title, TOOL_LIMITS.text, current.voting.title),
      options: checkOptions(voting.options),
      cooldownSec: wholeOr(voting.cooldownSec, TOOL_LIMITS.cooldownSec, 5),
    },
    profileBorder: {
      cards: profileCards(
        layOver(extras.profileBorder, current.profileBorder, 'Cấu hình Khung hồ sơ không hợp lệ.').cards,
      ),
    },
  };
}

/**
 * Something that isn't a record counts as an empty change, so the standing part survives it. The
 * fields come back as unknown because none of them has been checked yet.
 */
function part<Part extends object>(change: unknown, current: Part): { [Field in keyof Part]: unknown } {
  return layOver(isRecord(change) ? change : {}, current, '');
}

/**
 * The fallback is for values that aren't strings. A blank string yields '', so a title can be
 * cleared.
 */
function shortText(value: unknown, maximum: number, otherwise = ''): string {
  return typeof value === 'string' ? cut(value.trim(), maximum) : otherwise;
}

function checkGiftIds(value: unknown): string[] {
  // The limit counts the list as given, before repeats are dropped: 21 copies of one id are
  // refused, while 20 copies become a list of one.
  if (!Array.isArray(value) || value.length > 20 || !value.every(isGiftId)) {
    refuse('Danh sách quà của bộ đếm không hợp lệ.');
  }
  return [...new Set(value)];
}

function checkOptions(value: unknown): VotingOption[] {
  const { min, max } = TOOL_LIMITS.options;
  if (!Array.isArray(value) || !isWhole(value.length, min, max)) refuse('Bình chọn cần từ 2 đến 8 phương án.');
  const options = value.map((option: unknown, index) => {
    const { label, keyword } = part(option, { label: '', keyword: '' });
    // Ids and fallback texts come from the place in the list. An id in the change is ignored, and
    // an option that moves gets another one.
    return {
      id: `o${index + 1}`,
      label: shortText(label, TOOL_LIMITS.text) || `Phương án ${index + 1}`,
      keyword: shortText(keyword, TOOL_LIMITS.keyword).toLowerCase() || String(index + 1),
    };
  });
  // Compared after lowercasing and after the fallbacks. If the first option has the keyword '2'
  // and the second has none, the second gets '2' from its place and the list is refused.
  const keywords = new Set(options.map(({ keyword }) => keyword));
  if (keywords.size < options.length) refuse('Từ khóa bình chọn không được trùng.');
  return options;
}

function profileCards(value: unknown): ProfileCardConfig[] {
  if (!Array.isArray(value)) refuse('Danh sách thẻ hồ sơ không hợp lệ.');
  if (value.length > CARD_LIMITS.cards) refuse('Khung hồ sơ có tối đa 24 thẻ.');
  const ids = new Set<string>();
  return value.map((card: unknown) => {
    // A card has to bring its own id; none is made up here, unlike for voting options.
    if (!isRecord(card) || !isText(card.id, 8) || !/^[a-z0-9]{8}$/.test(card.id)) {
      refuse('Mã thẻ hồ sơ không hợp lệ.');
    }
    if (ids.has(card.id)) refuse('Mã thẻ hồ sơ bị trùng.');
    ids.add(card.id);
    return {
      id: card.id,
      label: shortText(card.label, CARD_LIMITS.label),
      visible: card.visible !== false,
      layout: card.layout === 'doc' ? 'doc' : 'ngang',
      frame: checkFrame(card.frame),
      avatar: checkAvatar(card.avatar),
      text: twoLines(card.text),
      name: shortText(card.name, CARD_LIMITS.name),
      showGifts: card.showGifts !== false,
    };
  });
}

function checkFrame(value: unknown): string | null {
  if (value === undefined || value === null || value === '') return null;
  return typeof value === 'string' && readFrameRef(value) ? value : refuse('Khung của thẻ hồ sơ không hợp lệ.');
}

/**
 * The default covers a missing avatar but not null, which isn't a record, leaves `source`
 * undefined and ends in the refusal.
 */
function checkAvatar(value: unknown = { source: 'none' }): ProfileCardConfig['avatar'] {
  const { source, ref = '' } = isRecord(value) ? value : {};
  if (isText(ref, 80)) {
    switch (source) {
      case 'none':
        return { source, ref: '' };
      case 'dancer':
        return { source, ref };
      case 'upload':
        // An upload may still lack its picture, but a ref that is given has to fit. The break
        // keeps a bad one from being tried as an 'auto' kind.
        if (ref === '' || isUploadRef(ref)) return { source, ref };
        break;
      case 'auto':
        if (isAutoKind(ref)) return { source, ref };
    }
  }
  return refuse('Ảnh của thẻ hồ sơ không hợp lệ.');
}

/** The first line, and all others on a second one. */
function twoLines(value: unknown): string {
  // In the pattern \r\n comes first, or such a line end would count as two breaks.
  const [first = '', ...others] = shortText(value, 400)
    .split(/\r\n|\r|\n/)
    .map((line) => line.trim());
  const second = others.join(' ').trim();
  // The line break counts towards the limit. With a limit of 40 and a first line of 39 characters,
  // the cut ends on the break itself, and the last trim takes it off.
  return cut(others.length > 0 ? `${first}\n${second}` : first, CARD_LIMITS.text).trim();
}
