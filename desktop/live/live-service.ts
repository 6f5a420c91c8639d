import { EventEmitter } from 'node:events';
import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import type { LiveSnapshot } from '../../common/live/live.ts';
import type { FetchImage } from '../../common/node/widgets/fetch-image.ts';
import { GiftIcons } from '../../common/node/widgets/gift-icons.ts';
import { LiveConfigFile } from './config/config-file.ts';
import { configuredGiftIds } from './config/gift-bindings.ts';
import type { LiveCore, LiveServiceEvents } from './config/live-core.ts';
import type { Protect } from './config/protected-keys.ts';
import { RoomConfigs } from './config/room-configs.ts';
import { currentSession, roomOfSession, roomOfTeam } from './config/room-sessions.ts';
import { AutoHide } from './games/auto-hide.ts';
import { Extras } from './games/extras/extras.ts';
import { Formats } from './games/formats/formats.ts';
import { Presets } from './games/presets.ts';
import { type GiftLedger, openLedger } from './ledger/gift-ledger.ts';
import { AVATAR_KINDS, Avatars } from './pictures/avatars.ts';
import { IdolPictures, type PictureToPng } from './pictures/idol-pictures.ts';
import { Reports } from './reports/reports.ts';
import { SessionSync } from './reports/session-sync.ts';
import { Capture, type CaptureOptions } from './session/capture.ts';
import { Gifts } from './session/gifts.ts';
import { Idols } from './session/idols.ts';
import { InteractionCounts } from './session/interactions.ts';
import { Rounds } from './session/rounds.ts';
import { TestRuns } from './session/test-runs.ts';
import { SkinStore } from './skins/skin-store.ts';
import { roomSnapshot } from './snapshot.ts';
import { EulerGiftSource } from './sources/euler-source.ts';
import type { FetchJson } from './sources/gift-catalog.ts';
import { GiftTypes } from './sources/gift-types.ts';
import { Recordings } from './sources/recordings.ts';
import { quietTimers, type Timers } from './timers.ts';
import { WidgetPush } from './widgets/push/widget-push.ts';
import { Widgets } from './widgets/widget-state.ts';

export interface LiveServiceOptions {
  /** The live folder; made when it is missing. */
  dir: string;
  protect: Protect;
  /** Makes the source of an account's live: Euler Stream's, unless told otherwise. */
  createSource?: CaptureOptions['createSource'];
  timers?: Timers;
  fetchJson?: FetchJson;
  fetchImage?: FetchImage;
  /** Without it the guests of a live have no pictures. */
  pictureToPng?: PictureToPng;
}

/**
 * Everything live on this PC: the capture of one room's gifts, the rounds, the rooms' live settings, and what the panel
 * and the widgets show of them. One a live folder.
 */
export class LiveService extends EventEmitter<LiveServiceEvents> {
  readonly timers: Timers;
  readonly ledger: GiftLedger;
  /** Where the ledger before it lies, when that was damaged. */
  readonly damagedLedger: string | undefined;
  readonly config: LiveConfigFile;
  readonly giftTypes: GiftTypes;
  readonly icons: GiftIcons;
  readonly avatars: Avatars;
  readonly skins: SkinStore;
  readonly rooms: RoomConfigs;
  readonly rounds: Rounds;
  readonly idols: Idols;
  readonly interactions: InteractionCounts;
  readonly recordings: Recordings;
  readonly testRuns: TestRuns;
  readonly capture: Capture;
  readonly gifts: Gifts;
  readonly formats: Formats;
  readonly presets: Presets;
  readonly extras: Extras;
  readonly autoHide: AutoHide;
  readonly widgets: Widgets;
  readonly push: WidgetPush;
  readonly reports: Reports;
  readonly sync: SessionSync;

