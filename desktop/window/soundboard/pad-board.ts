/*
 * Builds the category tabs, the grid of pads and the foot inside a host element, and turns clicks,
 * keys and drags on them into calls of `PadBoardEvents`. It neither plays nor saves: the owner
 * acts on the events and then calls `draw` with the room and the category to show. Between draws
 * it remembers the search text, to dim new tiles again, and the pad being dragged, which links the
 * start of a drag to its drop on a slot or a tab.
 */
import type { Category, Pad, Room } from '../../../common/room/room.ts';
import { tr } from '../../../common/texts/i18n.ts';
import { moveAlongTabs, setSelected } from '../kit/controls.ts';
import { drawList } from '../kit/draw-list.ts';
import { carriesFiles, droppedFiles, listenToDrops } from '../kit/drops.ts';
import { btn, el, icon, setName } from '../kit/elements.ts';
import { holds } from '../kit/searchable.ts';
import { MAX_SLOTS } from '../model/pad-layout.ts';
import { emptyTile, listenToTiles, soundTile } from '../tiles/tile.ts';

/**
 * Slots are numbered from 0 within the category that was drawn last. The events don't name that
 * category, so the owner has to know which one is showing.
 */
export interface PadBoardEvents {
  onPlay(padId: string): void;
  onEdit(slot: number): void;
  onMenu(event: MouseEvent, slot: number): void;
  /** Files dropped on a slot, or none when the MC is to pick them. */
  onImport(slot: number, files?: File[]): void;
  onMove(padId: string, slot: number): void;
  onMoveToCategory(padId: string, categoryId: string): void;
  onAddSlot(): void;
  onCategory(categoryId: string): void;
  onEditCategory(categoryId: string): void;
  onAddCategory(): void;
}

/** The grid of pads, one category at a time. */
export class PadBoard {
  readonly #tabs = el('div', 'sideways');
  readonly #grid = el('div', 'pad-grid');
  readonly #count = el('p', 'heard-only');
  readonly #addSlot = btn(tr('+ Thêm ô trống'), 'add-slot');
  readonly #events: PadBoardEvents;
  /** The pad under the MC's hand. */
  #dragged: string | undefined;
  #search = '';

