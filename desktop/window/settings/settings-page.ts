import type { AudioStatus } from '../../audio/audio-engine.ts';

export interface SettingsPage {
  /** Shows the settings as they are. */
  draw?(): void;
  /** The page has been brought up: reads what it doesn't know by itself. */
  open?(): unknown;
  follow?(status: AudioStatus): void;
  start?(): unknown;
}
