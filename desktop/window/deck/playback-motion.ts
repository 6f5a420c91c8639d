import type { PlaybackMotion } from '../../../common/bridge.ts';

/** Sets whether the light runs round the tile that plays. The style sheet does the rest. */
export function applyPlaybackMotion(value: unknown): PlaybackMotion {
  const motion = value === 'static' || value === 'system' ? value : 'animated';
  document.documentElement.dataset.playbackMotion = motion;
  return motion;
}
