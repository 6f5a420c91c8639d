import { isUploadRef } from '../../../../common/live/ids.ts';
import {
  type DancerPicture,
  IDOL_LOOK,
  type IdolLook,
  type IdolReceiver,
  type RoomLiveConfig,
  type RosterEntry,
} from '../../../../common/live/live-config.ts';
import { EXPORTED_DANCERS } from '../../../../common/live/session-export.ts';
import { isHexColor, isRecord } from '../../../../common/record-checks.ts';
import { isLedgerId, isText, layOver, oneOf, refuse } from '../../checks.ts';

/** Of the guests whom the MC has taken off a Dancer. */
const MOST_TAKEN_OFF = 500;

/** The colour of a Dancer without one. */
export const DANCER_COLOR = '#2989ed';

const MOST_DANCERS = 24;
/** A report names them beside the roster, and a longer one would be refused for ever. */
const KEPT_FORMER = EXPORTED_DANCERS - MOST_DANCERS;

/** Of a room's pairs, and of its pictures, for whom it has and who has left it last. */
const KEPT_CHOICES = 48;

/** Adds to those whom a room remembers, or gives them a new name. */
export function normalizeFormerDancers(value: unknown, current: readonly RosterEntry[] = []): RosterEntry[] {
  return latest([...current, ...normalizeRoster(value, KEPT_FORMER)]);
}

/** Remembers everybody but those who are there, under the name and colour that each had last. */
export function withoutRoster(roster: readonly RosterEntry[], known: readonly RosterEntry[]): RosterEntry[] {
  return latest(known.filter(({ id }) => !roster.some((dancer) => dancer.id === id)));
}

/** The ids of those who have left the room, and don't just rest. Shared boards are never among them. */
export function whoHasLeft({ roster, formerDancers, onBreak }: RoomLiveConfig): string[] {
  if (hasNobody({ roster, onBreak })) return [];
  return formerDancers.map(({ id }) => id).filter((id) => !onBreak.includes(id));
}

/** Such a room isn't one that all have left: it may not be loaded yet. */
function hasNobody({ roster, onBreak }: Pick<RoomLiveConfig, 'roster' | 'onBreak'>): boolean {
  return roster.length + onBreak.length === 0;
}

function latest(dancers: readonly RosterEntry[]): RosterEntry[] {
  return [...new Map(dancers.map((dancer) => [dancer.id, dancer])).values()].slice(-KEPT_FORMER);
}

export function normalizeRoster(value: unknown, maximum = MOST_DANCERS): RosterEntry[] {
  const refusal = 'Danh sách Dancer không hợp lệ.';
  if (!Array.isArray(value) || value.length > maximum) refuse(refusal);
  return value.map((dancer: unknown) => {
    const { id, name, color } = isRecord(dancer) ? dancer : {};
    if (!isLedgerId(id) || !isText(name, 80)) refuse(refusal);
    return { id, name: name.trim(), color: isHexColor(color) ? color : DANCER_COLOR };
  });
}

export function normalizeReceivers(value: unknown): Record<string, IdolReceiver> {
  const refusal = 'Bảng idol nhận quà không hợp lệ.';
  const receivers = entries(value, refusal).map(([memberId, receiver]): [string, IdolReceiver] => {
    const { dancerId, nickname } = isRecord(receiver) ? receiver : {};
    const name = nickname ?? '';
    if (!isLedgerId(memberId) || !isLedgerId(dancerId) || !isText(name, 120)) refuse(refusal);
    return [memberId, { dancerId, nickname: name }];
  });
  const dancers = new Set(receivers.map(([, { dancerId }]) => dancerId));
  if (dancers.size < receivers.length) refuse('Mỗi Dancer chỉ gắn với một idol.');
  return Object.fromEntries(receivers);
}

/** Whoever leaves the paired guests stays off, and whoever is paired again doesn't. */
export function takenOff(
  off: readonly string[],
  before: Readonly<Record<string, IdolReceiver>>,
  now: Readonly<Record<string, IdolReceiver>>,
): string[] {
  const guests = new Set([...off, ...Object.keys(before)]);
  return [...guests].filter((memberId) => !Object.hasOwn(now, memberId)).slice(-MOST_TAKEN_OFF);
}

/**
 * The pairs and the pictures that a room keeps. Where there are too many, Dancers who have left it make room, the first to
 * leave first.
 */
export function keptChoices({
  roster,
  formerDancers,
  onBreak,
  receivers,
  widgetPictures,
}: RoomLiveConfig): Pick<RoomLiveConfig, 'receivers' | 'widgetPictures'> {
  if (hasNobody({ roster, onBreak })) return { receivers, widgetPictures };
  const idsOf = (people: readonly RosterEntry[]) => people.map(({ id }) => id);
  const seen = [...idsOf(formerDancers), ...onBreak, ...idsOf(roster)];
  return {
    receivers: latestSeen(receivers, ([, { dancerId }]) => seen.lastIndexOf(dancerId)),
    widgetPictures: latestSeen(widgetPictures, ([dancerId]) => seen.lastIndexOf(dancerId)),
  };
}

function latestSeen<Value>(
  table: Readonly<Record<string, Value>>,
  placeOf: (entry: [key: string, value: Value]) => number,
): Record<string, Value> {
  const entries = Object.entries(table);
  const surplus = new Set(entries.toSorted((a, b) => placeOf(a) - placeOf(b)).slice(0, -KEPT_CHOICES));
  return Object.fromEntries(entries.filter((entry) => !surplus.has(entry)));
}

/** A Dancer without a choice of her own is left out. */
export function normalizeWidgetPictures(value: unknown): Record<string, DancerPicture> {
  const refusal = 'Ảnh trên widget của Dancer không hợp lệ.';
  const pictures = entries(value, refusal)
    .filter(([, picture]) => picture !== null && picture !== undefined)
    .map(([dancerId, picture]): [string, DancerPicture] => {
      const { source, ref } = isRecord(picture) ? picture : {};
      if (!isLedgerId(dancerId)) refuse(refusal);
      if (source === 'tiktok' || source === 'dancer') return [dancerId, { source }];
      if (source !== 'upload' || !isUploadRef(ref)) refuse(refusal);
      return [dancerId, { source, ref }];
    });
  return Object.fromEntries(pictures);
}

function entries(value: unknown, refusal: string): [string, unknown][] {
  const list = isRecord(value) ? Object.entries(value) : refuse(refusal);
  // A change may name one for everybody who is new. Room is made for them before it is stored.
  return list.length <= KEPT_CHOICES + MOST_DANCERS ? list : refuse(refusal);
}

export function normalizeIdolLook(change: unknown, current = IDOL_LOOK): IdolLook {
  const refusal = 'Cài đặt ảnh và tên idol không hợp lệ.';
  const look = layOver(change, current, refusal);
  return {
    picture: oneOf(look.picture, ['missing', 'always', 'off'], refusal),
    name: oneOf(look.name, ['dancer', 'tiktok'], refusal),
  };
}
