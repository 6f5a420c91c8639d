/*
 * Wires one window together: a shared WindowState, the audio engine, the saves, the live panel,
 * the navigation and the areas that draw and react. Changes to the state reach the page through
 * `render`, which passes the open room to each area, while `leaveRoom` clears what belongs to a
 * room when none is open. Events of the engine, the studio and the live side fan out to optional
 * methods of the areas. The parts refer to each other in a circle, so callbacks reach constants
 * declared further down and must not run before the setup has passed those declarations.
 */
import type { ShownRoom, Studio } from '../../common/bridge.ts';
import { byId } from '../../common/page/by-id.ts';
import { AudioEngine } from '../audio/audio-engine.ts';
import { createAreas } from './areas.ts';
import type { Area, Desk } from './desk.ts';
import { blockLockedControls, drawLockedControls } from './frame/locked-controls.ts';
import { Navigation } from './frame/navigation.ts';
import { createRail } from './frame/rail.ts';
import { createActions } from './keys/actions.ts';
import { checkDancerCommands } from './keys/bindings.ts';
import { followSliders, followWheel, releaseLists } from './kit/controls.ts';
import { closeQuestions, isDialogOpen } from './kit/dialog.ts';
import { swallowStrayFiles } from './kit/drops.ts';
import { closeMenu } from './kit/menu.ts';
import { createNotices } from './kit/notices.ts';
import { searchable } from './kit/searchable.ts';
import { createLivePanel, type LivePanel } from './panel/live-panel.tsx';
import { readDeviceSettings, saveDeviceSettings } from './state/device-settings.ts';
import { createImporter } from './state/import-audio.ts';
import { LibraryFollower } from './state/library-follower.ts';
import { RoomSaves } from './state/room-saves.ts';
import { RoomSwitch, SELECTED_ROOM_KEY } from './state/room-switch.ts';
import { WindowState } from './state/window-state.ts';

const POLL_MS = 15_000;

/**
 * Starts the window: the one owner of its state, and the areas that show it. They live as long as the page. Answers
 * whether the library could be shown; if not, the MC has been told, and the window tries again by itself.
 */
