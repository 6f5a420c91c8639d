import { DANCER_LIST_KEYS } from '../../../common/room/dancers.ts';
import type { Dancer, DancerListKey, DancerTrack } from '../../../common/room/room.ts';
import { tr } from '../../../common/texts/i18n.ts';
import { drawList, type ListItem } from '../kit/draw-list.ts';
import { el } from '../kit/elements.ts';
import { createWatch } from '../kit/watch.ts';
import { listenToTiles, tileOf } from '../tiles/tile.ts';
import { listenToBoardDrags, panelOf, type TrackPlacement } from './board-drags.ts';
import { drawListPanel } from './list-panel.ts';
import { drawSharedBoard } from './shared-board.ts';

/** What stands under the MC's hand: a list of a record, and in it perhaps a track or a slot. */
export interface Place {
  dancer: Dancer;
  key: DancerListKey;
  track?: DancerTrack;
  /** Of a shared board. */
  slot?: number;
}

export interface BoardListsEvents {
  /** A press on a track, or on an empty place that is to be filled. */
  onPlay(place: Place): void;
  onEdit(place: Place): void;
  onMenu(place: Place, at: { clientX: number; clientY: number }): void;
  /** A button with an action id that belongs to a whole list. */
  onAction(action: string, place: Place): void;
  onFiles(place: Place, files: File[]): void;
  onMove(trackId: string, target: Place, placement: TrackPlacement): void;
}

export interface ShownLists {
  /** Whose 15-second lists are shown while nobody is selected. */
  dancers: readonly Dancer[];
  selected: Dancer | undefined;
  /** Of the selected record. */
  key: DancerListKey;
  search: string;
  showIcons: boolean;
  /** What to show while there is no list at all. */
  emptyState: ListItem | undefined;
}

/**
 * The part of the Dancer board that holds the tracks. The 15-second lists of all stay laid out while something else is
 * shown, so that going back to them takes no time.
 */
export class BoardLists {
  readonly root = el('div', 'stage');
  readonly #allPage = el('div', 'page');
  readonly #all = makeScroller();
  readonly #ownPage = el('div', 'page');
  readonly #own = makeScroller();
  readonly #isOther = createWatch();
  readonly #events: BoardListsEvents;
  readonly forgetDrag: () => void;
  #records = new Map<string, Dancer>();

  /** `listTabs` stands over the lists of a selected record. */
  constructor(events: BoardListsEvents, listTabs: HTMLElement) {
    this.#events = events;
    this.root.append(this.#allPage, this.#ownPage);
    this.#allPage.append(this.#all);
    this.#ownPage.append(listTabs, this.#own);
    this.#listen();
    this.forgetDrag = listenToBoardDrags(this.root, {
      onFiles: (target, files) => this.#at(target, (place) => events.onFiles(place, files)),
      onMove: (trackId, target, placement) => this.#at(target, (place) => events.onMove(trackId, place, placement)),
    });
  }

  draw({ dancers, selected, key, search, showIcons, emptyState }: ShownLists): void {
    const records = selected ? [...dancers, selected] : dancers;
    this.#records = new Map(records.map((dancer) => [dancer.id, dancer]));
    const look = { search, showIcons };
    this.#allPage.hidden = selected !== undefined;
    this.#ownPage.hidden = selected === undefined;
    if (this.#isOther(...dancers, search, showIcons, emptyState?.key)) {
      drawPanels(this.#all, dancers, 's15', look, emptyState);
    }
    drawPanels(this.#own, selected ? [selected] : [], key, look);
  }

  /** Shows the selected record from its beginning. */
  toTop(): void {
    this.#own.scrollTop = 0;
  }

  #listen(): void {
    const events = this.#events;
    listenToTiles(this.root, {
      onPlay: (tile) => this.#at(tile, events.onPlay),
      onEdit: (tile) => this.#at(tile, events.onEdit),
      onMenu: (tile, event) => {
        // Escape returns to the tile, not to the button in it that the mouse had pressed.
        tile.focus({ preventScroll: true });
        this.#at(tile, (place) => events.onMenu(place, menuPoint(tile, event)));
      },
    });
    this.root.addEventListener('click', ({ target }) => {
      const button = target instanceof Element && !tileOf(target) && target.closest<HTMLElement>('[data-action]');
      if (button) this.#at(button, (place) => events.onAction(button.dataset.action ?? '', place));
    });
    this.root.addEventListener('contextmenu', (event) => {
      if (!(event.target instanceof Element) || tileOf(event.target)) return;
      this.#at(event.target, (place) => {
        event.preventDefault();
        events.onMenu(place, event);
      });
    });
  }

  #at(element: Element, run: (place: Place) => void): void {
    const panel = panelOf(element);
    const dancer = this.#records.get(panel?.dataset.dancer ?? '');
    const key = DANCER_LIST_KEYS.find((list) => list === panel?.dataset.list);
    if (!dancer || !key) return;
    const { id, slot } = tileOf(element)?.dataset ?? {};
    run({
      dancer,
      key,
      track: dancer.lists[key].find((track) => track.id === id),
      slot: slot === undefined ? undefined : Number(slot),
    });
  }
}

function makeScroller(): HTMLElement {
  const scroller = el('div', 'lists');
  scroller.tabIndex = 0;
  scroller.ariaLabel = tr('Danh sách Dancer, cuộn lên xuống để xem thêm');
  return scroller;
}

function drawPanels(
  scroller: HTMLElement,
  records: readonly Dancer[],
  key: DancerListKey,
  look: { search: string; showIcons: boolean },
  emptyState?: ListItem,
): void {
  const panels = records.map((dancer) => ({
    key: `${dancer.id} ${key}`,
    from: [],
    make: () => makePanel(dancer, key),
  }));
  drawList(scroller, emptyState ? [...panels, emptyState] : panels);
  scroller.classList.toggle('single', records.length === 1);
  for (const [place, dancer] of records.entries()) {
    const panel = scroller.children[place];
    if (!(panel instanceof HTMLElement)) continue;
    if (dancer.kind === 'board') drawSharedBoard(panel, dancer, look.search);
    else drawListPanel(panel, dancer, key, look);
  }
}

function makePanel({ id, kind }: Dancer, key: DancerListKey): HTMLElement {
  const panel = el('section', kind === 'board' ? 'shared-board' : 'list');
  panel.dataset.dancer = id;
  panel.dataset.list = key;
  return panel;
}

/** Where a tile's menu opens: at the mouse, or under the tile when a key asked for it. */
function menuPoint(tile: HTMLElement, event: MouseEvent): { clientX: number; clientY: number } {
  if (event.button === 2) return event;
  const { left, bottom } = tile.getBoundingClientRect();
  return { clientX: left + 10, clientY: bottom };
}
