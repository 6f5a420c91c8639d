import type { ShownRoom } from '../../../common/bridge.ts';
import { GIFT_MUSIC_DEFAULTS, type GiftCueEvent, type GiftMusicSettings } from '../../../common/live/gift-music.ts';
import type { Dancer, DancerListKey } from '../../../common/room/room.ts';
import { GIFT_CATEGORY_ID, makeRoom } from '../../../common/room/room-rules.ts';
import { tone, VirtualStudio } from '../../audio/testing/virtual-studio.page.ts';
import { createNotices } from '../kit/notices.ts';
import { trackFromAsset } from '../model/dancer-tracks.ts';
import type { PerformCue } from '../model/perform-requests.ts';
import { createGiftCueDriver, type GiftCueDriver } from '../playback/gift-cue-driver.ts';
import type { Timers } from '../playback/heard-time.ts';
import { createPadPlayer } from '../playback/pad-player.ts';
import { Transport } from '../playback/transport.ts';
import { Wishes } from '../playback/wishes.ts';
import { readDeviceSettings } from '../state/device-settings.ts';
import { WindowState } from '../state/window-state.ts';
import { testAsset, testPad } from './rooms.ts';

/** The seconds of each sound. A sound of 0 seconds has lost its file. */
const SOUNDS = { an: 4, 'an-song': 6, binh: 4, chi: 4, cut: 1, long: 12, big: 2, clap: 1, pad: 1, lost: 0 };
/**
 * Sound names double as asset ids, and most pads below carry the name of their sound as their own
 * id too.
 */
type Sound = keyof typeof SOUNDS;

/**
 * The pad ids here must exist in `testRoom`. The `music` option of a stage is laid over these
 * settings field by field, so a given `bigPads` replaces the whole list.
 */
const MUSIC: GiftMusicSettings = {
  ...GIFT_MUSIC_DEFAULTS,
  cutAfterSec: 0,
  cutPadId: 'cut',
  clapPadId: 'clap',
  bigPads: ['big', 'big', ''],
};

function dancer(
  id: string,
  name: string,
  lists: Partial<Record<DancerListKey, Sound[]>>,
  more?: Partial<Dancer>,
): Dancer {
  // The first track of a list has no number in its id: two tracks in `s15` of "an" become "an-s15"
  // and "an-s151".
  const tracks = (key: DancerListKey) =>
    (lists[key] ?? []).map((sound, i) => trackFromAsset(testAsset(sound, sound), `${id}-${key}${i || ''}`));
  const look = { color: '#e5679b', avatar: '', prefix: '', icon: 'letter' as const, hidden: false, pinned: false };
  const all = { s15: tracks('s15'), s30: tracks('s30'), s60: tracks('s60'), special: tracks('special') };
  return { id, name, ...look, lists: all, ...more };
}

/**
 * Each Dancer stands for one case: "an" takes the tracks of the test, "lost" has only a sound
 * without a file, "hidden" is out of sight, and "empty" has nothing in `s15`. Pads for gifts and
 * ordinary pads count their slots separately, so both start at 0.
 */
function testRoom(tracks: Sound[]): ShownRoom {
  return {
    ...makeRoom('Phòng'),
    id: 'room',
    locked: false,
    access: { protected: false, version: 1 },
    dancers: [
      dancer('an', 'An', { s15: tracks, s30: ['an-song'] }),
      dancer('binh', 'Bình', { s15: ['binh'] }),
      dancer('chi', 'Chi', { s15: ['chi'] }),
      dancer('lost', 'Lan', { s15: ['lost'], s30: ['lost'] }),
      dancer('hidden', 'Hà', { s15: ['an'] }, { hidden: true }),
      dancer('empty', 'Vy', { s30: ['an-song'] }),
    ],
    pads: [
      ...(['cut', 'long', 'big', 'clap', 'lost'] as const).map((sound, slot) =>
        testPad(sound, sound, slot, { assetId: sound, categoryId: GIFT_CATEGORY_ID }),
      ),
      testPad('pad', 'pad', 0, { assetId: 'pad' }),
      testPad('beside', 'beside', 1, { assetId: 'an-song' }),
      testPad('same', 'same', 2, { assetId: 'big' }),
      testPad('part', 'part', 3, {
        assetId: 'an',
        playback: { playbackRate: 2, trimStart: 0, trimEnd: 2, fadeInMs: 0 },
      }),
    ],
  };
}

/** Timers that follow the virtual studio's clock. */
function virtualTimers(): Timers {
  const waiting = new Map<number, { at: number; run: () => void }>();
  // Ids start at 1, so clearing without an id, which means 0, never hits a waiting timer.
  let last = 0;
  setInterval(() => {
    // Removing the timer before it runs makes it fire once only, and lets its callback set new
    // timers freely. One that is set during the pass and already due still runs in the same pass,
    // because a Map also visits entries added while it is walked.
    for (const [timer, { at, run }] of waiting) if (performance.now() >= at && waiting.delete(timer)) run();
  });
  return {
    now: () => performance.now(),
    setTimer: (run, delayMs) => {
      last += 1;
      waiting.set(last, { at: performance.now() + delayMs, run });
      return last;
    },
    clearTimer: (timer = 0) => waiting.delete(timer),
  };
}

