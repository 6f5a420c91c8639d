import { cardGeometry } from '../../../../common/live/card-geometry.ts';
import type { ProfileCardConfig } from '../../../../common/live/extras-settings.ts';
import { type AutoKind, CARD_LIMITS, isAutoKind, type ProfileCardView } from '../../../../common/live/profile-card.ts';
import type { Dancer } from '../../../../common/room/room.ts';
import { tr } from '../../../../common/texts/i18n.ts';
import { sizeText } from '../packs/packs.ts';

export type Person = Pick<Dancer, 'id' | 'name' | 'color' | 'avatar' | 'hidden'>;

/** The entry of the avatar list that asks for a picture; no card has it. */
export const UPLOAD_CHOICE = 'upload';

/** The text that an automatic avatar brings. */
const AUTO_TITLES: Record<AutoKind, string> = { week: 'WEEKLY', mvp: 'MVP', pk: 'PK STAR' };

const ID_ALPHABET = 'abcdefghijklmnopqrstuvwxyz0123456789';

/** The card to append to `cards`. */
export function newCard(cards: readonly ProfileCardConfig[]): ProfileCardConfig {
  let id = randomId();
  while (cards.some((card) => card.id === id)) id = randomId();
  return {
    id,
    label: tr('Thẻ {0}', [cards.length + 1]),
    visible: true,
    layout: 'ngang',
    frame: null,
    avatar: { source: 'none', ref: '' },
    text: '',
    name: '',
    showGifts: true,
  };
}

/** A card's text has one line break at most. */
export function twoLines(text: string): string {
  const [first = '', ...others] = text.replaceAll('\r', '').split('\n');
  return others.length > 0 ? `${first}\n${others.join(' ')}` : first;
}

/** The card's entry in its avatar list. */
export function avatarChoice({ avatar: { source, ref } }: ProfileCardConfig): string {
  return source === 'none' ? source : `${source}:${ref}`;
}

export function avatarChoices(card: ProfileCardConfig, dancers: readonly Person[]): [string, string][] {
  const choices: [string, string][] = [
    ['none', tr('Không ảnh')],
    ['auto:week', tr('Tự động: Top tuần (WEEKLY)')],
    ['auto:mvp', tr('Tự động: Top phiên live (MVP)')],
    ['auto:pk', tr('Tự động: Thắng PK gần nhất (PK STAR)')],
  ];
  for (const { id, name, hidden } of dancers)
    choices.push([`dancer:${id}`, hidden ? tr('{0} (đang nghỉ)', [name]) : name]);
  const { source } = card.avatar;
  if (source === 'dancer' && !dancerOf(card, dancers)) choices.push([avatarChoice(card), tr('Dancer đã gỡ')]);
  if (source === 'upload') choices.push([avatarChoice(card), tr('Ảnh đã tải lên')]);
  return [...choices, [UPLOAD_CHOICE, tr('Ảnh tải lên…')]];
}

/** A Dancer brings her name and an automatic avatar its title, but neither replaces what the MC typed. */
export function withAvatar(card: ProfileCardConfig, choice: string, dancers: readonly Person[]): ProfileCardConfig {
  const [source, ...rest] = choice.split(':');
  const ref = rest.join(':');
  if (source === 'dancer') {
    const nameOf = (dancer: Person | undefined) => dancer?.name.trim().slice(0, CARD_LIMITS.name);
    const isTyped = !['', nameOf(dancerOf(card, dancers))].includes(card.name.trim());
    const name = isTyped ? undefined : nameOf(dancers.find(({ id }) => id === ref));
    return { ...card, avatar: { source, ref }, name: name ?? card.name };
  }
  if (source === 'auto' && isAutoKind(ref)) {
    const isTyped = !['', ...Object.values(AUTO_TITLES)].includes(card.text.trim());
    return { ...card, avatar: { source, ref }, text: isTyped ? card.text : AUTO_TITLES[ref] };
  }
  return { ...card, avatar: source === 'upload' ? { source, ref } : { source: 'none', ref: '' } };
}

export function dancerOf({ avatar }: ProfileCardConfig, dancers: readonly Person[]): Person | undefined {
  return avatar.source === 'dancer' ? dancers.find(({ id }) => id === avatar.ref) : undefined;
}

/** The size to give a card's source; none while the card isn't saved. */
export function sourceSize(card: ProfileCardView | undefined): string {
  if (!card) return '';
  const { w, h } = cardGeometry(card);
  return sizeText([Math.round(w), Math.round(h)]);
}

function randomId(): string {
  const bytes = crypto.getRandomValues(new Uint8Array(8));
  return Array.from(bytes, (byte) => ID_ALPHABET[byte % ID_ALPHABET.length]).join('');
}
