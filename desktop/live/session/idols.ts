import { type IdolView, matchIdols } from '../../../common/live/idol-match.ts';
import type { RoomLiveConfig, RosterEntry } from '../../../common/live/live-config.ts';
import { cut } from '../checks.ts';
import type { LiveCore } from '../config/live-core.ts';
import type { RoomConfigs } from '../config/room-configs.ts';
import type { LedgerIdol } from '../ledger/audience.ts';
import { receiverOf } from '../ledger/normalised-gift.ts';
import { ownValue } from '../ledger/rules.ts';
import type { Avatars } from '../pictures/avatars.ts';
import type { IdolPictures } from '../pictures/idol-pictures.ts';
import { logSeldom } from '../seldom.ts';
import { GIFT_MESSAGE, type LiveMessage } from '../sources/live-source.ts';
import { type PicturedPerson, peopleIn } from '../sources/viewer-messages.ts';

const KEPT_PEOPLE = 3000;

interface IdolParts {
  rooms: RoomConfigs;
  avatars: Avatars;
  idolPictures: IdolPictures;
}

/**
 * The guests of a live who receive gifts. A gift names its receiver by little more than an id; her account and her
 * picture come in other messages, before or after it.
 */
export class Idols {
  readonly #core: LiveCore;
  readonly #parts: IdolParts;
  /** Whoever was named last comes last. Any of them may turn out to be an idol. */
  readonly #people = new Map<string, PicturedPerson>();
  readonly #known = new Set<string>();
  readonly #backfilled = new Set<string>();
  readonly #logFailure = logSeldom();

  constructor(core: LiveCore, parts: IdolParts) {
    this.#core = core;
    this.#parts = parts;
    for (const [roomId, { takenOff }] of core.config.rooms) if (takenOff === undefined) this.#findTakenOff(roomId);
  }

