import type { StudioLive } from '../../../common/bridge.ts';
import { GIFT_MUSIC_DEFAULTS, type GiftCueEvent, type GiftMusicSettings } from '../../../common/live/gift-music.ts';
import type { LiveSnapshot } from '../../../common/live/live.ts';
import type { Dancer, DancerTrack, Pad } from '../../../common/room/room.ts';
import { getLocale, nextSentence, tr } from '../../../common/texts/i18n.ts';
import type { EffectOptions } from '../../audio/effect-voices.ts';
import {
  bigLevel,
  createGiftMusic,
  type DancerTurn,
  type GiftCue,
  type GiftMusicAction,
  type GiftMusicState,
} from '../../audio/gift-music.ts';
import type { Area, Desk } from '../desk.ts';
import { setText } from '../kit/elements.ts';
import { createWatch } from '../kit/watch.ts';
import { findDancerTrack } from '../model/dancer-tracks.ts';
import { giftPlaybackOptions, isGiftPad } from '../model/gift-board-model.ts';
import type { PerformCue } from '../model/perform-requests.ts';
import { drawDancerTrack, peekDancerTrack } from '../model/random-track.ts';
import { type GiftSound, giftLineText, soundText } from './gift-line.ts';
import { HeardTime, type Timers } from './heard-time.ts';
import { createHideReport, type PlayingListener } from './hide-report.ts';
import type { Transport } from './transport.ts';
import type { Wishes } from './wishes.ts';

/** An interrupt sound is heard at most this long before the track it leads to. */
const CUT_MAX_MS = 8000;
/** A big gift's sound starts again only while this has not passed since its first start. */
const BIG_LOOP_MAX_MS = 180_000;

/** A filled pad of the gifts dock. */
type SoundPad = Pad & { assetId: string };

/** Where big gifts wait for the MC to pick their song. */
export interface PerformQueue {
  /** Puts a big gift on the list. */
  add(cue: PerformCue): void;
  /** Empties the list and closes its dialog. */
  reset(): void;
  count(): number;
}

export interface GiftCueDriver extends Area {
  /** Plays a Dancer's track alone, as the MC does. Answers undefined when there is nothing to play. */
  playDancerTrack(trackId: string): Promise<boolean | undefined>;
  /** Starts any effect by hand. `dancerId`: whose track it is; `full`: a whole song, not a 15-second track. */
  manualFx(
    dancerId: string | undefined,
    assetId: string,
    options: EffectOptions,
    how?: { full?: boolean },
  ): Promise<boolean>;
  /** No big gift waits for a song any more: its sound, which repeats for the MC, ends. */
  endBigSound(): void;
  /** What the gift music does now, for whoever names what plays. */
  show(): GiftShow;
}

export interface GiftShow {
  /** A whole song plays. */
  performs: boolean;
  /** And 15-second gifts can't cut it. */
  locked: boolean;
  /** Real seconds until what the gift music plays ends, also while a pad plays over it; undefined while it loads. */
  leftSec: number | undefined;
  /** The name of the gift sound that the playback bar shows; empty while that shows something else. */
  sound: string;
}

/**
 * Turns gifts into sound: it asks the rules of the gift music what a gift does, and does it. Every effect that the MC
 * starts passes here too, so that the rules always know who is dancing. While he has the show paused the rules stand
 * still: gifts wait for them at one gate, `letGiftsIn`.
 */
