import type { BackgroundWidget } from '../../common/live/auto-hide.ts';
import type { OverlayState } from '../../common/live/overlay-state.ts';
import type { Options } from './options.ts';

/** A room's state as a page gets it: a server that has heard nothing of the room yet sends one without most parts. */
export type WidgetState = { readonly [Part in keyof OverlayState]?: OverlayState[Part] | null };

export interface View {
  /**
   * Answers all that the page shows of a state, and measures nothing. An element that it answered before stays on the
   * page untouched.
   */
  draw(state: WidgetState): HTMLElement[];
  /** Follows the size of the source and of the content; called whenever either may be another. */
  fit?(): void;
  /** Runs after that, for motion that needs the elements' places: reads them all, then writes. */
  drawn?(): void;
}

export interface ViewKind {
  /** `redraw` asks for the last state to be drawn again soon: a picture has come, or never will. */
  create(options: Options, redraw: () => void): View;
  /** What the room's auto-hide calls it; a view without a name there never hides. */
  hidesAs?: BackgroundWidget;
}
