import {
  EXTRAS_DEFAULTS,
  type ExtrasSettings,
  type ProfileCardConfig,
  type VotingOption,
} from '../../../../common/live/extras-settings.ts';
import { isGiftId } from '../../../../common/live/ids.ts';
import { readFrameRef } from '../../../../common/live/packs/names.ts';
import { isAutoKind } from '../../../../common/live/profile-card.ts';
import { isRecord, isWhole } from '../../../../common/record-checks.ts';
import { cut, isText, layOver, refuse } from '../../checks.ts';

const SIX_HOURS = 6 * 60 * 60;

/**
 * Lays a change over a room's extras, part by part and field by field. Most values that don't fit are replaced and not
 * refused: an MC who types during a live must not lose the rest of the form.
 */
export function normalizeExtras(change: unknown, current = EXTRAS_DEFAULTS): ExtrasSettings {
  const extras = layOver(change, current, 'Cấu hình tính năng bổ sung không hợp lệ.');
  const timer = part(extras.timer, current.timer);
  const counter = part(extras.giftCounter, current.giftCounter);
  const goal = part(extras.goal, current.goal);
  const lucky = part(extras.luckyDraw, current.luckyDraw);
  const voting = part(extras.voting, current.voting);
  return {
    timer: {
      label: shortText(timer.label, 40),
      durationSec: wholeOr(timer.durationSec, 1, SIX_HOURS, current.timer.durationSec),
      showLabel: timer.showLabel !== false,
    },
    giftCounter: {
      title: shortText(counter.title, 40, current.giftCounter.title),
      giftIds: checkGiftIds(counter.giftIds),
      target: wholeOr(counter.target, 1, 100_000_000, current.giftCounter.target),
      unit: counter.unit === 'diamonds' ? 'diamonds' : 'count',
    },
    goal: {
      title: shortText(goal.title, 40, current.goal.title),
      diamondsTarget: wholeOr(goal.diamondsTarget, 0, 1e9, 0),
      likesTarget: wholeOr(goal.likesTarget, 0, 1e9, 0),
      followsTarget: wholeOr(goal.followsTarget, 0, 1e9, 0),
      sharesTarget: wholeOr(goal.sharesTarget, 0, 1e9, 0),
    },
    luckyDraw: {
      title: shortText(lucky.title, 40, current.luckyDraw.title),
      minDiamonds: wholeOr(lucky.minDiamonds, 0, 1e9, 1),
      scope: lucky.scope === 'round' ? 'round' : 'session',
      excludeWinners: lucky.excludeWinners !== false,
    },
    voting: {
      title: shortText(voting.title, 40, current.voting.title),
      options: checkOptions(voting.options),
      cooldownSec: wholeOr(voting.cooldownSec, 0, 600, 5),
    },
    profileBorder: {
      cards: profileCards(
        layOver(extras.profileBorder, current.profileBorder, 'Cấu hình Khung hồ sơ không hợp lệ.').cards,
      ),
    },
  };
}

function part<Part extends object>(change: unknown, current: Part): { [Field in keyof Part]: unknown } {
  return layOver(isRecord(change) ? change : {}, current, '');
}

function shortText(value: unknown, maximum: number, otherwise = ''): string {
  return typeof value === 'string' ? cut(value.trim(), maximum) : otherwise;
}

function wholeOr(value: unknown, minimum: number, maximum: number, otherwise: number): number {
  return isWhole(value, minimum, maximum) ? value : otherwise;
}

function checkGiftIds(value: unknown): string[] {
  if (!Array.isArray(value) || value.length > 20 || !value.every(isGiftId)) {
    refuse('Danh sách quà của bộ đếm không hợp lệ.');
  }
  return [...new Set(value)];
}

function checkOptions(value: unknown): VotingOption[] {
  if (!Array.isArray(value) || value.length < 2 || value.length > 8) refuse('Bình chọn cần từ 2 đến 8 phương án.');
  const options = value.map((option: unknown, index) => {
    const { label, keyword } = part(option, { label: '', keyword: '' });
    return {
      id: `o${index + 1}`,
      label: shortText(label, 40) || `Phương án ${index + 1}`,
      keyword: shortText(keyword, 20).toLowerCase() || String(index + 1),
    };
  });
  const keywords = new Set(options.map(({ keyword }) => keyword));
  if (keywords.size < options.length) refuse('Từ khóa bình chọn không được trùng.');
  return options;
}

function profileCards(value: unknown): ProfileCardConfig[] {
  if (!Array.isArray(value)) refuse('Danh sách thẻ hồ sơ không hợp lệ.');
  if (value.length > 24) refuse('Khung hồ sơ có tối đa 24 thẻ.');
  const ids = new Set<string>();
  return value.map((card: unknown) => {
    if (!isRecord(card) || !isText(card.id, 8) || !/^[a-z0-9]{8}$/.test(card.id)) {
      refuse('Mã thẻ hồ sơ không hợp lệ.');
    }
    if (ids.has(card.id)) refuse('Mã thẻ hồ sơ bị trùng.');
    ids.add(card.id);
    return {
      id: card.id,
      label: shortText(card.label, 40),
      visible: card.visible !== false,
      layout: card.layout === 'doc' ? 'doc' : 'ngang',
      frame: checkFrame(card.frame),
      avatar: checkAvatar(card.avatar),
      text: twoLines(card.text),
      name: shortText(card.name, 80),
      showGifts: card.showGifts !== false,
    };
  });
}

function checkFrame(value: unknown): string | null {
  if (value === undefined || value === null || value === '') return null;
  return typeof value === 'string' && readFrameRef(value) ? value : refuse('Khung của thẻ hồ sơ không hợp lệ.');
}

function checkAvatar(value: unknown = { source: 'none' }): ProfileCardConfig['avatar'] {
  const { source, ref = '' } = isRecord(value) ? value : {};
  if (isText(ref, 80)) {
    switch (source) {
      case 'none':
        return { source, ref: '' };
      case 'dancer':
        return { source, ref };
      case 'upload':
        if (/^([0-9a-f]{64})?$/.test(ref)) return { source, ref };
        break;
      case 'auto':
        if (isAutoKind(ref)) return { source, ref };
    }
  }
  return refuse('Ảnh của thẻ hồ sơ không hợp lệ.');
}

/** The first line, and all others on a second one. */
function twoLines(value: unknown): string {
  const [first = '', ...others] = shortText(value, 400)
    .split(/\r\n|\r|\n/)
    .map((line) => line.trim());
  const second = others.join(' ').trim();
  return cut(others.length > 0 ? `${first}\n${second}` : first, 40).trim();
}
