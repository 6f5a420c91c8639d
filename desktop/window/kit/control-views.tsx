import type { ComponentChildren, JSX } from 'preact';
import { useLayoutEffect, useRef, useState } from 'preact/hooks';
import { type Choice, moveAlongTabs, type Options } from './controls.ts';
import { joined } from './elements.ts';
import { PersonName } from './person-name.tsx';

// The kit's controls for pages that are drawn from data. A text field keeps what is being typed; any other control shows
// the value it is given. A handler may answer a promise: until it ends the control shows what the MC chose, and after it
// the given value again, so that a change neither flickers on its way nor stays when it is refused.

/** What else the element may be given: a title, a class, limits, a name for assistive technology. */
type Rest<Tag extends 'button' | 'input' | 'select' | 'textarea'> = Omit<
  JSX.IntrinsicElements[Tag],
  'value' | 'checked' | 'class' | 'type' | 'role' | 'list' | 'ref' | 'onClick' | 'onChange' | 'onInput'
> & { class?: string };

interface Chooses<Value> {
  value: Value;
  onChange(value: NoInfer<Value>): unknown;
  /** Its `data-field`. */
  field?: string;
}

/** A button that takes no second press while the work of the first is under way. With `spins` it shows that. */
export function Button({
  action,
  onClick,
  spins = false,
  type = 'button',
  ...rest
}: Rest<'button'> & {
  /** Its `data-action`. */
  action?: string;
  onClick?(event: MouseEvent): unknown;
  spins?: boolean;
  type?: 'button' | 'submit';
}) {
  const [isWorking, setWorking] = useState(false);
  const press = (event: MouseEvent) => {
    const work = isWorking ? undefined : onClick?.(event);
    if (!(work instanceof Promise)) return;
    setWorking(true);
    void work.finally(() => setWorking(false));
  };
  return (
    <button aria-busy={(spins && isWorking) || undefined} {...rest} type={type} data-action={action} onClick={press} />
  );
}

/** A control under its label. A `group` is several controls: a press on its caption presses none of them. */
export function Field({
  label,
  hint,
  group = false,
  class: className = '',
  children,
}: {
  label: ComponentChildren;
  hint?: ComponentChildren;
  group?: boolean;
  class?: string;
  children: ComponentChildren;
}) {
  const Box = group ? 'div' : 'label';
  return (
    <Box class={joined('st-field', className)}>
      <span class="st-field-label">{label}</span>
      {children}
      {hint && <small class="st-field-hint">{hint}</small>}
    </Box>
  );
}

export interface Typing {
  value: string | number;
  /** At every key. */
  onInput?(text: string): unknown;
  /** The MC has typed something, and left the field or pressed Enter. */
  onCommit?(text: string): unknown;
  /** Its `data-field`. */
  field?: string;
}

/** A field for a text, a number or a colour. */
export function Input({
  value,
  onInput,
  onCommit,
  field,
  type = 'text',
  class: className = '',
  ...rest
}: Rest<'input'> & Typing & { type?: 'text' | 'number' | 'search' | 'password' | 'url' | 'color' }) {
  const typing = useTyping<HTMLInputElement>({ value, onInput, onCommit });
  const attributes = { autocomplete: 'off', ...rest, ...typing, type } as JSX.IntrinsicElements['input'];
  return <input {...attributes} class={joined('st-input', className)} data-field={field} />;
}

export function TextArea({
  value,
  onInput,
  onCommit,
  field,
  class: className = '',
  ...rest
}: Rest<'textarea'> & Typing) {
  const typing = useTyping<HTMLTextAreaElement>({ value, onInput, onCommit });
  return <textarea {...rest} {...typing} class={joined('st-input', className)} data-field={field} />;
}

function useTyping<Box extends HTMLInputElement | HTMLTextAreaElement>({ value, onInput, onCommit }: Typing) {
  const ref = useRef<Box>(null);
  const isTyped = useRef(false);
  const [shown, commit] = useChoice(String(value), (text) => onCommit?.(text));
  useLayoutEffect(() => {
    // A field that is disabled under the MC's hands isn't always told that it has lost the focus.
    if (ref.current?.disabled) isTyped.current = false;
    if (ref.current && !isTyped.current && ref.current.value !== shown) ref.current.value = shown;
  });
  // Chromium ends the typing in a field that leaves the page. What it belonged to is gone by then.
  useLayoutEffect(
    () => () => {
      isTyped.current = false;
    },
    [],
  );
  const finish = () => {
    if (!isTyped.current || !ref.current) return;
    isTyped.current = false;
    commit(ref.current.value);
  };
  const type = () => {
    isTyped.current = true;
    onInput?.(ref.current?.value ?? '');
  };
  // What is typed and taken back again ends without a change.
  return { ref, onInput: type, onChange: finish, onBlur: finish };
}

