import { createHash } from 'node:crypto';
import { pictureAddress } from '../../../common/live/picture-hosts.ts';
import { isRecord } from '../../../common/record-checks.ts';
import { isCount } from './checks.ts';

/** One raw gift message in the form in which the ledger books it. */
export interface NormalizedGift {
  msgId: string;
  userId: string;
  giftId: string;
  /** Names one combo; empty when TikTok gives none. */
  groupId: string;
  /** The running count of a combo, or simply how many were sent. At least 1. */
  repeatCount: number;
  /** This message ends its combo. */
  repeatEnd: boolean;
  /** TikTok sends this gift as a combo of running counts. */
  streakable: boolean;
  diamondsEach: number;
  /** TikTok's own time of the message. */
  sentAt: number | null;
  uniqueId: string | null;
  nickname: string | null;
  giftName: string | null;
  imageUrl: string | null;
  /** The guest who received the gift; null for the host. */
  toUserId: string | null;
  toNickname: string | null;
  comboKey: string;
}

/**
 * Reads the data of a `WebcastGiftMessage`, or answers null for anything that is no usable gift. Fields come either
 * flat on the message or nested in `user`, `giftDetails`, `common` and `toUser`; each is taken where it stands first.
 */
export function normalizeGift(raw: unknown): NormalizedGift | null {
  if (!isRecord(raw)) return null;
  const user = record(raw.user);
  const common = record(raw.common);
  const details = isRecord(raw.giftDetails) ? raw.giftDetails : record(raw.gift);

  const giftId = text(40, raw.giftId, details.id, details.giftId);
  const userId = text(80, user.userId, raw.userId, user.uniqueId, raw.uniqueId);
  const repeatCount = number(raw.repeatCount ?? 1);
  const diamondsEach = number(first(raw.diamondCount, details.diamondCount, details.diamond_count) ?? 0);
  if (!giftId || !userId || !isCount(repeatCount) || repeatCount === 0 || !isCount(diamondsEach)) return null;

  const groupId = optionalId(raw.groupId, raw.group_id) ?? '';
  const repeatEnd = raw.repeatEnd === true || raw.repeatEnd === 1 || raw.repeatEnd === '1';
  const sentAt = number(first(raw.createTime, common.createTime));
  const content = {
    userId,
    giftId,
    groupId,
    repeatCount,
    repeatEnd,
    sentAt: isCount(sentAt) && sentAt ? sentAt : null,
  };
  return {
    msgId: optionalId(raw.msgId, common.msgId, common.msg_id) ?? fingerprint(Object.values(content)),
    ...content,
    streakable: number(first(raw.giftType, details.giftType, details.type)) === 1,
    diamondsEach,
    uniqueId: text(80, user.uniqueId, raw.uniqueId),
    nickname: text(120, user.nickname, raw.nickname),
    giftName: text(120, details.name, details.giftName, raw.giftName),
    imageUrl: pictureAddress(
      first(
        firstOf(record(details.giftImage).url),
        firstOf(record(details.icon).url),
        firstOf(record(details.image).url_list),
        firstOf(record(details.image).urlList),
      ),
    ),
    ...receiverOf(raw),
    comboKey: `${userId}:${giftId}:${groupId}`,
  };
}

/**
 * The guest whom a gift message names as its receiver. For the host it leaves the id out, empty, or 0; in `toUser` 0 may
 * also stand for a guest, whom `toMemberId` then names.
 */
export function receiverOf(raw: unknown): Pick<NormalizedGift, 'toUserId' | 'toNickname'> {
  const { toUser, toMemberId, toUserId, toMemberNickname } = record(raw);
  const { userId, nickname } = record(toUser);
  return {
    toUserId: optionalId(userId, toMemberId, toUserId) ?? optionalId(toMemberId),
    toNickname: text(120, nickname, toMemberNickname),
  };
}

/** Stands in for a missing message id, so that a gift sent again after a reconnection is recognised by its content. */
function fingerprint(content: unknown[]): string {
  return `fp:${createHash('sha1').update(JSON.stringify(content)).digest('hex')}`;
}

function record(value: unknown): Record<string, unknown> {
  return isRecord(value) ? value : {};
}

function firstOf(value: unknown): unknown {
  return Array.isArray(value) ? value[0] : undefined;
}

function first(...values: unknown[]): unknown {
  return values.find((value) => value !== undefined && value !== null && value !== '');
}

/** The first value present, as text of at most `maximum` UTF-16 units. */
function text(maximum: number, ...values: unknown[]): string | null {
  const value = first(...values);
  if (typeof value !== 'string' && typeof value !== 'number' && typeof value !== 'boolean') return null;
  // An emoji cut in half would come back from the database as another text than the one announced.
  return String(value).slice(0, maximum).toWellFormed();
}

/** TikTok may write 0 for an id that there isn't: taken for one, it would make all such gifts the same. */
function optionalId(...values: unknown[]): string | null {
  const id = text(80, ...values);
  return id === '0' ? null : id;
}

function number(value: unknown): number {
  return typeof value === 'object' || value === undefined ? Number.NaN : Number(value);
}
