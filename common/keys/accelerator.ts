import { fail } from '../http-error.ts';

const MODIFIER = /^(ctrl|control|cmd|command|cmdorctrl|commandorcontrol|alt|option|shift|super|meta)$/;
const KEY =
  /^(f([1-9]|1\d|2[0-4])|[a-z]|\d|num\d|space|enter|escape|tab|backspace|delete|insert|home|end|pageup|pagedown|up|down|left|right)$/;

/** Whether a text names one key, with or without modifiers, none of them twice ("Ctrl+Shift+F5"). */
export function isAccelerator(text: string): boolean {
  const modifiers = text.toLowerCase().split('+');
  const key = modifiers.pop();
  return (
    KEY.test(key ?? '') &&
    modifiers.every((modifier) => MODIFIER.test(modifier)) &&
    new Set(modifiers).size === modifiers.length
  );
}

/** The shortcut of a pad or playlist track as it is stored: as sent, the empty text for none. */
export function validShortcut(value: unknown): string {
  if (value === undefined || value === null || value === '') return '';
  if (typeof value !== 'string' || value.length > 80 || !isAccelerator(value)) fail(400, 'Invalid shortcut.');
  return value;
}

/** Two shortcuts clash when their keys are equal, whatever the order and the names of their modifiers. */
export function shortcutKey(text: string): string {
  return text
    .toLowerCase()
    .replace(/commandorcontrol|cmdorctrl|control/g, 'ctrl')
    .replaceAll('command', 'cmd')
    .replaceAll('option', 'alt')
    .split('+')
    .sort()
    .join('+');
}