export function createGiftCueDriver(
  { engine, state, toast, act }: Pick<Desk, 'engine' | 'state' | 'toast' | 'act'>,
  {
    transport,
    wishes,
    performQueue,
    line,
    live,
    autoplay,
    storage,
    timers,
  }: {
    transport: Transport;
    wishes: Wishes;
    performQueue: PerformQueue;
    /** The place in the playback bar that tells who dances and who comes next. */
    line: HTMLElement;
    live: Pick<StudioLive, 'snapshot'> & PlayingListener;
    /** Whether gifts play music by themselves. */
    autoplay: () => boolean;
    storage: Storage;
    timers: Timers;
  },
): GiftCueDriver {
  const giftMusic = createGiftMusic();
  const heard = new HeardTime(timers);
  /** Caps an interrupt sound. */
  const cutTimer = heard.countdown();
  /** Counts until the track has been heard long enough for another Dancer to cut in. */
  const waitTimer = heard.countdown();
  const syncHide = createHideReport(live);
  const isOtherOutlook = createWatch();

  /** The room's settings as last seen; undefined until a gift or a performance brings them. */
  let giftRules: GiftMusicSettings | undefined;
  /** The gifts that the rules haven't heard of, in order: those that came while the MC has the show paused. */
  let waiting: GiftCue[] = [];
  /** The file whose end moves the music on. */
  let giftAsset: string | undefined;
  /** The sound that plays now or played last. */
  let giftSound: GiftSound = 'cut';
  /** Raised by every start and stop: a late answer to an older start finds another value and does nothing. */
  let giftToken = 0;
  /** When the track that plays was first heard; undefined while it loads. */
  let trackAt: number | undefined;
  /** The big gift's sound that repeats, and when it first started. */
  let bigPad: SoundPad | undefined;
  let bigSince = 0;
  /** Starts being made: what the engine reports meanwhile is not the MC's stop. */
  let fxSelf = 0;

  engine.on('effectended', ({ assetId }) => {
    const { phase, full, hold } = giftMusic.state();
    // While there is something left it was a pad of the MC that plays the same file.
    if (phase === 'idle' || assetId !== giftAsset || engine.effectSecondsLeft(assetId) !== undefined) return;
    if (hold && bigPad && heard.now - bigSince < BIG_LOOP_MAX_MS) {
      void startSound(bigPad, { exclusive: false });
      return;
    }
    cutTimer.cancel();
    waitTimer.cancel();
    giftAct(giftMusic.ended({ hasClap: full && giftSoundPad(giftRules?.clapPadId) !== undefined }));
    if (full) performanceOver();
  });

  function giftCue(event: GiftCueEvent): void {
    // The track never started, or was lost.
    if (giftMusic.state().phase !== 'idle' && engine.status.effectState === 'stopped') stopGiftMusic();
    const { music, dancerIds, units, diamondsEach, special, rule } = event;
    giftRules = music;
    const dancer = dancerIds.length === 1 ? state.openRoom()?.dancers.find(({ id }) => id === dancerIds[0]) : undefined;
    const cue = { dancerId: dancer?.id ?? null, units, diamondsEach };
    if (isBig(cue)) {
      askForSong(event, dancer?.hidden ? undefined : dancer);
    } else {
      if (!dancer || dancer.hidden || !dancer.lists.s15.some(({ assetId }) => assetId)) return;
      // A special gift that she received herself asks for a performance, which the MC chooses.
      if ((special !== null && rule === 'receiver') || diamondsEach < music.minDiamonds) return;
    }
    waiting.push(cue);
    letGiftsIn();
  }

  /** Tells the MC of a big gift, which waits for the song that he picks. */
  function askForSong(event: GiftCueEvent, dancer: Dancer | undefined): void {
    const gift = [event.giftName || `#${event.giftId}`, event.diamondsEach.toLocaleString(getLocale())];
    const notice = dancer
      ? tr('Quà lớn {0} ({1} kim cương) cho {2}: MC chọn bài biểu diễn.', [...gift, dancer.name])
      : tr('Quà lớn {0} ({1} kim cương): MC chọn bài biểu diễn.', gift);
    const { full } = giftMusic.state();
    toast(full ? notice + nextSentence(tr('Đang biểu diễn nên không phát tiếng hiệu ứng.')) : notice);
    performQueue.add({ ...event, dancerId: dancer?.id ?? null });
  }

  /** The gate between gifts and rules. It is shut during the MC's pause, which nothing that a gift starts may end. */
  function letGiftsIn(): void {
    while (!isPaused()) {
      const cue = waiting.shift();
      if (!cue) break;
      const { action, pad } = tellRules(cue, cutWait());
      carryOut(action, pad);
    }
    // Once for all: after a long pause there are thousands.
    renderGiftQueue();
  }

  /** Answers what the rules want done for a gift, and the sound that goes with it. `wait`: see `cutWait`. */
  function tellRules(cue: GiftCue, wait: number): { action: GiftMusicAction | null; pad: SoundPad | undefined } {
    const rules = giftRules ?? GIFT_MUSIC_DEFAULTS;
    const level = bigLevel(cue.diamondsEach ?? 0, rules);
    const pad = giftSoundPad(level === -1 ? rules.cutPadId : rules.bigPads[level]);
    const hasSound = pad !== undefined;
    const context = { ...rules, loop: rules.bigLoop, hasSound, hasCut: hasSound, wait };
    return { action: giftMusic.gift(cue, context), pad };
  }

  /** It asks for a performance, and its sound calls for it. */
  function isBig({ diamondsEach = 0 }: GiftCue): boolean {
    return bigLevel(diamondsEach, giftRules ?? GIFT_MUSIC_DEFAULTS) !== -1;
  }

  function giftAct(action: GiftMusicAction | null, pad?: SoundPad): void {
    carryOut(action, pad);
    renderGiftQueue();
  }

  /** Does what the rules answered. `pad`: the sound that goes with it. */
  function carryOut(action: GiftMusicAction | null, pad: SoundPad | undefined): void {
    switch (action?.type) {
      case 'play':
        if (isPaused()) sendBack(action);
        else giftPlay(action.dancerId);
        break;
      case 'cut':
        playSound('cut', pad);
        break;
      case 'clap':
        playSound('clap', giftSoundPad(giftRules?.clapPadId));
        break;
      case 'big':
        if (!action.sound) break;
        bigPad = pad;
        bigSince = heard.now;
        playSound('big', pad);
        break;
      case 'wait':
        cutWhenHeard(action.ms);
        break;
      case 'waiting':
        if (!waitTimer.running) cutWhenHeard(cutWait());
        break;
      case 'queued':
        if (action.kept) waitTimer.cancel();
    }
  }

  /** A turn that comes up during the MC's pause, as when he drops the big gift before it, waits as if newly gifted. */
  function sendBack({ dancerId, queue }: DancerTurn): void {
    stopGiftMusic();
    waiting.unshift({ dancerId, units: queue + 1 });
  }

  /** Starts the next 15-second track of a Dancer. `broken`: one that can't be played, which it stands in for. */
  function giftPlay(dancerId: string, broken?: DancerTrack): void {
    const room = state.openRoom();
    const dancer = room?.dancers.find(({ id, hidden }) => id === dancerId && !hidden);
    const track = room && dancer && drawDancerTrack(storage, room.id, dancer);
    if (!track) {
      stopGiftMusic();
    } else if (track.id === broken?.id) {
      // She has no other one.
      giftAct(giftMusic.ended());
    } else {
      // What the MC has started over the broken one plays on, and his pause lasts.
      const exclusive = !broken && hasEffect();
      const playOther = broken ? undefined : () => giftPlay(dancerId, track);
      void act(() => playDancerTrack(track.id, { exclusive, playOther }));
    }
  }

  /** `gift`: how a gift starts it; else the MC does. */
  async function playDancerTrack(
    trackId: string,
    gift?: { exclusive: boolean; playOther: (() => void) | undefined },
  ): Promise<boolean | undefined> {
    const found = findDancerTrack(state.requireRoom(), trackId);
    if (!found) return undefined;
    const { dancer, key, track } = found;
    if (dancer.hidden) throw new Error('Dancer đang ẩn. Hãy hiện lại trong Quản lý Dancer để phát bài.');
    if (!track.assetId) {
      toast(tr('Ô này chưa có âm thanh. Bấm vào ô để chọn tệp.'));
      return undefined;
    }
    transport.chooseEffect({ assetId: track.assetId, dancerTrackId: trackId });
    const options = { ...track.playback, volume: track.volume, exclusive: true };
    if (!gift) return manualFx(dancer.id, track.assetId, options, { full: key !== 's15' || dancer.kind === 'board' });
    giftAsset = track.assetId;
    return startTrack(track.assetId, { ...options, exclusive: gift.exclusive }, gift.playOther);
  }

  function manualFx(
    dancerId: string | undefined,
    assetId: string,
    options: EffectOptions,
    { full = false } = {},
  ): Promise<boolean> {
    // An effect beside the track doesn't end the dance.
    if (!options.exclusive) return fx(assetId, options);
    // The gifts that wait came first, but nobody has cut in yet on the Dancer whom he may let go on.
    for (const cue of waiting.splice(0)) tellRules(cue, 1);
    giftMusic.manual(dancerId ?? null, { full });
    giftAsset = dancerId && assetId;
    // The end of the song needs the room's applause, even when no gift has come yet.
    if (full) void loadGiftRules();
    const started = startTrack(assetId, options);
    renderGiftQueue();
    return started;
  }

  /**
   * Starts what the rules hold for the present track, in place of all other effects. One that can't be played, and has no
   * other to stand in for it, counts as played: the gifts behind it are paid for.
   */
  async function startTrack(assetId: string, options: EffectOptions, playOther?: () => void): Promise<boolean> {
    const token = ++giftToken;
    cutTimer.cancel();
    // Who is to cut in on a track that can't be played cuts in on the one that stands in for it.
    if (!giftMusic.state().pending) waitTimer.cancel();
    trackAt = undefined;
    // Paid tracks may be queued behind it.
    const started = await fx(assetId, { ...options, forGifts: giftMusic.state().phase !== 'idle' });
    if (token !== giftToken) return started;
    if (started) {
      trackAt = heard.now;
    } else if (!engine.hasOutput) {
      stopGiftMusic();
    } else if (playOther) {
      playOther();
      renderGiftQueue();
    } else {
      giftAct(giftMusic.ended());
    }
    return started;
  }

  /** Plays a sound of the gifts dock. One that is gone counts as played. */
  function playSound(sound: GiftSound, pad: SoundPad | undefined): void {
    if (!pad) {
      giftAct(giftMusic.ended());
      return;
    }
    giftToken += 1;
    giftSound = sound;
    giftAsset = pad.assetId;
    waitTimer.cancel();
    if (sound === 'cut') cutTimer.start(CUT_MAX_MS, () => giftAct(giftMusic.ended()));
    else cutTimer.cancel();
    transport.chooseEffect({ assetId: pad.assetId, padId: pad.id });
    void startSound(pad);
  }

  /** One that can't start counts as played, too. `exclusive`: in place of all other effects. */
  async function startSound(pad: SoundPad, { exclusive = hasEffect() } = {}): Promise<void> {
    const token = giftToken;
    const options = { ...giftPlaybackOptions(pad), exclusive, forGifts: true };
    const started = await fx(pad.assetId, options);
    if (!started && token === giftToken) giftAct(giftMusic.ended());
  }

  function fx(assetId: string, options: EffectOptions): Promise<boolean> {
    fxSelf += 1;
    try {
      return engine.playEffect(assetId, options);
    } finally {
      fxSelf -= 1;
    }
  }

  function stopGiftMusic(): void {
    giftMusic.stop();
    giftToken += 1;
    giftAsset = undefined;
    cutTimer.cancel();
    waitTimer.cancel();
    renderGiftQueue();
  }

  /** Nothing plays any more for gifts that have come. */
  function forgetGifts(): void {
    waiting = [];
    stopGiftMusic();
  }

  /**
   * Whether there is an effect for a gift's sound to replace. Where there is none, the sound is not to stand alone: that
   * would end a pause.
   */
  function hasEffect(): boolean {
    return engine.status.effectState !== 'stopped';
  }

  /** The MC has paused the show, which no gift may end; a draft that he tries out is none of it. */
  function isPaused(): boolean {
    return engine.status.effectsPaused && hasEffect() && transport.previews !== 'effects';
  }

  function endBigSound(): void {
    waiting = waiting.filter((cue) => !isBig(cue));
    renderGiftQueue();
    if (!giftMusic.state().hold) return;
    giftAct(giftMusic.ended());
    const { activeEffects, pausedEffects } = engine.status;
    // Who was gifted meanwhile dances in its place. A pad beside it plays on, and the sound with it, to their own ends.
    const isNext = giftMusic.state().phase !== 'idle' || waiting.length > 0;
    if (!isNext && activeEffects + pausedEffects <= 1) engine.stopEffects();
  }

  /** For how many more milliseconds the track must be heard before another Dancer may cut in. */
  function cutWait(): number {
    const { cutAfterSec } = giftRules ?? GIFT_MUSIC_DEFAULTS;
    if (giftMusic.state().phase !== 'playing') return 0;
    const heardMs = trackAt === undefined ? 0 : heard.now - trackAt;
    return Math.max(0, cutAfterSec * 1000 - heardMs);
  }

  function cutWhenHeard(delayMs: number): void {
    waitTimer.start(delayMs, () => {
      const pad = giftSoundPad(giftRules?.cutPadId);
      giftAct(giftMusic.due({ hasCut: pad !== undefined }), pad);
    });
  }

  async function loadGiftRules(): Promise<void> {
    const roomId = state.selectedRoomId;
    const snapshot = await live.snapshot(roomId).catch(() => undefined);
    if (state.openRoom()?.id === roomId) showLive(snapshot);
  }

  function showLive(snapshot: LiveSnapshot | undefined): void {
    if (!snapshot) return;
    giftRules = snapshot.config.giftMusic;
    renderGiftQueue();
  }

  function performanceOver(): void {
    const count = performQueue.count();
    if (count === 0) return;
    toast(tr('Hết bài. Còn {0} quà lớn chờ biểu diễn: bấm “Chờ biểu diễn” ở thanh dưới để chọn bài.', [count]));
  }

  function giftSoundPad(padId: string | undefined): SoundPad | undefined {
    return state
      .openRoom()
      ?.pads.find((pad): pad is SoundPad => pad.id === padId && pad.assetId !== null && isGiftPad(pad));
  }

  function renderGiftQueue(): void {
    const room = state.openRoom();
    const now = giftMusic.state();
    syncHide({ roomId: room?.id, full: now.full || now.phase === 'clap', big: now.phase === 'sound' });
    const nameOf = (dancerId: string) => room?.dancers.find(({ id }) => id === dancerId)?.name ?? '';
    const afterPause = waiting.map((cue) => (isBig(cue) ? null : cue.dancerId));
    const text = giftLineText(now, { sound: giftSound, locked: isLocked(), afterPause, nameOf });
    line.hidden = text === '';
    line.title = text;
    setText(line, text);
    Object.assign(line.dataset, { phase: now.phase, queue: now.queue, full: now.full });
    prepareNext(now);
  }

  /** Has all decoded that a gift may start next. Where there is no room for all, whose turn it is comes first. */
  function prepareNext(now: GiftMusicState): void {
    const room = state.openRoom();
    const padIds = giftRules ? [giftRules.cutPadId, ...giftRules.bigPads, giftRules.clapPadId] : [];
    const inTurn = [
      now.dancerId,
      now.phase === 'playing' && now.pending?.dancerId,
      now.after?.dancerId,
      ...waiting.map(({ dancerId }) => dancerId),
    ];
    // Whenever a track is drawn it is also started, which raises the token.
    if (!isOtherOutlook(room?.dancers, room?.pads, giftToken, ...padIds, ...inTurn)) return;
    const dancers = (room?.dancers ?? []).filter(({ hidden, kind }) => !hidden && kind !== 'board');
    const tracksOf = (isNext: boolean) =>
      dancers
        .filter(({ id }) => inTurn.includes(id) === isNext)
        .flatMap((dancer) => (room && peekDancerTrack(storage, room.id, dancer)?.assetId) ?? []);
    const sounds = padIds.flatMap((id) => giftSoundPad(id)?.assetId ?? []);
    wishes.want({ turn: [...sounds, ...tracksOf(true)], gift: tracksOf(false) });
  }

  /** The room keeps its performances from being cut, as far as is known. */
  function isLocked(): boolean {
    return giftRules?.lock ?? GIFT_MUSIC_DEFAULTS.lock;
  }

  return {
    playDancerTrack,
    manualFx,
    endBigSound,
    show: () => {
      const { phase, full } = giftMusic.state();
      const isSound = phase === 'cut' || phase === 'sound' || phase === 'clap';
      return {
        performs: full,
        locked: full && isLocked(),
        leftSec: giftAsset === undefined ? undefined : engine.effectSecondsLeft(giftAsset),
        sound: isSound && transport.effect?.assetId === giftAsset ? soundText(giftSound) : '',
      };
    },
    playerOf: (id) => (findDancerTrack(state.openRoom(), id) ? () => playDancerTrack(id) : undefined),
    draw: renderGiftQueue,
    showLive,
    follow: ({ effectState, effectsPaused }) => {
      heard.follow(effectsPaused);
      // The MC's stop, or a track that was deleted.
      const isOver = giftMusic.state().phase !== 'idle' || (waiting.length > 0 && !effectsPaused);
      if (fxSelf === 0 && effectState === 'stopped' && isOver) forgetGifts();
      // Not in the middle of the engine's report, which others have yet to hear.
      if (waiting.length > 0) queueMicrotask(() => !isPaused() && act(letGiftsIn));
    },
    hear: (event) => {
      if (event.kind !== 'gift' || event.roomId !== state.openRoom()?.id || !autoplay()) return;
      void act(() => giftCue(event));
    },
    leave: () => {
      forgetGifts();
      giftRules = undefined;
      performQueue.reset();
    },
  };
}
