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
import { flag, text } from '../checks.ts';
import { normalizeUniqueId } from '../sources/euler-source.ts';
import type { StoredRoom } from './config-file.ts';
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
  /**
   * How it is read from the file. A stored value that no longer passes the check makes the whole room unreadable when
   * it is `strict`, and is the default when it is `lenient`.
   */
  read: 'strict' | 'lenient' | ((stored: StoredRoom) => Value);
  /** The game mode that it belongs to. */
  mode?: 'sticker' | 'duel' | 'solo' | 'multipk' | 'tudo' | 'giai';
}

/** All but what gifts mean, which is checked as one. */
type Sections = Omit<RoomLiveConfig, keyof GiftBindings>;
type SectionKey = keyof Sections;

/** In the order in which a change is checked. */
export const SECTIONS: { readonly [Key in SectionKey]: Section<Sections[Key]> } = {
  account: { byDefault: '', check: (account) => (account === '' ? '' : normalizeUniqueId(account)), read: 'lenient' },
  roster: { byDefault: [], check: (roster) => normalizeRoster(roster), read: 'lenient' },
  formerDancers: { byDefault: [], check: normalizeFormerDancers, read: 'lenient' },
  roomName: { byDefault: '', check: (name) => text(name, 120, 'Tên phòng không hợp lệ.'), read: 'lenient' },
  sticker: { byDefault: STICKER_DEFAULTS, check: normalizeSticker, read: 'strict', mode: 'sticker' },
  teams: { byDefault: TEAM_DEFAULTS, check: normalizeTeams, read: 'strict', mode: 'sticker' },
  duel: { byDefault: DUEL_DEFAULTS, check: normalizeDuel, read: 'strict', mode: 'duel' },
  solo: { byDefault: SOLO_DEFAULTS, check: normalizeSolo, read: 'strict', mode: 'solo' },
  multipk: { byDefault: MULTIPK_DEFAULTS, check: normalizeMultiPk, read: 'strict', mode: 'multipk' },
  tudo: { byDefault: TUDO_DEFAULTS, check: normalizeTudo, read: 'lenient', mode: 'tudo' },
  giai: { byDefault: GIAI_DEFAULTS, check: normalizeGiai, read: 'lenient', mode: 'giai' },
  extras: { byDefault: EXTRAS_DEFAULTS, check: normalizeExtras, read: 'strict' },
  special: { byDefault: SPECIAL_DEFAULTS, check: normalizeSpecial, read: 'strict' },
  giftMusic: {
    byDefault: GIFT_MUSIC_DEFAULTS,
    check: normalizeGiftMusic,
    read: ({ giftMusic }) => savedGiftMusic(giftMusic),
  },
  receivers: { byDefault: {}, check: normalizeReceivers, read: 'lenient' },
  idolLook: { byDefault: IDOL_LOOK, check: normalizeIdolLook, read: savedIdolLook },
  widgetPictures: { byDefault: {}, check: normalizeWidgetPictures, read: 'lenient' },
  autoHide: { byDefault: AUTO_HIDE_DEFAULTS, check: normalizeAutoHide, read: 'lenient' },
  idolAuto: {
    byDefault: true,
    check: (auto) => flag(auto, 'Cài đặt tự gắn idol không hợp lệ.'),
    read: 'lenient',
  },
  splitOnEnd: {
    byDefault: false,
    check: (split) => flag(split, 'Cài đặt chia đều quà chưa gán không hợp lệ.'),
    read: 'lenient',
  },
};

const SECTION_KEYS = Object.keys(SECTIONS) as SectionKey[];

/** Rooms from before the MC chose still hold the former default, `missing`; they take the present one. */
function savedIdolLook({ idolLook, idolLookSet }: StoredRoom): IdolLook {
  const look = readLeniently(() => normalizeIdolLook(idolLook ?? {}), IDOL_LOOK);
  return look.picture === 'missing' && idolLookSet !== true ? { ...look, picture: IDOL_LOOK.picture } : look;
}

function readLeniently<Value>(read: () => Value, byDefault: Value): Value {
  try {
    return read();
  } catch {
    return byDefault;
  }
}

export function readSections(stored: StoredRoom): Sections {
  // The table itself says which value belongs to which key.
  return Object.fromEntries(SECTION_KEYS.map((key) => [key, readSection(stored, key)])) as Sections;
}

function readSection<Key extends SectionKey>(stored: StoredRoom, key: Key): Sections[Key] {
  const { byDefault, check, read }: Section<Sections[Key]> = SECTIONS[key];
  if (typeof read === 'function') return read(stored);
  const value = stored[key];
  if (value === undefined) return byDefault;
  return read === 'strict' ? check(value, byDefault) : readLeniently(() => check(value, byDefault), byDefault);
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
