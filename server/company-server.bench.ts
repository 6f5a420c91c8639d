/*
 * Measures how fast the server sends its state and a long file, how long one change blocks it, and
 * how much memory uploads take. The file starts itself again in other roles: as a thread with the
 * real server, as a thread with a bare server to compare with, and as a process that takes
 * uploads. Each role first sends its address as a message, and later messages carry orders and
 * measurements. Speeds are given relative to the bare server, so that they depend less on the
 * machine.
 */
import { type ChildProcess, fork } from 'node:child_process';
import { once } from 'node:events';
import { mkdir, rm, writeFile } from 'node:fs/promises';
import { Agent, createServer, get, type OutgoingHttpHeaders } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { monitorEventLoopDelay, performance } from 'node:perf_hooks';
import { isMainThread, parentPort, Worker, workerData } from 'node:worker_threads';
import type { PublicRoom } from '../common/room/library.ts';
import { makeRoom } from '../common/room/room-rules.ts';
import { figure, round } from '../scripts/testing/figures.ts';
import { startServer } from './start-server.ts';
import { newFolder, TestClient, TOKEN } from './testing/serve.ts';

// Each server runs in a thread of its own, so that the client's work doesn't count as the server's.

const FILE_BYTES = 100 * 1024 * 1024;
/**
 * Connections are kept and used again, so that opening them doesn't count in each request.
 */
const agent = new Agent({ keepAlive: true });
const [uploadDir] = process.argv.slice(2);

// Picks the role. Only the forked process gets a folder as argument; a worker is told apart by its
// workerData. The two measurements run one after the other, so that neither disturbs the other.
if (uploadDir) await takeUploads(uploadDir);
else if (isMainThread) await measureSpeed().then(measureUploads);
else if (workerData.dataDir) await serveLibrary(workerData.dataDir);
else serveBytes(workerData.bytes);

async function measureSpeed(): Promise<void> {
  const dataDir = await newFolder();
  await writeLibrary(dataDir);
  const library = new Worker(import.meta.filename, { workerData: { dataDir } });
  try {
    const url = await addressOf(library);
    const headers = { Authorization: `Bearer ${TOKEN}` };

    // This first answer is only counted: the bare server then sends just as many bytes.
    const stateBytes = await receive(`${url}/api/state`, headers);
    await compare(`library state of ${round(stateBytes / 1e6)} MB`, `${url}/api/state`, headers, stateBytes, 150);

    const range = { ...headers, Range: 'bytes=0-' };
    await compare('download of 100 MiB by range', `${url}/api/assets/large/content`, range, FILE_BYTES, 40);

    const { blockedMs, answeredMs } = await changePads(library, url);
    figure(
      'one changed pad blocks the process',
      blockedMs,
      'ms',
      { under: 50 },
      `answered after ${round(answeredMs)} ms`,
    );
  } finally {
    // The server has to be gone before its folder is removed.
    await library.terminate();
    await rm(dataDir, { recursive: true });
  }
}

/** Threads share their memory, so this server gets a process. */
async function measureUploads(): Promise<void> {
  const dataDir = await newFolder();
  const server = fork(import.meta.filename, [dataDir]);
  try {
    const client = new TestClient({ url: await addressOf(server) });
    const answers = await Promise.all([100, 100, 100, 100].map((mebibytes) => client.uploadLong(mebibytes)));
    // A refused upload would take little memory and make the figure look good, so it ends the
    // measurement.
    for (const [, error] of answers) if (error) throw new Error(error);
    // The content doesn't matter: takeUploads answers whatever message it gets with the rise so
    // far.
    server.send('tell');
    const [rise] = await once(server, 'message');
    figure('four uploads of 100 MiB at once raise memory by', rise / 2 ** 20, 'MiB', { under: 20 });
  } finally {
    server.kill();
    await once(server, 'exit');
    await rm(dataDir, { recursive: true });
  }
}

/** The requests per second of an address beside those of a bare server that sends as many bytes from memory. */
async function compare(
  what: string,
  url: string,
  headers: OutgoingHttpHeaders,
  bytes: number,
  count: number,
): Promise<void> {
  const bare = new Worker(import.meta.filename, { workerData: { bytes } });
  const bareUrl = await addressOf(bare);
  // Sums over the counted rounds, in milliseconds.
  const timeMs = { ours: 0, bare: 0 };
  // In turns, so that whatever else the machine does slows both alike.
  for (let done = -2; done < count; done += 1) {
    const start = performance.now();
    await receive(url, headers);
    const middle = performance.now();
    await receive(bareUrl, {});
    if (done < 0) continue;
    timeMs.ours += middle - start;
    timeMs.bare += performance.now() - middle;
  }
  await bare.terminate();
  const perSecond = (ms: number) => ((count * 1000) / ms).toFixed(1);
  const rates = `${perSecond(timeMs.ours)} a second against ${perSecond(timeMs.bare)}`;
  // The share of the bare server's speed: 800 ms for the bare one and 1000 ms for ours make 80 %,
  // just enough.
  figure(`${what}, against a bare server`, (100 * timeMs.bare) / timeMs.ours, '%', { atLeast: 80 }, rates);
}

async function receive(url: string, headers: OutgoingHttpHeaders): Promise<number> {
  const [response] = await once(get(url, { agent, headers }), 'response');
  let bytes = 0;
  // Chunks are counted and dropped, so that a body of 100 MiB isn't gathered in the client.
  response.on('data', (chunk: Buffer) => {
    bytes += chunk.length;
  });
  await once(response, 'end');
  return bytes;
}

