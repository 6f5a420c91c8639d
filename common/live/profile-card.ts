import type { ProfileCardConfig } from './extras-settings.ts';
import type { CardFrameView } from './packs/views.ts';

/** How many cards a room may have, and how many characters their texts. */
export const CARD_LIMITS = { cards: 24, label: 40, text: 40, name: 80 };

/** Whom an automatic card shows: the best of the week, the best of the live, or the winner of the latest PK. */
export const AUTO_KINDS = ['week', 'mvp', 'pk'] as const;
export type AutoKind = (typeof AUTO_KINDS)[number];

export function isAutoKind(value: string): value is AutoKind {
  return AUTO_KINDS.some((kind) => kind === value);
}

/** A profile card as the widgets draw it. Pictures are addresses relative to the widget page. */
export interface ProfileCardView extends Pick<ProfileCardConfig, 'id' | 'label' | 'visible' | 'layout' | 'text'> {
  name: string;
  /** Null: the blank frame. */
  frame: CardFrameView | null;
  /** The letter stands on the colour where there is no picture. */
  avatar: { url: string | null; letter: string; color: string };
  /** The Dancer's own gifts, six at most. */
  gifts: { giftId: string; name: string | null; icon: string | null }[];
  /** Only on an automatic card; `dancerId` is null while nobody leads. */
  auto?: { kind: AutoKind; dancerId: string | null };
}
