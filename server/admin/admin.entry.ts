/*
 * Starts the owner's page in the stored language. The locale has to be set before the static texts
 * are translated and the page's own code runs, as both use it.
 */
import { byId } from '../../common/page/by-id.ts';
import { localizeStatic } from '../../common/page/localize-static.ts';
import { setLocale } from '../../common/texts/i18n.ts';
import { startAdmin } from './admin.page.ts';

const LANGUAGE_KEY = 'tolvrin-admin-language';

/**
 * Browsers can throw on any access to storage when it is blocked; the page then starts without a
 * stored choice.
 */
function storedLanguage(): string | null {
  try {
    return localStorage.getItem(LANGUAGE_KEY);
  } catch {
    return null;
  }
}

const chooser = byId('admin-language', HTMLSelectElement);
// Shows the language that setLocale settled on, which need not be the stored one.
chooser.value = setLocale(storedLanguage());
chooser.addEventListener('change', () => {
  localStorage.setItem(LANGUAGE_KEY, chooser.value);
  location.reload();
});
localizeStatic(document);
startAdmin();
