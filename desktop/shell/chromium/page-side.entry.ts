import { keepAddress } from '../keep-address.page.ts';
import type { FromSide } from './wire.ts';

/*
 * The adapter's own hands in every frame. This runs in a script world of its own, which the page neither sees nor
 * disturbs.
 */

/** The adapter's binding in this world. */
declare const __side: (message: string) => void;

function report(message: FromSide): void {
  __side(JSON.stringify(message));
}

const MODIFIERS = ['ctrl', 'alt', 'shift', 'meta'] as const;
const EDITING_KEYS = new Set(['a', 'c', 'v', 'x', 'y', 'z', 'backspace', 'delete', 'home', 'end', 'insert']);
let keys = new Set<string>();

const side = {
  /** Keys as `hotkeyOf` writes them: this world takes them from the page and reports them. */
  setKeys(wanted: readonly string[]): void {
    keys = new Set(wanted);
  },

  /** The chosen files, or one file of the chosen folder; none when the user cancels. */
  chooseFiles(accept: string, kind: 'file' | 'files' | 'folder'): Promise<File[]> {
    const input = document.createElement('input');
    input.type = 'file';
    input.accept = accept;
    input.multiple = kind === 'files';
    input.webkitdirectory = kind === 'folder';
    return new Promise((resolve) => {
      input.addEventListener('change', () => {
        resolve([...(input.files ?? [])].slice(0, kind === 'folder' ? 1 : undefined));
      });
      input.addEventListener('cancel', () => resolve([]));
      input.click();
    });
  },

  copyText(text: string): boolean {
    const put = (event: ClipboardEvent) => {
      event.clipboardData?.setData('text/plain', text);
      event.preventDefault();
      event.stopImmediatePropagation();
    };
    addEventListener('copy', put, { capture: true });
    try {
      return document.execCommand('copy');
    } finally {
      removeEventListener('copy', put, { capture: true });
    }
  },
};
Object.assign(globalThis, { side });

/** "ctrl,alt:48": the same key code as the operating system's own system-wide keys go by. */
function hotkeyOf(event: KeyboardEvent): string {
  const held = MODIFIERS.filter((modifier) => event[`${modifier}Key`]);
  return `${held.join()}:${event.keyCode}`;
}

addEventListener(
  'keydown',
  (event) => {
    if (!keys.has(hotkeyOf(event))) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    if (!event.repeat) report({ key: hotkeyOf(event) });
  },
  { capture: true },
);

/** What a browser does by itself and an app's window doesn't: reload, zoom, find, open windows, leave the page. */
function isBrowserCommand(event: Event): boolean {
  if (event instanceof KeyboardEvent) {
    const key = event.key.toLowerCase();
    if (/^f\d+$/.test(key)) return !event.altKey && !event.shiftKey;
    if (event.altKey) return !event.ctrlKey && key.startsWith('arrow');
    return (event.ctrlKey || event.metaKey) && !EDITING_KEYS.has(key) && !key.startsWith('arrow');
  }
  const target = event.composedPath()[0];
  if (!(target instanceof Element)) return false;
  if (event.type === 'contextmenu') return !target.closest('input, textarea, [contenteditable]');
  if (!(event instanceof MouseEvent) || !target.closest('a')) return false;
  return event.button === 1 || event.ctrlKey || event.shiftKey || event.metaKey;
}

function refuse(event: Event): void {
  if (!event.defaultPrevented && isBrowserCommand(event)) event.preventDefault();
}

for (const type of ['keydown', 'click', 'auxclick', 'contextmenu']) {
  // The page decides first: on its way down each event moves this listener to the end of those it meets on its way up.
  const placeLast = () => {
    removeEventListener(type, refuse);
    addEventListener(type, refuse);
  };
  addEventListener(type, placeLast, { capture: true });
}

// The focus may lie in any frame; the window's size and visibility are those of the top one.
for (const type of ['focus', 'blur']) addEventListener(type, () => report({ changed: 'focus' }));
if (window === top) {
  keepAddress();
  addEventListener('resize', () => report({ changed: 'bounds' }));
  document.addEventListener('visibilitychange', () => report({ changed: 'bounds' }));
}
