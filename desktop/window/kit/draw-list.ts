import { isSameList } from './watch.ts';

export interface ListItem {
  /** Names the item among its neighbours. */
  key: string;
  /** All that the element shows. While every value is the same as before, the element stays as it is. */
  from: readonly unknown[];
  make(): HTMLElement;
}

const drawn = new WeakMap<Element, Pick<ListItem, 'key' | 'from'>>();

/**
 * Makes the items the children of an element. Only what has changed is made anew, so focus, scroll places and marks stay,
 * and a list of thousands is redrawn in no time.
 */
export function drawList(parent: Element, items: readonly ListItem[]): void {
  const before = [...parent.children];
  const byKey = new Map(before.map((child) => [drawn.get(child)?.key, child]));
  const focus = findFocus(before);

  const elements = items.map(({ key, from, make }) => {
    const present = byKey.get(key);
    if (present && isSameList(drawn.get(present)?.from, from)) return present;
    const element = make();
    drawn.set(element, { key, from });
    return element;
  });
  const wanted = new Set<Element>(elements);
  for (const child of before) if (!wanted.has(child)) child.remove();
  let place = parent.firstElementChild;
  for (const element of elements) {
    if (element === place) place = place.nextElementSibling;
    else parent.insertBefore(element, place);
  }

  if (focus && !parent.contains(document.activeElement)) giveFocus(parent, focus);
}

/** Answers how to give the focus back to the item that has it now, though it may have been made anew. */
export function holdFocus(): () => void {
  const { activeElement } = document;
  let item = activeElement;
  while (item && !drawn.has(item)) item = item.parentElement;
  const parent = item?.parentElement;
  const focus = item ? findFocus([item]) : undefined;
  return () => {
    if (parent && focus && !activeElement?.isConnected) giveFocus(parent, focus);
  };
}

/** Which control of which item has the focus. */
interface Focus {
  key: string | undefined;
  control: number;
}

function giveFocus(parent: Element, { key, control }: Focus): void {
  const heir = [...parent.children].find((child) => drawn.get(child)?.key === key);
  const next = heir && controlsOf(heir)[control];
  if (next instanceof HTMLElement) next.focus({ preventScroll: true });
}

function findFocus(children: readonly Element[]): Focus | undefined {
  const { activeElement } = document;
  const holder = activeElement && children.find((child) => child.contains(activeElement));
  return holder ? { key: drawn.get(holder)?.key, control: controlsOf(holder).indexOf(activeElement) } : undefined;
}

function controlsOf(element: Element): Element[] {
  return [element, ...element.querySelectorAll('button, input, select, [tabindex]')];
}
