/*
 * Wires the parts of the window together and returns those that are areas, in one ordered list.
 * Parts are built from the sound outwards: transport and wishes first, then the driver that plays
 * gifts, then the editor, boards, dialogs and settings that use them. Some need each other, so one
 * side gets a small function that looks the other up when it is called. Such functions must not
 * run while the parts are still being built.
 */
import { byId } from '../../common/page/by-id.ts';
import { createRoomAccess } from './access/room-access.ts';
import { createRoomProfile } from './access/room-profile.ts';
import { DancerBoard } from './dancers/dancer-board.ts';
import { createDevices } from './deck/devices.ts';
import { createLevels } from './deck/levels.ts';
import { createMixer } from './deck/mixer.ts';
import { createPlaybackBar } from './deck/playback-bar.ts';
import { createTransportButtons } from './deck/transport-buttons.ts';
import type { Area, Desk } from './desk.ts';
import { DraftPreview } from './editor/draft-preview.ts';
import type { TrackEditorTarget } from './editor/target.ts';
import { TrackEditor } from './editor/track-editor.ts';
import { TrackStore } from './editor/track-store.ts';
import { createBackgroundLayer } from './frame/background-layer.ts';
import { createBoardSwitch } from './frame/board-switch.ts';
import { openConnectionDialog } from './frame/connection-dialog.ts';
import { createLiveMarks } from './frame/live-marks.ts';
import type { Navigation } from './frame/navigation.ts';
import { createRooms } from './frame/rooms.ts';
import { createTitleBar } from './frame/title-bar.ts';
import { createAutoplaySwitch } from './gifts/autoplay-switch.ts';
import { createPerformQueue } from './gifts/perform-queue.ts';
import { Shortcuts } from './keys/shortcuts.ts';
import { createLibraryPage } from './library/library-page.ts';
import { createMusicPage } from './music/music-page.ts';
import type { LivePanel } from './panel/live-panel.tsx';
import { openGiftPicker } from './panel/parts/gift-picker.tsx';
import { autoplay } from './panel/stored-choices.ts';
import { createGiftCueDriver } from './playback/gift-cue-driver.ts';
import { pageTimers } from './playback/heard-time.ts';
import { createPadPlayer } from './playback/pad-player.ts';
import { Playlist } from './playback/playlist.ts';
import { Transport } from './playback/transport.ts';
import { Wishes } from './playback/wishes.ts';
import { createAppearance } from './settings/appearance.ts';
import { createSettings } from './settings/settings.ts';
import { createGiftDock } from './soundboard/gift-dock.ts';
import { PadEditing } from './soundboard/pad-editing.ts';
import { Soundboard } from './soundboard/soundboard.ts';
import type { LibraryFollower } from './state/library-follower.ts';
import type { RoomSaves } from './state/room-saves.ts';
import type { RoomSwitch } from './state/room-switch.ts';

/** What the controller hands to the areas besides the desk. */
export interface WindowParts {
  navigation: Navigation;
  live: LivePanel;
  saves: RoomSaves;
  /** Saves at once all that waits, on the live pages too. */
  flushSettings(): Promise<void>;
  library: LibraryFollower;
  roomSwitch: RoomSwitch;
  /** Opens a room and what belongs to it; asks for its password when it is locked. */
  openRoom(id: string): Promise<void>;
  /** Does what a key with this id does: a command, a pad, a track. */
  run(id: string): Promise<void>;
}

