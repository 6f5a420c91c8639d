import { AUTO_HIDE_DEFAULTS } from '../../../common/live/auto-hide.ts';
import { EXTRAS_DEFAULTS } from '../../../common/live/extras-settings.ts';
import {
  DUEL_DEFAULTS,
  GIAI_DEFAULTS,
  MULTIPK_DEFAULTS,
  SOLO_DEFAULTS,
  TUDO_DEFAULTS,
} from '../../../common/live/game-settings.ts';
import { GIFT_MUSIC_DEFAULTS } from '../../../common/live/gift-music.ts';
import { IDOL_LOOK, type IdolLook, type RoomLiveConfig } from '../../../common/live/live-config.ts';
import { SPECIAL_DEFAULTS, STICKER_DEFAULTS, TEAM_DEFAULTS } from '../../../common/live/sticker-board.ts';
import { quietly } from '../../../common/quietly.ts';
import { flag, lineUp, text } from '../checks.ts';
import { normalizeUniqueId } from '../sources/euler-source.ts';
import type { StoredRoom, UnreadPart } from './config-file.ts';
import type { GiftBindings } from './gift-bindings.ts';
import { normalizeAutoHide } from './settings/auto-hide.ts';
import { normalizeExtras } from './settings/extras.ts';
import { normalizeDuel, normalizeMultiPk, normalizeSolo, normalizeTudo } from './settings/games.ts';
import { normalizeGiai } from './settings/giai.ts';
import { normalizeGiftMusic, savedGiftMusic } from './settings/gift-music.ts';
import {
  normalizeFormerDancers,
  normalizeIdolLook,
  normalizeReceivers,
  normalizeRoster,
  normalizeWidgetPictures,
} from './settings/people.ts';
import { normalizeSpecial, normalizeSticker, normalizeTeams } from './settings/sticker.ts';

/** One part of a room's live configuration. */
interface Section<Value> {
  byDefault: Value;
  /** The value after a change; refuses with the sentence for the MC. */
  check(change: unknown, current: Value): Value;
  /** How it is read from the file. By default a stored value that doesn't pass the check reads as the default. */
  read?(stored: StoredRoom): Value;
  /** The live page on which the MC sets it; she is told when it is back at its default. */
  page?: string;
}

/** All but what gifts mean, which is checked as one. */
type Sections = Omit<RoomLiveConfig, keyof GiftBindings>;
type SectionKey = keyof Sections;

/** In the order in which a change is checked. */
export const SECTIONS: { readonly [Key in SectionKey]: Section<Sections[Key]> } = {
  account: { byDefault: '', check: (account) => (account === '' ? '' : normalizeUniqueId(account)), page: 'Vận hành' },
  roster: { byDefault: [], check: (roster) => normalizeRoster(roster) },
  formerDancers: { byDefault: [], check: normalizeFormerDancers },
  onBreak: {
    byDefault: [],
    check: (ids) => lineUp(ids, Number.POSITIVE_INFINITY, 'Danh sách Dancer không hợp lệ.'),
  },
  roomName: { byDefault: '', check: (name) => text(name, 120, 'Tên phòng không hợp lệ.') },
  sticker: { byDefault: STICKER_DEFAULTS, check: normalizeSticker, page: 'Sticker Dance' },
  teams: { byDefault: TEAM_DEFAULTS, check: normalizeTeams, page: 'Sticker Dance' },
  duel: { byDefault: DUEL_DEFAULTS, check: normalizeDuel, page: 'Duel Dance (PK)' },
  solo: { byDefault: SOLO_DEFAULTS, check: normalizeSolo, page: 'Solo Stage' },
  multipk: { byDefault: MULTIPK_DEFAULTS, check: normalizeMultiPk, page: 'Multi-PK' },
  tudo: { byDefault: TUDO_DEFAULTS, check: normalizeTudo, page: 'Chế độ tự do' },
  giai: { byDefault: GIAI_DEFAULTS, check: normalizeGiai, page: 'Giải đấu' },
  extras: { byDefault: EXTRAS_DEFAULTS, check: normalizeExtras, page: 'Tính năng bổ sung' },
  special: { byDefault: SPECIAL_DEFAULTS, check: normalizeSpecial, page: 'Anchor & quà riêng' },
  giftMusic: {
    byDefault: GIFT_MUSIC_DEFAULTS,
    check: normalizeGiftMusic,
    read: ({ giftMusic }) => savedGiftMusic(giftMusic),
  },
  receivers: { byDefault: {}, check: normalizeReceivers, page: 'Anchor & quà riêng' },
  takenOff: {
    byDefault: [],
    check: (guests) => lineUp(guests, Number.POSITIVE_INFINITY, 'Bảng idol nhận quà không hợp lệ.'),
  },
  idolLook: { byDefault: IDOL_LOOK, check: normalizeIdolLook, read: savedIdolLook },
  widgetPictures: { byDefault: {}, check: normalizeWidgetPictures, page: 'Anchor & quà riêng' },
  autoHide: { byDefault: AUTO_HIDE_DEFAULTS, check: normalizeAutoHide, page: 'Hiển thị trên sóng' },
  idolAuto: {
    byDefault: true,
    check: (auto) => flag(auto, 'Cài đặt tự gắn idol không hợp lệ.'),
    page: 'Anchor & quà riêng',
  },
  splitOnEnd: {
    byDefault: false,
    check: (split) => flag(split, 'Cài đặt chia đều quà chưa gán không hợp lệ.'),
    page: 'Vận hành',
  },
};

const SECTION_KEYS = Object.keys(SECTIONS) as SectionKey[];

/** Rooms from before the MC chose still hold the former default, `missing`; they take the present one. */
function savedIdolLook({ idolLook, idolLookSet }: StoredRoom): IdolLook {
  const look = quietly(() => normalizeIdolLook(idolLook ?? {})) ?? IDOL_LOOK;
  return look.picture === 'missing' && idolLookSet !== true ? { ...look, picture: IDOL_LOOK.picture } : look;
}

export function readSections(stored: StoredRoom): Sections {
  // The table itself says which value belongs to which key.
  return Object.fromEntries(SECTION_KEYS.map((key) => [key, readSection(stored, key)])) as Sections;
}

function readSection<Key extends SectionKey>(stored: StoredRoom, key: Key): Sections[Key] {
  const { byDefault, read }: Section<Sections[Key]> = SECTIONS[key];
  if (read) return read(stored);
  const value = stored[key];
  return value === undefined ? byDefault : (passed(key, value) ?? byDefault);
}

export function unreadSections(stored: StoredRoom): UnreadPart[] {
  return SECTION_KEYS.filter((key) => stored[key] !== undefined && passed(key, stored[key]) === null).map((key) => ({
    key,
    page: SECTIONS[key].page,
  }));
}

/** The stored value, or null where it doesn't pass its check. */
function passed<Key extends SectionKey>(key: Key, value: unknown): Sections[Key] | null {
  const { byDefault, check }: Section<Sections[Key]> = SECTIONS[key];
  return quietly(() => check(value, byDefault));
}

/** Lays the parts that a change names over the current ones; the first fault refuses it as a whole. */
export function changeSections(change: Readonly<Record<string, unknown>>, current: Sections): Sections {
  const next = { ...current };
  for (const key of SECTION_KEYS) if (change[key] !== undefined) changeSection(next, key, change[key]);
  return next;
}

function changeSection<Key extends SectionKey>(sections: Sections, key: Key, change: unknown): void {
  sections[key] = SECTIONS[key].check(change, sections[key]);
}
