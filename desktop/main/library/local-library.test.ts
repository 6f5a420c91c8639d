/*
 * Runs the local library on a temporary folder, with a function in place of the server that makes
 * up audio and records each download. Most tests sync a snapshot, download what is reported
 * missing and sync again, then look at the answers, at the files on disk or at a newly opened
 * library. Together they pin down when a room takes over a new configuration, what stays when the
 * server changes or drops something, and how damaged or older data is treated.
 */
import assert from 'node:assert/strict';
import { mkdir, mkdtemp, readdir, readFile, rm, stat, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type TestContext, test } from 'node:test';
import type { Asset, LibrarySnapshot, PublicRoom } from '../../../common/room/library.ts';
import { makeRoom } from '../../../common/room/room-rules.ts';
import { latestRoomAccess } from './library-record.ts';
import { LocalLibrary } from './local-library.ts';

/**
 * The content depends only on the first letter and the size: `a` gives 16 bytes of 97. Ids in one
 * test need different first letters if their content is to differ.
 */
const bytesOf = (id: string, size = 16) => new Uint8Array(size).fill(id.charCodeAt(0));

/**
 * The size must agree with what `bytesOf` makes, hence the same default. No digest is given, so
 * the library has to work out its own.
 */
function describe(id: string, size = 16): Asset {
  return { id, name: `${id}.wav`, mime: 'audio/wav', size, category: 'effect', createdAt: '2026-01-01T00:00:00.000Z' };
}

function roomWith(id: string, playlist: string[], change: Partial<PublicRoom> = {}): PublicRoom {
  return { ...makeRoom(id), id, playlist, access: { protected: false, version: 1 }, locked: false, ...change };
}

/**
 * The revision is 1 even in snapshots that change something, so the tests also show that changes
 * are noticed without a higher revision.
 */
function libraryOf(rooms: PublicRoom[], assets: Asset[]): LibrarySnapshot {
  return { rooms, assets, revision: 1, capabilities: {} };
}

async function setUp(t: TestContext) {
  const rootDir = await mkdtemp(join(tmpdir(), 'library-'));
  t.after(() => rm(rootDir, { recursive: true }));
  // All libraries opened in one test share this list, so it also shows whether a reopened one
  // downloads again.
  const fetched: string[] = [];
  const fetchAsset = async (asset: Asset) => {
    fetched.push(asset.id);
    return bytesOf(asset.id, asset.size);
  };
  const open = () => new LocalLibrary({ rootDir, fetchAsset });
  // Without `fetchAsset`, whatever this library answers must come from the disk.
  return { rootDir, fetched, open, offline: () => new LocalLibrary({ rootDir }) };
}

/** Syncs a room as the app does: its audio first, then the room. */
async function syncWhole(library: LocalLibrary, state: LibrarySnapshot, roomId: string) {
  // The first sync tells what is missing. The second is needed because a room that is already here
  // keeps its old configuration until the new audio is stored.
  const { missing } = await library.syncState(state, roomId);
  await library.download(missing);
  return library.syncState(state, roomId);
}

test('a synced room is whole without the server, and a poll that changes nothing writes nothing', async (t) => {
  const { rootDir, fetched, open, offline } = await setUp(t);
  const library = open();
  const state = libraryOf(
    [roomWith('mot', ['a', 'b', 'a']), roomWith('hai', ['c'])],
    ['a', 'b', 'c'].map((id) => describe(id)),
  );
  assert.deepEqual((await syncWhole(library, state, 'mot')).missing, []);
  // `a` is in the playlist twice but is fetched once, and `c` isn't fetched at all, because only
  // the other room uses it.
  assert.deepEqual(fetched, ['a', 'b']);

  const written = await stat(join(rootDir, 'state.json'));
  // The clone is equal but shares no objects with the first snapshot, so the library must compare
  // content to see that nothing changed. A replaced file would normally show a new inode number.
  await library.syncState(structuredClone(state), 'mot');
  assert.equal((await stat(join(rootDir, 'state.json'))).ino, written.ino);

  const later = offline();
  assert.deepEqual(await later.roomStatus('mot'), { ready: 2, total: 2, complete: true });
  // The room that wasn't asked for is still recorded, only without its audio.
  assert.deepEqual(await later.roomStatus('hai'), { ready: 0, total: 1, complete: false });
  assert.deepEqual(Buffer.from((await later.readAsset('b')) ?? []), Buffer.from(bytesOf('b')));
  await assert.rejects(later.cacheAsset(describe('c')), /chưa có kết nối để tải/);
});

