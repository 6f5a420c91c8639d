/*
 * Holds the live service of one folder together: it builds the parts, wires them to each other and
 * assembles the snapshot that the pages show. The parts share one core in which the service itself
 * is the emitter, so what they emit on it reaches the service's own listeners. The ledger drives
 * the rest: its gifts go to `gifts.forwardGift`, and its changes become a 'changed' event for the
 * session's room. The constructor's order counts, as later parts are handed earlier ones, and
 * `close` silences the listeners before it takes anything down.
 */
import { EventEmitter } from 'node:events';
import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { backgroundHidden } from '../../../common/auto-hide.ts';
import type { LiveSnapshot } from '../../../common/live.ts';
import { GiftLedger } from '../ledger/gift-ledger.ts';
import { EulerGiftSource } from '../sources/euler-source.ts';
import type { FetchJson } from '../sources/gift-catalog.ts';
import { systemTimers, type Timers } from '../timers.ts';
import { AVATAR_KINDS, Avatars } from './avatars.ts';
import { Capture, type CaptureOptions, type Protect } from './capture.ts';
import { LiveConfigFile } from './config-file.ts';
import { extrasView } from './extras-view.ts';
import { configuredGiftIds } from './gift-bindings.ts';
import { type FetchImage, GiftIcons } from './gift-icons.ts';
import { GiftTypes } from './gift-types.ts';
import { Gifts } from './gifts.ts';
import type { LiveCore, LiveServiceEvents } from './live-core.ts';
import { Reports } from './reports.ts';
import { RoomConfigs } from './room-configs.ts';
import { currentSession, roomOfSession } from './room-sessions.ts';
import { Rounds, toRoundView } from './rounds.ts';
import { gridCells, hideView, Widgets } from './widgets.ts';

export interface LiveServiceOptions {
  /** The live folder; made when it is missing. */
  dir: string;
  protect: Protect;
  /** Makes the source of an account's live: Euler Stream's, unless told otherwise. */
  createSource?: CaptureOptions['createSource'];
  timers?: Timers;
  fetchJson?: FetchJson;
  fetchImage?: FetchImage;
}

/** None of the service's waits keeps the process alive. */
const quietTimers: Timers = { ...systemTimers, setTimer: (run, delayMs) => setTimeout(run, delayMs).unref() };

/**
 * Everything live on this PC: the capture of one room's gifts, the rounds, the rooms' live settings, and what the panel
 * and the widgets show of them. One a live folder.
 */
export class LiveService extends EventEmitter<LiveServiceEvents> {
  readonly ledger: GiftLedger;
  readonly config: LiveConfigFile;
  readonly giftTypes: GiftTypes;
  readonly icons: GiftIcons;
  readonly avatars: Avatars;
  readonly rooms: RoomConfigs;
  readonly rounds: Rounds;
  readonly capture: Capture;
  readonly gifts: Gifts;
  readonly widgets: Widgets;
  readonly reports: Reports;

