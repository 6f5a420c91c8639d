import { hash } from 'node:crypto';
import { hostname } from 'node:os';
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
import type { Capture } from '../../session/capture.ts';
import type { GiftTypes } from '../../sources/gift-types.ts';
import type { Timer } from '../../timers.ts';
import { type PictureSources, type PictureUpload, PublicPictures } from '../public-pictures.ts';
import { onlyPictures, publicCards, publicOverlayState, publicSolo } from '../public-state.ts';
import type { Widgets } from '../widget-state.ts';
import { type PushOutcome, PushTurns, RETRY_MS } from './push-turns.ts';
import { SentPictures } from './sent-pictures.ts';
import { WidgetServerChoice } from './widget-server-choice.ts';
import { type PushAnswer, readPushAnswer, type WidgetTransport } from './widget-transport.ts';

/** A server drops the pictures that no state has named for a while, and forgets that a silent PC is on air. */
const KEEPALIVE_MS = 60_000;

interface PushParts extends PictureSources {
  rooms: RoomConfigs;
  giftTypes: GiftTypes;
  widgets: Widgets;
  capture: Capture;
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
  /** By room, how its server stood when the window was last told. */
  readonly #told = new Map<string, string>();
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
    this.#keepAlive();
  }

  setWidgetRelay(setting: unknown): WidgetRelayView {
    this.choice.choose(setting);
    this.#startOver();
    return this.choice.widgetRelay();
  }

  /** The PC now works with another company server, which may also stand in for a cloud that this PC doesn't know. */
  companyChanged(): void {
    if (this.choice.origin() === '' || this.choice.widgetCloud()) this.#startOver();
  }

  /** The server can be reached: the room is pushed without sitting out a pause. */
  serverReady(roomId: string): void {
    this.#turns.get(roomId)?.reset();
    this.#told.delete(roomId);
    this.#schedule(roomId);
  }

  /** The server is lost: a push finds out why, also in a room where nothing happens. */
  serverLost(roomId: string): void {
    this.#schedule(roomId);
  }

  /** Keeps the link that the cloud gave a room in place of its old one. */
  setWidgetUrl(roomId: string, url: string): string {
    validRoom(roomId);
    if (!url.startsWith('https://')) refuse('Liên kết widget không hợp lệ.');
    this.#keepLink(roomId, url);
    return url;
  }

  /** What became of a room's last push. A room of which nothing is stored yet has its first one now. */
  widgetState(roomId: string): WidgetSync | null {
    if (!this.#turns.has(roomId)) this.#schedule(roomId);
    const status = this.#turns.get(roomId)?.status ?? null;
    const [refused] = this.#refusals(roomId).values();
    return status?.ok && refused ? { ...status, refused } : status;
  }

  /** Profile cards as the link for LIVE Studio shows them, once the pictures that are on their way have arrived. */
  relayCards(roomId: string, cards: readonly ProfileCardView[]): ProfileCardView[] {
    const takes = this.#transport !== null && this.#server().takesPictures !== false;
    return publicCards(cards, takes ? this.#pictures : null, this.#refusals(roomId));
  }

  /** Null when the link for LIVE Studio shows Solo without this pack. */
  relaySolo(roomId: string, skin: SoloSkinView | null): RelaySolo | null {
    if (!skin || !this.#transport) return null;
    const { takesPictures, takesSkins } = this.#server();
    if (takesPictures === false || takesSkins === false) return null;
    return publicSolo(skin, this.#pictures, this.#refusals(roomId));
  }

  close(): void {
    this.#transport = null;
    this.#era += 1;
    this.#core.timers.clearTimer(this.#keepalive);
    for (const turns of this.#turns.values()) turns.reset();
  }

  /** Forgets what was learnt of the servers, and pushes every room anew. */
  #startOver(): void {
    const { events, config } = this.#core;
    this.#era += 1;
    this.#servers.clear();
    this.#told.clear();
    for (const turns of this.#turns.values()) turns.reset();
    // Where that can't be saved, the answers to the pushes replace the links.
    quietly(() => this.choice.forgetWidgetUrls());
    for (const roomId of new Set([...config.rooms.keys(), ...this.#turns.keys()])) events.emit('changed', { roomId });
  }

  #schedule(roomId: string): void {
    if (!this.#transport) return;
    const open = () =>
      new PushTurns(
        this.#core.timers,
        () => this.#push(roomId),
        () => this.#tell(roomId),
      );
    entryOf(this.#turns, roomId, open).schedule();
  }

  #keepAlive(): void {
    this.#keepalive = this.#core.timers.setTimer(() => {
      const { roomId: onAir } = this.#parts.capture.status();
      if (onAir !== null) this.#schedule(onAir);
      for (const roomId of this.#roomsWithPictures) this.#schedule(roomId);
      this.#keepAlive();
    }, KEEPALIVE_MS);
  }

  /** Tells the window how the room's server stands, if that is news. A `changed` would set off the next push. */
  #tell(roomId: string): void {
    const news = JSON.stringify({ ...this.widgetState(roomId), at: 0, failedAt: 0 });
    if (!this.#transport || news === this.#told.get(roomId)) return;
    this.#told.set(roomId, news);
    this.#core.events.emit('relay', { roomId });
  }

  async #push(roomId: string): Promise<PushOutcome> {
    const transport = this.#transport;
    if (!transport?.hasServer()) return null;
    const era = this.#era;
    const server = this.#server();
    const built = this.#build(roomId, server);
    if (!built) return null;
    const { pictures } = this.#roomAt(server, roomId);
    pictures.want(built.assets);
    const state = onlyPictures(built.state, pictures.sent);

    const { iconUrls, sender } = built;
    const answer = readPushAnswer(await transport.pushWidget(roomId, { state, iconUrls, ...sender }));
    if (era !== this.#era) return null;
    if (!answer) return 'waiting';
    const { widgetUrl, missing, skins } = answer;
    // A link that can't be saved comes again with the next answer.
    if (widgetUrl && widgetUrl !== this.choice.widgetUrl(roomId)) quietly(() => this.#keepLink(roomId, widgetUrl));
    this.#picturesAnswered(roomId, server, answer, state);
    if (missing) void this.#uploadPictures(roomId, pictures);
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
      const sender = {
        // The secret of the PC's own links stays the same for good, and its digest gives nothing of it away. A PC that was
        // set up with another one's files has that one's secret.
        pc: hash('sha256', `${widgets.overlayToken()} ${hostname()}`),
        hasSession: this.#core.ledger.sessions.openSessionOf(roomId) !== null,
      };
      return { state, assets, iconUrls: Object.fromEntries(iconUrls), sender };
    } catch (error) {
      console.error('Dịch vụ live:', error);
      return null;
    }
  }

  #picturesAnswered(roomId: string, server: Server, { missing, skins }: PushAnswer, state: object): void {
    const room = this.#roomAt(server, roomId);
    const takesPictures = missing !== null;
    const isNews = takesPictures !== Boolean(server.takesPictures) || skins !== Boolean(server.takesSkins);
    server.takesPictures = takesPictures;
    server.takesSkins = skins;
    quietly(() => this.choice.keepTakesPictures(server.origin, takesPictures));
    if (missing) room.pictures.answered(namedPictures(JSON.stringify(state)), missing);
    else room.pictures.forget();

    const now = this.#core.timers.now();
    if (missing?.size && Math.abs(now - room.resentAt) >= RETRY_MS) {
      room.resentAt = now;
      this.#schedule(roomId);
    }
    // The other rooms, pushed at the same moment, were mistaken too.
    if (isNews) for (const mistaken of this.#roomsWithPictures) this.#schedule(mistaken);
  }

  async #uploadPictures(roomId: string, pictures: SentPictures): Promise<void> {
    const era = this.#era;
    const send = async (upload: PictureUpload) => {
      if (era !== this.#era) return false;
      const picture = await this.#pictures.read(upload);
      return era === this.#era && Boolean(await this.#transport?.pushPicture(roomId, picture));
    };
    if (await pictures.upload((job) => this.#uploads.run(job), send)) this.#schedule(roomId);
    this.#tell(roomId);
  }

  #keepLink(roomId: string, url: string): void {
    this.choice.keepWidgetUrl(roomId, url);
    this.#core.events.emit('changed', { roomId });
  }

  #server(): Server {
    const origin = this.choice.origin();
    return entryOf(this.#servers, origin, () => {
      const takesPictures = this.choice.takesPictures(origin);
      // Most that take pictures take packs too. One that doesn't passes over them, and says so.
      return { origin, takesPictures, takesSkins: takesPictures, rooms: new Map() };
    });
  }

  #roomAt({ rooms, takesPictures = false }: Server, roomId: string) {
    const { now } = this.#core.timers;
    return entryOf(rooms, roomId, () => ({
      pictures: new SentPictures(now, { takesPictures }),
      resentAt: Number.NEGATIVE_INFINITY,
    }));
  }

  #refusals(roomId: string): ReadonlyMap<string, string> {
    return this.#server().rooms.get(roomId)?.pictures.refusals() ?? new Map();
  }
}