test('a room that was never here is known before its audio, one that is here keeps what its audio belongs to', async (t) => {
  const { open } = await setUp(t);
  const library = open();
  const assets = ['a', 'b'].map((id) => describe(id));
  const first = libraryOf([roomWith('mot', ['a', 'b'])], assets);
  // There is no older copy to fall back on, so the new playlist is answered although none of its
  // audio is here.
  assert.equal((await library.syncState(first, 'mot')).state.rooms[0]?.playlist.length, 2);
  await library.download([describe('a')]);
  assert.deepEqual(await library.roomStatus('mot'), { ready: 1, total: 2, complete: false });
  await syncWhole(library, first, 'mot');

  const changed = libraryOf([roomWith('mot', ['c'])], [...assets, describe('c')]);
  const { state, missing } = await library.syncState(changed, 'mot');
  // The stored room is whole with `a` and `b`, so it stays in use while `c` is reported as
  // missing. Switching now would leave a playlist that can't be played.
  assert.deepEqual([state.rooms[0]?.playlist, missing], [['a', 'b'], [describe('c')]]);
  assert.deepEqual((await syncWhole(library, changed, 'mot')).state.rooms[0]?.playlist, ['c']);
});

test('a damaged file counts as missing and is downloaded again', async (t) => {
  const { rootDir, fetched, open } = await setUp(t);
  const library = open();
  const state = libraryOf([roomWith('mot', ['a'])], [describe('a')]);
  await syncWhole(library, state, 'mot');
  // The replacement also has 16 bytes, so a check of the size alone would miss it.
  await writeFile(join(rootDir, 'assets', 'a.audio'), bytesOf('x'));
  assert.equal(await library.readAsset('a'), null);
  assert.equal((await library.roomStatus('mot')).ready, 0);
  await syncWhole(library, state, 'mot');
  assert.equal((await library.roomStatus('mot')).ready, 1);
  // The second `a` is the repair: the sync reported the damaged file as missing although the
  // snapshot was the same.
  assert.deepEqual(fetched, ['a', 'a']);
});

test('many plays of a new file download it once, beside a long download of another', async (t) => {
  const { rootDir } = await setUp(t);
  // Holds one download open until the test releases it.
  const slow = Promise.withResolvers<void>();
  let downloads = 0;
  const library = new LocalLibrary({
    rootDir,
    fetchAsset: async ({ id, size }) => {
      downloads++;
      if (id === 'slow') await slow.promise;
      return bytesOf(id, size);
    },
  });
  // Deliberately not awaited. If downloads waited for one another, the three plays below would
  // never finish.
  const waiting = library.cacheAsset(describe('slow'));
  await Promise.all([1, 2, 3].map(() => library.cacheAsset(describe('a'))));
  // One download is the slow file, the other serves all three plays of `a`.
  assert.equal(downloads, 2);
  slow.resolve();
  await waiting;
  // A new library without a server finds the file, so it was recorded on disk and not just kept in
  // memory.
  assert.ok(await new LocalLibrary({ rootDir }).readAsset('a'));
});

test('an id keeps its first content, and the stored copy stays in use', async (t) => {
  const { open } = await setUp(t);
  const library = open();
  await syncWhole(library, libraryOf([roomWith('mot', ['a'])], [describe('a')]), 'mot');
  // The same id now claims 17 bytes instead of 16. The sync is refused as a whole, and the stored
  // copy must survive that.
  const changed = libraryOf([roomWith('mot', ['a'])], [describe('a', 17)]);
  await assert.rejects(library.syncState(changed, 'mot'), /đã thay đổi dưới cùng mã/);
  assert.ok(await library.readAsset('a'));
  // `A.audio` and `a.audio` would be one file on a file system that ignores case, as Windows does
  // by default.
  await assert.rejects(library.cacheAsset(describe('A')), /xung đột chữ hoa/);
});

test('other rooms keep the configuration that their audio belongs to', async (t) => {
  const { rootDir, open } = await setUp(t);
  const library = open();
  const assets = ['a', 'b'].map((id) => describe(id));
  await syncWhole(library, libraryOf([roomWith('mot', ['a']), roomWith('hai', [])], assets), 'mot');

  const edited = roomWith('mot', ['b'], { version: 2, access: { protected: true, version: 2 } });
  // This sync is for `hai`, so `mot` keeps the playlist that its stored audio belongs to. Its
  // access still moves on to version 2, since a new password must count at once.
  const { state } = await library.syncState(libraryOf([edited, roomWith('hai', [])], [describe('b')]), 'hai');
  assert.deepEqual(state.rooms[0]?.playlist, ['a']);
  assert.deepEqual(state.rooms[0]?.access, { protected: true, version: 2 });
  // The server no longer lists `a`, but the kept playlist refers to it, so its record has to stay
  // in the state.
  assert.deepEqual(state.assets.map(({ id }) => id).sort(), ['a', 'b']);

  // The locked room arrives with an empty playlist, which must not be taken for a real change. Its
  // new name is taken over all the same.
  await library.syncState(libraryOf([{ ...edited, name: 'Tên mới', playlist: [], locked: true }], []), 'mot');
  const locked = (await library.readState())?.rooms[0];
  assert.deepEqual([locked?.name, locked?.playlist], ['Tên mới', ['a']], 'a locked room keeps its copy');
  await library.syncState(libraryOf([roomWith('hai', [])], []), 'hai');
  // The room that the server dropped leaves the state, but its folder and its audio remain on
  // disk, as the next lines check.
  assert.equal((await library.readState())?.rooms.length, 1);
  assert.deepEqual((await readdir(join(rootDir, 'rooms'))).sort(), ['hai', 'mot']);
  assert.ok(await library.readAsset('a'));
});

