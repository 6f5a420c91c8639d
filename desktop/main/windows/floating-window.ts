import type { Preferences } from '../../../common/bridge.ts';
import type { ShellWindow } from '../../shell/shell.ts';

/** The small control window over other programs. It exists from the first time that it is wanted. */
export class FloatingWindow {
  readonly #open: () => Promise<ShellWindow>;
  #opening: Promise<ShellWindow> | null = null;
  #window: ShellWindow | null = null;
  #wanted: Pick<Preferences, 'floatingEnabled' | 'floatingOpacity'> = { floatingEnabled: false, floatingOpacity: 1 };

  /** `open` makes the window, hidden and without its page. */
  constructor(open: () => Promise<ShellWindow>) {
    this.#open = open;
  }

  get window(): ShellWindow | null {
    return this.#window?.closed ? null : this.#window;
  }

  /** Shows or hides it as the preferences say; the last call counts, however they overlap. */
  async apply(preferences: Preferences): Promise<void> {
    this.#wanted = preferences;
    if (preferences.floatingEnabled && !this.window) {
      this.#opening ??= this.#create().finally(() => {
        this.#opening = null;
      });
      await this.#opening;
    }
    const { window } = this;
    if (!this.#wanted.floatingEnabled) {
      window?.hide();
      return;
    }
    window?.setOpacity(this.#wanted.floatingOpacity);
    window?.showInactive();
  }

  close(): void {
    this.window?.close();
  }

  async #create(): Promise<ShellWindow> {
    const window = await this.#open();
    this.#window = window;
    try {
      await window.load();
    } catch (error) {
      window.close();
      throw error;
    }
    return window;
  }
}
