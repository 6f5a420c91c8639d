import { tr } from '../../../common/texts/i18n.ts';
import type { GiftMusicState } from '../../audio/gift-music.ts';

/** The sound that plays before a Dancer's track, or alone: the one between two Dancers, a big gift's, the applause. */
export type GiftSound = 'cut' | 'big' | 'clap';

const SOUND_TEXTS: Record<GiftSound, string> = { cut: 'Tiếng ngắt', big: 'Tiếng quà lớn', clap: 'Vỗ tay' };

export function soundText(sound: GiftSound): string {
  return tr(SOUND_TEXTS[sound]);
}

interface GiftLineContext {
  sound: GiftSound;
  /** The room keeps a performance from being cut. */
  locked: boolean;
  /** Whom the gifts are for that wait for the MC to end his pause; null for a big gift, whose sound comes first. */
  afterPause: readonly (string | null)[];
  nameOf: (dancerId: string) => string;
}

/** What the playback bar says of the gift music; nothing while there is nothing to say. */
export function giftLineText(state: GiftMusicState, context: GiftLineContext): string {
  const waiting = context.afterPause.map((id) => (id === null ? soundText('big') : context.nameOf(id)));
  const next = [...new Set(waiting)].join(', ');
  return joined(stateText(state, context), next && tr('Sau tạm dừng: {0}', [next]));
}

function stateText(state: GiftMusicState, { sound, locked, nameOf }: GiftLineContext): string {
  const after = state.after && tr('sau bài: {0}', [nameOf(state.after.dancerId)]);
  switch (state.phase) {
    case 'idle':
      return '';
    case 'clap':
      return soundText('clap');
    case 'sound':
      return state.hold ? joined(tr('Tiếng quà lớn (lặp) · chờ MC chọn bài'), after) : soundText('big');
    case 'cut': {
      const next = `${soundText(sound)} → ${nameOf(state.dancerId)}`;
      return joined(next, state.queue > 0 && tr('còn {0} bài chờ', [state.queue]));
    }
    case 'playing': {
      const name = nameOf(state.dancerId);
      if (state.pending) return tr('{0} · sắp chuyển sang {1}', [name, nameOf(state.pending.dancerId)]);
      if (state.full) return joined(tr('Đang biểu diễn: {0}', [name]), locked && tr('khóa'), after);
      return state.queue > 0 ? tr('Hàng chờ: {0} còn {1} bài', [name, state.queue]) : '';
    }
  }
}

function joined(...parts: (string | false | null)[]): string {
  return parts.filter(Boolean).join(' · ');
}
