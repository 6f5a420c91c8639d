import type { StateSnapshot } from '../../../common/bridge.ts';
import type { StateMessage } from '../../../common/state-message.ts';
import type { ShellWindow, Value } from '../../shell/shell.ts';
import { StateMessages } from './state-messages.ts';

/** The MC's window, as long as it lives. Everything that the main process tells its page goes through here. */
export class MainWindow {
  readonly #states = new StateMessages();
  #window: ShellWindow | null = null;

  /** Null before it is made and after it has closed. */
  get window(): ShellWindow | null {
    return this.#window?.closed ? null : this.#window;
  }

  attach(window: ShellWindow): void {
    this.#window = window;
  }

  /** Tells the page an event of its bridge, which holds plain records only; false while there is no window to tell. */
  send(event: string, value: object | string): boolean {
    this.window?.send(event, value as Value);
    return this.window !== null;
  }

  sendState(state: StateSnapshot): boolean {
    return this.send('state', this.#states.write(state));
  }

  /** A state that the page asked for; `held` names the rooms that it has. */
  stateMessage(state: StateSnapshot, held: unknown): StateMessage {
    return this.#states.write(state, new Set(Array.isArray(held) ? held : []));
  }

  /** Brings it to the front; false when there is none. */
  show(): boolean {
    const { window } = this;
    if (window?.minimized) window.restore();
    window?.show();
    window?.focus();
    return window !== null;
  }

  toggle(): boolean {
    const { window } = this;
    if (!window?.visible || window.minimized) return this.show();
    window.minimize();
    return true;
  }

  /** The buttons of its own title bar. */
  control(action: unknown): boolean {
    const { window } = this;
    switch (action) {
      case 'toggle':
        return this.toggle();
      case 'min':
        window?.minimize();
        break;
      case 'max':
        if (window?.maximized) window.unmaximize();
        else window?.maximize();
        break;
      case 'close':
        window?.close();
        break;
      default:
        throw new Error('Thao tác cửa sổ không hợp lệ.');
    }
    return window !== null;
  }
}
