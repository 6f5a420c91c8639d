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

/** Opens a menu at the pointer, wholly inside the window. It closes on a choice, on Escape and on a press elsewhere. */
export function openMenu(
  { clientX, clientY }: { clientX: number; clientY: number },
  entries: readonly MenuEntry[],
  heading?: string,
): void {
  closeMenu();
  const menu = el('div', 'menu');
  menu.popover = 'auto';
  menu.role = 'menu';
  if (heading) menu.append(el('header', 'cut', heading));
  for (const { text, action, disabled = false, apart, run } of entries) {
    if (apart) menu.append(el('hr'));
    const item = btn(text, '', () => {
      menu.hidePopover();
      run();
    });
    item.role = 'menuitem';
    item.dataset.action = action;
    item.disabled = disabled;
    menu.append(item);
  }
  menu.addEventListener('keydown', moveFocus);
  menu.addEventListener('toggle', () => {
    if (!menu.matches(':popover-open')) menu.remove();
  });
  document.body.append(menu);
  menu.showPopover();
  const { width, height } = menu.getBoundingClientRect();
  menu.style.left = `${Math.max(MARGIN, Math.min(clientX, innerWidth - width - MARGIN))}px`;
  menu.style.top = `${Math.max(MARGIN, Math.min(clientY, innerHeight - height - MARGIN))}px`;
  menu.querySelector<HTMLElement>('button:enabled')?.focus();
}

export function closeMenu(): void {
  document.querySelector<HTMLElement>('.menu:popover-open')?.hidePopover();
}

function moveFocus(event: KeyboardEvent): void {
  const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
  const { activeElement } = document;
  if (!step || !(event.currentTarget instanceof HTMLElement) || !(activeElement instanceof HTMLElement)) return;
  event.preventDefault();
  const items = [...event.currentTarget.querySelectorAll<HTMLElement>('button:enabled')];
  items.at((items.indexOf(activeElement) + step) % items.length)?.focus();
}