  constructor({ dir, protect, createSource, timers = quietTimers, fetchJson, fetchImage }: LiveServiceOptions) {
    super();
    // Gives the path of a folder below the live folder and makes it; `recursive` also makes
    // missing parents and accepts a folder that exists.
    const folder = (...path: string[]) => {
      const made = join(dir, ...path);
      mkdirSync(made, { recursive: true });
      return made;
    };
    // These calls come before the ledger is opened: the first one also makes the live folder, and
    // SQLite creates no missing folder for its file.
    const eventsFolder = folder('events');
    const iconsFolder = folder('icons');
    for (const kind of AVATAR_KINDS) folder('avatars', kind);

    this.config = new LiveConfigFile(join(dir, 'live-config.json'));
    this.ledger = new GiftLedger(join(dir, 'ledger.sqlite'));
    const core: LiveCore = { events: this, ledger: this.ledger, config: this.config, timers };
    // Called without its object from here on, so a `now` that relies on `this` would break.
    const { now } = timers;

    this.giftTypes = new GiftTypes({
      file: join(dir, 'gift-list.json'),
      ledger: this.ledger,
      now,
      fetchJson,
      // The arrow reads `icons` and `rooms` only when it runs. Both are set further down, so a new
      // list may not be told of before then.
      onNewList: () => this.#showNewList(),
    });
    this.icons = new GiftIcons({
      folder: iconsFolder,
      giftTypes: this.giftTypes,
      now,
      fetchImage,
      onStored: (roomId) => this.emit('changed', { roomId }),
    });
    this.avatars = new Avatars(join(dir, 'avatars'));
    this.rooms = new RoomConfigs(core, this.icons);
    this.rounds = new Rounds(core, this.rooms);
    this.capture = new Capture(core, this.rooms, this.rounds, {
      eventsFolder,
      protect,
      createSource: createSource ?? ((uniqueId, apiKey) => new EulerGiftSource({ uniqueId, apiKey })),
    });
    // Gifts and Widgets take the whole service, but it is unfinished here: `reports` is still
    // unset, and for Gifts `widgets` too, so their constructors can't use those.
    this.gifts = new Gifts(core, this);
    this.widgets = new Widgets(core, this);
    this.reports = new Reports(core, this.rooms);

    // An emitter calls its listeners within `emit`, so without #alone an error here would come out
    // of the ledger's own call.
    this.ledger.on('gift', (gift) => this.#alone(() => this.gifts.forwardGift(gift)));
    this.ledger.on('changed', ({ sessionId }) =>
      this.#alone(() => {
        const roomId = roomOfSession(this.ledger, sessionId);
        if (roomId !== null) this.emit('changed', { roomId });
      }),
    );
    // Not awaited: the constructor returns while this may still run, and the catch keeps a failure
    // from becoming an unhandled rejection.
    this.ledger.prepareBoards().catch((error) => console.error('Dịch vụ live:', error));
    // A round whose time ran out while the app was closed ends now, at its deadline.
    for (const { id } of this.ledger.openSessions()) this.rounds.scheduleRoundEnd(id);
  }

  /** All that the live pages show of a room. */
  snapshot(roomId: string): LiveSnapshot {
    const config = this.rooms.roomConfig(roomId);
    const session = currentSession(this.ledger, roomId);
    const gameplay = this.widgets.gameplayView(config, session);
    const hide = hideView(config);
    // What a room shows even without a session. `status` is the capture's, whichever room that
    // runs for.
    const room = {
      status: this.capture.status(),
      config,
      catalog: this.giftTypes.knownGifts(configuredGiftIds(config)),
      giftList: this.giftTypes.giftListState(),
      testRun: null,
      autoHide: { ...hide, hidden: backgroundHidden(hide) },
      gameplay,
      stickerCells: gridCells(config),
      extras: extrasView(config, gameplay),
      idols: [],
      presets: null,
      giaiTemplates: [],
      skins: [],
      relayCards: [],
      relaySolo: null,
    };
    if (!session) return { ...room, session };

    const { ledger } = this;
    const { id, simulated, tiktokAccount: account, startedAt } = session;
    // Without a round this is empty, and the `round &&` fields below hand that on instead of
    // asking the ledger for a board.
    const round = ledger.lastRound(id);
    return {
      ...room,
      session: { id, simulated, account, startedAt },
      received: ledger.received(id),
      uncounted: ledger.uncounted(id),
      scoreboard: ledger.scoreboard(id),
      round: round && toRoundView(round),
      outsideRound: this.rounds.outsideRound(id),
      outsideBoard: round && ledger.scoreboardOutside(id),
      roundBoard: round && ledger.scoreboard(id, { roundId: round.id }),
      adjustments: ledger.adjustments(id, { limit: 8 }),
      viewers: ledger.viewerRanking(id, { limit: 20 }),
      receivers: ledger.receivers(id),
      recent: ledger.recentGifts(id, 60),
      sticker: this.widgets.stickerState(config, session, round, gameplay),
      duel: null,
      solo: null,
      multipk: null,
      tudo: null,
      giai: null,
    };
  }

  /** Leaves every session open, for the next start. Nobody hears anything afterwards. */
  close(): void {
    // First, so that nothing the next steps emit is heard.
    this.removeAllListeners();
    this.rounds.close();
    this.capture.release();
    this.ledger.close();
  }

  /** Runs what follows a change of the ledger: its failure must not look like one of the change itself. */
  #alone(follow: () => void): void {
    // Catches only what `follow` throws before it returns, so work left to a promise needs its own
    // catch, as `prepareBoards` has.
    try {
      follow();
    } catch (error) {
      console.error('Dịch vụ live:', error);
    }
  }

  #showNewList(): void {
    // TikTok may answer when the app has begun to quit.
    if (!this.ledger.db.isOpen) return;
    for (const roomId of this.config.rooms.keys()) {
      // One guard a room: when the settings or icons of one fail, that is logged and the next room
      // still gets its event.
      this.#alone(() => {
        // Icons stored later announce themselves through `onStored`, so the event below need not
        // wait for them.
        this.icons.ensureIcons(configuredGiftIds(this.rooms.roomConfig(roomId)), roomId);
        this.emit('changed', { roomId });
      });
    }
  }
}
