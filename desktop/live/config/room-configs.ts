import type { RoomLiveConfig } from '../../../common/live/live-config.ts';
import type { GiftIcons } from '../../../common/node/widgets/gift-icons.ts';
import { perRecord } from '../../../common/per-record.ts';
import type { StoredRoom } from './config-file.ts';
import { changeBindings, configuredGiftIds, giftRules, readBindings, unreadBindings } from './gift-bindings.ts';
import type { LiveCore } from './live-core.ts';
import { type PresetSet, presetCheck, presetState, presetSync } from './preset-set.ts';
import { changeSections, readSections, SECTIONS, unreadSections } from './room-sections.ts';
import { currentSession, validRoom } from './room-sessions.ts';
import { normalizeGiai } from './settings/giai.ts';
import { keptChoices, takenOff, withoutRoster } from './settings/people.ts';

/** The keys that a change of a room may name. */
export const PATCH_KEYS: readonly string[] = [
  ...Object.keys(SECTIONS),
  ...(['giftDancers', 'groupGifts', 'gameplayGifts'] satisfies (keyof RoomLiveConfig)[]),
  'presetFor',
];

const NOTHING_STORED: StoredRoom = {};

/** Every gift and every widget asks for it. */
const readRoom = perRecord(
  (stored: StoredRoom): RoomLiveConfig => ({ ...readSections(stored), ...readBindings(stored) }),
);

const readUnread = perRecord((stored: StoredRoom) => [...unreadSections(stored), ...unreadBindings(stored)]);

/** How each room goes live: read from the stored configuration, and changed in one piece. */
export class RoomConfigs {
  readonly #core: LiveCore;
  readonly #icons: GiftIcons;
  readonly #spentIds: (roomId: string) => readonly string[];

  /** `spentIds`: the contestants and stages that have left a mark on the room's running tournament. */
  constructor(core: LiveCore, icons: GiftIcons, spentIds: (roomId: string) => readonly string[]) {
    this.#core = core;
    this.#icons = icons;
    this.#spentIds = spentIds;
  }

  /** The whole configuration; a room never configured has the defaults. A change makes a new one: never write into it. */
  roomConfig(roomId: string): RoomLiveConfig {
    return readRoom(this.#core.config.rooms.get(validRoom(roomId)) ?? NOTHING_STORED);
  }

  /** What the MC is told of settings that are back at their defaults, for as long as they are. */
  faults(roomId: string): string[] {
    const unread = readUnread(this.#core.config.rooms.get(roomId) ?? NOTHING_STORED);
    const pages = new Set(unread.flatMap(({ page }) => page ?? []));
    return Array.from(
      pages,
      (page) =>
        `Không đọc được cài đặt của trang “${page}”: đang dùng mặc định. Bản đã lưu được giữ lại cho tới khi đổi cài đặt đó.`,
    );
  }

  presetState(roomId: string): PresetSet {
    return presetState(this.#core.config.rooms.get(roomId)?.presets, this.roomConfig(roomId));
  }

  /**
   * Changes what the patch names: in the file, in the phần chơi in use, and for the gifts that come from now on. The first
   * fault refuses it as a whole. Keys that it doesn't know are ignored. `presets`: the room's new set, in the same change.
   */
  setRoomConfig(roomId: string, patch: Readonly<Record<string, unknown>>, presets?: PresetSet): RoomLiveConfig {
    const { config, events } = this.#core;
    if (patch.presetFor !== undefined) presetCheck(this.presetState(roomId), patch.presetFor);
    const current = this.roomConfig(roomId);
    const next = { ...changeSections(patch, current), ...changeBindings(patch, current) };
    const known = [...current.formerDancers, ...current.roster, ...next.formerDancers];
    next.formerDancers = withoutRoster(next.roster, known);
    next.takenOff = takenOff(next.takenOff, current.receivers, next.receivers);
    Object.assign(next, keptChoices(next));
    // A newcomer under the id of one who was removed would have her points too.
    if (patch.giai !== undefined) next.giai = normalizeGiai(patch.giai, current.giai, this.#spentIds(roomId));
    const stored = config.rooms.get(roomId) ?? NOTHING_STORED;
    // What this version can't read may be what the next one needs.
    const unread = readUnread(stored).filter(({ key }) => patch[key] === undefined);
    const settings = { ...next, ...Object.fromEntries(unread.map(({ key }) => [key, stored[key]])) };
    config.setRoom(roomId, {
      ...stored,
      ...settings,
      ...(patch.idolLook !== undefined && { idolLookSet: true }),
      presets: presetSync(presets ?? stored.presets, patch, settings),
    });
    this.#updateSession(roomId, stored, patch);
    this.#icons.ensureIcons(configuredGiftIds(next), roomId);
    events.emit('changed', { roomId });
    return next;
  }

  /** Also of a room whose settings can't be read; empty when none is stored. */
  roomName(roomId: string): string {
    const name = this.#core.config.rooms.get(roomId)?.roomName;
    return typeof name === 'string' ? name : '';
  }

  /** The TikTok account of the first room that has one; else empty. */
  firstAccount(): string {
    for (const { account } of this.#core.config.rooms.values()) {
      if (typeof account === 'string' && account) return account;
    }
    return '';
  }

  /**
   * The Dancers of a new roster are those on stage from now on. When the ledger refuses, the settings are put back: a
   * gift must never show as one Dancer's and score for another.
   */
  #updateSession(roomId: string, before: StoredRoom, patch: Readonly<Record<string, unknown>>): void {
    const { ledger, config } = this.#core;
    const session = currentSession(ledger, roomId);
    if (!session) return;
    const by = { actor: 'mc' };
    const current = this.roomConfig(roomId);
    const members = patch.roster === undefined ? undefined : [...new Set(current.roster.map(({ id }) => id))];
    let hasNewRules = false;
    try {
      ledger.sessions.updateRules(session.id, giftRules(current, members), by);
      hasNewRules = true;
      if (patch.receivers !== undefined) ledger.corrections.applyReceivers(session.id, by);
    } catch (error) {
      // Should it refuse this too, the new settings stay: they are what it counts by.
      if (hasNewRules) ledger.sessions.updateRules(session.id, giftRules(readRoom(before), session.rules.members), by);
      config.restoreRoom(roomId, before);
      throw error;
    }
  }
}