  constructor({
    dir,
    protect,
    createSource,
    timers = quietTimers,
    fetchJson,
    fetchImage,
    pictureToPng,
  }: LiveServiceOptions) {
    super();
    const folder = (...path: string[]) => {
      const made = join(dir, ...path);
      mkdirSync(made, { recursive: true });
      return made;
    };
    this.recordings = new Recordings(folder('events'));
    const iconsFolder = folder('icons');
    for (const kind of AVATAR_KINDS) folder('avatars', kind);

    this.config = new LiveConfigFile(join(dir, 'live-config.json'));
    const { ledger, setAside } = openLedger(join(dir, 'ledger.sqlite'), timers.now);
    this.ledger = ledger;
    this.damagedLedger = setAside;
    this.timers = timers;
    // A clock that was set back while the app was closed would keep the next gifts out of a round that goes on.
    timers.notBefore(this.ledger.sessions.latestTime());
    const core: LiveCore = { events: this, ledger: this.ledger, config: this.config, timers };
    const { now } = timers;

    this.giftTypes = new GiftTypes({
      file: join(dir, 'gift-list.json'),
      ledger: this.ledger,
      now,
      fetchJson,
      onNewList: () => this.#showNewList(),
    });
    this.icons = new GiftIcons({
      folder: iconsFolder,
      addressOf: (giftId) => this.giftTypes.giftInfo(giftId)?.imageUrl,
      now,
      fetchImage,
      onStored: (roomId) => this.emit('changed', { roomId }),
    });
    this.avatars = new Avatars(join(dir, 'avatars'));
    this.skins = new SkinStore({ dir: join(dir, 'skins') });
    this.rooms = new RoomConfigs(core, this.icons, (roomId) => this.formats.giai.spentIds(roomId));
    this.rounds = new Rounds(core, this.rooms, (name) => this.formats[name]);
    const { rooms, avatars, giftTypes } = this;
    const idolPictures = new IdolPictures({
      avatars,
      fetchImage,
      pictureToPng,
      onStored: () => this.changeEveryRoom(),
    });
    this.idols = new Idols(core, { rooms, avatars, idolPictures });
    this.interactions = new InteractionCounts(core, {
      idols: this.idols,
      onComment: (roomId, comment) => this.extras.voteComment(roomId, comment),
    });
    this.testRuns = new TestRuns(core, {
      rooms,
      giftTypes,
      recordings: this.recordings,
      interactions: this.interactions,
      isCapturing: () => this.capture.status().roomId !== null,
    });
    this.sync = new SessionSync(core, this.rooms);
    this.capture = new Capture(core, this, {
      protect,
      createSource: createSource ?? ((uniqueId, apiKey) => new EulerGiftSource({ uniqueId, apiKey })),
    });
    this.gifts = new Gifts(core, this);
    this.formats = new Formats(core, this);
    this.presets = new Presets(core, rooms, this.rounds);
    this.extras = new Extras(core, this);
    this.autoHide = new AutoHide(core, {
      rooms,
      rounds: this.rounds,
      gameplay: (roomId) => this.widgets.gameplayView(rooms.roomConfig(roomId), currentSession(this.ledger, roomId)),
    });
    this.widgets = new Widgets(core, this);
    this.push = new WidgetPush(core, this, protect);
    this.reports = new Reports(core, this);

    // The first to hear: whoever follows sees the results as they stand now, and what hides under the format that runs.
    this.on('changed', ({ roomId }) => this.#alone(() => this.formats.judgeAgain(roomId)));
    this.on('changed', ({ roomId }) => this.#alone(() => this.autoHide.noteMode(roomId)));
    this.ledger.on('gift', (gift) => this.#alone(() => this.gifts.forwardGift(gift)));
    this.ledger.on('changed', ({ sessionId }) =>
      this.#alone(() => {
        const roomId = roomOfSession(this.ledger, sessionId);
        if (roomId !== null) this.emit('changed', { roomId });
      }),
    );
    this.ledger.on('changed', ({ sessionId }) => this.#alone(() => this.sync.markChanged(sessionId)));
    this.ledger.boards.prepareBoards().catch((error) => console.error('Dịch vụ live:', error));
    for (const { id, teamId } of this.ledger.sessions.openSessions()) {
      this.#alone(() => this.rounds.resume(id));
      // The app may have died between a gift and the save of the result that it turned.
      this.#alone(() => this.formats.judgeAgain(roomOfTeam(teamId)));
    }
  }

  /** All that the live pages show of a room. */
  snapshot(roomId: string): LiveSnapshot {
    return roomSnapshot(this, roomId);
  }

  /** For what the widgets of any room may show. */
  changeEveryRoom(): void {
    for (const roomId of this.config.rooms.keys()) this.emit('changed', { roomId });
  }

  /** Leaves every session open, for the next start. Nobody hears anything afterwards. */
  close(): void {
    this.#alone(() => this.testRuns.testEnd('Đã đóng ứng dụng.'));
    this.removeAllListeners();
    this.autoHide.close();
    this.interactions.close();
    this.push.close();
    this.sync.close();
    this.icons.close();
    this.rounds.close();
    this.capture.release();
    this.ledger.close();
  }

  /** Runs what follows a change of the ledger: its failure must not look like one of the change itself. */
  #alone(follow: () => void): void {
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
      this.#alone(() => {
        this.icons.ensureIcons(configuredGiftIds(this.rooms.roomConfig(roomId)), roomId);
        this.emit('changed', { roomId });
      });
    }
  }
}
