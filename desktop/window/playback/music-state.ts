import type { AudioStatus } from '../../audio/audio-engine.ts';

/** The state of the music as the MC sees it. The engine itself calls music stopped while its file loads. */
export function musicState({
  musicState: state,
  musicAssetId,
  duration,
}: Pick<AudioStatus, 'musicState' | 'musicAssetId' | 'duration'>): 'stopped' | 'loading' | 'playing' | 'paused' {
  return state === 'stopped' && musicAssetId && duration === 0 ? 'loading' : state;
}
