/*
 * Starts the window: shows the stored theme, fetches language, version and preferences, and only
 * then loads the controller. The outcome lands in `data-ready` on the body.
 */
import type { Studio } from '../../common/bridge.ts';
import { errorMessage } from '../../common/error-message.ts';
import { byId } from '../../common/page/by-id.ts';
import { localizeStatic } from '../../common/page/localize-static.ts';
import { setLocale } from '../../common/texts/i18n.ts';
import { applyPlaybackMotion } from './deck/playback-motion.ts';
import { showNotice } from './kit/notices.ts';
import { showStoredTheme } from './settings/themes.ts';

declare const studio: Studio;

async function start(): Promise<boolean> {
  const [language, version, preferences] = await Promise.all([
    studio.getLanguage(),
    studio.getVersion(),
    studio.getPreferences(),
  ]);
  applyPlaybackMotion(preferences.playbackMotion);
  setLocale(language);
  localizeStatic(document);
  for (const place of document.querySelectorAll('[data-app-version]')) place.textContent = version;
  // Only now: some of its texts are translated when it loads.
  const { startWindow } = await import('./controller.ts');
  return startWindow(studio);
}

showStoredTheme();
start().then(
  (opened) => {
    // `startWindow` may answer false without raising. That is marked as an error too, but no
    // notice is shown from here.
    document.body.dataset.ready = opened ? 'true' : 'error';
  },
  (error: unknown) => {
    // Set first, so that the mark stands even if showing the notice fails in turn.
    document.body.dataset.ready = 'error';
    console.error(error);
    showNotice(byId('toast'), errorMessage(error), true);
  },
);
