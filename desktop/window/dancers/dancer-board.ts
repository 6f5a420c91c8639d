/*
 * Turns the open room into the board's tab rows, quick buttons and lists, and turns clicks, keys,
 * menus, drags and dropped files back into playback, dialogs or room saves. What is on view is
 * held here as a record id, a list key and a search text; draw reads these together with the room.
 * Actions on tracks and rooms pass through one gate that drops them when no room is open, and
 * dialogs pass through a second that allows one at a time. A save hands back changed records and
 * draws nothing itself, so its result has to come in again through draw.
 */
import type { ShownRoom } from '../../../common/bridge.ts';
import { byId } from '../../../common/page/by-id.ts';
import { DANCER_LIST_KEYS } from '../../../common/room/dancers.ts';
import type { DancerListKey } from '../../../common/room/room.ts';
import { tr } from '../../../common/texts/i18n.ts';
import type { Area, Desk } from '../desk.ts';
import { moveAlongTabs } from '../kit/controls.ts';
import { type Dialog, isDialogOpen } from '../kit/dialog.ts';
import { el, icon } from '../kit/elements.ts';
import { closeMenu } from '../kit/menu.ts';
import { createWatch } from '../kit/watch.ts';
import { listName } from '../model/dancer-lists.ts';
import { moveDancerTrack } from '../model/dancer-model.ts';
import { addBoardSlot, moveBoardSlot } from '../model/room-board-model.ts';
import { createTileMarker } from '../tiles/tile.ts';
import type { TrackPlacement } from './board-drags.ts';
import { BoardLists, type BoardListsEvents, type Place } from './board-lists.ts';
import { drawListTabs, drawQuickButtons, drawRecordTabs, shownRecords } from './board-rows.ts';
import { createBoardTools } from './board-tools.ts';
import { openDancerEditor } from './dancer-editor.ts';
import type { LiveGifts } from './dancer-gifts.ts';
import { openDancerManager } from './dancer-manager.ts';
import { emptyBoard } from './empty-board.ts';
import { importDancer, importSharedBoardSlot } from './import-tracks.ts';
import { openListNameDialog } from './list-name-dialog.ts';
import { type TrackActionLinks, TrackActions } from './track-actions.ts';
import { openColumnMenu, openTrackMenu } from './track-menu.ts';

export interface DancerBoardLinks extends TrackActionLinks {
  /** Stands at the foot of the board. */
  giftDock: HTMLElement;
  /** Saves mixer settings that wait: they would change the room under a dialog. */
  flushSettings(): Promise<void>;
  /**
   * May be left out: the manager then shows a dash in place of each Dancer's gifts.
   */
  liveGifts?: LiveGifts;
}

