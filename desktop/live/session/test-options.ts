/*
 * Turns the loosely typed options of a test run into values that a replay or a generated source
 * can use. Input that does not fit ends in a refusal worded for the MC, while a missing figure
 * falls back to its default. For a generated live, the figures are checked first, then the gift
 * pool is put together from the room's own gifts and, on request, popular ones. Nothing here keeps
 * state, but a missing seed is drawn at random, so two calls with the same options can differ.
 */
import { randomBytes } from 'node:crypto';
import type { RoomLiveConfig } from '../../../common/live/live-config.ts';
import {
  type RecordingSummary,
  type ReplaySpeed,
  SIM_FIELDS,
  type SimField,
  SPEEDS,
} from '../../../common/live/test-run.ts';
import { isWithin } from '../../../common/record-checks.ts';
import { isText, oneOf, refuse } from '../checks.ts';
import { localStamp } from '../local-stamp.ts';
import type { GiftTypes } from '../sources/gift-types.ts';
import { popularGifts } from '../sources/popular-gifts.ts';
import type { SimGift, SimOptions } from '../sources/sim-source.ts';

// What the MC asks of a test run, checked and made into what its source needs.

type Options = Readonly<Record<string, unknown>>;

/**
 * A missing speed means 1, and typed text is converted first, so '10' finds the known speed 10
 * while 3 is refused.
 */
export function replaySpeed(speed: unknown): ReplaySpeed {
  const wanted = speed === 'instant' ? speed : typedNumber(speed ?? 1);
  return SPEEDS.find((known) => known === wanted) ?? refuse('Tốc độ phát lại không hợp lệ.');
}

export function replayLabel({ account, file, startedAt }: RecordingSummary): string {
  const name = account === null ? file : `@${account}`;
  if (startedAt === null) return name;
  // The stamp 20260102-203000 becomes "02/01 20:30": the year and the seconds are dropped, and the
  // day goes before the month.
  return `${name} · ${localStamp(startedAt).replace(/^\d+(\d\d)(\d\d)-(\d\d)(\d\d)\d\d$/, '$2/$1 $3:$4')}`;
}

export function simOptions(options: Options, config: RoomLiveConfig, giftTypes: GiftTypes): SimOptions {
  const figure = (field: SimField) => simFigure(field, options[field]);
  const figures = {
    viewers: Math.round(figure('viewers')),
    giftsPerMin: figure('giftsPerMin'),
    commentsPerMin: figure('commentsPerMin'),
    likesPerMin: figure('likesPerMin'),
    followsPerMin: figure('followsPerMin'),
    sharesPerMin: figure('sharesPerMin'),
    joinsPerMin: figure('joinsPerMin'),
    comboChance: figure('comboChance'),
    durationSec: Math.round(figure('durationSec')),
  };
  const { seed, keywords } = options;
  const pool = oneOf(options.pool ?? 'room', ['room', 'popular'], 'Nguồn quà giả lập không hợp lệ.');
  return {
    ...figures,
    seed: typeof seed === 'number' && Number.isInteger(seed) ? seed : randomBytes(4).readUInt32BE(),
    keywords: Array.isArray(keywords)
      ? keywords.filter((word) => isText(word, 20) && word.trim()).slice(0, 16)
      : config.extras.voting.options.map(({ keyword }) => keyword),
    gifts: figures.giftsPerMin > 0 ? testGiftPool(pool, config, giftTypes) : [],
  };
}

function simFigure(field: SimField, given: unknown): number {
  const { label, min, max, byDefault } = SIM_FIELDS[field];
  // An emptied input field counts as not given. Without this check, '' would become 0 through
  // Number and miss the default.
  const value = given === undefined || given === null || given === '' ? byDefault : typedNumber(given);
  if (isWithin(value, min, max)) return value;
  // The MC types the duration in minutes.
  if (field === 'durationSec') refuse('Thời lượng giả lập phải từ 0 đến 360 phút.');
  refuse(`${label} phải từ ${min} đến ${max}.`);
}

function typedNumber(value: unknown): unknown {
  return typeof value === 'string' ? Number(value) : value;
}

function testGiftPool(pool: 'room' | 'popular', config: RoomLiveConfig, giftTypes: GiftTypes): SimGift[] {
  // The set keeps a gift once when it has both a dancer and a gameplay use.
  const ownIds = new Set([...Object.keys(config.giftDancers), ...config.gameplayGifts.map(({ giftId }) => giftId)]);
  const entry = (giftId: string) => {
    const known = giftTypes.giftInfo(giftId);
    const imageUrl = known?.imageUrl ?? null;
    // An empty name also gets the fallback label, but a known price of 0 is kept, since only a
    // missing one becomes 1.
    return { giftId, name: known?.name || `Quà ${giftId}`, diamonds: known?.diamonds ?? 1, imageUrl };
  };
  if (pool === 'room') {
    if (ownIds.size === 0) refuse('Phòng chưa có quà nào để giả lập; chọn Mọi quà phổ biến hoặc gán quà riêng.');
    return [...ownIds].map(entry);
  }
  const official = giftTypes.giftList();
  const known = official.length > 0 ? official : giftTypes.knownGifts([]);
  // The room's own gifts are taken out here because they are put in front below; otherwise they
  // would be in the pool twice.
  const others = popularGifts<{ giftId: string; diamonds: number | null }>(
    known.filter(({ giftId }) => !ownIds.has(giftId)),
  );
  const ids = [...ownIds, ...others.map(({ giftId }) => giftId)];
  if (ids.length === 0) {
    refuse('Chưa có danh sách quà TikTok để giả lập; tải danh sách ở Chọn quà hoặc gán quà riêng cho phòng.');
  }
  return ids.map(entry);
}
