/*
 * Checks a room's auto-hide settings and builds them anew, field by field, so that keys it doesn't
 * know are dropped. The change goes down level by level together with the matching part of the
 * current settings, which fills in what it leaves out. Each single value then has to pass its own
 * check, and the first that fails refuses the whole change.
 */
import {
  AUTO_HIDE_DEFAULTS,
  type AutoHideSettings,
  type BackgroundWidget,
  HIDE_STYLES,
  type WidgetHiding,
} from '../../../../common/live/auto-hide.ts';
import { flag, layOver, oneOf, refuse } from '../../checks.ts';

/** Lays a change over a room's auto-hide settings; it may name as few of them as it likes, at every depth. */
export function normalizeAutoHide(change: unknown, current = AUTO_HIDE_DEFAULTS): AutoHideSettings {
  // The groups in here may still be partial, so each is laid over its current part again: `{ when:
  // { big: false } }` keeps `full` and `special`.
  const settings = layOver(change, current, 'Cài đặt tự ẩn không hợp lệ.');
  return {
    on: flag(settings.on, 'Bật tự ẩn không hợp lệ.'),
    fadeMs: rounded(settings.fadeMs, 3000, 'Thời gian mờ đi (ms)'),
    afterSec: rounded(settings.afterSec, 30, 'Thời gian hiện lại (giây)'),
    when: checkWhen(settings.when, current.when),
    modes: checkModes(settings.modes, current.modes),
    widgets: checkWidgets(settings.widgets, current.widgets),
  };
}

function checkWhen(change: unknown, current: AutoHideSettings['when']): AutoHideSettings['when'] {
  const when = layOver(change, current, 'Cài đặt "thế nào là biểu diễn" không hợp lệ.');
  const check = (value: unknown) => flag(value, 'Cài đặt biểu diễn không hợp lệ.');
  return { full: check(when.full), special: check(when.special), big: check(when.big) };
}

function checkModes(change: unknown, current: AutoHideSettings['modes']): AutoHideSettings['modes'] {
  const refusal = 'Cài đặt thể thức không hợp lệ.';
  const modes = layOver(change, current, refusal);
  return {
    duel: flag(modes.duel, refusal),
    solo: flag(modes.solo, refusal),
    multipk: flag(modes.multipk, refusal),
    tudo: flag(modes.tudo, refusal),
    giai: flag(modes.giai, refusal),
  };
}

function checkWidgets(change: unknown, current: AutoHideSettings['widgets']): AutoHideSettings['widgets'] {
  const refusal = 'Cài đặt widget tự ẩn không hợp lệ.';
  const widgets = layOver(change, current, refusal);
  // Two levels deep: `{ tap: { mode: false } }` keeps the other widgets as well as the `perform`
  // and `style` of `tap`.
  const check = (widget: BackgroundWidget) => checkHiding(layOver(widgets[widget], current[widget], refusal));
  return {
    sticker: check('sticker'),
    rank: check('rank'),
    scores: check('scores'),
    special: check('special'),
    tap: check('tap'),
    viewers: check('viewers'),
    profile: check('profile'),
  };
}

function checkHiding({ perform, mode, style }: { [Field in keyof WidgetHiding]: unknown }): WidgetHiding {
  return {
    perform: flag(perform, 'Ẩn khi biểu diễn không hợp lệ.'),
    mode: flag(mode, 'Ẩn khi chạy thể thức khác không hợp lệ.'),
    style: oneOf(style, HIDE_STYLES, 'Kiểu ẩn không hợp lệ.'),
  };
}

/** A whole number from 0, also from a text: forms send what was typed. */
function rounded(value: unknown, maximum: number, label: string): number {
  // A blank text stays a text and is refused; `Number('')` would make it 0.
  const number = typeof value === 'string' && value.trim() ? Number(value) : value;
  // Measured before rounding: with a maximum of 30, 29.6 becomes 30 but 30.2 is refused. `NaN`,
  // from a text such as "abc", fails both comparisons.
  const fits = typeof number === 'number' && number >= 0 && number <= maximum;
  return fits ? Math.round(number) : refuse(`${label} phải từ 0 đến ${maximum}.`);
}
