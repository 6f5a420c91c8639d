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
  const old = new Map<string, Element>();
  for (const child of parent.children) {
    const item = drawn.get(child);
    if (item) old.set(item.key, child);
  }
  const elements = items.map(({ key, from, make }) => {
    const present = old.get(key);
    if (present && isSame(drawn.get(present)?.from, from)) return present;
    const element = make();
    drawn.set(element, { key, from });
    if (present?.contains(document.activeElement)) replaceFocused(present, element);
    return element;
  });

  const wanted = new Set<Element>(elements);
  for (const child of [...parent.children]) if (!wanted.has(child)) child.remove();
  let place = parent.firstElementChild;
  for (const element of elements) {
    if (element === place) place = place.nextElementSibling;
    else parent.insertBefore(element, place);
  }
}

function isSame(before: readonly unknown[] | undefined, next: readonly unknown[]): boolean {
  return before?.length === next.length && next.every((value, index) => value === before[index]);
}

/** Hands the focus on to the same control of the new element. */
function replaceFocused(old: Element, next: HTMLElement): void {
  const focusable = 'button, input, select, [tabindex]';
  const controls: (Element | null)[] = [...old.querySelectorAll(focusable)];
  const place = controls.indexOf(document.activeElement);
  old.replaceWith(next);
  const target = place < 0 ? next : next.querySelectorAll<HTMLElement>(focusable)[place];
  target?.focus({ preventScroll: true });
}
