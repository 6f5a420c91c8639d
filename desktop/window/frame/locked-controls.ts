/** What works on the room's sounds, and so is dead while the room is locked. */
const ROOM_CONTROLS = [
  'global-search',
  'music-play',
  'music-prev',
  'music-next',
  'music-loop',
  'master-volume',
  'shortcuts-toggle',
  'music-progress',
  'mic-toggle',
  'mic-device',
  'effects-volume',
  'music-volume',
  'duck-level',
  'mic-threshold',
  'release-ms',
  'duck-toggle',
  'cache-room',
  'publish-room',
  'output-test',
  'manual-duck-toggle',
  'dancer-mode',
  'legacy-mode',
];

const ROOM_PLACES = ['pads-panel', 'library-panel', 'music-panel', 'settings-mixer', ...ROOM_CONTROLS]
  .map((id) => `#${id}`)
  .join();

const EVENTS = ['click', 'dblclick', 'contextmenu', 'input', 'change', 'drop'];

/** Stops every event of the room's controls while the room is locked, before anyone else hears it. */
export function blockLockedControls(isLocked: () => boolean): void {
  for (const type of EVENTS) {
    window.addEventListener(
      type,
      (event) => {
        if (!isLocked() || !(event.target instanceof Element) || !event.target.closest(ROOM_PLACES)) return;
        event.preventDefault();
        event.stopImmediatePropagation();
      },
      true,
    );
  }
}

/** Shows the room's controls as they are: dead or alive. */
export function drawLockedControls(locked: boolean): void {
  document.body.classList.toggle('room-locked', locked);
  for (const id of ROOM_CONTROLS) document.getElementById(id)?.toggleAttribute('disabled', locked);
}
