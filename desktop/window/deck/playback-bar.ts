import type { ActionId } from '../../../common/keys/shortcut-settings.ts';
import { byId } from '../../../common/page/by-id.ts';
import { tr } from '../../../common/texts/i18n.ts';
import type { AudioStatus } from '../../audio/audio-engine.ts';
import type { Area, Desk } from '../desk.ts';
import { setSlider } from '../kit/controls.ts';
import { setIcon, setName, setText } from '../kit/elements.ts';
import { formatTime } from '../kit/format.ts';
import type { GiftCueDriver } from '../playback/gift-cue-driver.ts';
import { musicState } from '../playback/music-state.ts';
import type { Playlist } from '../playback/playlist.ts';
import type { Transport } from '../playback/transport.ts';
import { createNowPlaying } from './now-playing.ts';
import type { TransportButtons } from './transport-buttons.ts';

const STATE_TEXTS = { stopped: 'Sẵn sàng', loading: 'Đang tải', playing: 'Đang phát', paused: 'Paused' };

/** How near its end a sound can be sought. */
const LAST_SEC = 0.05;

/** The bar along the foot of the window: what plays, where it stands, and the buttons that work on it. */
export function createPlaybackBar(
  { engine, state, settings, toast, act }: Desk,
  {
    transport,
    playlist,
    driver,
    buttons,
    run,
  }: {
    transport: Transport;
    playlist: Playlist;
    driver: GiftCueDriver;
    buttons: TransportButtons;
    run: (id: ActionId) => unknown;
  },
): Area {
  const progress = byId('music-progress', HTMLInputElement);
  const playButton = byId('music-play');
  const time = byId('music-time');
  const stateText = byId('music-state');
  const showNowPlaying = createNowPlaying({ state, transport, driver, loops: () => playlist.loops });

  playButton.addEventListener('click', () => act(() => buttons.play()));
  byId('music-next').addEventListener('click', () => act(() => buttons.step(1)));
  byId('music-prev').addEventListener('click', () => act(() => buttons.step(-1)));
  byId('stop-all').addEventListener('click', () => act(() => run('__stop_all')));
  progress.addEventListener('change', () => {
    // Before the bar follows the sound, and leaves where the hand has put it.
    const share = progress.valueAsNumber / 1000;
    const { duration } = follow(engine.status);
    // At the very end a sound would be dropped, and nothing would follow it.
    const position = Math.max(0, Math.min(share * duration, duration - LAST_SEC));
    if (transport.current(engine.status) === 'effects') engine.seekEffects(position);
    else engine.seekMusic(position);
  });

  function follow(status: AudioStatus): { duration: number } {
    const shown = state.roomLocked() ? silent(status) : status;
    const [playing, position, duration] =
      transport.current(shown) === 'effects'
        ? ([shown.effectState, shown.effectCurrentTime, shown.effectDuration] as const)
        : ([musicState(shown), shown.currentTime, shown.duration] as const);
    setText(time, `${formatTime(position)} / ${formatTime(duration)}`);
    setText(stateText, tr(STATE_TEXTS[playing]));
    if (playButton.dataset.state !== playing) {
      playButton.dataset.state = playing;
      playButton.ariaBusy = String(playing === 'loading');
      setIcon(playButton, playing === 'playing' ? 'pause' : 'play');
      setName(playButton, tr(playing === 'playing' ? 'Tạm dừng' : 'Phát'));
    }
    // It must not jump under the hand that drags it.
    if (!progress.matches(':active')) setSlider(progress, duration > 0 ? (position / duration) * 1000 : 0);
    showNowPlaying(shown);
    return { duration };
  }

  return {
    follow,
    draw: () => follow(engine.status),
    onPanel: (panel) => {
      const { status } = engine;
      // A mere look turns the buttons away from no track that plays: pressed to pause it, they would start paused music.
      if (panel !== 'music' || (status.effectState === 'playing' && musicState(status) === 'paused')) return;
      transport.target = 'music';
      follow(engine.status);
    },
    // Opening the sound device takes a tenth of a second: the first pad of the evening must not wait for it.
    start: () => void engine.unlock(),
    commands: {
      __stop_all: () => engine.stopAll(),
      __effects_toggle: () => {
        const { effectState, effectsPaused } = engine.status;
        // A pause of nothing would silence every pad to come.
        if (effectState === 'stopped' && !effectsPaused) return undefined;
        transport.target = 'effects';
        return settings.effectsBehavior === 'stop' ? engine.stopEffects() : engine.toggleEffectsPause();
      },
      __manual_duck: () => {
        const ducks = !engine.status.manualDucking;
        engine.setManualDucking(ducks);
        toast(tr(ducks ? 'Đã giảm âm lượng. Bấm lần nữa để khôi phục.' : 'Đã khôi phục âm lượng.'));
      },
    },
  };
}

/** What a locked room shows, whatever the engine reports. */
function silent(status: AudioStatus): AudioStatus {
  return {
    ...status,
    musicAssetId: null,
    musicState: 'stopped',
    currentTime: 0,
    duration: 0,
    effectState: 'stopped',
    effectCurrentTime: 0,
    effectDuration: 0,
  };
}
