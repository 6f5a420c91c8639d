import { GIFT_MUSIC_DEFAULTS as DEFAULTS, type GiftMusicSettings } from '../../common/live/gift-music.ts';

/** A Dancer whose 15 s tracks are to play, and how many. */
export interface DancerTurn {
  dancerId: string;
  queue: number;
}

/** `cut`: a sound plays, and the Dancer's track follows it. */
interface Dancing {
  phase: 'playing' | 'cut';
  dancerId: string;
  /** How many of her tracks follow the present one. */
  queue: number;
  /** The track is a whole song that the MC started. */
  full: boolean;
  /** Who dances after the performance; `queue` counts her first track too. */
  after: DancerTurn | null;
  /** Who cuts in once the track has been heard long enough; `queue` counts what follows her first track. */
  pending?: DancerTurn;
  hold?: never;
}

/** `sound`: a big gift's; `clap`: the applause. Nothing follows either. */
interface NotDancing {
  phase: 'idle' | 'sound' | 'clap';
  dancerId: null;
  queue: 0;
  full: false;
  after: DancerTurn | null;
  pending?: never;
  /** The sound repeats until the MC picks a song. */
  hold?: true;
}

export type GiftMusicState = Dancing | NotDancing;

/** What the page is to do now. */
export type GiftMusicAction =
  /** Start a 15 s track of this Dancer. */
  | { type: 'play'; dancerId: string; queue: number }
  /** Play the interrupt sound, and report its end. */
  | { type: 'cut'; dancerId: string; queue: number }
  /** Nothing new plays. `kept`: nobody cuts in any more. */
  | { type: 'queued'; dancerId: string; queue: number; kept?: true }
  /** The sound that plays now leads to this Dancer. */
  | { type: 'retarget'; dancerId: string; queue: number }
  /** Nothing sounds. `after`: she dances after the performance. */
  | { type: 'held'; dancerId: string; after: boolean }
  /** Play the sound of the gift's level if `sound`, and report its end. `held`: a performance goes on. */
  | { type: 'big'; dancerId: string | null; sound: boolean; held: boolean; loop?: true }
  /** Call `due` after `ms`. */
  | { type: 'wait'; dancerId: string; queue: number; ms: number }
  /** The Dancer who comes next has changed; the time that runs goes on. */
  | { type: 'waiting'; dancerId: string; queue: number }
  /** Play the applause, and report its end. */
  | { type: 'clap'; dancerId: string | null; queue: number };

export interface GiftCue {
  /** Whom the gift counts for. Only a big gift may count for nobody, or for several. */
  dancerId: string | null;
  units?: number;
  /** The price of one piece. */
  diamondsEach?: number;
}

/** What the room has and wants. */
export interface GiftContext {
  bigMin?: number;
  /** There is an interrupt sound. */
  hasCut?: boolean;
  /** The gift's level has a sound. */
  hasSound?: boolean;
  lock?: boolean;
  catchUp?: boolean;
  /** For how many more milliseconds the track must be heard before another Dancer cuts in. */
  wait?: number;
  /** A big gift's sound repeats. */
  loop?: boolean;
}

export const QUEUE_MAX = 999;

const IDLE: NotDancing = { phase: 'idle', dancerId: null, queue: 0, full: false, after: null };

/** The level of a big gift, which picks its sound; −1 for a gift that isn't big. */
export function bigLevel(
  diamondsEach: number,
  levels: Partial<Pick<GiftMusicSettings, 'bigMin' | 'mid' | 'top'>>,
): -1 | 0 | 1 | 2 {
  const { bigMin = DEFAULTS.bigMin, mid = DEFAULTS.mid, top = DEFAULTS.top } = levels;
  if (diamondsEach >= top) return 2;
  if (diamondsEach >= mid) return 1;
  return diamondsEach >= bigMin ? 0 : -1;
}

/** The state that follows, and what the page is to do; null for nothing. */
type Step = [next: GiftMusicState, action: GiftMusicAction | null];

/**
 * Decides what gifts do to the music. It plays nothing and keeps no time: the page tells it what happened and carries out
 * the answers, null being none.
 */
export function createGiftMusic() {
  let state: GiftMusicState = IDLE;
  const take = ([next, action]: Step): GiftMusicAction | null => {
    state = next;
    return action;
  };
  return {
    /** A copy. */
    state: (): GiftMusicState => structuredClone(state),
    /** A gift was counted. */
    gift: (cue: GiftCue, context: GiftContext = {}) => take(afterGift(state, cue, context)),
    /** The sound or track that the last answer asked for has come to its end. */
    ended: ({ hasClap = false }: { hasClap?: boolean } = {}) => take(afterEnd(state, hasClap)),
    /** The time that a `wait` answer gave is over. */
    due: ({ hasCut = false }: { hasCut?: boolean } = {}) => take(afterWait(state, hasCut)),
    /** The MC started something in place of what played: a track of this Dancer or shared board, or else null. */
    manual: (id: string | null, { full = false }: { full?: boolean } = {}): void => {
      state = afterManualStart(state, id, full);
    },
    /** Forgets everything. */
    stop: (): void => {
      state = IDLE;
    },
  };
}

