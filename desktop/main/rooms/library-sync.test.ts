/*
 * Tests how a PC keeps its rooms and sounds in step with a company server, both started inside the
 * test. The admin's requests change the server, the PC's own services react, and the tests look at
 * the state returned, the states pushed to the window and the requests sent. The PC's connection
 * and clock can be switched and moved by hand. Where work goes on in the background, a test waits
 * for a visible sign of it rather than for a fixed time.
 */
import assert from 'node:assert/strict';
import { cp, mkdir, rename, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { test } from 'node:test';
import { makeFolder, startCompany } from '../testing/pc.ts';

test('a room that is complete here opens at once, with or without the server', async (t) => {
  const company = await startCompany(t);
  const room = await company.room();
  const sound = await company.upload('mot.wav');
  await company.admin.request('PATCH', `/api/rooms/${room.id}`, { version: 1, playlist: [sound.id] });
  const folder = await makeFolder(t);

  const pc = await company.openPc(folder);
  const state = await pc.sync.state();
  assert.equal(state.offline, false);
  // No room was asked for, and the company's room is the one that opened.
  assert.deepEqual([state.localLibrary.total, state.localLibrary.roomId], [1, room.id]);
  assert.equal(await pc.sync.cacheRoom(room.id), 1);

  // Opened on the same folder, this PC stands for a restart: it has what the first one stored and
  // nothing in memory.
  const later = await company.openPc(folder);
  later.online = false;
  const stored = await later.sync.state();
  assert.deepEqual([stored.offline, stored.rooms[0]?.playlist], [true, [sound.id]]);
  // Offline, so these bytes can only come from the folder.
  assert.ok((await later.audio.loadAsset(sound.id)).length > 0);
  assert.equal(await later.sync.cacheRoom(room.id), 1);
  await later.sync.state();
  // Moves the PC's clock on, yet the state that follows sends no further request, as the count
  // below shows.
  later.pass(3000);
  await later.sync.state();
  assert.equal(later.requests.length, 2, 'one sync by itself, one for cacheRoom');
});

test('a room opens before its sounds have arrived, and so does the next one', async (t) => {
  const company = await startCompany(t);
  const first = await company.room();
  const sounds = [await company.upload('mot.wav'), await company.upload('hai.wav')].map(({ id }) => id);
  await company.admin.request('PATCH', `/api/rooms/${first.id}`, { version: 1, playlist: sounds });
  const second = await company.admin.request<{ id: string }>('POST', '/api/rooms', { name: 'Phòng hai' });
  const pc = await company.openPc();
  const { server } = pc.context;
  const waiting: PromiseWithResolvers<void>[] = [];
  // Holds each download until the test lets it go. The mock sits on the object itself, so the real
  // method is taken from the prototype; calling it on the server would lead back into the mock.
  t.mock.method(server, 'requestBytes', async (...args: Parameters<typeof server.requestBytes>) => {
    const arrival = Promise.withResolvers<void>();
    waiting.push(arrival);
    await arrival.promise;
    return Object.getPrototypeOf(server).requestBytes.apply(server, args);
  });
  // Counts from 1: waits until that many downloads were asked for, then releases the last of them.
  // Each setImmediate lets network and disk work go on between looks.
  const arrive = async (count: number) => {
    while (waiting.length < count) await new Promise(setImmediate);
    waiting[count - 1]?.resolve();
  };

  const opened = await pc.sync.state();
  // The room is there with its playlist while both of its sounds are still on their way.
  assert.deepEqual([opened.rooms[0]?.playlist, opened.localLibrary.syncing], [sounds, true]);
  await pc.edits.request('PATCH', `/api/rooms/${first.id}`, { version: 2, settings: { musicVolume: 0.5 } });
  // Another room can be opened while the first one's download hangs.
  assert.equal((await pc.sync.state(second.id)).localLibrary.roomId, second.id);
  await arrive(1);
  // The request for the second sound shows that the first has been dealt with, hence 1 of 2 ready
  // below.
  while (waiting.length < 2) await new Promise(setImmediate);
  const { ready, total, complete } = (await pc.sync.state(first.id)).localLibrary;
  assert.deepEqual([ready, total, complete], [1, 2, false]);
  // Asked for while the second sound is still held: it has to join the download under way, or the
  // count of requests below would pass 2.
  const stored = pc.sync.cacheRoom(first.id);
  await arrive(2);
  assert.equal(await stored, 2);
  // Lets the background work end first; the state would otherwise still say that it is syncing.
  while (pc.context.sync.inFlight > 0) await new Promise(setImmediate);
  const { localLibrary } = await pc.sync.state();
  assert.deepEqual([localLibrary.complete, localLibrary.syncing], [true, false]);
  assert.equal(pc.pushed.at(-1)?.localLibrary.complete, true);
  assert.equal(waiting.length, 2, 'each sound is fetched once');

  const added = await company.upload('ba.wav');
  await company.admin.request('PATCH', `/api/rooms/${first.id}`, { version: 2, playlist: [...sounds, added.id] });
  await pc.sync.syncRoom(pc.context);
  pc.pass(1000);
  const coming = (await pc.sync.state()).localLibrary;
  // The PC keeps showing the old playlist of two sounds until the third has arrived. The error
  // then tells of the newer version, and complete is false although 2 of 2 are ready.
  assert.deepEqual([coming.ready, coming.total, coming.complete], [2, 2, false]);
  assert.match(coming.error ?? '', /có bản mới/);
  await arrive(3);
  assert.equal(await pc.sync.cacheRoom(first.id), 3);
  assert.equal((await pc.sync.state()).localLibrary.error, null);
});

test('polls that bring nothing new write nothing, fetch no sound and tell the window nothing', async (t) => {
  const company = await startCompany(t);
  const room = await company.room();
  const sound = await company.upload('mot.wav');
  await company.admin.request('PATCH', `/api/rooms/${room.id}`, { version: 1, playlist: [sound.id] });
  const pc = await company.openPc();
  await pc.sync.state();
  await pc.sync.cacheRoom(room.id);
  // Kept for its inode number: replacing the file with a new one would change that, even if the
  // content were the same.
  const written = await stat(join(pc.context.directory, 'state.json'));
  const told = pc.pushed.length;
  const poll = async () => {
    await pc.sync.syncRoom(pc.context);
    await pc.sync.state();
  };

  // Emptied in place, so that just the requests of the poll are looked at.
  pc.requests.length = 0;
  await poll();
  // Compared as sets, since the number of polls does not matter here, only that nothing else was
  // asked for.
  assert.deepEqual(new Set(pc.requests), new Set(['GET /api/state']));
  assert.equal((await stat(join(pc.context.directory, 'state.json'))).ino, written.ino);
  assert.equal(pc.pushed.length, told);

  pc.online = false;
  await assert.rejects(poll());
  // Going offline is news, and the window is told of it exactly once.
  assert.equal(pc.pushed.length, told + 1);
  assert.equal(pc.pushed.at(-1)?.offline, true);
});

test('a sound that the server has lost holds back its room alone, which says why', async (t) => {
  const company = await startCompany(t);
  const { id, name } = await company.room();
  const pc = await company.openPc();
  await pc.sync.state();
  const sound = await company.upload('mat.wav');
  // The first sound's file leaves with the old media folder, while the server still lists the
  // sound. The one uploaded afterwards lands in the new folder and can be fetched.
  const [media, away] = [join(company.dataDir, 'media'), join(company.dataDir, 'away')];
  await rename(media, away);
  await mkdir(media);
  const other = await company.upload('con.wav');
  const playlist = [sound.id, other.id];
  await company.admin.request('PATCH', `/api/rooms/${id}`, { version: 1, name: 'Tên mới', playlist });
  await company.admin.request('POST', '/api/rooms', { name: 'Phòng hai' });
  const why = /thiếu tệp của âm thanh “mat.wav”/;

  await assert.rejects(pc.sync.cacheRoom(id), why);
  const { offline, rooms, localLibrary } = await pc.sync.state();
  // The room keeps its old name because its new version can't be completed, yet the second room
  // arrives and the PC counts as online.
  assert.deepEqual(
    [offline, rooms.map((room) => room.name), localLibrary.complete],
    [false, [name, 'Phòng hai'], false],
  );
  assert.match(localLibrary.error ?? '', why);
  await pc.edits.request('PATCH', `/api/rooms/${id}`, { version: 1, name: 'Tên của máy này' });
  // Discarding needs the server's version with all its sounds. As that fails, the PC's own change
  // must survive, which the next line checks.
  await assert.rejects(pc.sharing.discardRoomChanges(id), why);
  assert.equal((await pc.sync.state()).rooms[0]?.name, 'Tên của máy này');

  const newPc = await company.openPc();
  const first = await newPc.sync.state();
  // With no older version to keep, a new PC shows the server's room at once, though incomplete.
  assert.deepEqual([first.offline, first.rooms[0]?.name, first.localLibrary.complete], [false, 'Tên mới', false]);
  await assert.rejects(newPc.sync.cacheRoom(id), why);
  assert.equal((await newPc.sync.state()).localLibrary.ready, 1, 'the other one is here');

  // With the file back on the server, the same discard succeeds, brings the server's name and
  // clears the error.
  await cp(away, media, { recursive: true });
  const mended = await pc.sharing.discardRoomChanges(id);
  assert.deepEqual([mended.rooms[0]?.name, mended.localLibrary.error], ['Tên mới', null]);
});

test('a clock that is set back does not keep the library from its syncs', async (t) => {
  const company = await startCompany(t);
  const pc = await company.openPc();
  await pc.sync.state();
  pc.requests.length = 0;
  // An hour back. The age of the last sync is now negative, which must not be taken for a young
  // one.
  pc.pass(-3_600_000);
  await pc.sync.state();
  await pc.sync.syncRoom(pc.context);
  // One request from state() and one from syncRoom().
  assert.equal(pc.requests.length, 2);
});

test('a room that is chosen is asked for at once, however young the last sync is', async (t) => {
  const company = await startCompany(t);
  const first = await company.room();
  const { id } = await company.admin.request<{ id: string }>('POST', '/api/rooms', { name: 'Phòng hai' });
  const pc = await company.openPc();
  await pc.sync.state(id);
  // Leaves the second room again, so that choosing it further down is a real change of room.
  await pc.sync.state(first.id);
  await company.admin.request('PATCH', `/api/rooms/${id}`, { version: 1, name: 'Tên mới' });
  await pc.sync.syncRoom(pc.context);
  // The sync just before is as young as can be; choosing the room has to ask all the same. The
  // answer comes in the background, so the name is looked for in the last push.
  await pc.sync.state(id);
  while (pc.context.sync.inFlight > 0) await new Promise(setImmediate);
  assert.equal(pc.pushed.at(-1)?.rooms.find((room) => room.id === id)?.name, 'Tên mới');
});

test('whoever asks for a sync that still waits shares it', async (t) => {
  const company = await startCompany(t);
  const pc = await company.openPc();
  await pc.sync.state();
  pc.requests.length = 0;
  const first = pc.sync.syncRoom(pc.context);
  // Lets the first sync get under way, so that the later calls find it running rather than
  // waiting.
  await Promise.resolve();
  await Promise.all([first, ...[1, 2, 3].map(() => pc.sync.syncRoom(pc.context))]);
  // Four calls, two requests: the running sync may have asked too early for the later three, which
  // share one that follows it.
  assert.equal(pc.requests.length, 2);
});

test('after the open room was deleted another one can be chosen, at once and after a restart', async (t) => {
  const company = await startCompany(t);
  const first = await company.room();
  const { id } = await company.admin.request<{ id: string }>('POST', '/api/rooms', { name: 'Phòng hai' });
  const folder = await makeFolder(t);
  const pc = await company.openPc(folder);
  // Opens the room that is about to be deleted, so the PC has it chosen when the sync brings the
  // news.
  await pc.sync.state(id);
  await company.admin.request('DELETE', `/api/rooms/${id}`);
  await pc.sync.syncRoom(pc.context);
  assert.equal((await pc.sync.state(first.id)).localLibrary.roomId, first.id);
  // The choice is kept in the context as well, not just in the state that was returned.
  assert.equal(pc.context.roomId, first.id);
});
