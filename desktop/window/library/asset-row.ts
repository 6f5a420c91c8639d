/*
 * Builds the list item for one file: its name, a line of facts and its buttons. The row carries
 * the file's id and each button the name of its action, so one listener on the list can serve
 * every row.
 */
import type { Asset } from '../../../common/room/library.ts';
import { tr } from '../../../common/texts/i18n.ts';
import { btn, el, icon } from '../kit/elements.ts';

/** One file of the library. Its list listens for the `data-action` of the buttons. */
export function assetRow({ id, name, category, size, local }: Asset): HTMLElement {
  const isMusic = category === 'music';
  const row = el('li', 'row');
  row.dataset.id = id;
  const text = el('div', 'cut');
  const title = el('span', 'cut', name);
  title.title = name;
  // 1 MB is 1024 × 1024 bytes here: 1,572,864 bytes read "1.5 MB".
  const facts = [
    tr(isMusic ? 'Nhạc nền' : 'Hiệu ứng'),
    `${(size / 1024 / 1024).toFixed(1)} MB`,
    tr(local ? 'Riêng trên PC' : 'Thư viện công ty'),
  ];
  text.append(title, el('small', 'cut', facts.join(' · ')));
  const listen = action('play', tr('Nghe thử'));
  listen.prepend(icon('play'));
  row.append(text, listen, isMusic ? action('add-music', tr('+ Nhạc')) : action('add-pad', tr('+ Ô')));
  if (local) row.append(action('share', tr('Chia sẻ')));
  return row;
}

function action(name: string, text: string): HTMLButtonElement {
  const button = btn(text);
  button.dataset.action = name;
  return button;
}
