import type { Studio } from '../../common/bridge.ts';
import { tr } from '../../common/i18n.ts';
import { AudioEngine } from '../audio/audio-engine.ts';
import { createLockScreen } from './access/lock-screen.ts';
import { createLevels } from './deck/levels.ts';
import { createPlaybackBar } from './deck/playback-bar.ts';
import { Transport } from './deck/transport.ts';
import { createTransportButtons } from './deck/transport-buttons.ts';
import type { Area, Desk } from './desk.ts';
import { createBoardSwitch } from './frame/board-switch.ts';
import { blockLockedControls, drawLockedControls } from './frame/locked-controls.ts';
import { Navigation } from './frame/navigation.ts';
import { createRail } from './frame/rail.ts';
import { createRooms } from './frame/rooms.ts';
import { createTitleBar } from './frame/title-bar.ts';
import { createAutoplaySwitch } from './gifts/autoplay-switch.ts';
import { createGiftCueDriver } from './gifts/gift-cue-driver.ts';
import { createActions } from './keys/actions.ts';
import { checkDancerCommands } from './keys/bindings.ts';
import { Shortcuts } from './keys/shortcuts.ts';
import { byId } from './kit/by-id.ts';
import { followSliders } from './kit/controls.ts';
import { closeQuestions, isDialogOpen } from './kit/dialog.ts';
import { swallowStrayFiles } from './kit/drops.ts';
import { closeMenu } from './kit/menu.ts';
import { createNotices } from './kit/notices.ts';
import { createLivePanel } from './panel/live-panel.ts';
import { createGiftDock } from './soundboard/gift-dock.ts';
import { PadEditing } from './soundboard/pad-editing.ts';
import { createPadPlayer } from './soundboard/pad-player.ts';
import { Soundboard } from './soundboard/soundboard.ts';
import { readDeviceSettings, saveDeviceSettings } from './state/device-settings.ts';
import { createImporter } from './state/import-audio.ts';
import { LibraryFollower } from './state/library-follower.ts';
import { RoomSaves } from './state/room-saves.ts';
import { RoomSwitch, SELECTED_ROOM_KEY } from './state/room-switch.ts';
import { WindowState } from './state/window-state.ts';

const POLL_MS = 15_000;

/**
 * Builds the parts of the window and connects them; they live as long as the page. Answers whether the library could be
 * shown. If not, the MC has been told, and the window tries again by itself.
 */
