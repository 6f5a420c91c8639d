import type { ExtrasView } from '../../../../common/live/overlay-state.ts';
import { el, setFigure, setShown } from '../../elements.ts';
import { createPanelFit } from '../../panel-fit.ts';
import { elementsOf, type Part, Parts } from '../../parts.ts';
import type { ViewKind } from '../../view.ts';
import { Bar } from '../bar.ts';

/** The view of one panel, which shows one part of the extras and is gone without it. */
export function panelView<Data extends object>(
  pick: (extras: ExtrasView) => Data | null | undefined,
  make: () => Part<Data>,
): ViewKind {
  return {
    create() {
      const panels = new Parts(make);
      return {
        draw({ extras }) {
          const data = extras && pick(extras);
          return elementsOf(panels.show(data ? [['', data]] : []));
        },
        fit: createPanelFit(),
      };
    },
  };
}

/** The line on top of a panel. A long title is set smaller, and then wraps. */
export class Title {
  readonly #words = el('span');
  readonly element: HTMLElement;

  constructor(tag?: HTMLElement) {
    this.element = el('div', 'x-title', this.#words, ...(tag ? [' ', tag] : []));
  }

  show(title: string): void {
    setFigure(this.#words, title);
    setShown(this.element, this.element.textContent !== '');
  }
}

/** A goal or an answer of a vote: what it is, its figures, and a bar. */
export class Gauge {
  readonly #label = el('span');
  readonly #figures = el('span', 'x-goal-num');
  readonly #bar = new Bar();
  readonly element: HTMLElement;

  constructor(className: string) {
    this.element = el('div', className, el('div', 'x-goal-head', this.#label, this.#figures), this.#bar.element);
  }

  show(label: string, figures: string, percent: number): void {
    setFigure(this.#label, label);
    setFigure(this.#figures, figures);
    this.#bar.show(percent / 100);
  }
}
