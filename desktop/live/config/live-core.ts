import type { EventEmitter } from 'node:events';
import type { GiftCueEvent } from '../../../common/live/gift-music.ts';
import type { LiveStatus, SyncStatus } from '../../../common/live/live.ts';
import type { TestRunStatus } from '../../../common/live/test-run.ts';
import type { GiftLedger } from '../ledger/gift-ledger.ts';
import type { Timers } from '../timers.ts';
import type { LiveConfigFile } from './config-file.ts';

/** Everything is published at once, in the caller's stack: a listener catches its own errors. */
export type LiveServiceEvents = {
  /** A gift was counted. */
  gift: [cue: GiftCueEvent];
  /** What the panel and the widgets show of a room is out of date. */
  changed: [change: { roomId: string }];
  status: [status: LiveStatus];
  /** A test run started, moved on, waits or has ended. */
  test: [status: TestRunStatus];
  /** What is known of a guest of the live has changed. */
  idols: [change: { memberId: string }];
  /** A run of the central sync has ended. */
  sync: [status: SyncStatus];
  /** The server that shows a room to LIVE Studio has begun to take its widgets, or to fail. */
  relay: [change: { roomId: string }];
  /** A sentence for the MC. */
  warning: [message: string];
};

/** What the parts of the live service share. */
export interface LiveCore {
  readonly events: EventEmitter<LiveServiceEvents>;
  readonly ledger: GiftLedger;
  readonly config: LiveConfigFile;
  /** Its timers don't keep the process alive. */
  readonly timers: Timers;
}