function afterGift(state: GiftMusicState, cue: GiftCue, context: GiftContext): Step {
  const { dancerId, units = 1, diamondsEach = 0 } = cue;
  const { bigMin = DEFAULTS.bigMin, lock = true, catchUp = false, hasCut = false, wait = 0 } = context;
  if (diamondsEach >= bigMin) return afterBigGift(state, dancerId, context);
  // It counts for nobody's music.
  if (dancerId === null) return [state, null];

  const tracks = Math.max(1, Math.trunc(units) || 1);
  if (state.hold || (state.full && lock)) return holdBack(state, dancerId, tracks, catchUp);
  if (state.dancerId !== null && dancerId === state.dancerId) {
    const { pending, ...rest } = state;
    const queue = capped(state.queue + tracks);
    return [
      { ...rest, queue },
      { type: 'queued', dancerId, queue, ...(pending && { kept: true }) },
    ];
  }
  if (state.phase === 'playing' && state.pending) {
    // Whoever was gifted last comes next.
    const before = state.pending.dancerId === dancerId ? state.pending.queue : -1;
    const pending = { dancerId, queue: capped(before + tracks) };
    return [
      { ...state, pending },
      { type: 'waiting', ...pending },
    ];
  }
  const turn = { dancerId, queue: capped(tracks - 1) };
  if (state.phase === 'playing' && wait > 0) {
    return [
      { ...state, pending: turn },
      { type: 'wait', ...turn, ms: Math.round(wait) },
    ];
  }
  if (state.phase === 'idle') return dance(turn);
  return state.phase === 'playing' ? cutIn(turn, hasCut) : [dancing('cut', turn), { type: 'retarget', ...turn }];
}

function afterBigGift(state: GiftMusicState, dancerId: string | null, { hasSound, loop }: GiftContext): Step {
  if (state.full || !hasSound) return [state, { type: 'big', dancerId, sound: false, held: state.full }];
  const repeats = loop && { hold: true as const };
  // Who was to dance after an earlier repeating sound still does.
  const next: GiftMusicState = { ...IDLE, phase: 'sound', after: state.hold ? state.after : null, ...repeats };
  return [next, { type: 'big', dancerId, sound: true, held: false, ...(loop && { loop: true }) }];
}

/** The gift scores, but its music comes after the performance, if at all. */
function holdBack(state: GiftMusicState, dancerId: string, tracks: number, catchUp: boolean): Step {
  const before = state.after?.dancerId === dancerId ? state.after.queue : 0;
  const after = catchUp ? { dancerId, queue: capped(before + tracks) } : state.after;
  return [
    { ...state, after },
    { type: 'held', dancerId, after: catchUp },
  ];
}

function afterEnd(state: GiftMusicState, hasClap: boolean): Step {
  if (state.phase === 'cut') return dance(state);
  if (state.phase === 'playing') {
    if (state.pending) return dance(state.pending);
    if (state.full) return afterPerformance(state.after ?? state, hasClap);
    if (state.queue > 0) return dance(withoutFirst(state));
  }
  // A sound that repeated has given up waiting for the MC.
  return state.hold && state.after ? dance(withoutFirst(state.after)) : [IDLE, null];
}

function afterPerformance(next: DancerTurn, hasClap: boolean): Step {
  if (next.queue > 0) {
    const turn = withoutFirst(next);
    return hasClap ? [dancing('cut', turn), { type: 'clap', ...turn }] : dance(turn);
  }
  if (!hasClap) return [IDLE, null];
  return [
    { ...IDLE, phase: 'clap' },
    { type: 'clap', dancerId: null, queue: 0 },
  ];
}

function afterWait(state: GiftMusicState, hasCut: boolean): Step {
  return state.phase === 'playing' && state.pending ? cutIn(state.pending, hasCut) : [state, null];
}

function afterManualStart(state: GiftMusicState, id: string | null, full: boolean): GiftMusicState {
  if (id === null) return IDLE;
  // A 15 s track of the Dancer whose turn it is anyway: her queue stays.
  if (!full && state.dancerId !== null && id === state.dancerId) return dancing('playing', state);
  // The song that the MC picks while a big gift's sound repeats is that gift's performance.
  return { ...dancing('playing', { dancerId: id, queue: 0 }), full, after: full && state.hold ? state.after : null };
}

function cutIn(turn: DancerTurn, hasCut: boolean): Step {
  return hasCut ? [dancing('cut', turn), { type: 'cut', ...turn }] : dance(turn);
}

function dance({ dancerId, queue }: DancerTurn): Step {
  return [dancing('playing', { dancerId, queue }), { type: 'play', dancerId, queue }];
}

function dancing(phase: Dancing['phase'], { dancerId, queue }: DancerTurn): Dancing {
  return { phase, dancerId, queue, full: false, after: null };
}

/** What is left of a turn once its first track plays. */
function withoutFirst({ dancerId, queue }: DancerTurn): DancerTurn {
  return { dancerId, queue: queue - 1 };
}

function capped(queue: number): number {
  return Math.min(QUEUE_MAX, queue);
}
