import { clamp } from '../../../common/clamp.ts';
import { el, setProperty } from '../elements.ts';

/** A track whose fill glides to its share. */
export class Bar {
  readonly element: HTMLElement;
  readonly #fill = el('i');

  constructor(className = 'x-bar') {
    this.element = el('div', className, this.#fill);
  }

  /** From 0 to 1. */
  show(share: number): void {
    setProperty(this.#fill, '--share', clamp(share || 0, 0, 1).toFixed(3));
  }
}