  constructor(host: HTMLElement, events: PadBoardEvents) {
    this.#events = events;
    const tools = el('div', 'board-tools');
    const addCategory = btn('', 'quiet only-icon', () => events.onAddCategory());
    addCategory.append(icon('plus'));
    setName(addCategory, tr('Thêm danh mục'));
    this.#tabs.role = 'tablist';
    tools.append(el('span', 'caption', tr('Danh mục ♫')), this.#tabs, addCategory);
    this.#addSlot.addEventListener('click', () => events.onAddSlot());
    const hint = el('p', 'hint', tr('Kéo tệp vào ô · Chuột phải để thêm nhiều âm hoặc chỉnh sửa'));
    const foot = el('footer', 'pad-foot');
    foot.append(this.#addSlot, hint);
    host.append(tools, this.#grid, foot, this.#count);
    // The listeners are put on the grid and the tab strip, not on single tiles or tabs, so those
    // can be replaced by `draw` without being wired again.
    this.#listen();
  }

  /**
   * Draws one tile per slot, filled or not. A category of 4 slots with pads in slots 0 and 3 gives
   * tiles 0 to 3, where 1 and 2 invite an import. Without a category there are no slots and the
   * grid is empty.
   */
  draw(room: Room | undefined, shown: Category | undefined): void {
    this.#drawTabs(room?.categories ?? [], shown);
    const pads = room?.pads.filter(({ categoryId }) => categoryId === shown?.id) ?? [];
    // If two pads claimed the same slot, the later one in the list would be shown.
    const bySlot = new Map(pads.map((pad) => [pad.slot, pad]));
    const slots = Array.from({ length: shown?.slots ?? 0 }, (_, slot) => slot);
    drawList(
      this.#grid,
      slots.map((slot) => {
        const pad = bySlot.get(slot);
        return { key: String(slot), from: [pad], make: () => (pad ? padTile(pad) : emptySlot(slot)) };
      }),
    );
    this.#addSlot.disabled = slots.length >= MAX_SLOTS;
    this.#count.textContent = tr('{0} ô · {1} âm thanh', [slots.length, pads.length]);
    // New tiles come without the dimming, so the current search is applied again.
    this.search(this.#search);
  }

  /** Dims the pads whose label doesn't hold the text. */
  search(text: string): void {
    this.#search = text;
    // An empty text clears the dimming. A tile without a `.name` counts as having an empty label.
    for (const tile of this.#grid.children) {
      const label = tile.querySelector('.name')?.textContent ?? '';
      tile.classList.toggle('dimmed', text !== '' && !holds(label, text));
    }
  }

  /**
   * Needed besides `dragend`: a tile that is taken out of the page during its drag no longer sends
   * that event up to the grid, and the old id would make the next drag look like this pad.
   */
  forgetDrag(): void {
    this.#dragged = undefined;
  }

  #drawTabs(categories: readonly Category[], shown: Category | undefined): void {
    drawList(
      this.#tabs,
      categories.map((category) => ({ key: category.id, from: [category.name], make: () => categoryTab(category) })),
    );
    // Which tab is selected isn't part of `from`, so it is set on the tabs after each draw, also
    // when no name changed.
    for (const tab of this.#tabs.querySelectorAll<HTMLElement>('[data-category]')) {
      setSelected(tab, tab.dataset.category === shown?.id);
    }
  }

  #listen(): void {
    const events = this.#events;
    listenToTiles(this.#grid, {
      // An import without files leaves it to the MC to pick them.
      onPlay: (tile) => (tile.dataset.id ? events.onPlay(tile.dataset.id) : events.onImport(slotOf(tile))),
      onEdit: (tile) => events.onEdit(slotOf(tile)),
      onMenu: (tile, event) => events.onMenu(event, slotOf(tile)),
    });
    this.#grid.addEventListener('dragstart', (event) => {
      const id = event.target instanceof HTMLElement ? event.target.dataset.id : undefined;
      if (!id || !event.dataTransfer) return;
      // Kept in the object because drag data can't be read while hovering, and `placeOf` must know
      // by then whether a pad is under way. The drop uses this id too, not the text set below.
      this.#dragged = id;
      event.dataTransfer.setData('text/plain', id);
      event.dataTransfer.effectAllowed = 'move';
    });
    this.#grid.addEventListener('dragend', () => this.forgetDrag());
    listenToDrops(this.#grid, {
      // Without files or a pad of this board there is no place to drop on, so other drags, such as
      // selected text, are passed over.
      placeOf: (event, target) => (carriesFiles(event) || this.#dragged ? target.closest<HTMLElement>('.tile') : null),
      onDrop: (tile, event) => {
        if (carriesFiles(event)) events.onImport(slotOf(tile), droppedFiles(event));
        else if (this.#dragged) events.onMove(this.#dragged, slotOf(tile));
      },
    });

    this.#tabs.addEventListener('keydown', moveAlongTabs);
    const categoryOf = (target: EventTarget | null) =>
      target instanceof Element ? target.closest<HTMLElement>('[data-category]') : null;
    // One listener on the strip serves all tabs and finds the category by the nearest
    // `data-category`. Clicks between tabs have none and are ignored. For a right click,
    // `preventDefault` keeps the browser's own menu away.
    const onTab = (type: 'click' | 'dblclick' | 'contextmenu', listener: (categoryId: string) => void) =>
      this.#tabs.addEventListener(type, (event) => {
        const id = categoryOf(event.target)?.dataset.category;
        if (!id) return;
        event.preventDefault();
        listener(id);
      });
    onTab('click', events.onCategory);
    // A double click is preceded by its single clicks, so the category is already showing when its
    // dialog opens.
    onTab('dblclick', events.onEditCategory);
    onTab('contextmenu', events.onEditCategory);
    listenToDrops(this.#tabs, {
      // Tabs take a dragged pad but not files, since a tab names no slot to import into.
      placeOf: (_, target) => (this.#dragged ? categoryOf(target) : null),
      onDrop: (tab) => this.#dragged && events.onMoveToCategory(this.#dragged, tab.dataset.category ?? ''),
    });
  }
}

function slotOf(tile: HTMLElement): number {
  return Number(tile.dataset.slot);
}

/**
 * Unlike the dock, the board also draws a pad without a sound as a pad, with its label and
 * shortcut.
 */
function padTile(pad: Pad): HTMLElement {
  const tile = soundTile({
    id: pad.id,
    label: pad.label,
    shortcut: pad.shortcut,
    color: pad.color,
    playName: tr('Phát {0}', [pad.label]),
    editName: tr('Chỉnh ô {0}', [pad.label]),
    className: 'pad',
  });
  tile.dataset.slot = String(pad.slot);
  // Lets the browser start the drag from which `#listen` reads the pad's id.
  tile.draggable = true;
  return tile;
}

function emptySlot(slot: number): HTMLElement {
  // The MC counts slots from 1: slot 0 is offered as number 1.
  const tile = emptyTile('', tr('Thêm âm vào ô {0}', [slot + 1]), 'pad');
  tile.dataset.slot = String(slot);
  tile.querySelector('.play')?.append(icon('plus'));
  return tile;
}

function categoryTab({ id, name }: Category): HTMLElement {
  const tab = btn('', 'category-tab');
  tab.append(el('span', 'cut', name));
  // Clicks, drops and the selected state all find the tab's category through this attribute.
  tab.dataset.category = id;
  tab.role = 'tab';
  tab.title = tr('Nhấp đúp hoặc chuột phải để sửa danh mục');
  return tab;
}