test('password epochs only move forward', async (t) => {
  const { open } = await setUp(t);
  const epoch = (version: number, isProtected: boolean) => ({ protected: isProtected, version });
  // At equal versions the protected epoch wins. The last two candidates are skipped: version 9
  // doesn't count because `protected` is missing.
  assert.deepEqual(latestRoomAccess(epoch(3, true), epoch(3, false), null, { version: 9 }), epoch(3, true));
  // A higher version wins even when it lifts the protection.
  assert.deepEqual(latestRoomAccess(epoch(3, true), epoch(4, false)), epoch(4, false));

  const library = open();
  await library.syncState(libraryOf([roomWith('mot', [])], []), 'mot');
  await library.setRoomAccess('mot', epoch(3, true));
  await assert.rejects(library.setRoomAccess('mot', epoch(2, false)), /Hãy xác thực lại/);
  // The refused older epoch has left the stored one as it was.
  assert.deepEqual(await library.storedRoomAccess('mot'), epoch(3, true));
});

test('an unreadable copy starts again, with the audio files it still has', async (t) => {
  const { rootDir, fetched, open } = await setUp(t);
  const state = libraryOf([roomWith('mot', ['a'])], [describe('a')]);
  await syncWhole(open(), state, 'mot');
  const text = await readFile(join(rootDir, 'state.json'), 'utf8');
  // The cut leaves JSON that can't be parsed, while the audio file stays whole.
  await writeFile(join(rootDir, 'state.json'), text.slice(0, 99));
  const again = open();
  assert.equal(await again.readState(), null);
  await again.syncState(state, 'mot');
  // The only entry comes from the first sync; syncing again from the unreadable state has fetched
  // nothing.
  assert.deepEqual(fetched, ['a']);
});

test('a library of an older version is taken over as far as its audio is whole', async (t) => {
  const { rootDir } = await setUp(t);
  const state = libraryOf([roomWith('mot', ['a']), roomWith('hai', ['b'])], [describe('a'), describe('b')]);
  // Two older layouts, each with a bare snapshot and the audio right beside it: one in the
  // library's own root, the other in a separate folder passed as `legacyDir`.
  const [here, cache] = [join(rootDir, 'rooms'), join(rootDir, 'cache')];
  // `b.audio` is never written, so `hai` must be taken over as a room that is still incomplete.
  for (const folder of [here, cache]) {
    await mkdir(folder);
    await writeFile(join(folder, 'state.json'), JSON.stringify(state));
    await writeFile(join(folder, 'a.audio'), bytesOf('a'));
  }
  for (const options of [{ rootDir: here }, { rootDir: join(rootDir, 'moi'), legacyDir: cache }]) {
    const library = new LocalLibrary(options);
    assert.equal((await library.readState())?.rooms.length, 2);
    assert.equal((await library.roomStatus('mot')).complete, true);
    assert.equal((await library.roomStatus('hai')).complete, false);
  }
});

test('a library that contradicts itself is refused', async (t) => {
  const { open } = await setUp(t);
  const library = open();
  // Each snapshot has one fault: ids that differ only in case, a playlist entry without an audio
  // record, and no room with the id that is asked for.
  const cases: [LibrarySnapshot, RegExp][] = [
    [libraryOf([roomWith('mot', [])], [describe('AbC'), describe('abc')]), /Mã âm thanh bị trùng/],
    [libraryOf([roomWith('mot', ['a'])], []), /Phòng tham chiếu tệp chưa có/],
    [libraryOf([roomWith('hai', [])], []), /Không tìm thấy phòng cần lưu/],
  ];
  for (const [state, message] of cases) await assert.rejects(library.syncState(state, 'mot'), message);
  // All cases ran on the same library, and none of them left anything in its state.
  assert.equal(await library.readState(), null);
});
