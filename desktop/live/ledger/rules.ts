import type { AllocationRule } from '../../../common/live/gift-music.ts';
import type { Allocation, AllocationPart } from '../../../common/live/ledger-records.ts';
import { isRecord } from '../../../common/record-checks.ts';
import { isLedgerId } from '../checks.ts';
import { isCount, refuseInput } from './checks.ts';

/** Whom the gifts of a session count for. */
export interface LedgerRules {
  /** Gift id → the Dancer whose own gift it is. */
  giftDancers: Record<string, string>;
  /** Gifts split evenly over the members. */
  groupGifts: string[];
  /** The Dancers on stage. */
  members: string[];
  /** Gift id → points of one unit. Any other gift scores its price in diamonds. */
  giftPoints: Record<string, number>;
  /** A Dancer's own gift binds its viewer to her. */
  autoBind: boolean;
  /** Gifts that wait for the MC to give them to the performers. Left out when empty, like the two below. */
  heldGifts?: string[];
  /** Gifts that score for nobody. */
  uncountedGifts?: string[];
  /** TikTok's member id of a guest of the live → the Dancer she is. */
  receivers?: Record<string, string>;
}

/** Credits a new gift by the first rule that fits; null leaves it to the MC. */
export function allocate(
  rules: LedgerRules,
  giftId: string,
  viewerDancer: string | null,
  toUserId: string | null,
): Allocation | null {
  const receiver = toUserId === null ? undefined : ownValue(rules.receivers ?? {}, toUserId);
  if (rules.uncountedGifts?.includes(giftId)) return { rule: 'gameplay', parts: [] };
  if (rules.heldGifts?.includes(giftId)) return receiver === undefined ? null : evenly('receiver', [receiver]);
  if (rules.groupGifts.includes(giftId) && rules.members.length > 0) return evenly('group', rules.members);
  const owner = ownValue(rules.giftDancers, giftId);
  if (owner !== undefined) return evenly('gift-map', [owner]);
  if (receiver !== undefined) return evenly('receiver', [receiver]);
  if (viewerDancer !== null) return evenly('viewer', [viewerDancer]);
  return null;
}

/** What one unit of a gift scores. */
export function pointsOf(rules: LedgerRules, giftId: string, diamonds: number): number {
  return ownValue(rules.giftPoints, giftId) ?? diamonds;
}

export function evenly(rule: AllocationRule, dancerIds: readonly string[]): Allocation {
  return { rule, parts: dancerIds.map((dancerId) => ({ dancerId, weight: 1 })) };
}

/** The value under an id from outside: a gift may well be called "constructor". */
export function ownValue<Value>(map: Record<string, Value>, id: string): Value | undefined {
  return Object.hasOwn(map, id) ? map[id] : undefined;
}

/** A checked copy of rules, without unknown fields; no rules at all are empty ones. */
export function normalizeRules(input: unknown = {}): LedgerRules {
  if (!isRecord(input)) refuseInput('Luật tính điểm không hợp lệ.');
  const giftDancers = checkMap(input.giftDancers, isLedgerId, 'Bảng quà đại diện không hợp lệ.');
  const giftPoints = checkMap(input.giftPoints, isCount, 'Bảng điểm quà không hợp lệ.');
  const groupGifts = checkIds(input.groupGifts, 'Danh sách quà Group không hợp lệ.');
  const members = checkIds(input.members, 'Danh sách Dancer đang hoạt động không hợp lệ.');
  if (new Set(members).size < members.length) refuseInput('Danh sách Dancer đang hoạt động không hợp lệ.');
  const { autoBind = true } = input;
  if (typeof autoBind !== 'boolean') refuseInput('Luật gắn người xem không hợp lệ.');
  const receivers = checkMap(input.receivers, isLedgerId, 'Bảng idol nhận quà không hợp lệ.');
  const heldGifts = checkIds(input.heldGifts, 'Danh sách quà gameplay không hợp lệ.');
  const uncountedGifts = checkIds(input.uncountedGifts, 'Danh sách quà gameplay không hợp lệ.');
  return {
    giftDancers,
    groupGifts: [...new Set(groupGifts)],
    members,
    giftPoints,
    autoBind,
    ...(heldGifts.length > 0 && { heldGifts: [...new Set(heldGifts)] }),
    ...(uncountedGifts.length > 0 && { uncountedGifts: [...new Set(uncountedGifts)] }),
    ...(Object.keys(receivers).length > 0 && { receivers }),
  };
}

/** A checked copy of an allocation's parts. A Dancer id alone stands for a part of weight 1. */
export function checkParts(parts: unknown): AllocationPart[] {
  const refusal = 'Danh sách Dancer nhận quà không hợp lệ.';
  if (!Array.isArray(parts) || parts.length > 100) refuseInput(refusal);
  const checked = parts.map((part: unknown): AllocationPart => {
    const { dancerId, weight } = isRecord(part) ? part : { dancerId: part, weight: 1 };
    if (!isLedgerId(dancerId) || !isCount(weight) || weight === 0) refuseInput(refusal);
    return { dancerId, weight };
  });
  if (new Set(checked.map((part) => part.dancerId)).size < checked.length) {
    refuseInput('Một Dancer chỉ xuất hiện một lần trong phân bổ.');
  }
  return checked;
}

function checkMap<Value>(
  map: unknown = {},
  isValue: (value: unknown) => value is Value,
  refusal: string,
): Record<string, Value> {
  if (!isRecord(map)) refuseInput(refusal);
  const entries = Object.entries(map).map(([id, value]): [string, Value] => {
    if (!isLedgerId(id) || !isValue(value)) refuseInput(refusal);
    return [id, value];
  });
  return Object.fromEntries(entries);
}

function checkIds(ids: unknown = [], refusal: string): string[] {
  if (!Array.isArray(ids) || !ids.every(isLedgerId)) refuseInput(refusal);
  return [...ids];
}
