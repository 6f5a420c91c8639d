/*
 * Feeds one LibraryAnswers a run of library texts in seven-byte pieces and checks both the content
 * it reads and which objects it hands back. Each read is compared with what the last good one
 * left, so the order of the reads matters.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { LibraryAnswers } from './library-answers.ts';

const room = (id: string, name: string) => ({ id, name, pads: [], playlist: [] });
const makeLibrary = (...rooms: object[]) => ({ revision: 1, rooms, assets: [], capabilities: { roomPasswords: 1 } });

test('an answer is read as it stands, and what it repeats stays the same record', async () => {
  const answers = new LibraryAnswers();
  const read = (text: string) => answers.read({ parts: inChunks(text), tag: null });
  // Quotes, brackets and backslashes inside names must not end a member early. The name of 'ba' is
  // one backslash, written as two in JSON: an even run, so the quote after it does close the
  // string.
  const library = makeLibrary(room('mot', '"],}\\" \\\\'), room('hai', 'Phòng {[,:'), room('ba', '\\'));
  const first = await read(JSON.stringify(library));
  assert.deepEqual(first, library);
  assert.equal(await read(JSON.stringify(library)), first);

  const changed = makeLibrary(room('ba', '\\'), room('hai', 'Đổi tên'), room('mot', '"],}\\" \\\\'));
  const second = await read(JSON.stringify(changed));
  assert.deepEqual(second, changed);
  // Rooms are matched by their bytes and not by their place, so these two keep their records
  // though they swapped ends.
  assert.deepEqual([second.rooms[0] === first.rooms[2], second.rooms[2] === first.rooms[0]], [true, true]);
  assert.deepEqual(await read(JSON.stringify(library, null, 2)), library);

  for (const text of ['', '<html>', '{"rooms":[', '{"rooms":[{}]}', '[]', '{"rooms":[1],"assets":[]}', 'null']) {
    await assert.rejects(read(text), text);
  }
  // A rejected answer leaves the last good state in place, because the fields are set only after
  // validation.
  assert.deepEqual(await read(JSON.stringify(library)), library);
});

/** The bytes as a network may deliver them. */
function* inChunks(text: string): Generator<Buffer> {
  const bytes = Buffer.from(text);
  for (let at = 0; at < bytes.length; at += 7) yield bytes.subarray(at, at + 7);
}
