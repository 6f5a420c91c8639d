/*
 * What a gift sets going. These are played by script, where all other motion stands in the style sheet: in a storm of
 * gifts dozens run at once, and each must cost little to begin and be gone as soon as it is over.
 */

export interface Move {
  /** Transform and opacity only, which need no frame of the page's own. */
  frames: readonly Keyframe[];
  lengthMs: number;
  /** From each frame to the next. */
  easing?: string;
  pseudoElement?: string;
}

const STILL = { transform: 'none' };

/** Grows to so many times its size, and comes back. */
export function swell(factor: number, lengthMs: number): Move {
  return { frames: [STILL, { transform: `scale(${factor})`, offset: 0.35 }, STILL], lengthMs };
}

/** Of a figure that has grown. */
export const SWELL = swell(1.12, 600);

/** Lights up what can't be seen otherwise. */
export function flash(lengthMs: number): Move {
  return { frames: [{ opacity: 1 }, { opacity: 0 }], lengthMs };
}

export type Glide = Omit<Move, 'frames'>;

/** Comes to its place from elsewhere. */
export function comeFrom(transform: string, glide: Glide): Move {
  return { ...glide, frames: [{ transform }, STILL] };
}

/** A "+N" comes… */
export const RISE: Move = {
  frames: [
    { opacity: 0, transform: 'translateY(50%) scale(0.6)' },
    { opacity: 1, transform: 'scale(1.2)', offset: 0.55 },
    { opacity: 1, ...STILL },
  ],
  lengthMs: 400,
  easing: 'ease-out',
};

/** …and goes. */
export const LEAVE: Move = {
  frames: [
    { opacity: 1, ...STILL },
    { opacity: 0, transform: 'translateY(-40%)' },
  ],
  lengthMs: 550,
  easing: 'ease-in',
};