/** A room on stage: the real engine in virtual time, and all that an audience, the MC and the live side notice. */
export class GiftStage {
  readonly driver: GiftCueDriver;
  readonly play: (padId: string) => Promise<void>;
  readonly engine: VirtualStudio['engine'];
  /** What started to play, each with its second, to the half. */
  readonly started: string[] = [];
  /**
   * The messages that the driver shows as toasts, in order.
   */
  readonly notices: string[] = [];
  /**
   * Stands in for the perform queue: `add` appends, `count` gives the length, and `reset` empties
   * the array in place.
   */
  readonly requests: PerformCue[] = [];
  /** What the live side was told of the music. */
  readonly told: unknown[] = [];
  readonly #studio: VirtualStudio;
  readonly #music: GiftMusicSettings;
  readonly #line = document.createElement('span');

  constructor({
    music = {},
    seconds = 40,
    overlap = false,
    tracks = ['an'],
  }: { music?: object; seconds?: number; overlap?: boolean; tracks?: Sound[] } = {}) {
    // A sound of 0 seconds gets no entry at all, which is what makes its file missing for the
    // engine.
    const files = Object.entries(SOUNDS).flatMap(([name, length]) => (length ? [[name, tone(length, () => 0.1)]] : []));
    this.#studio = new VirtualStudio({ seconds, files: Object.fromEntries(files) });
    this.#music = { ...MUSIC, ...music };
    const { engine } = this.#studio;
    this.engine = engine;
    // Bound before the method is replaced, otherwise the wrapper would call itself. The
    // replacement comes before the transport and the driver are built, so they are handed an
    // engine that already records.
    const playEffect = engine.playEffect.bind(engine);
    engine.playEffect = (assetId, options) => {
      // Rounds to half seconds so that small delays don't matter: a start at 2600 ms gives 5.2,
      // then 5, and is noted as "an 2.5". The entry is made when playing is asked for, before the
      // engine has answered.
      this.started.push(`${assetId} ${Math.round(performance.now() / 500) / 2}`);
      return playEffect(assetId, options);
    };

    const state = new WindowState();
    // Written directly instead of through `take`, so the room isn't normalized. It must be
    // unlocked and selected, or `openRoom` gives the driver and the player nothing.
    state.data.rooms = [testRoom(tracks)];
    state.selectedRoomId = 'room';
    const { act } = createNotices(document.createElement('p'));
    const transport = new Transport(engine);
    // Only `effectsPlayback` is fixed by the test; the other settings come from the page's local
    // storage. They go to the pad player, not to the driver.
    const settings = { ...readDeviceSettings(localStorage), effectsPlayback: overlap ? 'overlap' : 'single' } as const;
    const toast = (message: string) => this.notices.push(message);
    this.driver = createGiftCueDriver(
      { engine, state, act, toast },
      {
        transport,
        wishes: new Wishes(engine),
        performQueue: {
          add: (cue) => this.requests.push(cue),
          count: () => this.requests.length,
          reset: () => this.requests.splice(0),
        },
        line: this.#line,
        live: {
          // Fails each time, so the driver has to manage with the events that `gift` hands it.
          snapshot: () => Promise.reject(new Error('Không có')),
          hide: async (_roomId, _action, playing) => this.told.push(playing),
        },
        autoplay: () => true,
        storage: localStorage,
        timers: virtualTimers(),
      },
    );
    this.play = createPadPlayer({ state, settings }, transport, this.driver);
    // The driver hears of the engine's state only through this line.
    engine.on('status', (status) => this.driver.follow?.(status));
  }

  /** A stage whose sounds are decoded, so that all of them start at once. */
  static async open(options?: ConstructorParameters<typeof GiftStage>[0]): Promise<GiftStage> {
    const stage = new GiftStage(options);
    // The studio is brought to second 0 before the sounds are asked for. "lost" is skipped, since
    // there is no file to decode.
    await stage.until(0);
    for (const [name, seconds] of Object.entries(SOUNDS)) if (seconds) await stage.engine.getAudioInfo(name);
    return stage;
  }

  /** A gift for a Dancer. */
  gift(dancerId: string, more: Partial<GiftCueEvent> = {}): void {
    // `more` comes last and can replace any field, `dancerIds` included. Unless it does, gifts
    // share the same `giftRef` and `at`, so a test that needs to tell two gifts apart must set
    // them.
    this.driver.hear?.({
      kind: 'gift',
      roomId: 'room',
      simulated: false,
      rule: 'gift-map',
      dancerIds: [dancerId],
      giftId: '5655',
      giftName: 'Hoa hồng',
      units: 1,
      diamondsEach: 10,
      music: this.#music,
      at: 0,
      giftRef: 1,
      from: 'Khách',
      special: null,
      ...more,
    });
  }

  until(sec: number): Promise<void> {
    return this.#studio.until(sec);
  }

  /** What the playback bar says. */
  get line(): string {
    // The span is never put into the page. A hidden line counts as silent even if its old text is
    // still in it.
    return this.#line.hidden ? '' : (this.#line.textContent ?? '');
  }
}
