import type { GameFormat } from './game-settings.ts';

/** How a background widget leaves the picture: it fades, shrinks into the top left corner, or slides out. */
export const HIDE_STYLES = ['fade', 'corner', 'right', 'left', 'down'] as const;
export type HideStyle = (typeof HIDE_STYLES)[number];

/** The widgets of the background. The widget of a running format and the tools of the extras never hide. */
export const BACKGROUND_WIDGETS = ['sticker', 'rank', 'scores', 'special', 'tap', 'viewers', 'profile'] as const;
export type BackgroundWidget = (typeof BACKGROUND_WIDGETS)[number];

export interface WidgetHiding {
  /** Hides during a performance. */
  perform: boolean;
  /** Hides while another format runs. */
  mode: boolean;
  style: HideStyle;
}

export interface AutoHideSettings {
  on: boolean;
  /** Length of the hiding and showing. */
  fadeMs: number;
  /** How long a performance or a format that ended still counts. */
  afterSec: number;
  /** What counts as a performance: a whole song, a special gift's countdown, a big gift's sound. */
  when: { full: boolean; special: boolean; big: boolean };
  /** The formats that hide the background. */
  modes: Record<GameFormat, boolean>;
  widgets: Record<BackgroundWidget, WidgetHiding>;
}

export const AUTO_HIDE_DEFAULTS: Readonly<AutoHideSettings> = {
  on: true,
  fadeMs: 600,
  afterSec: 3,
  when: { full: true, special: true, big: false },
  modes: { duel: true, solo: true, multipk: true, tudo: true, giai: true },
  widgets: {
    sticker: { perform: true, mode: true, style: 'fade' },
    rank: { perform: true, mode: true, style: 'right' },
    scores: { perform: true, mode: true, style: 'fade' },
    special: { perform: false, mode: true, style: 'corner' },
    tap: { perform: true, mode: true, style: 'fade' },
    viewers: { perform: true, mode: true, style: 'fade' },
    profile: { perform: false, mode: false, style: 'fade' },
  },
};

/** What hides in a room now, as its widgets are told. */
export interface AutoHideView {
  on: boolean;
  fadeMs: number;
  /** A performance counts now. */
  perform: boolean;
  /** The format that counts now. */
  mode: GameFormat | null;
  /** The MC's own choice, which stands above the rules. */
  manual: 'hide' | 'show' | null;
  /** A widget page may be newer than the app that tells it this, and have no entry. */
  widgets: Partial<Record<BackgroundWidget, WidgetHiding>>;
}

/** The same for the MC. */
export interface AutoHideStatus extends AutoHideView {
  /** Anything of the background hides. */
  hidden: boolean;
}

/** What the main window tells and asks of a room's background; each answers what hides then. */
export interface HideActions {
  /** What the room's music plays now: a whole song, a big gift's sound. */
  perform(playing: { full: boolean; big: boolean }): AutoHideStatus;
  /** The MC's own choice: the opposite of what the background does now. */
  toggle(): AutoHideStatus;
  status(): AutoHideStatus;
}

export function hiddenFor(hide: AutoHideView, widget: BackgroundWidget): boolean {
  if (hide.manual) return hide.manual === 'hide';
  const { perform = false, mode = false } = hide.widgets[widget] ?? {};
  return (perform && hide.perform) || (mode && hide.mode !== null);
}

/** Whether anything of the background hides. */
export function backgroundHidden(hide: AutoHideView): boolean {
  return BACKGROUND_WIDGETS.some((widget) => hiddenFor(hide, widget));
}