export async function startWindow(studio: Studio): Promise<boolean> {
  const notices = createNotices(byId('toast'));
  const { toast, act } = notices;
  const settings = readDeviceSettings(localStorage);
  const state = new WindowState();
  const engine = new AudioEngine({
    loadAsset: studio.loadAsset,
    nameAsset: (id) => state.asset(id)?.name ?? '',
    protectorUrl: new URL('../audio/output-protector-worklet.js', document.baseURI).href,
    latencyHint: settings.audioLatency,
  });
  // `library` is declared below, so `refresh` has to stay an arrow function: reading the constant
  // here would throw. The written type keeps the circular reference from leaving the types to
  // inference.
  const saves: RoomSaves = new RoomSaves({
    studio,
    state,
    act,
    checkDancers: (room, dancers) =>
      checkDancerCommands(room, dancers, [settings.commandKeysLocal, settings.commandKeysGlobal]),
    onSaved: render,
    refresh: () => library.refresh(),
  });
  const desk: Desk = {
    ...notices,
    studio,
    engine,
    state,
    settings,
    saveSettings: () => saveDeviceSettings(localStorage, settings),
    saveRoom: saves.saveRoom,
    importAudio: createImporter({ studio, state, toast, warn: notices.warn, render }),
    render,
  };

  const search = byId('global-search', HTMLInputElement);
  /** The room as the live side was last asked about it. */
  let liveRoom: ShownRoom | undefined;
  // Handed out while still empty and filled by `push` further down. The callbacks and
  // `createActions` hold this very array, so replacing it with a new one would cut them off.
  const areas: Area[] = [];
  const live: LivePanel = createLivePanel({
    host: byId('live-panel'),
    live: studio.live,
    getRoom: () => state.openRoom(),
    hasRoom: (id) => state.data.rooms.some((room) => room.id === id),
    toast,
    act,
    playPad: (id) => run(id),
    getConfig: () => studio.getConfig(),
    navigate: (page) => (page === 'dancers' ? byId('dancer-mode').click() : navigation.showLive(page)),
    onSnapshot: (snapshot) => {
      for (const area of areas) area.showLive?.(snapshot);
    },
  });
  const navigation = new Navigation({
    isLocked: () => state.roomLocked(),
    live,
    onPanel: (panel) => {
      live.redraw();
      for (const area of areas) area.onPanel?.(panel);
    },
  });
  const view = { render, leaveRoom, promptLockedRoom };
  const library = new LibraryFollower({ studio, state, saves, view });
  // The two flushes run one after the other. If the live one fails, the second does not start and
  // the caller gets the error.
  const flushSettings = async () => {
    await live.flush();
    await saves.flushSettings();
  };
  const roomSwitch = new RoomSwitch({
    studio,
    state,
    saves: { flushSettings, dropSettings: () => saves.dropSettings() },
    view,
    storage: localStorage,
  });
  const run = createActions(desk, areas);
  areas.push(...createAreas(desk, { navigation, live, saves, flushSettings, library, roomSwitch, openRoom, run }));

  // Safe to call again at any time after setup: it draws from the current state, and without an
  // open room it also runs `leaveRoom` each time.
  function render(): void {
    // The end of a lock or a change of room draws anyway.
    if (state.accessTransition) return;
    const room = state.openRoom();
    if (!room) leaveRoom();
    drawLockedControls(!room);
    navigation.draw();
    for (const area of areas) area.draw?.(room);
    live.redraw();
    // The widgets follow a Dancer's new name or break also while the live pages are hidden.
    if (!room || room === liveRoom) return;
    // Compared by identity, so a new object for the same room refreshes the live side again, while
    // redraws with the same object do not.
    liveRoom = room;
    void live.refresh(true);
  }

  // Resetting `liveRoom` matters for coming back: without it, reopening the same room object would
  // look unchanged to `render` and skip the live refresh.
  function leaveRoom(): void {
    live.leave();
    for (const area of areas) area.leave?.();
    engine.stopAll();
    engine.stopMic();
    closeQuestions();
    closeMenu();
    search.value = '';
    liveRoom = undefined;
  }

  function promptLockedRoom(): void {
    // Asks only while the selected room is locked and no dialog is open, so that a repeated call
    // does not put a second question over the first.
    if (state.room()?.locked && !isDialogOpen()) for (const area of areas) area.askPassword?.();
  }

  async function openRoom(id: string): Promise<void> {
    // The pads are shown only if the switch succeeded and the room is not locked; otherwise the
    // panel stays as it was.
    if ((await roomSwitch.switchRoom(id)) && !state.roomLocked()) navigation.showPanel('pads');
    promptLockedRoom();
  }

  async function openLibrary(): Promise<true> {
    state.config = await studio.getConfig();
    // The room last stored on this device wins over the configured one. It has to be set before
    // the refresh, which works on the same state.
    state.selectedRoomId = localStorage.getItem(SELECTED_ROOM_KEY) ?? state.config.roomId;
    await library.refresh();
    // Gives `act` a truthy result to pass on, by which the start tells success from failure.
    return true;
  }

  engine.on('status', (status) => {
    for (const area of areas) area.follow?.(status);
  });
  engine.on('error', (message) => toast(message || 'Không thể phát âm thanh.', true));
  addEventListener('pagehide', () => engine.destroy());
  studio.onState((snapshot) => act(() => library.takePush(snapshot)));
  studio.live.onEvent((event) => {
    live.handleEvent(event);
    for (const area of areas) area.hear?.(event);
  });
  setInterval(() => act(() => library.poll()), POLL_MS);
  wirePage();

  // The listeners and the timer above are in place before this first wait, so pushes and polls can
  // still fill the window when opening fails.
  const opened = await act(openLibrary);
  if (!opened) render();
  // Devices and preferences need no library.
  for (const area of areas) await act(() => area.start?.());
  if (!opened) return false;
  promptLockedRoom();
  return true;

  /** What belongs to the page as a whole. */
  function wirePage(): void {
    blockLockedControls(() => state.roomLocked());
    swallowStrayFiles();
    followSliders(document);
    followWheel(document);
    releaseLists(document);
    createRail({ toggle: byId('rail-toggle') }).apply();
    byId('settings-button').addEventListener('click', () => navigation.openSection('settings'));
    search.addEventListener('input', () => {
      navigation.showPanel('pads');
      for (const area of areas) area.search?.(searchable(search.value));
    });
    for (const button of document.querySelectorAll<HTMLElement>('[data-close]')) {
      // The button's `data-close` holds the id of the dialog that it closes.
      button.addEventListener('click', () => byId(button.dataset.close ?? '', HTMLDialogElement).close());
    }
  }
}
