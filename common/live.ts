import type { GiftCueEvent } from './gift-music.ts';

/** What the main process pushes to the main window for the live side. */
export type LiveEvent =
  | ({ kind: 'gift' } & GiftCueEvent)
  | { kind: 'changed'; roomId: string }
  | { kind: 'changed'; roomId: null; memberId: string }
  | { kind: 'status'; status: LiveStatus }
  | { kind: 'warning'; message: string }
  | { kind: 'test'; status: TestRunStatus | null };

/** The capture and sync state of this PC. Its fields are settled with the live service. */
export type LiveStatus = Readonly<Record<string, unknown>>;
export type TestRunStatus = Readonly<Record<string, unknown>>;
