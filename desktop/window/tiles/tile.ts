import type { EffectStatus } from '../../audio/effect-voices.ts';
import { btn, el, icon, paint, setName } from '../kit/elements.ts';

export interface TileOptions {
  /** The pad or track that the tile plays. */
  id: string;
  label: string;
  shortcut: string;
  /** How to press a shortcut that isn't pressed like others. */
  shortcutHint?: string;
  color: string;
  /** What the play button and the ⋯ button do, for the tooltip. */
  playName: string;
  editName: string;
  /** `pad` for a solid tile. */
  className?: string;
}

/** A sound to be played by one press. Its panel listens for it: see `listenToTiles`. */
export function soundTile({
  id,
  label,
  shortcut,
  shortcutHint = '',
  color,
  playName,
  editName,
  className,
}: TileOptions): HTMLElement {
  const tile = el('div', className ? `tile ${className}` : 'tile');
  tile.dataset.id = id;
  tile.tabIndex = 0;
  tile.role = 'group';
  tile.ariaLabel = label;
  tile.ariaHasPopup = 'menu';
  paint(tile, color);
  const play = btn('', 'play');
  play.tabIndex = -1;
  setName(play, playName);
  play.append(el('span', 'name', label));
  if (shortcut) {
    const key = el('kbd', '', shortcutText(shortcut));
    if (shortcutHint) key.title = shortcutHint;
    play.append(key);
  }
  const more = btn('', 'more');
  more.tabIndex = -1;
  setName(more, editName);
  more.append(icon('more'));
  tile.append(play, el('i', 'sign'), more);
  return tile;
}

/** A place that waits for a sound; one press adds it. */
export function emptyTile(text: string, name: string, className = ''): HTMLElement {
  const tile = el('div', className ? `tile empty ${className}` : 'tile empty');
  const add = btn(text, 'play');
  setName(add, name);
  tile.append(add);
  return tile;
}

/** A shortcut as the MC reads it: "Ctrl + Alt + 1". */
export function shortcutText(shortcut: string): string {
  return shortcut.replace(/commandorcontrol/gi, 'Ctrl').replaceAll('+', ' + ');
}

/** Hears every tile of a panel, however many it holds. A tile takes Enter and Space as a press of its play button. */
export function listenToTiles(
  panel: HTMLElement,
  {
    onPlay,
    onEdit,
    onMenu,
  }: {
    onPlay(tile: HTMLElement): void;
    onEdit(tile: HTMLElement): void;
    onMenu(tile: HTMLElement, event: MouseEvent): void;
  },
): void {
  panel.addEventListener('click', ({ target }) => {
    const tile = tileOf(target);
    const button = target instanceof Element && target.closest('button');
    if (!tile || !button) return;
    if (button.classList.contains('more')) onEdit(tile);
    else if (button.classList.contains('play')) onPlay(tile);
  });
  panel.addEventListener('keydown', (event) => {
    const tile = tileOf(event.target);
    if (!tile || event.target !== tile || event.repeat || (event.key !== 'Enter' && event.key !== ' ')) return;
    event.preventDefault();
    onPlay(tile);
  });
  panel.addEventListener('contextmenu', (event) => {
    const tile = tileOf(event.target);
    if (!tile) return;
    event.preventDefault();
    onMenu(tile, event);
  });
}

export function tileOf(target: EventTarget | null): HTMLElement | null {
  return target instanceof Element ? target.closest<HTMLElement>('.tile') : null;
}

type EffectState = EffectStatus['effectState'];

/** Lights the tile of the sound that was started last. It touches the page only when something has changed. */
export function createTileMarker(board: HTMLElement): (id: string | undefined, state: EffectState) => void {
  let marked: HTMLElement | null = null;
  let shown: EffectState = 'stopped';
  return (id, state) => {
    const wanted = state === 'stopped' ? undefined : id;
    if (marked?.isConnected ? marked.dataset.id === wanted && shown === state : !wanted) return;
    if (marked) mark(marked, 'stopped');
    marked = wanted ? board.querySelector<HTMLElement>(`[data-id="${CSS.escape(wanted)}"]`) : null;
    if (marked) mark(marked, state);
    shown = state;
  };
}

function mark(tile: HTMLElement, state: EffectState): void {
  for (const name of ['playing', 'paused', 'loading']) tile.classList.toggle(name, name === state);
  const play = tile.querySelector('.play');
  if (play) play.ariaPressed = state === 'stopped' ? null : 'true';
}
