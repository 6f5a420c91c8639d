/*
 * Runs the studio and floating bridges against a fake port instead of a main process. The port
 * records each call and answers from the test's own function, while events are pushed by hand. So
 * the tests see both what a page gets and what was really sent.
 */
import assert from 'node:assert/strict';
import { mock, test } from 'node:test';
import type { PagePort, Reply, Value } from '../shell/shell.ts';
import { makeBridge as makeFloatingBridge } from './floating-controls.bridge.ts';
import { makeBridge as makeStudioBridge } from './studio.bridge.ts';

/**
 * A failure is a reply with `ok: false`, not a rejected call, so turning it into an error is left
 * to the bridge.
 */
function createPort(answer: (name: string, args: unknown[]) => Reply) {
  const listeners = new Map<string, Set<(value: Value) => void>>();
  const calls: [string, unknown[]][] = [];
  const port: PagePort = {
    call: async (name, args) => {
      calls.push([name, args]);
      return answer(name, args);
    },
    on(event, listener) {
      const all = listeners.get(event) ?? new Set();
      // `add` answers the set itself, so the function returned below removes the listener from the
      // very set that `push` reads.
      listeners.set(event, all.add(listener));
      return () => all.delete(listener);
    },
    // A file that the page made itself gets an empty path; the type `disk` marks those that have
    // one.
    pathsOf: async (files) =>
      files.map((file) => (file instanceof File && file.type === 'disk' ? `/${file.name}` : '')),
  };
  const push = (event: string, value: Value) => {
    for (const listener of listeners.get(event) ?? []) listener(value);
  };
  return { port, calls, push };
}

const onDisk = (name: string) => new File([], name, { type: 'disk' });

test('a failed operation raises exactly the main process message', async () => {
  const { port } = createPort(() => ({ ok: false, error: 'Thao tác cửa sổ không hợp lệ.' }));
  await assert.rejects(makeStudioBridge(port).studio.windowControl('min'), {
    message: 'Thao tác cửa sổ không hợp lệ.',
  });
});

test('imports send the paths of files on disk and report the others first', async () => {
  const { port, calls } = createPort(() => ({
    ok: true,
    value: { assets: [], errors: [{ name: 'b.wav', error: 'hỏng' }] },
  }));
  const { studio } = makeStudioBridge(port);
  // The middle file has no path: it is left out of the call, and its error comes before the one
  // that the port answers for b.wav.
  const result = await studio.importFiles([onDisk('a.wav'), new File([], 'trang.wav'), onDisk('b.wav')], 'effect');
  assert.deepEqual(calls, [['importFiles', [['/a.wav', '/b.wav'], 'effect']]]);
  assert.deepEqual(result.errors, [
    { name: 'trang.wav', error: 'Tệp này chưa có đường dẫn trên máy.' },
    { name: 'b.wav', error: 'hỏng' },
  ]);

  // One more than the limit. The count of calls stays at 1, as the refusal comes before anything
  // is sent.
  const tooMany = Array.from({ length: 501 }, () => onDisk('a.wav'));
  await assert.rejects(studio.importFiles(tooMany, 'effect'), { message: 'Chọn tối đa 500 tệp mỗi lần nhập.' });
  assert.equal(calls.length, 1);
});

test('rooms that the page holds are not sent again, and a state that counts on others is asked for anew', async () => {
  const [one, two, three] = ['mot', 'hai', 'ba'].map((id) => ({ id }));
  // Taken one by one: the first answers the page's own request, the second the one that the bridge
  // makes when a room is missing.
  const answers: Value[] = [
    {
      revision: 1,
      rooms: [
        { number: 1, room: one },
        { number: 2, room: two },
      ],
    },
    { revision: 3, rooms: [{ number: 3, room: three }] },
  ];
  const { port, calls, push } = createPort(() => ({ ok: true, value: answers.shift() }));
  const { studio } = makeStudioBridge(port);
  const seen: unknown[] = [];
  studio.onState(({ revision, rooms }) => seen.push([revision, rooms.map(({ id }) => id)]));
  assert.equal((await studio.getState('mot')).rooms.length, 2);

  // Only numbers, in reverse order: the rooms themselves must come from the first answer.
  push('state', { revision: 2, rooms: [{ number: 2 }, { number: 1 }] });
  // Lets the promises under way settle before the next state arrives.
  await new Promise(setImmediate);
  // Room 3 was never sent, so this state can't be put together from what is held.
  push('state', { revision: 3, rooms: [{ number: 3 }] });
  await new Promise(setImmediate);
  assert.deepEqual(seen, [
    [2, ['hai', 'mot']],
    [3, ['ba']],
  ]);
  // Revision 2 caused no call. The second entry is the request for room 3, made with no room id
  // and an empty list.
  assert.deepEqual(calls, [
    ['getState', ['mot', []]],
    ['getState', [undefined, []]],
  ]);
});

test('a failing listener misses nothing and disturbs no other', async (t) => {
  // Keeps the expected errors out of the test's output and counts them.
  const logged = t.mock.method(console, 'error', () => {});
  const { port, push } = createPort(() => ({ ok: true }));
  const { studio } = makeStudioBridge(port);
  const failing = mock.fn(() => {
    throw new Error('lỗi');
  });
  const steady = mock.fn();
  studio.onShortcut(failing);
  const end = studio.onShortcut(steady);
  push('shortcut', 'pad-1');
  // Ends only the second subscription, so `pad-2` reaches the failing listener alone.
  end();
  push('shortcut', 'pad-2');
  await Promise.resolve();
  // It threw on `pad-1` and was still called for `pad-2`; each throw is logged once.
  assert.equal(failing.mock.callCount(), 2);
  assert.deepEqual(
    steady.mock.calls.map((call) => call.arguments),
    [['pad-1']],
  );
  assert.equal(logged.mock.callCount(), 2);
});

test('the floating window can ask for nothing but its actions', async () => {
  const { port, calls } = createPort(() => ({ ok: true, value: true }));
  const { floatingControls } = makeFloatingBridge(port);
  assert.equal(await floatingControls.action('show-main'), true);
  // @ts-expect-error a page's own mistake
  await assert.rejects(floatingControls.action('delete'), { message: 'Thao tác không hợp lệ.' });
  // Only `show-main` reached the port; the unknown action was refused before it.
  assert.equal(calls.length, 1);
});
