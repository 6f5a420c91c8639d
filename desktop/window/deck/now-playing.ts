/*
 * Turns an engine status into the display of what is playing. The returned function runs for each
 * status: it looks for an effect first, then for music, and brings either into one Playing shape
 * that the title, line, beat and mark are drawn from. Names come from the room, found through the
 * transport's record of the effect. The lock is drawn apart from this, from the driver alone, so
 * it can show even when nothing plays.
 */
import { byId } from '../../../common/page/by-id.ts';
import type { Dancer } from '../../../common/room/room.ts';
import { tr } from '../../../common/texts/i18n.ts';
import type { AudioStatus } from '../../audio/audio-engine.ts';
import { el, initial, paint, setHidden, setText } from '../kit/elements.ts';
import { leftText } from '../kit/format.ts';
import { createWatch } from '../kit/watch.ts';
import { avatarAllowed } from '../model/avatar-allowed.ts';
import { findDancerTrack } from '../model/dancer-tracks.ts';
import type { GiftCueDriver } from '../playback/gift-cue-driver.ts';
import { musicState } from '../playback/music-state.ts';
import type { Transport } from '../playback/transport.ts';
import type { WindowState } from '../state/window-state.ts';

interface Playing {
  name: string;
  kind: string;
  paused: boolean;
  /** Real seconds until it ends; undefined when it doesn't end or its length isn't known yet. */
  leftSec: number | undefined;
  dancer?: Dancer;
}

/** Shows what plays and whose it is, and how long a performance stays locked. Effects come before music. */
export function createNowPlaying({
  state,
  transport,
  driver,
  loops,
}: {
  state: WindowState;
  transport: Transport;
  driver: Pick<GiftCueDriver, 'show'>;
  /** Whether the music starts again at its end. */
  loops: () => boolean;
}): (status: AudioStatus) => void {
  const mark = byId('now-mark');
  const title = byId('now-title');
  const line = byId('now-line');
  const beat = byId('now-beat');
  const lock = byId('performance-lock');
  const lockWord = el('span');
  const lockTime = el('b');
  lock.append(lockWord, lockTime);
  const isOtherDancer = createWatch();

  return (status) => {
    // An effect hides the music even while it is paused; music is looked at only once the effect
    // has stopped.
    const playing = effectPlaying(status) ?? musicPlaying(status);
    const name = playing?.name ?? tr('Chưa phát');
    setText(title, name);
    if (title.title !== name) title.title = name;
    setText(line, playing ? describe(playing) : '');
    mark.classList.toggle('lit', playing !== undefined);
    setHidden(beat, !playing || playing.paused);
    drawMark(playing?.dancer);
    drawLock();
  };

  function effectPlaying(status: AudioStatus): Playing | undefined {
    if (status.effectState === 'stopped') return undefined;
    return {
      ...effectName(status),
      paused: status.effectState === 'paused',
      leftSec: secondsLeft(status.effectDuration, status.effectCurrentTime, status.effectPlaybackRate),
    };
  }

  function effectName({ effectAssetId }: AudioStatus): Pick<Playing, 'name' | 'kind' | 'dancer'> {
    const room = state.room();
    // The transport may hold no effect; both ids are then undefined and the name falls back to the
    // asset.
    const { padId, dancerTrackId } = transport.effect ?? {};
    const found = dancerTrackId && findDancerTrack(room, dancerTrackId);
    if (found) {
      const { dancer, key, track } = found;
      const isBoard = dancer.kind === 'board';
      // A shared board is named as such whatever list the track is in; for a Dancer the key s15
      // decides. A performance replaces either.
      const ownKind = isBoard ? 'Bảng nhạc chung' : key === 's15' ? 'Nhạc 15s' : 'Bài của Dancer';
      const name = `${dancer.name} · ${track.label || tr('Âm thanh')}`;
      // A board gets no `dancer`, so the mark shows the note sign and not a picture or colour of
      // the board.
      return { name, kind: tr(driver.show().performs ? 'Biểu diễn' : ownKind), ...(!isBoard && { dancer }) };
    }
    const pad = room?.pads.find(({ id }) => id === padId);
    if (pad) return { name: pad.label, kind: driver.show().sound || tr('Hiệu ứng') };
    // Neither a list nor a pad has it, for instance because it was removed while it played. The
    // asset's own name is next, then a general word.
    return { name: state.asset(effectAssetId)?.name ?? tr('Hiệu ứng'), kind: tr('Hiệu ứng') };
  }

  function musicPlaying(status: AudioStatus): Playing | undefined {
    const music = musicState(status);
    if (music === 'stopped') return undefined;
    const { musicAssetId, duration, currentTime, musicPlaybackRate } = status;
    return {
      name: state.trackLabel(musicAssetId) || tr('Nhạc nền'),
      kind: tr('Nhạc nền'),
      paused: music === 'paused',
      leftSec: loops() ? undefined : secondsLeft(duration, currentTime, musicPlaybackRate),
    };
  }

  /** In a narrow rail only the time is there to read. */
  function drawLock(): void {
    // Without a known time, the word for the lock moves into the time's element and the other is
    // emptied, so the narrow rail still has something to read. The no-break space keeps the gap
    // before the time, where a plain one at the end could collapse.
    const { locked, leftSec } = driver.show();
    setHidden(lock, !locked);
    if (!locked) return;
    setText(lockWord, leftSec === undefined ? '' : `${tr('Khóa')} ·\u00a0`);
    setText(lockTime, leftSec === undefined ? tr('Khóa') : leftText(leftSec));
  }

  function drawMark(dancer: Dancer | undefined): void {
    // Statuses come again and again, but the mark depends on these four values alone. A new
    // picture or colour for the same Dancer has to redraw it too, so the id wouldn't be enough.
    if (!isOtherDancer(dancer?.id, dancer?.name, dancer?.color, dancer?.avatar)) return;
    // An avatar that avatarAllowed turns down counts as none: the background is cleared and the
    // initial shows instead.
    const picture = avatarAllowed(dancer?.avatar) ? dancer.avatar : '';
    mark.style.backgroundImage = picture && `url(${picture})`;
    mark.textContent = picture ? '' : initial(dancer?.name ?? '') || '♪';
    // Has to come last: without a Dancer the whole style goes, with both the background set above
    // and the colour of the one before.
    if (dancer) paint(mark, dancer.color);
    else mark.removeAttribute('style');
  }
}

function describe({ kind, paused, leftSec }: Playing): string {
  const parts = [kind];
  if (paused) parts.push(tr('tạm dừng'));
  if (leftSec !== undefined) parts.push(tr('còn {0}', [leftText(leftSec)]));
  return parts.join(' · ');
}

function secondsLeft(duration: number, position: number, rate: number): number | undefined {
  // Playback speed turns sound seconds into real ones: at 20 of 60 seconds and rate 2, 20 seconds
  // are left. A rate of 0 counts as 1, which avoids a division by zero, and a length of 0 means it
  // isn't known.
  return duration > 0 ? (duration - position) / (rate || 1) : undefined;
}
