/*
 * Checks that a recording survives what can happen to its file: reopening, damaged lines and a
 * full disk. The first two tests write and read temporary files within this process. The last
 * needs a file size limit, so it runs the recorder in a child process and reads the result here.
 */
import assert from 'node:assert/strict';
import { spawnSync } from 'node:child_process';
import { appendFileSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type TestContext, test } from 'node:test';
import { createRecorder, readRecording, readRecords } from './gift-replay.ts';

function recordingFile(t: TestContext): string {
  const folder = mkdtempSync(join(tmpdir(), 'recording-'));
  t.after(() => rmSync(folder, { recursive: true }));
  return join(folder, 'live.jsonl');
}

test('a recording gives back what was written, in lines that other tools can read', (t) => {
  const file = recordingFile(t);
  // About 1.4 MB, over forty times the reader's 32 KiB chunk: the line has to be pieced together
  // from many chunks, with some characters cut at a chunk's edge.
  const long = 'ạ💖'.repeat(200_000);
  const recorder = createRecorder(file);
  recorder.write({ user: 'Mỹ' }, 5);
  // Stored as null, since JSON would drop an undefined payload and the reader refuses a line
  // without one.
  recorder.write(undefined, 6, 'workerInfo');
  recorder.write({ long }, 7, 'WebcastChatMessage');
  recorder.close();
  assert.throws(() => recorder.write({}, 8));
  const again = createRecorder(file);
  again.write([1], 8, 'roomInfo');
  again.close();

  assert.match(
    readFileSync(file, 'utf8').slice(0, 100),
    /^{"receivedAt":5,"type":"WebcastGiftMessage","payload":{"user":"Mỹ"}}\n{/,
  );
  assert.deepEqual(readRecords(file), [
    { receivedAt: 5, type: 'WebcastGiftMessage', payload: { user: 'Mỹ' } },
    { receivedAt: 6, type: 'workerInfo', payload: null },
    { receivedAt: 7, type: 'WebcastChatMessage', payload: { long } },
    { receivedAt: 8, type: 'roomInfo', payload: [1] },
  ]);
});

test('a bad line is named, or passed over where the rest is wanted', (t) => {
  const file = recordingFile(t);
  // The times 1.5 and "3" are no whole numbers and read as undefined; a missing or null type
  // becomes the gift type. Blank lines yield nothing but still count, so the line appended below
  // is number 5.
  writeFileSync(file, '{"receivedAt":1.5,"payload":1}\r\n\r\n{"receivedAt":"3","type":null,"payload":2}\r\n  \r\n');
  const good = [1, 2].map((payload) => ({ receivedAt: undefined, type: 'WebcastGiftMessage', payload }));
  assert.deepEqual(readRecords(file), good);

  appendFileSync(file, '{"type":"roomInfo"}\n');
  assert.throws(() => readRecords(file), { message: 'Dòng 5 thiếu payload.' });
  writeFileSync(file, readFileSync(file, 'utf8').replace('{"type":"roomInfo"}', '{"receivedAt":7,"payl'));
  assert.throws(() => readRecords(file), { message: 'Dòng 5 không phải JSON hợp lệ.' });
  assert.deepEqual(readRecording(file), good);
});

test('a line that the disk has no room for leaves the recording readable', {
  skip: process.platform === 'win32',
}, (t) => {
  const file = recordingFile(t);
  // The handler keeps the size limit's signal from ending the process, so the write comes back
  // short or fails. The exit code is 0 only if the long write threw; 'after' must then land right
  // behind 'before'.
  const script = `
    import { createRecorder } from ${JSON.stringify(import.meta.resolve('./gift-replay.ts'))};
    process.on('SIGXFSZ', () => {});
    const recorder = createRecorder(${JSON.stringify(file)});
    recorder.write('before', 1);
    let failed = false;
    try { recorder.write('x'.repeat(2000), 2); } catch { failed = true; }
    recorder.write('after', 3);
    process.exit(failed ? 0 : 1);`;
  // Files of this process may grow to 1 KiB: the long line is written in part.
  const limited = ['-c', 'ulimit -f 1; exec "$0" --input-type=module -e "$1"', process.execPath, script];
  const { status, stderr } = spawnSync('bash', limited, { encoding: 'utf8' });
  assert.equal(status, 0, stderr);
  assert.deepEqual(
    readRecords(file).map(({ payload }) => payload),
    ['before', 'after'],
  );
});
