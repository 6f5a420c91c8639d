import type { Binding } from '../bridge.ts';
import { tr } from '../texts/i18n.ts';
import { normalizeDancerShortcut } from './dancer-chord.ts';

const action = <Id extends string>(id: Id, name: string, description: string) => ({
  id,
  name: tr(name),
  description: tr(description),
});

/** What a key can do besides playing a sound, in the settings' order. Load this module after the language is set. */
export const ACTIONS = [
  action('__effects_toggle', 'Tạm dừng / dừng hiệu ứng', 'Thao tác theo lựa chọn ở Cài đặt chung.'),
  action('__music_toggle', 'Phát / tạm dừng nhạc nền', 'Điều khiển bài đang chọn.'),
  action('__shortcuts_toggle', 'Bật / tắt phím tắt', 'Phím này vẫn hoạt động để bật lại các phím khác.'),
  action('__manual_duck', 'Giảm âm / khôi phục', 'Giảm theo mức và nội dung ở trang Giảm âm.'),
  action('__effects_up', 'Tăng âm lượng hiệu ứng', 'Dùng bước âm lượng ở Cài đặt chung.'),
  action('__effects_down', 'Giảm âm lượng hiệu ứng', 'Dùng bước âm lượng ở Cài đặt chung.'),
  action('__music_up', 'Tăng âm lượng nhạc nền', 'Dùng bước âm lượng ở Cài đặt chung.'),
  action('__music_down', 'Giảm âm lượng nhạc nền', 'Dùng bước âm lượng ở Cài đặt chung.'),
  action('__music_prev', 'Nhạc nền: bài trước', 'Chuyển và phát bài trước trong danh sách.'),
  action('__music_next', 'Nhạc nền: bài tiếp', 'Chuyển và phát bài tiếp trong danh sách.'),
  action(
    '__hide_toggle',
    'Ẩn / hiện lớp nền trên sóng',
    'Lưới Sticker, bảng rank… trên widget của phòng đang mở (Tự ẩn lớp nền). Mặc định F9.',
  ),
  action('__window_toggle', 'Thu nhỏ / hiện cửa sổ', 'Điều khiển cửa sổ chính.'),
  action('__stop_all', 'Dừng tất cả', 'Ctrl+Alt+0 luôn được dành cho thao tác này khi bật phím tắt.'),
] as const;

export type ActionId = (typeof ACTIONS)[number]['id'];

/** Keys that the MC gave to actions on this PC. An empty text: the key was cleared; no entry: the default holds. */
export type CommandKeys = Readonly<Record<string, string>>;

export const DEFAULT_KEYS: CommandKeys = { __hide_toggle: 'F9' };

const EMERGENCY_STOP_KEY = 'Ctrl+Alt+0';

const MODIFIERS = ['Ctrl', 'Alt', 'Shift'] as const;

const NAMED_KEYS: ReadonlyMap<string, string> = new Map([
  ['commandorcontrol', 'Ctrl'],
  ['cmdorctrl', 'Ctrl'],
  ['control', 'Ctrl'],
  ['ctrl', 'Ctrl'],
  ['alt', 'Alt'],
  ['shift', 'Shift'],
  ['space', 'Space'],
  ['spacebar', 'Space'],
  ['escape', 'Escape'],
  ['esc', 'Escape'],
  ['return', 'Enter'],
  ['enter', 'Enter'],
  ['arrowup', 'Up'],
  ['up', 'Up'],
  ['arrowdown', 'Down'],
  ['down', 'Down'],
  ['arrowleft', 'Left'],
  ['left', 'Left'],
  ['arrowright', 'Right'],
  ['right', 'Right'],
  ['delete', 'Delete'],
  ['backspace', 'Backspace'],
  ['tab', 'Tab'],
  ['home', 'Home'],
  ['end', 'End'],
  ['pageup', 'PageUp'],
  ['pagedown', 'PageDown'],
  ['insert', 'Insert'],
  ['plus', 'Plus'],
]);

/**
 * The one way to write a shortcut: a chord ("B+10") or modifiers in order and a main key ("Ctrl+Alt+K"). Anything that
 * is no text, or blank, gives the empty text. Raises an error with the user's text for any other value.
 */
