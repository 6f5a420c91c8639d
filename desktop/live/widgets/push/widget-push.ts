import { Chain } from '../../../../common/chain.ts';
import type { SoloSkinView } from '../../../../common/live/packs/views.ts';
import type { ProfileCardView } from '../../../../common/live/profile-card.ts';
import { namedPictures } from '../../../../common/live/widget-push.ts';
import type { RelaySolo, WidgetRelayView, WidgetSync } from '../../../../common/live/widget-server.ts';
import { quietly } from '../../../../common/quietly.ts';
import { refuse } from '../../checks.ts';
import { configuredGiftIds } from '../../config/gift-bindings.ts';
import type { LiveCore } from '../../config/live-core.ts';
import type { Protect } from '../../config/protected-keys.ts';
import type { RoomConfigs } from '../../config/room-configs.ts';
import { validRoom } from '../../config/room-sessions.ts';
import { entryOf } from '../../entry-of.ts';
import type { GiftTypes } from '../../sources/gift-types.ts';
import type { Timer } from '../../timers.ts';
import { type PictureSources, type PictureUpload, PublicPictures } from '../public-pictures.ts';
import { onlyPictures, publicCards, publicOverlayState, publicSolo } from '../public-state.ts';
import type { Widgets } from '../widget-state.ts';
import { type PushOutcome, PushTurns, RETRY_MS } from './push-turns.ts';
import { SentPictures } from './sent-pictures.ts';
import { WidgetServerChoice } from './widget-server-choice.ts';
import { type PushAnswer, readPushAnswer, type WidgetTransport } from './widget-transport.ts';

/** A server drops the pictures that no state has named for a while. */
const KEEPALIVE_MS = 60_000;

interface PushParts extends PictureSources {
  rooms: RoomConfigs;
  giftTypes: GiftTypes;
  widgets: Widgets;
}

/** What this run has learnt of one server. */
interface Server {
  origin: string;
  /** Undefined until it has said so. */
  takesPictures: boolean | undefined;
  takesSkins: boolean | undefined;
  rooms: Map<string, { pictures: SentPictures; resentAt: number }>;
}

/**
 * Pushes every room's widget state to a server that LIVE Studio can reach. Pictures go beside the states, so that a slow
 * upload never holds up a score, and a state names a picture only once the server has it.
 */
export class WidgetPush {
  readonly choice: WidgetServerChoice;
  readonly #core: LiveCore;
  readonly #parts: PushParts;
  readonly #pictures: PublicPictures;
  readonly #turns = new Map<string, PushTurns>();
  readonly #servers = new Map<string, Server>();
  readonly #roomsWithPictures = new Set<string>();
  /** One picture at a time for the whole PC: the live's own video needs the line. */
  readonly #uploads = new Chain();
  #transport: WidgetTransport | null = null;
  #keepalive: Timer | undefined;
  /** Counts the changes of server: what was begun with an earlier one must not land on this one. */
  #era = 0;

  constructor(core: LiveCore, parts: PushParts, protect: Protect) {
    this.choice = new WidgetServerChoice(core.config, protect);
    this.#core = core;
    this.#parts = parts;
    this.#pictures = new PublicPictures(parts);
  }

