/*
 * Runs the importer on a mocked clock, with an import that ends only when the test resolves its
 * promise, and collects the notices that appear.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { sampleRoom } from '../testing/rooms.ts';
import { createImporter } from './import-audio.ts';
import { WindowState } from './window-state.ts';

test('only a drop that takes long is told before its end', async (t) => {
  t.mock.timers.enable({ apis: ['setTimeout'] });
  const told: string[] = [];
  const state = new WindowState();
  state.data.rooms = [{ ...sampleRoom(), access: { protected: false, version: 1 } }];
  state.selectedRoomId = sampleRoom().id;
  // Replaced for each run; `importFiles` looks it up when it is called, so it gets the promise of
  // its own run.
  let stick = Promise.withResolvers<void>();
  const importFiles = () => stick.promise.then(() => ({ assets: [], errors: [] }));
  const importAudio = createImporter({
    studio: { importFiles, pickFiles: importFiles },
    state,
    toast: (text) => told.push(text),
    warn: (text) => told.push(text),
    render: () => {},
  });
  const importFor = async (ms: number, ...from: Parameters<typeof importAudio>) => {
    stick = Promise.withResolvers();
    const done = importAudio(...from);
    t.mock.timers.tick(ms);
    stick.resolve();
    await done;
    // A timer that the end of the import had left running would tell its notice here, and the 200
    // ms case would fail.
    t.mock.timers.tick(60_000);
    return told.splice(0);
  };
  const files = [new File([], 'a.mp3'), new File([], 'b.mp3')];
  assert.deepEqual(await importFor(200, 'effect', { files }), []);
  assert.deepEqual(await importFor(20_000, 'effect', { files }), ['Đang nhập 2 tệp. Chờ đến khi app báo đã thêm.']);
  // Without `files` the importer goes through `pickFiles` and sets no timer, however long it
  // takes.
  assert.deepEqual(await importFor(20_000, 'effect'), []);
});
