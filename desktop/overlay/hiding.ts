import { type AutoHideView, type BackgroundWidget, HIDE_STYLES, hiddenFor } from '../../common/live/auto-hide.ts';

const MAX_FADE_MS = 3000;
const DEFAULT_FADE_MS = 600;

/** Answers how to hide the page, or to show it again, as the room's auto-hide says. Counting goes on underneath. */
export function createHiding(widget: BackgroundWidget | undefined): (hide: AutoHideView | null | undefined) => void {
  let last = '';
  return (hide) => {
    const { classList, style } = document.body;
    const fadeMs = hide ? Math.min(MAX_FADE_MS, Math.max(0, hide.fadeMs)) : DEFAULT_FADE_MS;
    const isHidden = Boolean(hide && widget && hiddenFor(hide, widget));
    const look = (hide && widget && hide.widgets[widget]?.style) || 'fade';
    const now = [isHidden, look, fadeMs].join();
    if (now === last) return;

    // A source that opens while its widget is hidden shows nothing of it, not even its leaving.
    style.setProperty('--hide-ms', last ? `${fadeMs}ms` : '0ms');
    if (!last) requestAnimationFrame(() => requestAnimationFrame(() => style.setProperty('--hide-ms', `${fadeMs}ms`)));
    classList.remove(...HIDE_STYLES.map((name) => `hide-${name}`));
    classList.add(`hide-${look}`);
    classList.toggle('bg-hidden', isHidden);
    last = now;
  };
}