  /** Pushes every room once, so that its link is known, and from then on whenever it changes. */
  startWidgetUplink(transport: WidgetTransport): void {
    const { events, config } = this.#core;
    this.#transport = transport;
    events.on('changed', ({ roomId }) => this.#schedule(roomId));
    events.on('status', ({ roomId }) => roomId !== null && this.#schedule(roomId));
    for (const roomId of config.rooms.keys()) this.#schedule(roomId);
    this.#keepPicturesAlive();
  }

  setWidgetRelay(setting: unknown): WidgetRelayView {
    this.choice.choose(setting);
    this.#startOver();
    return this.choice.widgetRelay();
  }

  /** The PC now works with another company server. */
  companyChanged(): void {
    if (this.choice.origin() !== '') return;
    this.#servers.delete('');
    this.#startOver();
  }

  /** The server can be reached: the room is pushed without sitting out a pause. */
  serverReady(roomId: string): void {
    this.#turns.get(roomId)?.reset();
    this.#schedule(roomId);
  }

  /** Keeps the link that the cloud gave a room in place of its old one. */
  setWidgetUrl(roomId: string, url: string): string {
    validRoom(roomId);
    if (!url.startsWith('https://')) refuse('Liên kết widget không hợp lệ.');
    this.#keepLink(roomId, url);
    return url;
  }

  widgetState(roomId: string): WidgetSync | null {
    return this.#turns.get(roomId)?.status ?? null;
  }

  /** Profile cards as the link for LIVE Studio shows them. */
  relayCards(cards: readonly ProfileCardView[]): ProfileCardView[] {
    const takes = this.#transport !== null && this.#server().takesPictures !== false;
    return publicCards(cards, takes ? this.#pictures : null);
  }

  /** Null when the link for LIVE Studio shows Solo without this pack. */
  relaySolo(skin: SoloSkinView | null): RelaySolo | null {
    if (!skin || !this.#transport) return null;
    const { takesPictures, takesSkins } = this.#server();
    return takesPictures === false || takesSkins === false ? null : publicSolo(skin, this.#pictures);
  }

  close(): void {
    this.#transport = null;
    this.#era += 1;
    this.#core.timers.clearTimer(this.#keepalive);
    for (const turns of this.#turns.values()) turns.reset();
  }

  /** Forgets the links and the failures of the server before, and pushes every room anew. */
  #startOver(): void {
    const { events, config } = this.#core;
    this.#era += 1;
    for (const turns of this.#turns.values()) turns.reset();
    // Where that can't be saved, the answers to the pushes replace the links.
    quietly(() => this.choice.forgetWidgetUrls());
    for (const roomId of new Set([...config.rooms.keys(), ...this.#turns.keys()])) events.emit('changed', { roomId });
  }

  #schedule(roomId: string): void {
    if (!this.#transport) return;
    entryOf(this.#turns, roomId, () => new PushTurns(this.#core.timers, () => this.#push(roomId))).schedule();
  }

  #keepPicturesAlive(): void {
    this.#keepalive = this.#core.timers.setTimer(() => {
      for (const roomId of this.#roomsWithPictures) this.#schedule(roomId);
      this.#keepPicturesAlive();
    }, KEEPALIVE_MS);
  }

  async #push(roomId: string): Promise<PushOutcome> {
    const era = this.#era;
    const server = this.#server();
    const built = this.#build(roomId, server);
    if (!built || !this.#transport) return null;
    const { pictures } = this.#roomAt(server, roomId);
    pictures.want(built.assets);
    const state = onlyPictures(built.state, pictures.sent);

    const answer = readPushAnswer(await this.#transport.pushWidget(roomId, { state, iconUrls: built.iconUrls }));
    // Silence says nothing about what a server takes.
    if (!answer || era !== this.#era) return { pictures: false, skins: false };
    const { widgetUrl, missing, skins } = answer;
    // A link that can't be saved comes again with the next answer.
    if (widgetUrl && widgetUrl !== this.choice.widgetUrl(roomId)) quietly(() => this.#keepLink(roomId, widgetUrl));
    this.#picturesAnswered(roomId, server, answer, { state, hasPictures: built.assets.length > 0 });
    if (missing) this.#uploadPictures(roomId, pictures);
    return { pictures: missing !== null, skins };
  }

  /** Null when the state can't be made now: the pages keep what they show. */
  #build(roomId: string, { takesSkins = false }: Server) {
    const { widgets, rooms, giftTypes } = this.#parts;
    try {
      const own = widgets.overlayState(roomId);
      const { state, assets } = publicOverlayState(own, this.#pictures, { skins: takesSkins });
      const holdsPack = !takesSkins && publicSolo(own.skins.solo, this.#pictures) !== null;
      if (assets.length > 0 || holdsPack) this.#roomsWithPictures.add(roomId);
      else this.#roomsWithPictures.delete(roomId);
      const gifts = giftTypes.knownGifts(configuredGiftIds(rooms.roomConfig(roomId)));
      const iconUrls = gifts.flatMap(({ giftId, imageUrl }) => (imageUrl ? [[giftId, imageUrl] as const] : []));
      return { state, assets, iconUrls: Object.fromEntries(iconUrls) };
    } catch (error) {
      console.error('Dịch vụ live:', error);
      return null;
    }
  }

  #picturesAnswered(
    roomId: string,
    server: Server,
    { missing, skins }: PushAnswer,
    { state, hasPictures }: { state: object; hasPictures: boolean },
  ): void {
    const room = this.#roomAt(server, roomId);
    const wasHeldBack = hasPictures && !server.takesPictures;
    const opensForSkins = skins && !server.takesSkins;
    server.takesPictures = missing !== null;
    server.takesSkins = skins;
    quietly(() => this.choice.keepTakesPictures(server.origin, missing !== null));
    if (!missing) {
      room.pictures.forget();
      return;
    }

    const named = namedPictures(JSON.stringify(state));
    room.pictures.answered(named, missing);
    const now = this.#core.timers.now();
    const isStale = wasHeldBack || missing.size > 0;
    if (opensForSkins || (isStale && now - room.resentAt >= RETRY_MS)) {
      room.resentAt = now;
      this.#schedule(roomId);
    }
    // The other rooms were pushed at the same moment, and left their packs at home too.
    if (opensForSkins) for (const other of this.#roomsWithPictures) this.#schedule(other);
  }

  async #uploadPictures(roomId: string, pictures: SentPictures): Promise<void> {
    const era = this.#era;
    const send = async (upload: PictureUpload) => {
      if (era !== this.#era) return false;
      const picture = await this.#pictures.read(upload);
      return era === this.#era && Boolean(await this.#transport?.pushPicture(roomId, picture));
    };
    if (await pictures.upload((job) => this.#uploads.run(job), send)) this.#schedule(roomId);
  }

  #keepLink(roomId: string, url: string): void {
    this.choice.keepWidgetUrl(roomId, url);
    this.#core.events.emit('changed', { roomId });
  }

  #server(): Server {
    const origin = this.choice.origin();
    return entryOf(this.#servers, origin, () => ({
      origin,
      takesPictures: this.choice.takesPictures(origin),
      takesSkins: undefined,
      rooms: new Map(),
    }));
  }

  #roomAt({ rooms }: Server, roomId: string) {
    const { now } = this.#core.timers;
    return entryOf(rooms, roomId, () => ({ pictures: new SentPictures(now), resentAt: Number.NEGATIVE_INFINITY }));
  }
}
