import type { DancerTag } from '../../../common/live/format-views.ts';
import { el, initial, setText } from '../elements.ts';
import { whenChanged } from '../parts.ts';
import { giftPicture, picture, retryPic } from '../pictures.ts';

/** Her own gift, or the first letter of her name on her colour. */
export function giftFace({ icon, name }: Pick<DancerTag, 'icon' | 'name'>): HTMLElement {
  return giftPicture('face', icon, initial(name));
}

/** A disc with the first letter of a name, and the person's picture over it. */
export class Face {
  readonly #letter = el('span');
  readonly element = el('span', 'face', this.#letter);
  readonly #drawPicture = whenChanged((address: string | null) => {
    this.element.replaceChildren(this.#letter, ...(address ? [retryPic(picture(), address)] : []));
  });

  show({ name, avatar }: { name: string; avatar?: string | null | undefined }): void {
    setText(this.#letter, initial(name));
    this.#drawPicture(avatar ?? null);
  }
}
