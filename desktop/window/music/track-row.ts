/*
 * Builds the list item of a track and reads the audio id back from such an item. The row has no
 * listeners of its own: the id and the action names stand in data attributes, from which its list
 * can tell what was clicked.
 */
import type { Asset } from '../../../common/room/library.ts';
import { tr } from '../../../common/texts/i18n.ts';
import { btn, el, icon, setName } from '../kit/elements.ts';
import { hexColor } from '../model/pad-colors.ts';

export interface TrackRow {
  track: Asset;
  /** Its number in the playlist. */
  place: number;
  label: string;
  color: string | undefined;
  isFirst: boolean;
}

/** A track of the playlist, with what can be done to it. Its list listens for the `data-action` of the buttons. */
export function trackRow({ id, local }: Asset, { place, label, color, isFirst }: Omit<TrackRow, 'track'>): HTMLElement {
  const row = el('li', 'track');
  row.dataset.id = id;
  row.draggable = true;
  // Without a colour the property stays unset, which leaves the choice to the style sheet.
  if (color) row.style.setProperty('--own', hexColor(color));

  const text = el('div', 'cut');
  const name = el('span', 'name cut', label);
  name.title = label;
  text.append(name, el('small', 'cut', tr(local ? 'Đã lưu riêng trên PC' : 'Thư viện công ty')));

  const up = action('up', '', 'up');
  up.classList.add('only-icon');
  // The first track has no place above it.
  up.disabled = isFirst;
  setName(up, tr('Đưa bài lên trên'));
  const play = action('play', tr('Phát'), 'play');
  play.classList.add('play');
  const face = el('div', 'face');
  face.append(
    el('span', 'place', `${place}.`),
    el('i', 'beat'),
    text,
    play,
    action('edit', tr('Chỉnh bài')),
    up,
    action('remove', tr('Gỡ')),
  );
  row.append(face);
  return row;
}

/** The audio id of a track's row. */
export function trackOf(row: Element | null | undefined): string | undefined {
  // Accepts null and undefined, so the result of a query that found nothing can be passed straight
  // in.
  return row instanceof HTMLElement ? row.dataset.id : undefined;
}

/**
 * With an empty text the button has only its icon, so the caller has to name it, as is done for
 * `up`.
 */
function action(name: string, text: string, symbol?: string): HTMLButtonElement {
  const button = btn('', name === 'play' ? '' : 'quiet');
  button.dataset.action = name;
  if (symbol) button.append(icon(symbol));
  button.append(text);
  return button;
}