/** Builds every part that shows the open room, in the order in which they are drawn and asked for keys. */
export function createAreas(
  desk: Desk,
  { navigation, live, saves, flushSettings, library, roomSwitch, openRoom, run }: WindowParts,
): Area[] {
  // `state` is one shared object, so the functions below that read from it see the room of the
  // moment and not the one at start.
  const { studio, state, toast } = desk;

  // The road of a sound: pad or key, driver, engine.
  const transport = new Transport(desk.engine);
  // A single instance goes to the queue, the driver and the playlist, so all three work on the
  // same wishes.
  const wishes = new Wishes(desk.engine);
  const performQueue = createPerformQueue({
    button: byId('perform-queue'),
    getRoom: () => state.openRoom(),
    wishes,
    // The queue and the driver need each other. `driver` is declared below, so it can be named
    // only inside a function; if the queue called this while being built, it would throw a
    // ReferenceError.
    play: (trackId) => driver.playDancerTrack(trackId),
    onDropped: () => driver.endBigSound(),
    toast,
  });
  // Takes the finished queue itself, which closes the circle begun above. Anything that needs the
  // driver directly has to be built after this line.
  const driver = createGiftCueDriver(desk, {
    transport,
    wishes,
    performQueue,
    line: byId('gift-queue'),
    live: studio.live,
    autoplay: autoplay.get,
    storage: localStorage,
    timers: pageTimers,
  });
  // Shared by the soundboard, the gift dock and the transport buttons, so a pad starts in the same
  // way from each of them.
  const playPad = createPadPlayer(desk, transport, driver);

  const levels = createLevels(desk, saves);
  const devices = createDevices(desk);
  const playlist = new Playlist(desk, { transport, wishes, showMusic: () => navigation.showPanel('music') });
  const shortcuts = new Shortcuts(desk, run);
  // The store and the preview get the same transport as the boards, so the editor works with the
  // sounds that are really playing.
  const editor = new TrackEditor(desk, {
    store: new TrackStore(desk, {
      transport,
      playlist,
      // Asked at each call, so the store sees the bindings as they are then. The wrapper also
      // keeps `this` bound to `shortcuts`.
      allBindings: () => shortcuts.allBindings(),
      // `soundboard` is built further down; this works because a category is shown only after the
      // window has been put together.
      showCategory: (id) => soundboard.show(id),
    }),
    preview: new DraftPreview(desk, transport, driver),
  });
  // The one way into the editor for the pads, the dancers, the music page and the library page.
  // The wrapper keeps `this`, so it can be handed on as a plain function.
  const openEditor = (target: TrackEditorTarget) => editor.open(target);

  const boardSwitch = createBoardSwitch({ storage: localStorage, showPads: () => navigation.showPanel('pads') });
  // One instance for both the soundboard and the gift dock, so they share whatever it keeps about
  // editing.
  const editing = new PadEditing(desk, {
    transport,
    openEditor,
    showLibrary: () => navigation.showPanel('library'),
  });
  const soundboard = new Soundboard(desk, { transport, playPad, editing });
  const giftDock = createGiftDock(desk, {
    transport,
    playPad,
    editing,
    // Brings the board with the dancers to the front, as the dock's root element is placed in that
    // board below.
    reveal: () => boardSwitch.chooseBoard('dancers'),
  });
  const dancerBoard = new DancerBoard(desk, {
    transport,
    driver,
    openEditor,
    flushSettings,
    giftDock: giftDock.root,
    liveGifts: { context: live.giftContext, pick: openGiftPicker },
  });

  const buttons = createTransportButtons(desk, {
    transport,
    driver,
    playPad,
    // A function and not a value, because the shown category changes while the buttons stay the
    // same.
    shownCategory: () => soundboard.shownCategory(),
    run,
  });

  const refresh = () => library.refresh();
  // The room id is read once the connection stands, so a room chosen while the dialog was open is
  // the one that opens.
  const openConnection = () =>
    openConnectionDialog(desk, { roomSwitch, onConnected: () => openRoom(state.selectedRoomId) });
  const appearance = createAppearance();
  // Locking by hand goes through the room switch and not straight to the studio, while a changed
  // password only refreshes the library.
  const access = createRoomAccess(desk, {
    lockRoom: () => roomSwitch.lockCurrentRoom(),
    refresh,
    showPads: () => navigation.showPanel('pads'),
  });
  // The spreads supply `preview` and `managePassword`. Later entries win, so a name that both
  // areas have, such as `draw`, comes from `access`; a new link must not share a name with them by
  // accident. Spreading copies own properties only, so methods of a class would be missing.
  const profile = createRoomProfile(desk, { ...appearance, ...access, flushSettings });
  const settings = createSettings(desk, {
    shortcuts,
    showPanel: (name) => navigation.showPanel(name),
    refreshDevices: devices.refresh,
    applyLevels: levels.apply,
    run,
  });

  // The order has an effect, so a new area needs a considered place: the editor, for one, comes
  // before the general shortcuts. Areas that nothing else refers to are built right here.
  // `wishes`, `editing` and `buttons` are not in the list and so are not drawn through it; the
  // parts that were given them have to take care of that.
  return [
    createTitleBar(desk, { mayClose: live.mayClose, beforeClose: flushSettings, openConnection }),
    createRooms(desk, { flushSettings, openRoom, refresh }),
    createLiveMarks(() => state.selectedRoomId),
    createBackgroundLayer(desk, live),
    appearance,
    access,
    profile,
    boardSwitch,
    soundboard,
    giftDock,
    dancerBoard,
    driver,
    performQueue,
    createAutoplaySwitch(toast),
    levels,
    transport,
    playlist,
    createMusicPage(desk, { playlist, openEditor }),
    createLibraryPage(desk, {
      transport,
      driver,
      playlist,
      openEditor,
      // Asked when needed, like the one for the transport buttons, so the library page follows the
      // category that the soundboard shows at that moment.
      shownCategory: () => soundboard.shownCategory(),
      refresh,
    }),
    createPlaybackBar(desk, { transport, playlist, driver, buttons, run }),
    editor,
    shortcuts,
    createMixer(desk, { levels, saves, refreshDevices: devices.refresh }),
    devices,
    settings,
  ];
}
