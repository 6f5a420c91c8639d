/*
 * Sets up the floating window: it asks for the language, translates the page, then ties each
 * button to the action that its element id names. Start-up and presses both run through `tell`, so
 * either failure is shown in the same place.
 */
import type { FloatingControls } from '../../common/bridge.ts';
import { errorMessage } from '../../common/error-message.ts';
import { byId } from '../../common/page/by-id.ts';
import { localizeStatic } from '../../common/page/localize-static.ts';
import { errorText, setLocale } from '../../common/texts/i18n.ts';

declare const floatingControls: FloatingControls;

const ACTIONS = ['pause-effects', 'toggle-music', 'toggle-duck', 'stop-all', 'show-main'] as const;

/** Runs a job; what went wrong stands under the buttons until the next press. */
async function tell(job: () => Promise<unknown>): Promise<void> {
  const message = byId('message');
  message.textContent = '';
  message.title = '';
  try {
    await job();
  } catch (error) {
    message.textContent = errorText(errorMessage(error));
    message.title = message.textContent;
  }
}

// The buttons get their listeners only after the language has arrived; if that call fails, the
// message shows why and no button responds.
void tell(async () => {
  setLocale(await floatingControls.language());
  localizeStatic(document);
  for (const action of ACTIONS) {
    byId(action).addEventListener('click', () => tell(() => floatingControls.action(action)));
  }
});
