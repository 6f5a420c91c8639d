import { tr } from '../../../common/i18n.ts';
import type { AudioEngine } from '../../audio/audio-engine.ts';
import type { EffectOptions } from '../../audio/effect-voices.ts';
import type { Transport } from '../deck/transport.ts';
import type { Area } from '../desk.ts';
import type { Toast } from '../kit/notices.ts';
import { findDancerTrack } from '../model/dancer-tracks.ts';
import type { WindowState } from '../state/window-state.ts';

export interface GiftCueDriver extends Area {
  /** Plays a Dancer's track alone. Answers undefined when there is nothing to play. */
  playDancerTrack(trackId: string): Promise<boolean | undefined>;
  /** Starts any effect by hand. `dancerId`: whose track it is; `full`: a whole song, not a 15-second track. */
  manualFx(
    dancerId: string | undefined,
    assetId: string,
    options: EffectOptions,
    how?: { full?: boolean },
  ): Promise<boolean>;
}

/** Every effect that the MC starts passes here, so that one place knows who is dancing. */
export function createGiftCueDriver({
  engine,
  state,
  transport,
  toast,
}: {
  engine: AudioEngine;
  state: WindowState;
  transport: Transport;
  toast: Toast;
}): GiftCueDriver {
  const manualFx: GiftCueDriver['manualFx'] = (_dancerId, assetId, options) => engine.playEffect(assetId, options);

  async function playDancerTrack(trackId: string): Promise<boolean | undefined> {
    const found = findDancerTrack(state.requireRoom(), trackId);
    if (!found) return undefined;
    const { dancer, key, track } = found;
    if (dancer.hidden) throw new Error('Dancer đang ẩn. Hãy hiện lại trong Quản lý Dancer để phát bài.');
    if (!track.assetId) {
      toast(tr('Ô này chưa có âm thanh. Bấm vào ô để chọn tệp.'));
      return undefined;
    }
    transport.chooseEffect({ dancerTrackId: trackId });
    const options = { ...track.playback, volume: track.volume, exclusive: true };
    return manualFx(dancer.id, track.assetId, options, { full: key !== 's15' || dancer.kind === 'board' });
  }

  return {
    playDancerTrack,
    manualFx,
    playerOf: (id) => (findDancerTrack(state.openRoom(), id) ? () => playDancerTrack(id) : undefined),
  };
}
