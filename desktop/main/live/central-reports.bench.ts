/*
 * Fills a live ledger with 20,000 gifts in 100 rounds and measures how long its report takes to
 * upload and to read back, and how long that work holds up the event loop. Ledger, sync and a real
 * HTTP server run in this one process, so a block in one of them delays the others. The steps
 * build on each other: the admin routes at the end read the session that the uploads before them
 * put on the server.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { monitorEventLoopDelay } from 'node:perf_hooks';
import { setTimeout as sleep } from 'node:timers/promises';
import { type Aim, figure } from '../../../scripts/testing/figures.ts';
import { startServer } from '../../../server/start-server.ts';
import { OWNER_KEY, TOKEN } from '../../../server/testing/serve.ts';
import { LiveService } from '../../live/live-service.ts';
import { testProtect } from '../../live/testing/open-live.ts';
import { ServerClient } from '../connection/server-client.ts';

// A PC that works alone: ledger, sync and report store share one process.
const actor = 'bench';
const folder = mkdtempSync(join(tmpdir(), 'central-reports-'));
const server = await startServer({ dataDir: join(folder, 'server'), token: TOKEN, adminToken: OWNER_KEY });
const live = new LiveService({ dir: join(folder, 'live'), protect: testProtect });
try {
  const { db, sessions, booking } = live.ledger;
  // SQLite then doesn't wait for the disk on each commit, which speeds up the filling; the data is
  // thrown away anyway.
  db.exec('PRAGMA synchronous = OFF');
  const giftDancers = Object.fromEntries(Array.from({ length: 24 }, (_, index) => [index, `dancer-${index}`]));
  const id = sessions.openSession({ teamId: 'room', tiktokAccount: 'studio', rules: { giftDancers }, actor, at: 0 });
  let sent = 0;
  const book = (count: number) => {
    // `sent` runs on across calls, so message ids never repeat and times keep rising: the first
    // round books 0 to 199, the second 200 to 399.
    for (const end = sent + count; sent < end; sent++) {
      const viewer = { userId: `viewer-${sent % 900}`, nickname: `Người xem ${sent % 900}` };
      const gift = { giftId: String(sent % 24), giftName: 'Hoa hồng', diamondCount: 5, repeatCount: 1 };
      booking.ingest(id, { msgId: `m${sent}`, ...viewer, ...gift }, { receivedAt: sent });
    }
  };
  for (let round = 0; round < 100; round++) {
    const roundId = sessions.startRound(id, { actor, at: sent });
    book(200);
    // The time of the round's last gift, so a round ends at 199 and the next starts at 200 without
    // overlap.
    sessions.endRound(roundId, { actor, at: sent - 1 });
  }

  const client = new ServerClient({ serverUrl: server.url, token: TOKEN });
  const options = { timeoutMs: 60_000, headers: { 'Content-Type': 'application/json' } };
  const reports = {
    rooms: async () => ['room'],
    upload: (_: string, json: Uint8Array) =>
      client.request<undefined>('PUT', `/api/live/sessions/${id}`, json, options),
    copies: async () => null,
  };
  await measure('first upload of 20,000 gifts', { wait: { atMost: 150 } }, () => live.sync.startSync(reports));
  // Changes the session after its first upload, so that there is something new to send.
  book(50);
  await measure('sent again', { wait: { atMost: 150 } }, () => live.sync.syncNow());
  const headers = { Authorization: `Bearer ${OWNER_KEY}` };
  const ask = async (route: string) => {
    const answer = await fetch(`${server.url}/api/admin/live/sessions/${id}${route}`, { headers });
    // Reads the body to its end, so that the time covers the whole answer.
    await answer.arrayBuffer();
    return { state: answer.ok ? 'ok' : 'error' };
  };
  await measure('report of 100 rounds', { time: { under: 300 } }, () => ask(''));
  await measure('list of its gifts', { wait: { atMost: 150 } }, () => ask('/gifts.csv'));
} finally {
  live.close();
  await server.close();
  rmSync(folder, { recursive: true });
}

async function measure(
  name: string,
  aims: { time?: Aim; wait?: Aim },
  job: () => Promise<{ state: string }>,
): Promise<void> {
  await sleep(200);
  const delay = monitorEventLoopDelay({ resolution: 1 });
  delay.enable();
  await sleep(10);
  const start = performance.now();
  const outcome = await job();
  const ms = performance.now() - start;
  // A block at the end of the job is recorded only when the monitor's timer fires again, so it
  // needs a moment before it stops.
  await sleep(10);
  delay.disable();
  if (outcome.state !== 'ok') throw new Error(`${name}: ${JSON.stringify(outcome)}`);
  figure(name, ms, 'ms', aims.time);
  // The histogram counts nanoseconds: 150,000,000 is shown as 150 ms.
  figure('  longest wait of other work', delay.max / 1e6, 'ms', aims.wait);
}
