/*
 * Chooses the records for the Dancer board and draws its three rows of buttons: record tabs,
 * random-play buttons and the tabs of one Dancer's lists. Each row goes to `drawList` as items
 * with a key, the values they are made from and a function that makes the element. The selection
 * is not among those values; `markSelected` sets it after the drawing, on new and kept tabs alike.
 */
import type { Dancer, DancerListKey } from '../../../common/room/room.ts';
import { tr } from '../../../common/texts/i18n.ts';
import { setSelected } from '../kit/controls.ts';
import { drawList } from '../kit/draw-list.ts';
import { btn, el, paint } from '../kit/elements.ts';
import { personName } from '../kit/person-name.tsx';
import { LISTS, listName } from '../model/dancer-lists.ts';
import { dancerPicture } from './dancer-picture.ts';

/** The records on the board: pinned ones first, whoever rests left out. */
export function shownRecords(dancers: readonly Dancer[]): Dancer[] {
  // Filtering twice keeps the room's order within both groups: A, B pinned, C hidden, D pinned
  // becomes B, D, A.
  const shown = dancers.filter(({ hidden }) => !hidden);
  return [...shown.filter(({ pinned }) => pinned), ...shown.filter(({ pinned }) => !pinned)];
}

/** Draws one tab for all, then one for each record. */
export function drawRecordTabs(row: HTMLElement, records: readonly Dancer[], selected: Dancer | undefined): void {
  drawList(row, [
    { key: '', from: [], make: () => tab('', el('span', 'cut', tr('15s · Tất cả'))) },
    ...records.map(({ id, name, color, kind }) => ({
      key: id,
      from: [name, color],
      make: () => {
        const made = tab(id, kind === 'board' ? el('span', 'cut', name) : personName(name));
        made.title = tr('{0} · Nhấp chuột phải để chỉnh hoặc tạm ẩn', [name]);
        made.prepend(el('i'));
        paint(made, color);
        return made;
      },
    })),
  ]);
  // With nobody selected the id is empty, which matches the tab for all, made with an empty id
  // above.
  markSelected(row, selected?.id ?? '');
}

function tab(dancerId: string, label: HTMLElement): HTMLElement {
  const made = btn('', 'dancer-tab');
  made.role = 'tab';
  made.dataset.id = dancerId;
  made.append(label);
  return made;
}

/** Draws the buttons that play a random track. */
export function drawQuickButtons(row: HTMLElement, dancers: readonly Dancer[], showIcons: boolean): void {
  drawList(
    row,
    dancers.map((dancer) => {
      const { id, name, color, avatar, icon, prefix } = dancer;
      return {
        key: id,
        from: [name, color, avatar, icon, prefix, showIcons],
        make: () => {
          const button = btn('');
          button.title = tr('Ngẫu nhiên 15s · {0}', [name]);
          // No handler is attached here; the two data attributes tell whoever listens what to do
          // and for which record.
          button.dataset.id = id;
          button.dataset.action = 'random-dancer';
          if (showIcons) button.append(dancerPicture(dancer));
          button.append(personName(name, 'name'));
          if (prefix) button.append(el('kbd', '', prefix));
          return button;
        },
      };
    }),
  );
}

/** Draws the tabs of a Dancer's private lists. */
export function drawListTabs(row: HTMLElement, dancer: Dancer, selected: DancerListKey, onRename: () => void): void {
  drawList(row, [
    ...LISTS.map(([key]) => {
      const name = listName(dancer, key);
      const make = () => {
        const made = btn('', 'st-tab');
        made.role = 'tab';
        made.title = tr('{0} · Nhấp đúp hoặc chuột phải để đổi tên', [name]);
        made.dataset.id = key;
        made.append(el('span', 'cut', name));
        return made;
      };
      return { key, from: [name], make };
    }),
    { key: 'rename', from: [], make: () => renameButton(onRename) },
  ]);
  markSelected(row, selected);
}

function renameButton(onRename: () => void): HTMLElement {
  const button = btn(tr('✎ Đổi tên tab'), 'quiet', onRename);
  button.dataset.action = 'rename-list';
  return button;
}

function markSelected(row: HTMLElement, id: string): void {
  // Goes through all tabs, so the one selected before is cleared in the same pass.
  for (const made of row.querySelectorAll<HTMLElement>('[role="tab"]')) setSelected(made, made.dataset.id === id);
}
