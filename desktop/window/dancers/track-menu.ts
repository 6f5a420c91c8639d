/*
 * Builds the two menus of the track lists and opens each through openMenu. The one for a single
 * track comes from the ITEMS table: openTrackMenu works out what the track and the window have,
 * disables the entries whose need isn't met, and hands the chosen action to the caller's onAction.
 * The one for a whole list has a single paste entry. Nothing is carried out here; the callbacks do
 * the work.
 */
import type { DancerTrack } from '../../../common/room/room.ts';
import { tr } from '../../../common/texts/i18n.ts';
import { type MenuEntry, openMenu } from '../kit/menu.ts';

interface Item {
  action: string;
  text: string;
  /** What the menu's track or the window must have for it. */
  needs?: 'audio' | 'copy' | 'shortcut';
  apart?: true;
}

const MENU_LABEL = 'Thao tác với ô âm thanh';

const ITEMS = [
  { action: 'replace-file', text: 'Thay âm từ tệp trên PC…' },
  { action: 'edit-keys', text: 'Chỉnh phím tắt…', needs: 'audio' },
  { action: 'edit-basic', text: 'Chỉnh tên, màu…', needs: 'audio' },
  { action: 'edit-trim', text: 'Cắt đoạn âm thanh…', needs: 'audio' },
  { action: 'edit-personal', text: 'Âm lượng và tốc độ…', needs: 'audio' },
  { action: 'copy', text: 'Sao chép âm', needs: 'audio', apart: true },
  { action: 'paste-new', text: 'Dán thêm vào cuối cột', needs: 'copy' },
  { action: 'paste', text: 'Dán thay ô này…', needs: 'copy' },
  { action: 'clear-audio', text: 'Bỏ âm, giữ ô và phím tắt', needs: 'audio', apart: true },
  { action: 'delete-track', text: 'Xóa ô này' },
  { action: 'clear-shortcut', text: 'Xóa phím tắt', needs: 'shortcut' },
] as const satisfies readonly Item[];

/**
 * Derived from the table, so a new row in ITEMS widens this union without a second list to keep in
 * step.
 */
export type TrackAction = (typeof ITEMS)[number]['action'];

type Point = Parameters<typeof openMenu>[0];

/** What can be done to one track. `canPaste`: a track of this room was copied. */
export function openTrackMenu(
  at: Point,
  { label, assetId, shortcut }: DancerTrack,
  canPaste: boolean,
  onAction: (action: TrackAction) => unknown,
): void {
  // Its keys are the values that `needs` can take, so a need can be looked up by name. A track
  // with audio and the shortcut '' can be copied, but its clear-shortcut entry is disabled.
  const has = { audio: assetId !== null, copy: canPaste, shortcut: shortcut !== '' };
  const entries = ITEMS.map(({ action, text, ...item }): MenuEntry => {
    // The rows have literal types, and some lack one or both of these fields. The wider type lets
    // both be read from any row, undefined where absent.
    const { needs, apart }: Pick<Item, 'needs' | 'apart'> = item;
    return { action, text: tr(text), disabled: needs !== undefined && !has[needs], apart, run: () => onAction(action) };
  });
  openMenu(at, entries, { heading: assetId ? label || tr('Âm thanh') : tr('Ô trống'), label: tr(MENU_LABEL) });
}

/** What can be done to a list as a whole. */
export function openColumnMenu(at: Point, name: string, canPaste: boolean, onPaste: () => unknown): void {
  const paste = { action: 'paste-new', text: tr('Dán thêm vào cuối cột'), disabled: !canPaste, run: onPaste };
  openMenu(at, [paste], { heading: tr('Dán thêm · {0}', [name]), label: tr(MENU_LABEL) });
}
