import type { ShownRoom, Studio } from '../../common/bridge.ts';
import type { ActionId } from '../../common/keys/shortcut-settings.ts';
import type { LiveEvent, LiveSnapshot } from '../../common/live/live.ts';
import type { AudioEngine, AudioStatus } from '../audio/audio-engine.ts';
import type { Act, Toast, Warn } from './kit/notices.ts';
import type { DeviceSettings } from './state/device-settings.ts';
import type { ImportAudio } from './state/import-audio.ts';
import type { SaveRoom } from './state/room-saves.ts';
import type { WindowState } from './state/window-state.ts';

export type PanelName = 'pads' | 'library' | 'music' | 'live' | 'settings';

/** What every part of the window works with. */
export interface Desk {
  readonly studio: Studio;
  readonly engine: AudioEngine;
  readonly state: WindowState;
  /** This PC's settings: change the record, then `saveSettings`. */
  readonly settings: DeviceSettings;
  saveSettings(): void;
  readonly toast: Toast;
  readonly warn: Warn;
  readonly act: Act;
  /** Changes a room. When it answers, the window shows the change and listens to its keys. */
  readonly saveRoom: SaveRoom;
  /** Copies audio files into this PC's library. */
  readonly importAudio: ImportAudio;
  /** Shows the state as it is now. Needed only after changing it without `saveRoom`. */
  render(): void;
}

/** A part of the page that shows the open room. It leaves out what doesn't concern it. */
export interface Area {
  /**
   * Shows the open room, or nothing while it is locked. Called after every change; what has not changed in the room or in
   * the library is the very object it was before, so an area redraws by identity only what differs.
   */
  draw?(room: ShownRoom | undefined): void;
  /** Follows the engine, ten times a second while something sounds: touch only what has changed. */
  follow?(status: AudioStatus): void;
  /** Hears what happens in the lives of this PC, whatever room it is about. */
  hear?(event: LiveEvent): void;
  /** Takes what the live side knows of the open room, whenever that has changed; undefined while none is open. */
  showLive?(snapshot: LiveSnapshot | undefined): void;
  /** The open room is being left or locked: stop and forget whatever belongs to it, a search too; close its dialogs. */
  leave?(): void;
  /** The open room is locked and no dialog is open: ask for its password. */
  askPassword?(): void;
  /** What the command keys of this area do. */
  readonly commands?: Partial<Record<ActionId, () => unknown>>;
  /** How to play the pad or track with this id, when it is one of this area's. */
  playerOf?(id: string): (() => unknown) | undefined;
  /** A panel of the window has been brought up. */
  onPanel?(panel: PanelName): void;
  /** Takes the text of the window's search field, as `searchable` writes it; empty for none. */
  search?(text: string): void;
  /** Runs once at the start, after the first look at the library, also when that failed. */
  start?(): unknown;
}