export function normalizeShortcut(value: unknown): string {
  if (typeof value !== 'string' || !value.trim()) return '';
  const chord = normalizeDancerShortcut(value);
  if (chord) return chord;

  const parts = value.split('+').map((part) => part.trim());
  if (parts.includes('')) throw new Error(tr('Tên phím không hợp lệ.'));
  const modifiers = new Set<string>();
  const mainKeys: string[] = [];
  for (const part of parts) {
    const key = keyName(part);
    if (!key) throw new Error(tr('Phím chưa được hỗ trợ: {0}', [part]));
    if (!isModifier(key)) mainKeys.push(key);
    else if (modifiers.has(key)) throw new Error(tr('Phím bổ trợ bị lặp.'));
    else modifiers.add(key);
  }
  if (mainKeys.length !== 1) throw new Error(tr('Chọn một phím chính, có thể kèm Ctrl, Alt hoặc Shift.'));
  return [...MODIFIERS.filter((modifier) => modifiers.has(modifier)), ...mainKeys].join('+');
}

function keyName(part: string): string | undefined {
  const named = NAMED_KEYS.get(part.toLowerCase());
  if (named) return named;
  if (/^([a-z\d]|f([1-9]|1\d|2[0-4]))$/i.test(part)) return part.toUpperCase();
  return /^num\d$/i.test(part) ? part.toLowerCase() : undefined;
}

function isModifier(key: string): boolean {
  return MODIFIERS.some((modifier) => modifier === key);
}

/** What a page's `KeyboardEvent` tells of the keys pressed. */
export interface PressedKeys {
  key: string;
  code: string;
  ctrlKey: boolean;
  altKey: boolean;
  shiftKey: boolean;
  metaKey: boolean;
  isComposing: boolean;
}

/** The shortcut that a key press makes, the empty text when it makes none. Never a chord. */
export function eventShortcut(event: PressedKeys): string {
  if (event.metaKey || event.isComposing || ['Control', 'Alt', 'Shift', 'Meta'].includes(event.key)) return '';
  const keypadDigit = /^Numpad(\d)$/.exec(event.code)?.[1];
  const key = keypadDigit ? `num${keypadDigit}` : event.key.replace(' ', 'Space').replace('+', 'Plus');
  const held = [event.ctrlKey && 'Ctrl', event.altKey && 'Alt', event.shiftKey && 'Shift'].filter(Boolean);
  try {
    return normalizeShortcut([...held, key].join('+'));
  } catch {
    return '';
  }
}

/** The key of an action, as stored. The emergency stop's can't be changed. */
export function commandKey(commands: CommandKeys | undefined, id: string): string {
  if (id === '__stop_all') return EMERGENCY_STOP_KEY;
  return String(commands?.[id] ?? DEFAULT_KEYS[id] ?? '');
}

/** All keys in use: those of `items` in their order, then those of the actions. Raises at the first unreadable one. */
export function availableBindings(
  items: readonly { id: string; shortcut?: string }[],
  commands: CommandKeys = {},
): Binding[] {
  const actions = ACTIONS.map(({ id }) => ({ id, shortcut: commandKey(commands, id) }));
  return [...items.filter(({ shortcut }) => shortcut), ...actions]
    .map(({ id, shortcut }) => ({ id, shortcut: normalizeShortcut(shortcut) }))
    .filter(({ shortcut }) => shortcut);
}

/** Whether two shortcuts can't both be in use. Raises when one of them is unreadable. */
export function shortcutsConflict(left: unknown, right: unknown): boolean {
  const first = normalizeShortcut(left);
  const second = normalizeShortcut(right);
  if (!first || !second) return false;
  return first === second || typedByChord(first, second) || typedByChord(second, first);
}

/** Typing a chord presses its letter and digits: none of them can be a shortcut of its own. */
function typedByChord(chord: string, key: string): boolean {
  return normalizeDancerShortcut(chord) !== '' && (key === chord[0] || /^(num)?\d$/.test(key));
}

/** The first binding of another id that clashes with `value`. Raises when a shortcut is unreadable. */
export function conflictingShortcut(bindings: readonly Binding[], id: string, value: unknown): Binding | undefined {
  const shortcut = normalizeShortcut(value);
  if (!shortcut) return undefined;
  return bindings.find((binding) => binding.id !== id && shortcutsConflict(binding.shortcut, shortcut));
}
