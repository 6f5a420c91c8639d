import type { ProfileCardConfig } from '../../../../common/live/extras-settings.ts';
import { initial } from '../../kit/elements.ts';
import { DEFAULT_COLOR, hexColor } from '../../model/pad-colors.ts';
import type { Snapshot } from '../live-feed.ts';
import { avatarChoice, dancerOf, type Person } from './card-rules.ts';

/** What shows through the holes of the frames to choose from. The letter stands for a missing picture. */
export interface TileAvatar {
  picture: string | null;
  color: string;
  letter: string;
}

const NOBODY: TileAvatar = { picture: null, color: '#64748b', letter: '?' };

/** The avatar of a card as it is being edited, which the snapshot may not hold yet. */
export function tileAvatar(
  card: ProfileCardConfig | undefined,
  dancers: readonly Person[],
  { config, extras, overlayUrl }: Pick<Snapshot, 'config' | 'extras' | 'overlayUrl'>,
): TileAvatar {
  if (!card) return NOBODY;
  const served = (url: string | null | undefined) => (url && overlayUrl ? overlayUrl + url : null);
  const plain = { picture: null, color: DEFAULT_COLOR, letter: initial(card.name) || '?' };
  const drawn = extras.profileBorder.cards.find(({ id }) => id === card.id)?.avatar;
  switch (card.avatar.source) {
    case 'dancer': {
      const dancer = dancerOf(card, dancers);
      const saved = config.extras.profileBorder.cards.find(({ id }) => id === card.id);
      // The widgets may show her idol's picture, or one uploaded for her, in place of her own.
      const isReplaced = saved && avatarChoice(saved) === avatarChoice(card) && !drawn?.url?.startsWith('avatar/d/');
      return {
        picture: (isReplaced ? served(drawn?.url) : null) || dancer?.avatar || null,
        color: hexColor(dancer?.color),
        letter: initial(dancer?.name ?? '') || plain.letter,
      };
    }
    case 'upload':
      return { ...plain, picture: served(card.avatar.ref && `avatar/u/${card.avatar.ref}`) };
    case 'auto':
      return drawn ? { picture: served(drawn.url), color: drawn.color, letter: drawn.letter || '?' } : plain;
    case 'none':
      return plain;
  }
}
