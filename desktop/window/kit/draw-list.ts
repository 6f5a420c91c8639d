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

  if (!focus || parent.contains(document.activeElement)) return;
  const heir = elements.find((element) => drawn.get(element)?.key === focus.key);
  const control = heir && controlsOf(heir)[focus.control];
  if (control instanceof HTMLElement) control.focus({ preventScroll: true });
}

/** Which control of which item has the focus. */
function findFocus(children: readonly Element[]): { key: string | undefined; control: number } | undefined {
  const { activeElement } = document;
  const holder = activeElement && children.find((child) => child.contains(activeElement));
  return holder ? { key: drawn.get(holder)?.key, control: controlsOf(holder).indexOf(activeElement) } : undefined;
}

function controlsOf(element: Element): Element[] {
  return [element, ...element.querySelectorAll('button, input, select, [tabindex]')];
}
