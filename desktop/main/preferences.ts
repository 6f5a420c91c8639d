/*
 * Checks, keeps and saves the app's preferences. Stored files and patches from callers pass
 * through the same rules before they replace the values in memory. Changes run one after another
 * in a chain; each sets the login item, writes the file, updates the memory and then applies the
 * floating window, and a failure after the first step rolls all of them back. read() works outside
 * that chain, so it belongs before the first change.
 */
import { join } from 'node:path';
import type { Preferences } from '../../common/bridge.ts';
import { Chain } from '../../common/chain.ts';
import { errorMessage } from '../../common/error-message.ts';
import { replaceFile } from '../../common/node/replace-file.ts';
import { hasOnly, isRecord, isWithin } from '../../common/record-checks.ts';
import { LOCALES } from '../../common/texts/i18n.ts';
import { readJsonFile } from './json-file.ts';

const MAX_FILE_BYTES = 16_384;

export const DEFAULT_PREFERENCES: Readonly<Preferences> = {
  language: 'vi',
  playbackMotion: 'animated',
  launchAtLogin: false,
  floatingEnabled: false,
  floatingOpacity: 1,
};

/**
 * Compares by identity without converting, so 1 does not pass for true nor 'yes' for a switch.
 */
const isOneOf =
  (...values: unknown[]) =>
  (value: unknown) =>
    values.includes(value);
const SWITCH = 'Thiết lập bật/tắt phải là true hoặc false.';

/**
 * The type demands a rule for each preference, and the keys also serve as the list of names that a
 * patch may hold. A new preference needs an entry here and a default above.
 */
const RULES: Record<keyof Preferences, { isValid: (value: unknown) => boolean; refusal: string }> = {
  language: { isValid: isOneOf(...LOCALES), refusal: 'Ngôn ngữ không hợp lệ.' },
  playbackMotion: {
    isValid: isOneOf('animated', 'static', 'system'),
    refusal: 'Hiệu ứng ô đang phát không hợp lệ.',
  },
  launchAtLogin: { isValid: isOneOf(true, false), refusal: SWITCH },
  floatingEnabled: { isValid: isOneOf(true, false), refusal: SWITCH },
  floatingOpacity: {
    // The bounds themselves are valid: 0.2 passes and 0.19 does not.
    isValid: (value) => isWithin(value, 0.2, 1),
    refusal: 'Độ rõ của cửa sổ nổi phải từ 20% đến 100%.',
  },
};

const isName = (name: string): name is keyof Preferences => Object.hasOwn(RULES, name);

/** `base` with the members that the patch names changed. */
function validatePreferences(patch: unknown, base: Readonly<Preferences> = DEFAULT_PREFERENCES): Preferences {
  // One unknown name refuses the whole patch, even when its other members are valid.
  if (!isRecord(patch) || !hasOnly(patch, Object.keys(RULES))) throw new Error('Thiết lập ứng dụng không hợp lệ.');
  for (const [name, value] of Object.entries(patch)) {
    if (isName(name) && !RULES[name].isValid(value)) throw new Error(RULES[name].refusal);
  }
  // Members that the patch leaves out keep their value from base: the defaults when a file is
  // read, the current preferences when a change is made.
  return { ...base, ...patch };
}

/** What follows the preferences while the app runs. */
export interface PreferenceEffects {
  setLoginItem(enabled: boolean): Promise<void>;
  /** Makes the floating window follow them. */
  applyFloating(preferences: Preferences): Promise<void>;
}

/** `app-preferences.json` of the profile. */
export class PreferenceStore {
  readonly #path: string;
  readonly #changes = new Chain();
  #current: Preferences = { ...DEFAULT_PREFERENCES };

  constructor(profileDir: string) {
    this.#path = join(profileDir, 'app-preferences.json');
  }

  get current(): Preferences {
    // A copy, so that a caller who alters it does not alter the store.
    return { ...this.#current };
  }

  /** Never fails: a file that can't be used gives the defaults, and stays as it is. */
  async read(): Promise<void> {
    try {
      const limit = { maxBytes: MAX_FILE_BYTES, unusable: 'Tệp thiết lập quá lớn.' };
      const stored = await readJsonFile(this.#path, limit);
      // Without a stored value the defaults stay. Members missing from the file are filled in from
      // them.
      if (stored !== undefined) this.#current = validatePreferences(stored);
    } catch (error) {
      console.warn('Dùng thiết lập mặc định:', errorMessage(error));
    }
  }

  /** Applies one change after the other; a failed one is taken back as a whole. */
  change(patch: unknown, { setLoginItem, applyFloating }: PreferenceEffects): Promise<Preferences> {
    return this.#changes.run(async () => {
      // Taken inside the chain, after earlier changes have ended; read outside, two quick changes
      // could start from the same base and the second would drop the first.
      const previous = this.#current;
      const next = validatePreferences(patch, previous);
      // The login item is touched only when the patch names it, even if with the value it already
      // has.
      const namesLogin = isRecord(patch) && 'launchAtLogin' in patch;
      // Stands before the try: when this fails, file and memory are still unchanged and there is
      // nothing to write back.
      if (namesLogin) await setLoginItem(next.launchAtLogin);
      try {
        await this.#write(next);
        this.#current = next;
        await applyFloating(next);
        return this.current;
      } catch (error) {
        this.#current = previous;
        // Logs a failed step instead of throwing, so the remaining steps still run and the caller
        // gets the first error, not one from the undoing.
        const undo = (name: string, step: Promise<void>) =>
          step.catch((failure: unknown) => {
            console.error(`${name}:`, errorMessage(failure));
          });
        if (namesLogin) await undo('Khôi phục khởi động cùng Windows', setLoginItem(previous.launchAtLogin));
        await undo('Khôi phục thiết lập', this.#write(previous));
        await applyFloating(previous).catch(() => {});
        throw error;
      }
    });
  }

  #write(preferences: Preferences): Promise<void> {
    // Mode 0o600 lets only the file's owner read and write it, on systems that know such modes.
    return replaceFile(this.#path, JSON.stringify(preferences, null, 2), 0o600);
  }
}
