import { randomUUID } from 'node:crypto';
import { EventEmitter } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { TestContext } from 'node:test';
import type { Protect } from '../config/protected-keys.ts';
import { LiveService, type LiveServiceOptions } from '../live-service.ts';
import { giftPayload } from '../sources/gift-replay.ts';
import type { GiftSourceStatus, KeyedSource, LiveSourceEvents } from '../sources/live-source.ts';
import { TestTimers } from './timers.ts';

/** Hides a text well enough for tests to see that it isn't there in the clear. */
export const testProtect: Protect = {
  available: () => true,
  encrypt: (text) => Buffer.from(text).reverse(),
  decrypt: (bytes) => Buffer.from(bytes).reverse().toString(),
};

/** A live in which happens what a test says. */
export class ScriptedSource extends EventEmitter<LiveSourceEvents> implements KeyedSource {
  readonly account: string;
  apiKey: string;
  isRunning = false;

  constructor(account = '', apiKey = '') {
    super();
    this.account = account;
    this.apiKey = apiKey;
  }

  start(): void {
    this.isRunning = true;
    this.report({ state: 'connecting', attempt: 0 });
  }

  stop(): void {
    this.isRunning = false;
  }

  setKey(apiKey: string): void {
    this.apiKey = apiKey;
  }

  report(status: GiftSourceStatus): void {
    this.emit('status', status);
  }

  /** A viewer sends a gift. */
  send(giftId: string, { userId = 'an', diamonds = 1, units = 1, at = Date.now() } = {}): void {
    const data = giftPayload({
      userId,
      giftId,
      diamonds,
      repeatCount: units,
      msgId: randomUUID(),
    });
    this.emit('message', { type: 'WebcastGiftMessage', data }, at);
    this.emit('gift', data, at);
  }
}

export interface TestLive {
  live: LiveService;
  timers: TestTimers;
  dir: string;
  /** The sources of all captures, the latest last. */
  sources: ScriptedSource[];
  /** Closes the service and opens it again on the same folder. */
  restart(meanwhile?: () => void): LiveService;
}

/** A live service on an empty folder, with a clock that stands still. */
export function openLive(t: TestContext, options: Partial<LiveServiceOptions> = {}): TestLive {
  const dir = mkdtempSync(join(tmpdir(), 'live-'));
  const timers = new TestTimers(Date.UTC(2026, 0, 5, 12));
  const sources: ScriptedSource[] = [];
  const open = () =>
    new LiveService({
      dir,
      protect: testProtect,
      timers,
      createSource: (account, apiKey) => {
        const source = new ScriptedSource(account, apiKey);
        sources.push(source);
        return source;
      },
      fetchImage: async () => new Response(null, { status: 404 }),
      ...options,
    });
  const test: TestLive = {
    live: open(),
    timers,
    dir,
    sources,
    restart(meanwhile) {
      test.live.close();
      meanwhile?.();
      test.live = open();
      return test.live;
    },
  };
  t.after(() => {
    test.live.close();
    rmSync(dir, { recursive: true });
  });
  return test;
}
