import { el } from './elements.ts';

export type Choice = string | number | boolean;
export type Options<Value extends Choice> = readonly (readonly [value: Value, label: string])[];

export function field(label: string, control: HTMLElement, hint?: string): HTMLLabelElement {
  const box = el('label', 'st-field');
  box.append(el('span', 'st-field-label', label), control);
  if (hint) box.append(el('small', 'st-field-hint', hint));
  return box;
}

/** A value that no option has leaves nothing chosen. */
export function select(options: Options<Choice>, value?: Choice | null): HTMLSelectElement {
  const list = el('select', 'st-select');
  list.append(...options.map(([option, label]) => new Option(label, String(option))));
  if (value !== undefined && value !== null) list.value = String(value);
  return list;
}

export function input(
  type: string,
  value?: string | number | null,
  attributes: Readonly<Record<string, Choice>> = {},
): HTMLInputElement {
  const control = el('input', 'st-input');
  control.type = type;
  // Before the value: a slider would cut it to limits that aren't its own yet.
  for (const [name, setting] of Object.entries(attributes)) control.setAttribute(name, String(setting));
  if (value !== undefined && value !== null) control.value = String(value);
  return control;
}

/** A switch; `input` is its check box. */
export function toggle(
  checked: boolean,
  onChange?: (checked: boolean) => void,
  label?: string,
): HTMLLabelElement & { input: HTMLInputElement } {
  const box = el('label', 'st-switch');
  const control = el('input');
  control.type = 'checkbox';
  control.checked = checked;
  if (onChange) control.addEventListener('change', () => onChange(control.checked));
  box.append(control);
  if (label) box.append(el('span', '', label));
  return Object.assign(box, { input: control });
}

/** Marks a button of a segmented choice as the chosen one, or as one of the others. */
export function setChosen(button: HTMLElement, chosen: boolean): void {
  button.classList.toggle('active', chosen);
  button.ariaPressed = String(chosen);
}

/** Marks a tab as the one whose page shows, or as one of the others. Only the shown one is reached with the Tab key. */
export function setSelected(tab: HTMLElement, selected: boolean): void {
  tab.classList.toggle('active', selected);
  tab.ariaSelected = String(selected);
  tab.tabIndex = selected ? 0 : -1;
}

/** Left, Right, Home and End move along a row of tabs, round and round, and choose as a press would. */
export function moveAlongTabs(event: KeyboardEvent): void {
  const { target, currentTarget: row } = event;
  if (!(target instanceof HTMLElement && row instanceof HTMLElement)) return;
  const items = [...row.querySelectorAll<HTMLElement>('[role="tab"]')];
  const place = items.indexOf(target);
  const next = { ArrowLeft: place - 1, ArrowRight: place + 1, Home: 0, End: -1 }[event.key];
  const tab = next === undefined || place < 0 ? undefined : items.at(next % items.length);
  if (!tab) return;
  event.preventDefault();
  tab.click();
  tab.focus();
}

/** Runs the long work of a button. Meanwhile the button shows it, and a press does nothing. */
export async function busyWhile(button: HTMLElement, work: () => Promise<unknown>): Promise<void> {
  if (button.ariaBusy) return;
  button.ariaBusy = 'true';
  await work().finally(() => {
    button.ariaBusy = null;
  });
}

/** Moves a slider, and with it the part of its groove that is lit. */
export function setSlider(slider: HTMLInputElement, value: number): void {
  const text = String(Math.round(value));
  if (slider.value !== text) slider.value = text;
  lightSlider(slider);
}

/**
 * Turning the wheel over a row that scrolls only sideways moves it: most mice have no other way. Over a number that was
 * typed it scrolls the page, as everywhere; the browser would change the number.
 */
export function followWheel(page: Document): void {
  const move = ({ target, deltaX, deltaY }: WheelEvent) => {
    if (target instanceof HTMLInputElement && target.type === 'number') target.blur();
    const row = target instanceof Element && deltaX === 0 ? target.closest('.sideways, .pads') : null;
    row?.scrollBy({ left: deltaY });
  };
  page.addEventListener('wheel', move, { passive: true });
}

/**
 * While a list has the focus, keys are typed into it and play nothing. One that was opened with the pointer gives the focus
 * away as soon as something is chosen; whoever moves by key keeps it. Only an open list takes a choice: at a closed one the
 * letter of a chord, or a key that was to scroll, would give a gift away or stop the music.
 */
export function releaseLists(page: Document): void {
  const isOnPage = (target: EventTarget | null): target is HTMLSelectElement =>
    target instanceof HTMLSelectElement && !target.closest('dialog');
  let pressed: EventTarget | null = null;
  page.addEventListener('pointerdown', ({ target }) => {
    pressed = target;
  });
  page.addEventListener('change', ({ target }) => {
    if (target !== pressed || !isOnPage(target)) return;
    pressed = null;
    target.blur();
  });
  // An open list hears its keys itself.
  page.addEventListener('keypress', (event) => {
    if (isOnPage(event.target) && event.key !== 'Enter' && event.key !== ' ') event.preventDefault();
  });
  page.addEventListener('keydown', (event) => {
    if (!isOnPage(event.target) || !/^(Arrow|Page|Home|End)/.test(event.key)) return;
    event.preventDefault();
    event.target.showPicker();
  });
}

function lightSlider(slider: HTMLInputElement): void {
  const minimum = Number(slider.min);
  const range = Number(slider.max || 100) - minimum;
  const at = `${((slider.valueAsNumber - minimum) / range) * 100}%`;
  if (slider.style.getPropertyValue('--at') !== at) slider.style.setProperty('--at', at);
}

/** Lights the groove of every slider that the MC moves. */
export function followSliders(page: Document): void {
  page.addEventListener('input', ({ target }) => {
    if (target instanceof HTMLInputElement && target.type === 'range') lightSlider(target);
  });
}

/** The attributes of a number field. */
export function bounds([min, max]: readonly [min: number, max: number]) {
  return { min, max };
}

/** The whole number in a number field; an empty one holds 0. */
export function wholeOf(text: string): number {
  return Math.round(numberOf(text));
}

/**
 * What stands in a field for whole numbers, before it is rounded. Vietnamese writes a thousand as 1.000, and of 1.000.000
 * the browser leaves 1.000000.
 */
export function numberOf(text: string): number {
  return Number(/^-?[1-9]\d{0,2}\.(\d{3})+$/.test(text) ? text.replace('.', '') : text);
}
