import { randomBytes } from 'node:crypto';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type EventLoopUtilization, performance } from 'node:perf_hooks';
import type { Asset, LibrarySnapshot, PublicRoom } from '../../../common/library.ts';
import type { Dancer } from '../../../common/room.ts';
import { makeRoom } from '../../../common/room-rules.ts';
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
for (let index = 0; index < 30; index++) rooms.push(makePublicRoom(`phong-${index}`, []));
const library: LibrarySnapshot = { rooms, assets, revision: 1, capabilities: {} };
const answer = new TextEncoder().encode(JSON.stringify(library));

const folder = await mkdtemp(join(tmpdir(), 'bench-'));
try {
  const downloaded = { count: 0 };
  const context = new ConnectionContext({
    profileDir: folder,
    config: { mode: 'company', serverUrl: 'http://server' },
    token: TOKEN,
    async fetch(address) {
      if (String(address).endsWith('/api/state')) return new Response(answer);
      downloaded.count++;
      return new Response(new Uint8Array(TRACK_BYTES));
    },
  });
  const connections = new Connections(context, new ConnectionFile(folder, testSecrets));
  const states = new StateMessages();
  let told = 0;
  const { sync, edits } = createRoomServices({
    connections,
    push(state) {
      // What any shell must do at least to hand it to a page.
      told += JSON.stringify(states.write(state)).length;
      return true;
    },
  });

  /** Milliseconds in which the process could do nothing else, and those until the end. */
  async function measure(what: string, aim: string, work: () => Promise<unknown>): Promise<void> {
    const runs: { busy: number; whole: number }[] = [];
    for (let run = 0; run < 9; run++) {
      const before: EventLoopUtilization = performance.eventLoopUtilization();
      const start = performance.now();
      await work();
      const whole = performance.now() - start;
      runs.push({ busy: performance.eventLoopUtilization(before).active, whole });
    }
    const median = (pick: (run: { busy: number; whole: number }) => number) =>
      runs
        .map(pick)
        .sort((a, b) => a - b)[4]
        ?.toFixed(0);
    console.log(
      `${what}: ${median(({ busy }) => busy)} ms busy, ${median(({ whole }) => whole)} ms in all (aim: ${aim})`,
    );
  }

  await sync.state();
  await sync.state('san-khau');
  told = 0;
  await measure('poll without news', 'reads no sound, writes nothing', async () => {
    await sync.state();
    await sync.syncRoom(context);
  });
  console.log(`told the window meanwhile: ${told} bytes (aim: 0)`);
  let version = 1;
  await measure('move of the mixer', 'under 50 ms busy', async () => {
    await edits.request('PATCH', '/api/rooms/san-khau', { version, settings: { musicVolume: (version % 10) / 10 } });
    version++;
  });
  console.log(`told the window of each: ${Math.round(told / 9 / 1000)} KB`);
} finally {
  await rm(folder, { recursive: true });
}
