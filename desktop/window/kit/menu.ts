import { btn, el } from './elements.ts';

export interface MenuEntry {
  text: string;
  /** Names the choice on its button. */
  action: string;
  disabled?: boolean;
  /** Sets the entry apart from those above it. */
  apart?: boolean;
  run(): unknown;
}

const MARGIN = 8;

let close = () => {};

/** Closes the menu that is open, if any. */
export function closeMenu(): void {
  close();
}

/**
 * Opens a menu at the pointer, wholly inside the window. It closes on a choice, on Escape and on a press elsewhere. Its
 * `label` is only read out.
 */
export function openMenu(
  { clientX, clientY }: { clientX: number; clientY: number },
  entries: readonly MenuEntry[],
  { heading, label }: { heading?: string; label?: string } = {},
): void {
  closeMenu();
  const menu = el('div', 'menu');
  // Not `auto`: where a menu opens as the button goes down, its release would close it again.
  menu.popover = 'manual';
  menu.role = 'menu';
  menu.ariaLabel = label ?? null;
  if (heading) {
    const head = el('header', 'cut', heading);
    head.title = heading;
    menu.append(head);
  }
  for (const { text, action, disabled = false, apart, run } of entries) {
    if (apart) menu.append(el('hr'));
    const item = btn(text, '', () => {
      closeMenu();
      run();
    });
    item.role = 'menuitem';
    item.dataset.action = action;
    item.disabled = disabled;
    menu.append(item);
  }

  const before = document.activeElement;
  const listening = new AbortController();
  const { signal } = listening;
  close = () => {
    listening.abort();
    const hadFocus = menu.contains(document.activeElement);
    menu.remove();
    if (hadFocus && before instanceof HTMLElement) before.focus({ preventScroll: true });
  };
  menu.addEventListener('keydown', moveFocus);
  addEventListener('resize', closeMenu, { signal });
  addEventListener('blur', closeMenu, { signal });
  addEventListener('pointerdown', ({ target }) => target instanceof Node && !menu.contains(target) && closeMenu(), {
    signal,
    capture: true,
  });
  addEventListener(
    'keydown',
    (event) => {
      if (event.key !== 'Escape') return;
      event.stopPropagation();
      closeMenu();
    },
    { signal, capture: true },
  );

  document.body.append(menu);
  menu.showPopover();
  const { width, height } = menu.getBoundingClientRect();
  menu.style.left = `${Math.max(MARGIN, Math.min(clientX, innerWidth - width - MARGIN))}px`;
  menu.style.top = `${Math.max(MARGIN, Math.min(clientY, innerHeight - height - MARGIN))}px`;
  menu.querySelector<HTMLElement>('button:enabled')?.focus();
}

/** Up, Down, Home and End move along the buttons of a menu, round and round. */
export function moveFocus(event: KeyboardEvent): void {
  if (event.key === 'Tab') closeMenu();
  const { activeElement } = document;
  if (!(event.currentTarget instanceof HTMLElement) || !(activeElement instanceof HTMLElement)) return;
  const items = [...event.currentTarget.querySelectorAll<HTMLElement>('button:enabled')];
  const place = items.indexOf(activeElement);
  const next = { ArrowDown: place + 1, ArrowUp: place - 1, Home: 0, End: -1 }[event.key];
  if (next === undefined) return;
  event.preventDefault();
  event.stopPropagation();
  items.at(next % items.length)?.focus();
}