/**
 * A list to choose from. A value that no option has leaves nothing chosen. One `ofPeople` shows the chosen name as
 * `PersonName` does: a list by itself can only cut its end. Its empty value stands for nobody, and is no name.
 */
export function Select<Value extends Choice>({
  options,
  value,
  onChange,
  field,
  class: className = 'st-select',
  ofPeople = false,
  ...rest
}: Rest<'select'> & Chooses<Value> & { options: Options<Value>; ofPeople?: boolean }) {
  const [shown, choose] = useChoice(value, onChange);
  const change = ({ currentTarget }: { currentTarget: HTMLSelectElement }) => {
    const option = options[currentTarget.selectedIndex];
    if (option) choose(option[0]);
  };
  const attributes = { ...rest, value: String(shown), onChange: change } as JSX.IntrinsicElements['select'];
  const list = (
    <select {...attributes} class={className} data-field={field}>
      {options.map(([option, label]) => (
        <option key={option} value={String(option)}>
          {label}
        </option>
      ))}
    </select>
  );
  if (!ofPeople) return list;
  return (
    <span class="people-list">
      {list}
      {shown !== '' && (
        <span aria-hidden="true">
          <PersonName name={options.find(([option]) => option === shown)?.[1] ?? ''} />
        </span>
      )}
    </span>
  );
}

export function Checkbox({ value, onChange, field, ...rest }: Rest<'input'> & Chooses<boolean>) {
  const [shown, choose] = useChoice(value, onChange);
  return (
    <input
      {...rest}
      type="checkbox"
      checked={shown}
      data-field={field}
      onChange={({ currentTarget }) => choose(currentTarget.checked)}
    />
  );
}

/** A switch; its children are its label. */
export function Toggle({ title, class: className = '', children, ...rest }: Rest<'input'> & Chooses<boolean>) {
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the check box is one
    <label class={joined('st-switch', className)} title={title}>
      <Checkbox {...rest} />
      {children && <span>{children}</span>}
    </label>
  );
}

/** A choice of a few, all of them in sight. */
export function Segmented<Value extends Choice>({
  options,
  value,
  onChange,
  field,
  disabled,
}: Chooses<Value> & { options: Options<Value>; disabled?: boolean }) {
  const [shown, choose] = useChoice(value, onChange);
  return (
    <div class="st-segmented" data-field={field}>
      {options.map(([option, label]) => (
        <button
          key={option}
          type="button"
          class={option === shown ? 'st-seg active' : 'st-seg'}
          aria-pressed={option === shown}
          data-value={String(option)}
          disabled={disabled}
          onClick={() => choose(option)}
        >
          {label}
        </button>
      ))}
    </div>
  );
}

/** Only the tab whose page shows is reached with the Tab key; the arrows move along the others. */
export function Tabs<Key extends string>({
  options,
  value,
  onChange,
  field,
}: Chooses<Key> & { options: Options<Key> }) {
  return (
    <div class="st-tabs" role="tablist" data-field={field} onKeyDown={moveAlongTabs}>
      {options.map(([key, label]) => (
        <button
          key={key}
          type="button"
          role="tab"
          class={key === value ? 'st-tab active' : 'st-tab'}
          aria-selected={key === value}
          tabIndex={key === value ? 0 : -1}
          data-tab={key}
          onClick={() => onChange(key)}
        >
          {label}
        </button>
      ))}
    </div>
  );
}

/** What a control shows, and the way to change it. Every choice ends in a redraw of the control. */
function useChoice<Value>(given: Value, onChange: (value: Value) => unknown): [Value, (value: Value) => void] {
  const [chosen, setChosen] = useState<{ value: Value } | null>(null);
  const choose = (value: Value) => {
    const choice = { value };
    setChosen(choice);
    void Promise.resolve(onChange(value)).finally(() => setChosen((latest) => (latest === choice ? null : latest)));
  };
  return [chosen ? chosen.value : given, choose];
}
