import type { BackgroundWidget } from '../../common/auto-hide.ts';
import type { OverlayState } from '../../common/overlay-state.ts';
import type { Options } from './options.ts';

/** A room's state as a page gets it: a server that has heard nothing of the room yet sends one without most parts. */
export type WidgetState = {
  readonly [Part in keyof OverlayState]?: OverlayState[Part] | null;
};

export interface View {
  /** Draws a whole state. When it fails, the page keeps what it shows. */
  draw(state: WidgetState): void;
  /** Follows the size of the source and of the content; called after each drawing and four times a second. */
  fit?(): void;
}

/** What a view is given. */
export interface Stage {
  readonly root: HTMLElement;
  readonly options: Options;
  /** Shows new elements in place of all others. */
  show(...nodes: Node[]): void;
}

export interface ViewKind {
  create(stage: Stage): View;
  /** What the room's auto-hide calls it; a view without a name there never hides. */
  hidesAs?: BackgroundWidget;
}
