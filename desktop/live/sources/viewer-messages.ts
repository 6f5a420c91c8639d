import { pictureAddress } from '../../../common/live/picture-hosts.ts';
import { isRecord } from '../../../common/record-checks.ts';
import type { LiveMessage } from './live-source.ts';

// What the messages of a live tell of people, and of what they do besides sending gifts.

/** A text that the message doesn't hold is empty. */
export interface Person {
  userId: string;
  uniqueId: string;
  nickname: string;
}

export interface PicturedPerson extends Person {
  pictureUrl: string;
}

export type Interaction = Like | { kind: 'follow' | 'share' } | { kind: 'comment'; viewer: Person; text: string };

interface Like {
  kind: 'like';
  viewer: Person;
  /** The taps of this message. */
  count: number;
  /** The likes of the whole live; 0 when the message doesn't tell. */
  total: number;
}

/** Null for a message that counts as nothing. */
export function readInteraction({ type, data }: LiveMessage): Interaction | null {
  const message = isRecord(data) ? data : {};
  switch (type) {
    case 'WebcastLikeMessage':
      return {
        kind: 'like',
        viewer: viewerOf(message),
        count: Math.max(1, numberOf(message.likeCount ?? message.count)),
        total: numberOf(message.totalLikeCount ?? message.total),
      };
    case 'WebcastSocialMessage': {
      const shown = dig(message, 'common', 'displayText');
      const display = textOf(
        message.displayType,
        dig(message, 'event', 'eventDetails', 'displayType'),
        dig(shown, 'key'),
        dig(shown, 'displayType'),
      ).toLowerCase();
      const kind = (['follow', 'share'] as const).find((word) => display.includes(word));
      return kind ? { kind } : null;
    }
    case 'WebcastChatMessage':
      return { kind: 'comment', viewer: viewerOf(message), text: textOf(message.comment, message.content) };
    default:
      return null;
  }
}

/** The live's own total also holds the likes of messages that were lost. */
export function likesAfter(before: number, { count, total }: Like): number {
  return total > before ? total : before + count;
}

const DEEPEST = 7;

/** Everybody whom a message names, wherever it does: senders, receivers, guests, the rows of a ranking. */
export function peopleIn(data: unknown): PicturedPerson[] {
  const people: PicturedPerson[] = [];
  const visit = (value: unknown, depth: number) => {
    if (typeof value !== 'object' || value === null) return;
    const person = isRecord(value) && readPerson(value);
    if (person) people.push(person);
    if (depth < DEEPEST) for (const member of Object.values(value)) visit(member, depth + 1);
  };
  visit(data, 0);
  return people;
}

/** Gifts and badges have ids and names too, but neither an account nor a face. */
function readPerson(record: Record<string, unknown>): PicturedPerson | null {
  const userId = textOf(record.userId, record.id);
  if (!userId) return null;
  const uniqueId = textOf(record.uniqueId);
  const nickname = textOf(record.nickname);
  if (!uniqueId && !(nickname && (record.profilePicture || record.avatarThumb))) return null;
  return { userId, uniqueId, nickname, pictureUrl: pictureOf(record) ?? '' };
}

/** The address of a person's picture on one of TikTok's hosts; a JPEG or PNG where she has one. */
function pictureOf({ profilePicture, avatarThumb }: Record<string, unknown>): string | null {
  const lists = [
    ...['urls', 'url', 'urlList'].map((key) => dig(profilePicture, key)),
    ...['urlList', 'url_list', 'urls'].map((key) => dig(avatarThumb, key)),
  ];
  const given: unknown[] = lists.find(Array.isArray) ?? [];
  const addresses = given.flatMap((address) => pictureAddress(address) ?? []);
  return addresses.find((address) => /^[^?#]*\.(jpe?g|png)([?#]|$)/i.test(address)) ?? addresses[0] ?? null;
}

function viewerOf(message: Record<string, unknown>): Person {
  const user = isRecord(message.user) ? message.user : {};
  const uniqueId = textOf(user.uniqueId, message.uniqueId);
  return {
    userId: textOf(user.userId, message.userId, uniqueId),
    uniqueId,
    nickname: textOf(user.nickname, message.nickname),
  };
}

function dig(value: unknown, ...keys: string[]): unknown {
  return keys.reduce((found, key) => (isRecord(found) ? found[key] : undefined), value);
}

/** The first of the values that says something. */
function textOf(...values: unknown[]): string {
  const found = values.find((value) => (typeof value === 'string' && value !== '') || typeof value === 'number');
  return String(found ?? '');
}

function numberOf(value: unknown): number {
  const number = Math.round(Number(textOf(value)));
  return Number.isSafeInteger(number) ? number : 0;
}
