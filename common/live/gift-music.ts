/** A room's rules for music that gifts start. A pad id that is empty, or names no filled gift pad, means no sound. */
export interface GiftMusicSettings {
  /** The lowest price, in diamonds a piece, that still plays a 15 s track. */
  minDiamonds: number;
  /** From this price a gift is big, level 0; from `mid` level 1, from `top` level 2. */
  bigMin: number;
  /** The sound between two Dancers when one cuts in. */
  cutPadId: string;
  mid: number;
  top: number;
  /** The sounds of levels 0, 1 and 2. */
  bigPads: readonly [string, string, string];
  /** A full performance can't be cut by 15 s gifts. */
  lock: boolean;
  /** Whoever was gifted last during a performance dances after it. */
  catchUp: boolean;
  clapPadId: string;
  /** How long a track is heard before another Dancer may cut in. */
  cutAfterSec: number;
  /** A big gift's sound repeats until its song is picked. */
  bigLoop: boolean;
}

export const GIFT_MUSIC_DEFAULTS: Readonly<GiftMusicSettings> = Object.freeze({
  minDiamonds: 10,
  bigMin: 500,
  cutPadId: '',
  mid: 5000,
  top: 10001,
  bigPads: Object.freeze(['', '', ''] as const),
  lock: true,
  catchUp: false,
  clapPadId: '',
  cutAfterSec: 3,
  bigLoop: true,
});

/** The levels above the first may stand one higher than it, so that there is always room for them. */
export const GIFT_MUSIC_MAX = { bigMin: 1_000_000, level: 1_000_001, cutAfterSec: 15 } as const;

export type AllocationRule = 'gameplay' | 'receiver' | 'group' | 'gift-map' | 'viewer' | 'manual' | 'split';

/** A counted gift, as the main window hears of it. */
export interface GiftCueEvent {
  roomId: string;
  simulated: boolean;
  /** Null while the gift waits for the MC. */
  rule: AllocationRule | null;
  /** The Dancers it counts for, in order; empty while it waits. */
  dancerIds: string[];
  giftId: string;
  giftName: string;
  units: number;
  /** Price of one piece, 0 when unknown. */
  diamondsEach: number;
  music: GiftMusicSettings;
  /** Milliseconds since the epoch. */
  at: number;
  /** The ledger's id of the gift. */
  giftRef: number | null;
  from: string;
  /** The name of one of the room's special gifts, null for any other gift. */
  special: string | null;
}
