/*
 * Measures how long library syncs and edits keep the main process busy. It builds a large library
 * in memory, serves it from a worker thread, and runs the real room services against it with a
 * temporary profile. The room and its sounds are loaded first, so that the timed work is polls and
 * edits rather than downloads. The steps build on each other: versions and unshared changes of one
 * measurement are still there in the next.
 */
import { randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { monitorEventLoopDelay, performance } from 'node:perf_hooks';
import { Worker } from 'node:worker_threads';
import type { Asset, LibrarySnapshot, PublicRoom } from '../../../common/room/library.ts';
import type { Dancer } from '../../../common/room/room.ts';
import { makeRoom } from '../../../common/room/room-rules.ts';
import { type Aim, figure, median } from '../../../scripts/testing/figures.ts';
import { ConnectionContext } from '../connection/connection-context.ts';
import { ConnectionFile } from '../connection/connection-file.ts';
import { Connections } from '../connection/connections.ts';
import { TOKEN, testSecrets } from '../testing/pc.ts';
import { StateMessages } from '../windows/state-messages.ts';
import { createRoomServices } from './room-services.ts';

/*
 * A company of 31 rooms, one of them with 200 tracks and 500 MB of sound on this PC: what a poll and a move of the mixer
 * cost the main process, which also carries every key of the MC and every gift.
 */
const TRACKS = 200;
/**
 * 200 tracks of 2.5 million bytes make the 500 MB.
 */
const TRACK_BYTES = 2_500_000;

const assets = Array.from(
  { length: TRACKS },
  (_, index): Asset => ({
    id: `track-${index}`,
    name: `Bài ${index}.mp3`,
    mime: 'audio/mpeg',
    size: TRACK_BYTES,
    category: 'music',
    createdAt: '2026-01-01T00:00:00.000Z',
  }),
);

/** A Dancer with a picture of 25 KB. */
function makeDancer(index: number): Dancer {
  // 18,750 random bytes grow by a third to 25,000 characters of base64. Being random, they differ
  // for each Dancer.
  const picture = Buffer.concat([Buffer.from('iVBORw0KGgoAAAAA', 'base64'), randomBytes(18_750)]);
  const avatar = `data:image/png;base64,${picture.toString('base64')}`;
  const lists = { s15: [], s30: [], s60: [], special: [] };
  return {
    id: `d${index}`,
    name: `Dancer ${index}`,
    color: '#ff8800',
    avatar,
    prefix: '',
    hidden: false,
    pinned: false,
    icon: 'letter',
    lists,
  };
}

/**
 * Twenty Dancers give a room about 500 KB of pictures, so the 31 rooms together come to some 15 MB
 * of JSON.
 */
function makePublicRoom(id: string, playlist: string[]): PublicRoom {
  const dancers = Array.from({ length: 20 }, (_, index) => makeDancer(index));
  return { ...makeRoom(id), id, playlist, dancers, access: { protected: false, version: 1 }, locked: false };
}

const rooms = [
  makePublicRoom(
    'san-khau',
    assets.map(({ id }) => id),
  ),
];
// These rooms have no tracks: they add weight to the state but no sounds to fetch.
for (let index = 0; index < 30; index++) rooms.push(makePublicRoom(`phong-${index}`, []));
const library: LibrarySnapshot = { rooms, assets, revision: 1, capabilities: {} };

/** A server in a thread of its own, as the company's is on a machine of its own. */
const server = new Worker(
  `const { parentPort, workerData } = require('node:worker_threads');
  let state;
  let tag = 0;
  const server = require('node:http').createServer(({ url, headers }, answer) => {
    if (url !== '/api/state') return answer.end(Buffer.alloc(workerData));
    answer.setHeader('ETag', String(tag));
    answer.writeHead(headers['if-none-match'] === String(tag) ? 304 : 200);
    answer.end(answer.statusCode === 304 ? undefined : state);
  });
  server.listen(0, '127.0.0.1', () => parentPort.postMessage(server.address().port));
  parentPort.on('message', (next) => { state = next; tag++; parentPort.postMessage('ready'); });`,
  { eval: true, workerData: TRACK_BYTES },
);
/**
 * The worker's first message is its port. It has to be taken before serve() runs, which would
 * otherwise mistake it for the answer to its own message.
 */
const [port] = await once(server, 'message');
async function serve(state: LibrarySnapshot): Promise<void> {
  server.postMessage(JSON.stringify(state));
  // Waits until the worker has the new state and a new tag, so the next poll can't be answered
  // with the old one.
  await once(server, 'message');
}

const folder = await mkdtemp(join(tmpdir(), 'bench-'));
try {
  // Must precede the first request, as the worker has no state to send until then.
  await serve(library);
  const config = { mode: 'company', serverUrl: `http://127.0.0.1:${port}` };
  const context = new ConnectionContext({ profileDir: folder, config, token: TOKEN });
  const connections = new Connections(context, new ConnectionFile(folder, testSecrets));
  const states = new StateMessages();
  // Adds up the characters of all pushed messages; reset before each part that reports it.
  let told = 0;
  const { sync, edits } = createRoomServices({
    connections,
    push(state) {
      // What any shell must do at least to hand it to a page.
      told += JSON.stringify(states.write(state)).length;
      return true;
    },
  });

  /** The median of the time in which the process could do nothing else, and the longest time at a stretch. */
  async function measure(
    what: string,
    aims: { busy?: Aim; stretch?: Aim },
    work: () => Promise<unknown>,
    prepare = async (_run: number) => {},
  ): Promise<void> {
    const busy: number[] = [];
    let longest = 0;
    // Nine runs: the median leaves out single outliers, while the longest stretch is kept over all
    // of them.
    for (let run = 0; run < 9; run++) {
      // Runs before the clocks start, so its cost stays out of the figures.
      await prepare(run);
      // One for each run: it would count the time in which it is disabled.
      const delay = monitorEventLoopDelay({ resolution: 1 });
      delay.enable();
      const before = performance.eventLoopUtilization();
      await work();
      // Given the earlier reading, this returns the difference: the milliseconds in which the loop
      // was working rather than waiting for the server.
      busy.push(performance.eventLoopUtilization(before).active);
      delay.disable();
      // The histogram counts nanoseconds, so 12,000,000 becomes 12 ms.
      longest = Math.max(longest, delay.max / 1e6);
    }
    figure(`${what}, busy`, median(busy), 'ms', aims.busy);
    figure('  at a stretch', longest, 'ms', aims.stretch);
  }

  await sync.state();
  await sync.state('san-khau');
  // Waits for the 200 tracks, which would otherwise still be arriving during the first
  // measurement.
  await sync.cacheRoom('san-khau');
  told = 0;
  // The worker's tag is unchanged, so it answers 304 without a body; what remains is the bare cost
  // of asking.
  await measure('poll without news', {}, async () => {
    await sync.state();
    await sync.syncRoom(context);
  });
  figure('told the window meanwhile', told, 'bytes', { atMost: 0 });
  const versions = new Map(rooms.map(({ id }) => [id, 1]));
  const edit = async (id: string) => {
    const version = versions.get(id) ?? 1;
    // The volume follows the version, 0.3 for version 3 and 0 for version 10, so each edit differs
    // from the one before.
    await edits.request('PATCH', `/api/rooms/${id}`, { version, settings: { musicVolume: (version % 10) / 10 } });
    versions.set(id, version + 1);
  };
  // One edit ahead of the measurement, so the first change to this room is not among the timed
  // ones.
  await edit('san-khau');
  told = 0;
  await measure('move of the mixer', { busy: { under: 50 } }, () => edit('san-khau'));
  // Divided by the nine runs of measure() and by 1000; a different number of runs has to be
  // changed here too.
  figure('told the window of each', told / 9 / 1000, 'KB');
  // Leaves an edit in each of the 31 rooms before the same move is measured again.
  for (const { id } of rooms) await edit(id);
  await measure('the same with changes of every room to share', { busy: { under: 50 } }, () => edit('san-khau'));
  const [stage, ...others] = rooms;
  const changed = { ...stage, version: 2 } as PublicRoom;
  // Versions go from 2 in run 0 to 10 in run 8, so each poll meets a newer room and a full answer
  // instead of a 304.
  const prepare = (run: number) => serve({ ...library, rooms: [{ ...changed, version: run + 2 }, ...others] });
  await measure("another PC's change arrives", { stretch: { under: 50 } }, () => sync.syncRoom(context), prepare);
} finally {
  // A running worker would keep the process alive, so it is stopped even when a measurement fails.
  await server.terminate();
  await rm(folder, { recursive: true });
}