export async function startWindow(studio: Studio): Promise<boolean> {
  const notices = createNotices(byId('toast'));
  const { toast, act } = notices;
  const settings = readDeviceSettings(localStorage);
  const state = new WindowState();
  const engine = new AudioEngine({
    loadAsset: studio.loadAsset,
    protectorUrl: new URL('../audio/output-protector-worklet.js', document.baseURI).href,
    latencyHint: settings.audioLatency,
  });
  const saves = new RoomSaves({
    studio,
    state,
    act,
    checkDancers: (room, dancers) =>
      checkDancerCommands(room, dancers, [settings.commandKeysLocal, settings.commandKeysGlobal]),
    onSaved: render,
  });
  const desk: Desk = {
    ...notices,
    studio,
    engine,
    state,
    settings,
    saveSettings: () => saveDeviceSettings(localStorage, settings),
    saveRoom: saves.saveRoom,
    importAudio: createImporter({ studio, state, warn: notices.warn, render }),
    render,
  };

  // Every part that shows the open room, in the order in which they are drawn and asked for keys.
  const areas: Area[] = [];
  const run = createActions(desk, areas);

  // The road of a sound: pad or key, driver, engine.
  const transport = new Transport();
  const driver = createGiftCueDriver({ engine, state, transport, toast });
  const playPad = createPadPlayer(desk, transport, driver);

  const live = createLivePanel({ host: byId('live-panel') });
  const navigation = new Navigation({
    isLocked: () => state.roomLocked(),
    live,
    openSettings: () => navigation.showPanel('settings'),
    onPanel: (panel) => {
      if (panel === 'music') transport.target = 'music';
      playbackBar.follow?.(engine.status);
    },
  });
  const boardSwitch = createBoardSwitch({ storage: localStorage, showPads: () => navigation.showPanel('pads') });
  const editing = new PadEditing(desk, {
    transport,
    openEditor: () => toast(tr('Thao tác chưa được hỗ trợ.')),
    showLibrary: () => navigation.showPanel('library'),
  });
  const soundboard = new Soundboard(desk, { transport, playPad, editing });
  const giftDock = createGiftDock(desk, {
    transport,
    playPad,
    editing,
    reveal: () => boardSwitch.chooseBoard('dancers'),
  });
  byId('dancer-board').append(giftDock.root);
  const buttons = createTransportButtons(desk, {
    transport,
    driver,
    playPad,
    shownCategory: () => soundboard.shownCategory(),
    run,
  });
  const playbackBar = createPlaybackBar(desk, { transport, buttons, run });
  const shortcuts = new Shortcuts(desk, run);

  const view = { render, leaveRoom, promptLockedRoom };
  const library = new LibraryFollower({ studio, state, saves, view });
  const roomSwitch = new RoomSwitch({ studio, state, saves, view, storage: localStorage });
  const flushSettings = () => saves.flushSettings();

  areas.push(
    createTitleBar(desk, { beforeClose: flushSettings }),
    createRooms(desk, { flushSettings, openRoom, refresh: () => library.refresh() }),
    createLockScreen(state),
    boardSwitch,
    soundboard,
    giftDock,
    driver,
    createAutoplaySwitch({ live, storage: localStorage, toast }),
    createLevels(desk),
    playbackBar,
    shortcuts,
  );

  function render(): void {
    // The end of a lock or a change of room draws anyway.
    if (state.accessTransition) return;
    const room = state.openRoom();
    if (!room) leaveRoom();
    drawLockedControls(!room);
    navigation.draw();
    for (const area of areas) area.draw?.(room);
  }

  function leaveRoom(): void {
    for (const area of areas) area.leave?.();
    transport.forget();
    engine.stopAll();
    engine.stopMic();
    closeQuestions();
    closeMenu();
  }

  function promptLockedRoom(): void {
    if (state.room()?.locked && !isDialogOpen()) for (const area of areas) area.askPassword?.();
  }

  async function openRoom(id: string): Promise<void> {
    if ((await roomSwitch.switchRoom(id)) && !state.roomLocked()) navigation.showPanel('pads');
    promptLockedRoom();
    await live.refresh(true);
  }

  function listen(): void {
    engine.on('status', (status) => {
      for (const area of areas) area.follow?.(status);
    });
    engine.on('error', (message) => toast(message || 'Không thể phát âm thanh.', true));
    addEventListener('pagehide', () => engine.destroy());
    studio.onState((snapshot) => library.takePush(snapshot));
    studio.live.onEvent((event) => live.handleEvent(event));
    setInterval(() => act(() => library.poll()), POLL_MS);

    blockLockedControls(() => state.roomLocked());
    swallowStrayFiles();
    followSliders(document);
    createRail({ toggle: byId('rail-toggle') }).apply();
    byId('settings-button').addEventListener('click', () => navigation.openSection('settings'));
    byId('global-search', HTMLInputElement).addEventListener('input', ({ currentTarget }) => {
      if (!(currentTarget instanceof HTMLInputElement)) return;
      navigation.showPanel('pads');
      for (const area of areas) area.search?.(currentTarget.value.trim().toLocaleLowerCase('vi'));
    });
    for (const button of document.querySelectorAll<HTMLElement>('[data-close]')) {
      button.addEventListener('click', () => byId(button.dataset.close ?? '', HTMLDialogElement).close());
    }
  }

  async function openLibrary(): Promise<void> {
    state.config = await studio.getConfig();
    state.selectedRoomId = localStorage.getItem(SELECTED_ROOM_KEY) ?? state.config.roomId;
    await library.refresh();
  }

  listen();
  const opened = await act(async () => {
    await openLibrary();
    return true;
  });
  if (!opened) render();
  // Devices and preferences need no library.
  for (const area of areas) await act(() => area.start?.());
  if (!opened) return false;
  promptLockedRoom();
  await live.refresh(true);
  return true;
}
