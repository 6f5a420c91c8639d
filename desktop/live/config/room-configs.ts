import type { RoomLiveConfig } from '../../../common/live/live-config.ts';
import type { GiftIcons } from '../../../common/node/widgets/gift-icons.ts';
import { perRecord } from '../../../common/per-record.ts';
import type { StoredRoom } from './config-file.ts';
import { changeBindings, configuredGiftIds, giftRules, readBindings } from './gift-bindings.ts';
import type { LiveCore } from './live-core.ts';
import { changeSections, readSections, SECTIONS } from './room-sections.ts';
import { testTeam, validRoom } from './room-sessions.ts';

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

/** How each room goes live: read from the stored configuration, and changed in one piece. */
export class RoomConfigs {
  readonly #core: LiveCore;
  readonly #icons: GiftIcons;

  constructor(core: LiveCore, icons: GiftIcons) {
    this.#core = core;
    this.#icons = icons;
  }

  /** The whole configuration; a room never configured has the defaults. A change makes a new one: never write into it. */
  roomConfig(roomId: string): RoomLiveConfig {
    return readRoom(this.#core.config.rooms.get(validRoom(roomId)) ?? NOTHING_STORED);
  }

  /**
   * Changes what the patch names, in the file and for the gifts that come from now on. The first fault refuses it as a
   * whole. Keys that it doesn't know are ignored.
   */
  setRoomConfig(roomId: string, patch: Readonly<Record<string, unknown>>): RoomLiveConfig {
    const { config, events } = this.#core;
    const current = this.roomConfig(roomId);
    const next = { ...changeSections(patch, current), ...changeBindings(patch, current) };
    const idolLookSet = patch.idolLook !== undefined && { idolLookSet: true };
    config.setRoom(roomId, { ...config.rooms.get(roomId), ...next, ...idolLookSet });
    this.#updateSessions(roomId, next, patch.receivers !== undefined);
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

  /** The sessions keep their members. */
  #updateSessions(roomId: string, config: RoomLiveConfig, hasNewReceivers: boolean): void {
    const { ledger } = this.#core;
    for (const teamId of [roomId, testTeam(roomId)]) {
      const session = ledger.sessions.openSessionOf(teamId);
      if (!session) continue;
      ledger.sessions.updateRules(session.id, giftRules(config), { actor: 'mc' });
      if (hasNewReceivers) ledger.corrections.applyReceivers(session.id, { actor: 'mc' });
    }
  }
}
