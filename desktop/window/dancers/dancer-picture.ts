import type { Dancer, DancerIcon } from '../../../common/room/room.ts';
import { avatar } from '../kit/elements.ts';
import { avatarAllowed } from '../model/avatar-allowed.ts';

/** What stands for a Dancer without a picture; none for the first letter of her name. */
const DANCER_GLYPHS: Readonly<Record<DancerIcon, string>> = {
  letter: '',
  star: '★',
  music: '♫',
  heart: '♥',
  bolt: 'ϟ',
  flower: '✿',
};

/** A Dancer's round picture, else the sign that she was given, else her initial. */
export function dancerPicture({ name, color, avatar: picture, icon }: Dancer): HTMLElement {
  const isAllowed = avatarAllowed(picture);
  const round = avatar({ name, color, avatar: isAllowed ? picture : '' }, 'sm');
  if (!isAllowed && DANCER_GLYPHS[icon]) round.textContent = DANCER_GLYPHS[icon];
  return round;
}
