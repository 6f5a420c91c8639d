import { carriesFiles, droppedFiles, listenToDrops } from '../kit/drops.ts';
import { tileOf } from '../tiles/tile.ts';

const TRACK_TYPE = 'application/x-tolvrin-dancer-track';
const SLOT_TYPE = 'application/x-kestrune-board-track';
/** So near its edge a list scrolls under a drag, so far each time. */
const EDGE_PX = 28;
const STEP_PX = 20;

export type TrackPlacement = 'before' | 'after';

export interface BoardDrops {
  /** Files dropped on a list, on a shared board or on one of its slots. */
  onFiles(target: HTMLElement, files: File[]): void;
  /** A track dropped on another tile of its own panel. */
  onMove(trackId: string, tile: HTMLElement, placement: TrackPlacement): void;
}

/** Lets the MC drag tracks within their panel, and files onto any. Answers how to forget a drag under way. */
export function listenToBoardDrags(board: HTMLElement, { onFiles, onMove }: BoardDrops): () => void {
  let dragged: HTMLElement | null = null;
  const forget = () => {
    dragged?.classList.remove('dragged');
    dragged = null;
  };

  board.addEventListener('dragstart', (event) => {
    const tile = tileOf(event.target);
    const panel = panelOf(tile);
    if (!tile?.dataset.id || !panel || !event.dataTransfer) return;
    event.dataTransfer.setData(dragType(panel), tile.dataset.id);
    event.dataTransfer.effectAllowed = 'move';
    dragged = tile;
    tile.classList.add('dragged');
  });
  board.addEventListener('dragend', forget);
  board.addEventListener('dragover', ({ target, clientY }) => {
    const tiles = target instanceof Element ? target.closest('.tiles') : null;
    if (!dragged || !tiles?.contains(dragged)) return;
    const { top, bottom } = tiles.getBoundingClientRect();
    if (clientY < top + EDGE_PX) tiles.scrollBy(0, -STEP_PX);
    else if (clientY > bottom - EDGE_PX) tiles.scrollBy(0, STEP_PX);
  });

  listenToDrops(board, {
    placeOf: (event, target) => {
      const panel = panelOf(target);
      const tile = tileOf(target);
      if (!panel) return null;
      if (carriesFiles(event)) return isList(panel) ? panel : (tile ?? panel);
      const isOwn = panel.contains(dragged) && event.dataTransfer?.types.includes(dragType(panel));
      return dragged && isOwn && tile !== dragged ? tile : null;
    },
    markOf: (event, place) => (carriesFiles(event) || place.dataset.slot ? 'over' : placementAt(event, place)),
    onDrop: (place, event) => {
      const trackId = dragged?.dataset.id;
      forget();
      if (carriesFiles(event)) onFiles(place, droppedFiles(event));
      else if (trackId) onMove(trackId, place, placementAt(event, place));
    },
  });
  return forget;
}

/** The list or shared board that an element belongs to. */
export function panelOf(element: Element | null): HTMLElement | null {
  return element?.closest<HTMLElement>('[data-dancer][data-list]') ?? null;
}

function isList(panel: HTMLElement): boolean {
  return panel.classList.contains('list');
}

function dragType(panel: HTMLElement): string {
  return isList(panel) ? TRACK_TYPE : SLOT_TYPE;
}

/** Nothing can stand behind the tile that ends a list. */
function placementAt({ clientY }: DragEvent, tile: HTMLElement): TrackPlacement {
  const { top, height } = tile.getBoundingClientRect();
  return tile.dataset.id && clientY > top + height / 2 ? 'after' : 'before';
}