/** Changes one pad again and again; answers the worst of what each change took. */
async function changePads(library: Worker, url: string): Promise<{ blockedMs: number; answeredMs: number }> {
  const client = new TestClient({ url });
  const room = (await client.state()).rooms[50];
  if (!room) throw new Error('The library has no rooms.');
  const blocked: number[] = [];
  const answered: number[] = [];
  // Each request names the version it builds on, so the loop counts along with the room. The
  // volume comes from the version, 0.3 at version 3, so each request really changes the pad.
  for (let { version } = room; version < 12; version += 1) {
    const pads = room.pads.map((pad, index) => (index === 3 ? { ...pad, volume: version / 10 } : pad));
    library.postMessage('start');
    // Waits until the monitor runs, or the start of the change could be missed.
    await once(library, 'message');
    const start = performance.now();
    await client.request<PublicRoom>('PATCH', `/api/rooms/${room.id}`, { version, pads });
    answered.push(performance.now() - start);
    library.postMessage('stop');
    // The answer to 'stop' carries the longest delay since 'start'.
    blocked.push((await once(library, 'message'))[0]);
  }
  return { blockedMs: Math.max(...blocked), answeredMs: Math.max(...answered) };
}

/**
 * Has to be called right after the server is created: a message that came before anyone listened
 * would be lost.
 */
async function addressOf(server: Worker | ChildProcess): Promise<string> {
  return (await once(server, 'message'))[0];
}

async function serveLibrary(dataDir: string): Promise<void> {
  const { url } = await startServer({ dataDir, token: TOKEN });
  // Looks every millisecond whether the event loop is late. Its values are nanoseconds, hence the
  // division by 1e6 below.
  const delay = monitorEventLoopDelay({ resolution: 1 });
  parentPort?.on('message', (order: 'start' | 'stop') => {
    if (order === 'start') {
      // Clears the delays of the change before, which would otherwise stay the maximum.
      delay.reset();
      delay.enable();
    } else {
      delay.disable();
    }
    // Both orders get an answer, so the client can wait for either; the one to 'start' serves only
    // as a sign.
    parentPort?.postMessage(delay.max / 1e6);
  });
  parentPort?.postMessage(url);
}

/** Answers a message with the most that the resident memory has risen since the start, in bytes. */
async function takeUploads(dataDir: string): Promise<void> {
  const { url } = await startServer({ dataDir, token: TOKEN });
  // Taken once the server runs, so that what it needs for itself doesn't count as a rise.
  const before = process.memoryUsage.rss();
  let highest = before;
  setInterval(() => {
    highest = Math.max(highest, process.memoryUsage.rss());
  }, 2);
  // Set before the address goes out, so no question can come too early.
  process.on('message', () => process.send?.(highest - before));
  process.send?.(url);
}

function serveBytes(count: number): void {
  // Made once in advance, so that a request costs nothing but the sending.
  const bytes = Buffer.alloc(count, 'x');
  const server = createServer((_, response) => response.end(bytes));
  server.listen(0, '127.0.0.1', () => {
    parentPort?.postMessage(`http://127.0.0.1:${(server.address() as AddressInfo).port}`);
  });
}

/** A hundred rooms of 300 KB, each with its Dancers' lists, and a file of 100 MiB. */
async function writeLibrary(dataDir: string): Promise<void> {
  const asset = (id: string, size: number) => ({
    id,
    name: `${id}.wav`,
    category: 'music',
    size,
    mime: 'audio/wav',
    extension: '.wav',
    createdAt: new Date().toISOString(),
  });
  // Only 'large' gets a file below. The 3000 others are mere entries that make the state long and
  // give the tracks something to refer to.
  const assets = [asset('large', FILE_BYTES), ...Array.from({ length: 3000 }, (_, index) => asset(`s${index}`, 300))];
  const rooms = Array.from({ length: 100 }, (_, number) => {
    // Each room starts 30 files further on, and the count wraps at 3000: track 5 of room 2 uses
    // s65, track 1119 of room 99 uses s1089.
    const track = (index: number) => ({
      id: `t${index}`,
      label: `Bài hát số ${index} của phòng`,
      assetId: `s${(number * 30 + index) % 3000}`,
      shortcut: '',
      volume: 1,
      playback: { playbackRate: 1, trimStart: 0, trimEnd: 15, fadeInMs: 200 },
    });
    // Eight lists of 140 make 1120 tracks a room. The ids run on across the dancers, so the second
    // one starts at t140.
    const dancers = Array.from({ length: 8 }, (_, index) => ({
      id: `d${index}`,
      name: `Dancer ${index}`,
      color: '#aa3377',
      avatar: `data:image/png;base64,iVBORw0KGgoA${'A'.repeat(7988)}`,
      lists: { s15: Array.from({ length: 140 }, (_, track_) => track(index * 140 + track_)) },
    }));
    const pads = Array.from({ length: 40 }, (_, index) => ({
      id: `p${index}`,
      label: `Tiếng ${index}`,
      assetId: 's1',
    }));
    return { ...makeRoom(`Phòng ${number}`), dancers, pads };
  });
  await mkdir(join(dataDir, 'media'));
  // Written straight to the folder, without an upload. Its length has to equal the size in the
  // entry, or the server refuses to send it.
  await writeFile(join(dataDir, 'media', 'large.wav'), Buffer.alloc(FILE_BYTES, 'RIFF'));
  await writeFile(join(dataDir, 'state.json'), JSON.stringify({ rooms, assets, revision: 1 }));
}
