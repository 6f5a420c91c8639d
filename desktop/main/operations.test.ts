/*
 * Checks that a call is answered only if the operation exists, belongs to the calling window and
 * comes from that window's own address. Two plain objects play the windows, since they are
 * compared by identity and address alone.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { answerCall, floatingOperations, named } from './operations.ts';
import { MainWindow } from './windows/main-window.ts';

test('a page is answered at its own address only, and only what its own window may ask', async () => {
  const [main, floating] = [{ address: 'app://main' }, { address: 'app://floating' }];
  const save = () => Promise.reject(Object.assign(new Error('ENOSPC: no space left'), { code: 'ENOSPC' }));
  // This main window is never opened, which is why showing it gives false and "stop-all" finds it
  // closed.
  const served = [
    { window: () => main, operations: new Map(named({ getVersion: () => '1.0', save })) },
    { window: () => floating, operations: new Map(named(floatingOperations(new MainWindow(), 'en'), 'floating.')) },
  ];
  const call = (window: { address: string }, name: string, args: string[] = [], address = window.address) =>
    answerCall(served, { window, address }, name, args);
  assert.equal(await call(main, 'getVersion'), '1.0');
  assert.equal(await call(floating, 'floating.language'), 'en');
  assert.equal(await call(floating, 'floating.action', ['show-main']), false);

  // "constructor" is a name that every plain object inherits; looked up in a map, it is unknown
  // like any other. "delete" fails on the list of actions, before the window is tried.
  const refused: [Promise<unknown>, string][] = [
    [call(floating, 'getVersion'), 'Nguồn yêu cầu không hợp lệ.'],
    [call(main, 'getVersion', [], 'app://elsewhere'), 'Nguồn yêu cầu không hợp lệ.'],
    [call(main, 'floating.action', ['stop-all']), 'Nguồn yêu cầu không hợp lệ.'],
    [call(main, 'save'), 'Ổ đĩa đã đầy.'],
    [call(main, 'constructor'), 'Chưa có thao tác constructor.'],
    [call(floating, 'floating.action', ['delete']), 'Thao tác không hợp lệ.'],
    [call(floating, 'floating.action', ['stop-all']), 'Cửa sổ chính đã đóng.'],
  ];
  await Promise.all(refused.map(([answer, message]) => assert.rejects(answer, { message })));
});