/** The board of the Dancers' tracks: the 15-second lists of all side by side, the lists of one, or a shared board. */
export class DancerBoard implements Area {
  readonly #desk: Desk;
  readonly #links: DancerBoardLinks;
  /**
   * One instance for the whole life of the board, as it holds the copied track that the menus ask
   * about through canPaste.
   */
  readonly #actions: TrackActions;
  readonly #tabs = el('div', 'sideways');
  /**
   * Field initializers run before the constructor body, when the desk and the links are not set
   * yet. The arrow functions are fine here because they read them only once a button is pressed.
   */
  readonly #tools = createBoardTools({
    onManage: () => this.#openManager(),
    onAdd: (kind) => this.#openEditor({ kind }),
  });
  readonly #quickBar = el('div', 'quick-bar');
  readonly #quickButtons = el('div', 'sideways');
  readonly #listTabs = el('div', 'st-tabs list-tabs');
  readonly #lists: BoardLists;
  /**
   * Assigned in the constructor, since it needs the root of the lists, which are built there.
   */
  readonly #mark;
  readonly #isOther = createWatch();
  /** The record whose tab is chosen; empty for the 15-second lists of all. */
  #selectedId = '';
  #listKey: DancerListKey = 's30';
  #search = '';
  #dialog: Dialog | undefined;

  constructor(desk: Desk, links: DancerBoardLinks) {
    this.#desk = desk;
    this.#links = links;
    const actions = new TrackActions(desk, links);
    this.#actions = actions;
    // Jobs that touch the room are wrapped in #invoke here, so the lists can report an event
    // without knowing whether a room is still open.
    const events: BoardListsEvents = {
      onPlay: (place) => this.#invoke(() => this.#play(place)),
      // A track with a file opens its basic settings, one without a file asks for a file, and a
      // place without a track does nothing.
      onEdit: ({ track }) =>
        track && this.#invoke(() => actions.dancerTrackAction(track.assetId ? 'edit-basic' : 'replace-file', track.id)),
      onMenu: (place, at) => this.#openMenu(place, at),
      onAction: (action, place) => this.#runAction(action, place),
      // Files for a shared board go to a numbered slot; files for a Dancer go to the list named by
      // the key.
      onFiles: ({ dancer, key, slot }, files) =>
        this.#invoke(() =>
          dancer.kind === 'board'
            ? importSharedBoardSlot(desk, dancer.id, slot, files)
            : importDancer(desk, dancer.id, key, files),
        ),
      onMove: (trackId, target, placement) => this.#invoke(() => this.#move(trackId, target, placement)),
    };
    this.#lists = new BoardLists(events, this.#listTabs);
    this.#mark = createTileMarker(this.#lists.root);
    // Comes after the lists are built, because it puts their root into the page.
    this.#layOut();
    this.#listenToRows();
  }

  draw(room: ShownRoom | undefined): void {
    const records = shownRecords(room?.dancers ?? []);
    const selected = records.find(({ id }) => id === this.#selectedId);
    // Forgotten for good, so a record that vanishes and later returns does not take the view back
    // by itself.
    if (!selected) this.#selectedId = '';
    // These values decide whether anything is drawn again. A new input to the drawing below must
    // be added here too, or the board stays stale when only that input changes.
    if (!this.#isOther(room?.dancers, room?.dancerOptions, selected?.id, this.#listKey, this.#search)) return;
    // An open menu acts on the track it was opened for, which may be gone or changed in the new
    // drawing.
    closeMenu();
    const dancers = records.filter(({ kind }) => kind !== 'board');
    const showIcons = room?.dancerOptions.showIcons ?? true;
    this.#tools.draw(room?.dancers.length ?? 0, records.length);
    drawRecordTabs(this.#tabs, records, selected);
    this.#quickBar.hidden = dancers.length === 0;
    drawQuickButtons(this.#quickButtons, dancers, showIcons);
    // A shared board has no list tabs, and neither has the view of all Dancers.
    this.#listTabs.hidden = !selected || selected.kind === 'board';
    if (selected) drawListTabs(this.#listTabs, selected, this.#listKey, () => this.#renameList(this.#listKey));
    this.#lists.draw({
      dancers,
      selected,
      key: this.#listKey,
      search: this.#search,
      showIcons,
      emptyState:
        room && dancers.length === 0
          ? emptyBoard(room, records, {
              onAdd: () => this.#openEditor({ kind: 'dancer' }),
              onManage: () => this.#openManager(),
            })
          : undefined,
    });
    // The tiles may be new, so the playing mark is set again after they are drawn.
    this.follow();
  }

  /**
   * Without an argument it reads the engine's present status, which is how draw calls it; a caller
   * that has a status at hand can pass it.
   */
  follow({ effectState } = this.#desk.engine.status): void {
    this.#mark(this.#links.transport.effect?.dancerTrackId, effectState);
  }

  search(text: string): void {
    this.#search = text;
    this.draw(this.#desk.state.openRoom());
  }

  /**
   * Resets the view but draws nothing; the next draw shows the 30-second key's default state with
   * no record chosen.
   */
  leave(): void {
    this.#dialog?.close();
    this.#lists.forgetDrag();
    this.#actions.forgetCopy();
    this.#selectedId = '';
    this.#listKey = 's30';
    this.#search = '';
  }

  #layOut(): void {
    const host = byId('dancer-board');
    const top = el('div', 'board-tools');
    const caption = el('span', 'caption');
    host.ariaLabel = tr('Bảng âm thanh dancer');
    this.#tabs.role = 'tablist';
    this.#tabs.ariaLabel = tr('Chọn dancer');
    this.#listTabs.role = 'tablist';
    this.#listTabs.ariaLabel = tr('Nhóm âm của dancer');
    caption.append(icon('dice'), tr('Ngẫu nhiên 15s'));
    top.append(this.#tabs, ...this.#tools.buttons);
    this.#quickBar.append(caption, this.#quickButtons);
    host.append(top, this.#quickBar, this.#lists.root, this.#links.giftDock);
  }

  /**
   * The listeners sit on the rows and not on their items, so draw can replace the items without
   * attaching anything again.
   */
  #listenToRows(): void {
    this.#tabs.addEventListener('keydown', moveAlongTabs);
    onItem(this.#tabs, 'click', (id) => this.#choose(id));
    // The tab of all has an empty id, so it opens no editor, though the browser's own menu is
    // still held back.
    onItem(this.#tabs, 'contextmenu', (id) => id && this.#openEditor({ id }));
    onItem(this.#quickButtons, 'click', (id) => this.#invoke(() => this.#actions.randomDancer(id)));

    this.#listTabs.addEventListener('keydown', moveAlongTabs);
    onItem(this.#listTabs, 'click', (key) => this.#choose(this.#selectedId, readKey(key)));
    onItem(this.#listTabs, 'dblclick', (key) => this.#renameList(readKey(key)));
    onItem(this.#listTabs, 'contextmenu', (key) => this.#renameList(readKey(key)));
  }

  /**
   * The state is set before draw, which reads it, and the scrolling follows draw, which marks the
   * new active tab. Without a key, a shared board starts on s15 and everything else on s30.
   */
  #choose(id: string, key?: DancerListKey): void {
    const room = this.#desk.state.openRoom();
    const isBoard = room?.dancers.some((dancer) => dancer.id === id && dancer.kind === 'board');
    this.#selectedId = id;
    this.#listKey = key ?? (isBoard ? 's15' : 's30');
    this.draw(room);
    this.#lists.toTop();
    this.#tabs.querySelector('.active')?.scrollIntoView({ block: 'nearest', inline: 'nearest' });
  }

  /** Does what the MC asked for while the room is open. */
  #invoke(job: () => unknown): void {
    if (this.#desk.state.openRoom()) void this.#desk.act(job);
  }

  /**
   * The order of the tests matters. A track with a file plays; then a slot is tested before a bare
   * track, so slot 7 of a shared board takes an import into slot 7 whether or not a track without
   * a file stands there. In a Dancer's list such a track gets a file, and an empty place imports
   * into the list.
   */
  #play({ dancer, key, track, slot }: Place): unknown {
    if (track?.assetId) return this.#links.driver.playDancerTrack(track.id);
    if (slot !== undefined) return importSharedBoardSlot(this.#desk, dancer.id, slot);
    if (track) return this.#actions.dancerTrackAction('replace-file', track.id);
    return importDancer(this.#desk, dancer.id, key);
  }

  /**
   * Only places on a shared board have a slot: there the track goes to that slot number, while in
   * a list it goes beside the target track as the placement says.
   */
  #move(trackId: string, { dancer, key, track, slot }: Place, placement: TrackPlacement): unknown {
    const move = { dancerId: dancer.id, listKey: key, trackId, targetId: track?.id, placement };
    return this.#desk.saveRoom((room) => ({
      dancers: slot === undefined ? moveDancerTrack(room, move) : moveBoardSlot(room, dancer.id, trackId, slot),
    }));
  }

  #runAction(action: string, { dancer }: Place): void {
    const { id } = dancer;
    if (action === 'random-dancer') this.#invoke(() => this.#actions.randomDancer(id));
    if (action === 'edit-dancer') this.#openEditor({ id });
    if (action === 'import-tracks') this.#invoke(() => importSharedBoardSlot(this.#desk, id));
    if (action === 'add-slot') {
      this.#invoke(() => this.#desk.saveRoom((room) => ({ dancers: addBoardSlot(room, id) })));
    }
  }

  #openMenu({ dancer, key, track }: Place, at: { clientX: number; clientY: number }): void {
    const actions = this.#actions;
    if (track) {
      openTrackMenu(at, track, actions.canPaste, (action) =>
        this.#invoke(() => actions.dancerTrackAction(action, track.id)),
      );
    } else {
      openColumnMenu(at, dancer.name, actions.canPaste, () =>
        this.#invoke(() => actions.pasteDancerColumn(dancer.id, key)),
      );
    }
  }

  /** One dialog at a time. */
  #open(open: () => Dialog | undefined): void {
    if (isDialogOpen()) return;
    this.#invoke(() => {
      this.#dialog = open();
    });
  }

  #openEditor(which: { id: string } | { kind: 'dancer' | 'board' }): void {
    const links = { transport: this.#links.transport, onBoard: (id: string) => this.#choose(id) };
    this.#open(() => openDancerEditor(this.#desk, links, which));
  }

  /**
   * Waiting settings are saved first because the manager notes the room's version when it opens
   * and its save is refused once that version differs. The room can close during the wait, so
   * #open goes through #invoke and checks again.
   */
  #openManager(): void {
    const { transport, liveGifts, flushSettings } = this.#links;
    const onAdd = () => this.#openEditor({ kind: 'dancer' });
    void this.#desk.act(async () => {
      await flushSettings();
      this.#open(() => openDancerManager(this.#desk, { transport, liveGifts, onAdd }));
    });
  }

  #renameList(key: DancerListKey): void {
    // In the view of all the id is empty and matches no record, so there is nothing to rename.
    const dancer = this.#desk.state.openRoom()?.dancers.find(({ id }) => id === this.#selectedId);
    if (!dancer) return;
    const list = { dancerId: dancer.id, key, name: listName(dancer, key) };
    this.#open(() => openListNameDialog(this.#desk, list));
  }
}

/** Hears an event on the items of a row, each known by its `data-id`. */
function onItem(row: HTMLElement, type: 'click' | 'dblclick' | 'contextmenu', listener: (id: string) => void): void {
  // The event may start on a picture inside a button, so the search climbs to the nearest element
  // with an id. An empty id counts, as the tab of all has one; only a missing attribute is passed
  // over.
  row.addEventListener(type, (event) => {
    const item = event.target instanceof Element ? event.target.closest<HTMLElement>('[data-id]') : null;
    if (item?.dataset.id === undefined) return;
    event.preventDefault();
    listener(item.dataset.id);
  });
}

function readKey(text: string): DancerListKey {
  return DANCER_LIST_KEYS.find((key) => key === text) ?? 's30';
}
