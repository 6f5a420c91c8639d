/*
 * Draws a Dancer's list as a head and a column of tiles, ending with a tile that adds files. The
 * same panel is drawn again after changes: its tiles element is looked up first and made when
 * missing. The search hides tiles instead of leaving them out, so tile positions go on matching
 * track positions. Buttons made here carry action names in their data instead of listeners.
 */
import type { Dancer, DancerListKey } from '../../../common/room/room.ts';
import { tr } from '../../../common/texts/i18n.ts';
import { drawList } from '../kit/draw-list.ts';
import { btn, el, icon, paint, setName, setText } from '../kit/elements.ts';
import { personName } from '../kit/person-name.tsx';
import { emptyTile } from '../tiles/tile.ts';
import { dancerPicture } from './dancer-picture.ts';
import { isFound, trackTile } from './track-tile.ts';

/** Draws one list of a Dancer into its panel: her name, which plays a random track, and the tiles. */
export function drawListPanel(
  panel: HTMLElement,
  dancer: Dancer,
  key: DancerListKey,
  { search, showIcons }: { search: string; showIcons: boolean },
): void {
  const { name, color, avatar, icon: sign } = dancer;
  const tiles = panel.querySelector<HTMLElement>('.tiles') ?? el('div', 'tiles');
  tiles.tabIndex = 0;
  paint(panel, color);
  // The head's from holds all that panelHead and dancerPicture read of the Dancer, and showIcons.
  // Whatever else the head comes to show belongs there too.
  drawList(panel, [
    { key: 'head', from: [name, color, avatar, sign, showIcons], make: () => panelHead(dancer, showIcons) },
    { key: 'tiles', from: [], make: () => tiles },
  ]);
  const tilesName = tr('Nhạc của {0}, cuộn dọc; kéo ô để đổi vị trí.', [name]);
  if (tiles.ariaLabel !== tilesName) tiles.ariaLabel = tilesName;

  const tracks = dancer.lists[key];
  // Tiles are keyed by track id, so a moved track keeps its key. The adding tile has to stay last:
  // the loop below pairs children with tracks by place, and the text is set on the last child.
  drawList(tiles, [
    ...tracks.map((track) => ({ key: track.id, from: [track, color], make: () => trackTile(track, dancer) })),
    { key: '', from: [], make: addTile },
  ]);
  let shown = 0;
  for (const [place, track] of tracks.entries()) {
    const isShown = isFound(search, dancer, track);
    const tile = tiles.children[place];
    // Writes hidden just when it is wrong: a found track whose tile is hidden gives true === true
    // and is shown again.
    if (tile instanceof HTMLElement && tile.hidden === isShown) tile.hidden = !isShown;
    if (isShown) shown += 1;
  }
  const add = tiles.lastElementChild?.querySelector('.play');
  if (add) setText(add, tr(addText(shown, tracks.length)));
}

/**
 * Tells an empty list from a search without results: 0 of 5 tracks says that nothing was found, 0
 * of 0 offers files from the PC, and 2 of 5 gives the short text.
 */
function addText(shown: number, count: number): string {
  if (shown > 0) return '+ Thêm âm';
  return count > 0 ? 'Không có kết quả · Thêm âm' : '+ Thêm âm từ PC';
}

function panelHead(dancer: Dancer, showIcons: boolean): HTMLElement {
  const head = el('header', 'list-head');
  const random = btn('', 'random');
  setName(random, `${tr('Phát ngẫu nhiên âm 15s của')} ${dancer.name}`);
  random.dataset.action = 'random-dancer';
  if (showIcons) random.append(dancerPicture(dancer));
  random.append(personName(dancer.name));
  const edit = btn('', 'only-icon');
  setName(edit, tr('Chỉnh dancer {0}', [dancer.name]));
  edit.dataset.action = 'edit-dancer';
  edit.append(icon('more'));
  head.append(random, edit);
  return head;
}

function addTile(): HTMLElement {
  const tile = emptyTile('', tr('Chọn nhiều tệp; tệp được thêm cuối danh sách'));
  const button = tile.querySelector<HTMLElement>('.play');
  if (button) {
    // What it reads tells more than its tooltip.
    button.ariaLabel = null;
    button.dataset.action = 'import-tracks';
  }
  return tile;
}