  /** Learns from a message, and never fails it. Without a room nobody is paired. */
  learnPeople({ type, data }: LiveMessage, at: number, roomId: string | null): void {
    /** Member id → her name as the gift gives it. */
    const idols = new Map<string, string | null>();
    for (const person of peopleIn(data)) {
      this.#see(person);
      if (this.#known.has(person.userId)) idols.set(person.userId, null);
    }
    const { toUserId, toNickname } = receiverOf(type === GIFT_MESSAGE ? data : null);
    if (toUserId !== null) idols.set(toUserId, toNickname);
    for (const [memberId, nickname] of idols) this.#rememberIdol(memberId, nickname, at, roomId);
  }

  /** Those who received gifts in the session, the most first, and then the others whom the MC has paired. */
  idolsView(roomId: string, sessionId: string | null): IdolView[] {
    const { receivers } = this.#parts.rooms.roomConfig(roomId);
    const { audience } = this.#core.ledger;
    const received = sessionId === null ? [] : audience.receivers(sessionId);
    const names = new Map(received.map(({ memberId, nickname }) => [memberId, nickname]));
    for (const [memberId, { nickname }] of Object.entries(receivers)) {
      names.set(memberId, names.get(memberId) || nickname || null);
    }
    return [...names].map(([memberId, name]) => {
      if (!audience.idol(memberId)?.pictureUrl) this.#backfillIdol(memberId, name, roomId);
      const idol = audience.idol(memberId);
      return {
        memberId,
        uniqueId: idol?.uniqueId ?? null,
        nickname: idol?.nickname ?? name,
        picture: this.#parts.avatars.idolAvatar(memberId),
      };
    });
  }

  /** The picture that stands for a Dancer on the widgets: her own, her idol's or an uploaded one, as the MC chose. */
  dancerAvatar(config: RoomLiveConfig, dancerId: string): string | null {
    const { avatars } = this.#parts;
    const choice = ownValue(config.widgetPictures, dancerId);
    const uploaded = choice?.source === 'upload' && avatars.avatarUrl('u', choice.ref);
    if (uploaded) return uploaded;
    const look = { tiktok: 'always', dancer: 'off', upload: config.idolLook.picture }[choice?.source ?? 'upload'];
    const memberId = look === 'off' ? null : idolOf(config, dancerId);
    const own = () => avatars.ownAvatar(dancerId);
    if (memberId === null) return own();
    return look === 'always' ? (avatars.idolAvatar(memberId) ?? own()) : (own() ?? avatars.idolAvatar(memberId));
  }

  /** The room's configuration with its Dancers under the names that the widgets show. */
  widgetConfig(config: RoomLiveConfig): RoomLiveConfig {
    if (config.idolLook.name !== 'tiktok') return config;
    const underTikTokName = (dancer: RosterEntry) => {
      const memberId = idolOf(config, dancer.id);
      if (memberId === null) return dancer;
      const nickname = this.#core.ledger.audience.idol(memberId)?.nickname ?? config.receivers[memberId]?.nickname;
      return { ...dancer, name: nickname || dancer.name };
    };
    const { roster, formerDancers } = config;
    return { ...config, roster: roster.map(underTikTokName), formerDancers: formerDancers.map(underTikTokName) };
  }

  #see({ userId, uniqueId, nickname, pictureUrl }: PicturedPerson): void {
    const before = this.#people.get(userId);
    this.#people.delete(userId);
    this.#people.set(userId, {
      userId,
      uniqueId: uniqueId || (before?.uniqueId ?? ''),
      nickname: nickname || (before?.nickname ?? ''),
      pictureUrl: pictureUrl || (before?.pictureUrl ?? ''),
    });
    const [oldest = userId] = this.#people.keys();
    if (this.#people.size > KEPT_PEOPLE) this.#people.delete(oldest);
  }

  #rememberIdol(memberId: string, nickname: string | null, at: number, roomId: string | null): void {
    const { ledger, events } = this.#core;
    const { avatars, idolPictures } = this.#parts;
    this.#known.add(memberId);
    const seen = this.#people.get(memberId);
    try {
      const saved = ledger.audience.saveIdol({ ...seen, memberId, nickname: seen?.nickname || nickname, at });
      if (saved.changed) events.emit('idols', { memberId });
      const { pictureUrl } = saved.idol;
      if (pictureUrl && ((saved.changed && saved.pictureChanged) || !avatars.idolAvatar(memberId))) {
        idolPictures.ensureIdolPicture(memberId, pictureUrl);
      }
      if (saved.changed && saved.nameChanged) this.#forgetTakenOff(memberId);
      if (roomId !== null) this.#autoPairIdol(roomId, saved.idol);
    } catch (error) {
      // Her gift is booked all the same, and the MC can pair her by hand.
      this.#logFailure(error, at);
    }
  }

  /** Rooms of earlier versions don't say whom the MC has taken off: she is alone, beside a free Dancer of her name. */
  #findTakenOff(roomId: string): void {
    const { config, ledger, timers } = this.#core;
    try {
      const room = this.#parts.rooms.roomConfig(roomId);
      if (!room.idolAuto) return;
      const alone = ledger.audience.idolsOf(roomId).filter(({ memberId }) => !Object.hasOwn(room.receivers, memberId));
      const takenOff = alone.filter((idol) => dancerNamed(room, idol) !== null).map(({ memberId }) => memberId);
      if (takenOff.length > 0) config.setRoom(roomId, { ...config.rooms.get(roomId), takenOff });
    } catch (error) {
      this.#logFailure(error, timers.now());
    }
  }

  /** Under another name she may be somebody else's. */
  #forgetTakenOff(memberId: string): void {
    const { rooms } = this.#parts;
    for (const roomId of this.#core.config.rooms.keys()) {
      const { takenOff } = rooms.roomConfig(roomId);
      if (takenOff.includes(memberId)) {
        rooms.setRoomConfig(roomId, { takenOff: takenOff.filter((guest) => guest !== memberId) });
      }
    }
  }

  #autoPairIdol(roomId: string, idol: LedgerIdol): void {
    const { rooms } = this.#parts;
    const config = rooms.roomConfig(roomId);
    if (!config.idolAuto || Object.hasOwn(config.receivers, idol.memberId)) return;
    if (config.takenOff.includes(idol.memberId)) return;
    const dancerId = dancerNamed(config, idol);
    if (dancerId === null) return;
    const receiver = { dancerId, nickname: cut(idol.nickname ?? '', 120) };
    rooms.setRoomConfig(roomId, { receivers: { ...config.receivers, [idol.memberId]: receiver } });
  }

  /** Looks once for what the gifts of earlier runs of the app have told of her. */
  #backfillIdol(memberId: string, nickname: string | null, roomId: string): void {
    const { ledger, timers } = this.#core;
    if (this.#backfilled.has(memberId)) return;
    this.#backfilled.add(memberId);
    try {
      const found = ledger.audience.rawMentioning(memberId);
      if (found) this.learnPeople({ type: GIFT_MESSAGE, data: JSON.parse(found.payload) }, found.at, null);
      if (found || nickname) this.#rememberIdol(memberId, nickname, found?.at ?? timers.now(), roomId);
    } catch (error) {
      // She is shown with what is known of her.
      this.#logFailure(error, timers.now());
    }
  }
}

/** The free Dancer whose name fits, if it is hers alone; anything else is the MC's to decide. */
function dancerNamed(config: RoomLiveConfig, idol: LedgerIdol): string | null {
  const free = config.roster.filter(({ id }) => idolOf(config, id) === null);
  return matchIdols(free, [idol]).pairs[0]?.dancerId ?? null;
}

/** The member id of the idol who is paired with a Dancer. */
function idolOf({ receivers }: RoomLiveConfig, dancerId: string): string | null {
  return Object.keys(receivers).find((memberId) => receivers[memberId]?.dancerId === dancerId) ?? null;
}
