/*
 * Runs the shortcuts against child processes that stand in for the Windows hook, with a clock that
 * moves only when a test says so. Tests look at both ends: the chords played and errors told on
 * one side, the command lines that the process heard on the other. Each list sent takes the next
 * generation number, and a chord counts only under the number in force. The numbers written out in
 * a test therefore depend on every request before them, and a request added in between shifts
 * them.
 */
import assert from 'node:assert/strict';
import { once } from 'node:events';
import { type TestContext, test } from 'node:test';
import { TestTimers } from '../../live/testing/timers.ts';
import { createDancerShortcuts, validateBindings } from './dancer-shortcuts.ts';
import { type StandInHook, standInHooks } from './testing/stand-in-hook.ts';

/** A process starts slowly on a busy machine. */
const PATIENT = { timeout: 30_000 };

const binding = (shortcut: string, id = shortcut) => ({ id, shortcut });

/**
 * Makes one independent set of shortcuts with its own records and clock. The platform is fixed to
 * `win32` because any other is refused before a process is spawned. Processes that a test leaves
 * running are killed at its end.
 */
function open(t: TestContext, program?: string) {
  const { spawn, started } = standInHooks(program);
  const played: string[] = [];
  const errors: string[] = [];
  const timers = new TestTimers();
  const shortcuts = createDancerShortcuts({
    onShortcut: (id, chord) => played.push(`${id} by ${chord}`),
    onError: ({ message }) => errors.push(message),
    platform: 'win32',
    spawn,
    timers,
  });
  t.after(() => {
    for (const { process } of started) process.kill('SIGKILL');
  });
  /** Has the hook say a line, and waits until it must have been read. */
  const hear = async (hook: StandInHook | undefined, line: string) => {
    // The time makes each mark different, so an earlier one can't end the wait. Marks stay in
    // `heard`, which is why the list of commands is filtered before it is compared.
    const mark = `after ${performance.now()}`;
    hook?.say(line);
    hook?.say(`HEARD ${mark}`);
    await t.waitFor(() => assert.ok(hook?.heard.includes(mark)), PATIENT);
  };
  return { shortcuts, started, played, errors, timers, hear };
}

test('entries that make no chord are told apart from the others', () => {
  const INVALID_ID = 'Mã phím tắt không hợp lệ.';
  const INVALID_CHORD = 'Dùng một chữ A–Z và số 1–999, ví dụ B+10.';
  const TWICE = 'Phím tắt hoặc mã bị trùng.';
  // The id is checked before the chord, and the chord before duplicates. ` s + 13 ` becomes `S+13`
  // and takes both that chord and the id `an`, so the next two entries fail, one for each. A
  // refused entry reserves nothing.
  const { accepted, errors } = validateBindings([
    binding(' s + 13 ', 'an'),
    binding('S+13', 'binh'),
    binding('S+14', 'an'),
    binding('A+1', 'a\tb'),
    binding('A+1', ''),
    binding('A+1', 'x'.repeat(201)),
    binding('Ctrl+S', 'chi'),
    binding('x'.repeat(300), 'dung'),
    null,
    binding('B+1', 'em'),
  ]);
  assert.deepEqual(accepted, [binding('B+1', 'em'), binding('S+13', 'an')]);
  // Errors keep the order of the input. The shortcut of 300 characters is cut to 200, and `null`
  // is reported with an empty id and shortcut.
  assert.deepEqual(
    errors.map(({ id, shortcut, error }) => [id, shortcut.length, error]),
    [
      ['binh', 4, TWICE],
      ['an', 4, TWICE],
      ['a\tb', 3, INVALID_ID],
      ['', 3, INVALID_ID],
      ['x'.repeat(201), 3, INVALID_ID],
      ['chi', 6, INVALID_CHORD],
      ['dung', 200, INVALID_CHORD],
      ['', 0, INVALID_ID],
    ],
  );
  // Without its first entry the list has exactly 26,000, the most allowed: one is accepted and the
  // rest are duplicates. One entry more throws for the whole list.
  const full = Array.from({ length: 26_001 }, () => binding('A+1'));
  assert.equal(validateBindings(full.slice(1)).accepted.length, 1);
  for (const value of [full, {}, undefined]) assert.throws(() => validateBindings(value), TypeError);
});

test('chords play from the first list on, and only while they are in force', async (t) => {
  const { shortcuts, started, played, errors, hear } = open(t);
  // An empty list needs no process but still uses up generation 1, so the first list sent below is
  // number 2.
  assert.deepEqual(await shortcuts.setBindings([]), []);
  assert.equal(started.length, 0);

  await shortcuts.setBindings([binding('S+3', 'an'), binding('B+1', 'binh')]);
  // Differs only in case and order. Its normal form equals the list in force, so nothing is sent
  // and the generation stays 2.
  await shortcuts.setBindings([binding('b+1', 'binh'), binding('s+3', 'an')]);
  const [hook] = started;
  await hear(hook, 'CHORD\t2\tS+3');
  await hear(hook, 'CHORD\t2\tS+4');
  await hear(hook, 'CHORD\t1\tS+3');

  // Suspending sends an empty list as generation 3. A chord under 2 is then outdated, and one
  // under 3 finds no id.
  await shortcuts.suspend();
  await hear(hook, 'CHORD\t2\tS+3');
  await hear(hook, 'CHORD\t3\tS+3');
  await shortcuts.resume();
  await hear(hook, 'CHORD\t4\tB+1');
  assert.deepEqual(played, ['an by S+3', 'binh by B+1']);

  // The first of two lists is never in force.
  const [first, second] = [shortcuts.setBindings([binding('A+1')]), shortcuts.setBindings([binding('A+2')])];
  // Both calls raised the revision before either list was sent. The first is still sent as
  // generation 5, but it no longer has the latest revision and so never goes live.
  await first;
  await hear(hook, 'CHORD\t5\tA+1');
  await second;
  await hear(hook, 'CHORD\t6\tA+2');
  assert.deepEqual(played.slice(2), ['A+2 by A+2']);

  await shortcuts.stop();
  assert.deepEqual(
    hook?.heard.filter((line) => !line.startsWith('after')),
    ['SET\t2\tB+1,S+3', 'SET\t3\t', 'SET\t4\tB+1,S+3', 'SET\t5\tA+1', 'SET\t6\tA+2', 'STOP'],
  );
  // The process ended by itself after `STOP`; a killed one would have no exit code.
  assert.equal(hook?.process.exitCode, 0);
  await assert.rejects(shortcuts.setBindings([]), { message: 'Bộ phím tắt đã đóng.' });
  assert.deepEqual(errors, []);
});

test('a hook that fails is told once, and the next request starts another', async (t) => {
  const { shortcuts, started, played, errors, hear } = open(t);
  const list = [binding('S+3')];
  const failures: [order: string, message: string][] = [
    ['SAY\tERROR\tHOOK_INSTALL_5', 'Phím tắt Windows không hoạt động: HOOK_INSTALL_5'],
    ['RAMBLE', 'Phản hồi phím tắt Windows không hợp lệ.'],
    ['CRASH\t', 'Bộ phím tắt Windows đã dừng (1).'],
    ['CRASH\t Add-Type : no compiler ', 'Bộ phím tắt Windows đã dừng: Add-Type : no compiler'],
  ];
  // Every round sends the same list again. It isn't skipped as already applied, because the
  // failure left no hook, so each round starts a process and takes one more generation.
  for (const [order, message] of failures) {
    assert.deepEqual(await shortcuts.setBindings(list), []);
    const hook = started.at(-1);
    assert.ok(hook);
    hook.tell(order);
    await once(hook.process, 'close');
    // `splice` empties the record, so a message told twice, or one left from an earlier round,
    // would show up here.
    assert.deepEqual(errors.splice(0), [message]);
  }
  // Works without a `suspend` before it: the latest list is sent again, as generation 5 after the
  // four rounds.
  await shortcuts.resume();
  assert.equal(started.length, failures.length + 1);
  await hear(started.at(-1), 'CHORD\t5\tS+3');
  assert.deepEqual(played, ['S+3 by S+3']);
});

test('a hook that can not start is told once, and started again whenever it is needed', async (t) => {
  const { shortcuts, started, errors } = open(t, 'process.exit(1)');
  const list = [binding('S+3')];
  await shortcuts.setBindings(list);
  for (let dialog = 0; dialog < 2; dialog++) {
    // With no hook running, suspending has nothing to send and starts no process; only `resume`
    // tries again.
    await shortcuts.suspend();
    await assert.rejects(shortcuts.resume());
  }
  assert.equal((await shortcuts.setBindings(list)).length, 1);
  // Four starts: one for the first list, one for each of two resumes, one for the last list. The
  // message is told once, since only a confirmed list clears what has been told.
  assert.deepEqual([started.length, errors], [4, ['Bộ phím tắt Windows đã dừng (1).']]);
});

test('a hook that says nothing is waited for no longer than its time', async (t) => {
  const UNCONFIRMED = 'Windows chưa xác nhận cấu hình phím tắt.';
  const { shortcuts, started, errors, timers } = open(t);
  await shortcuts.setBindings([binding('S+3')]);
  started[0]?.tell('BE DEAF');
  const setting = shortcuts.setBindings([binding('S+4', 'an'), binding('Ctrl+S', 'binh')]);
  await t.waitFor(() => assert.deepEqual(timers.waits, [5000]), PATIENT);
  timers.pass(5000);
  // Entries refused by validation come first, then every accepted one with the reason why the list
  // failed.
  assert.deepEqual(
    (await setting).map(({ id, error }) => [id, error]),
    [
      ['binh', 'Dùng một chữ A–Z và số 1–999, ví dụ B+10.'],
      ['an', UNCONFIRMED],
    ],
  );
  assert.deepEqual(errors, ['Bộ phím tắt Windows đã dừng (SIGKILL).', UNCONFIRMED]);

  await shortcuts.setBindings([binding('S+3')]);
  started[1]?.tell('BE DEAF');
  const stopping = shortcuts.stop();
  // Checked without awaiting anything: `stop` doesn't queue behind other requests but turns to the
  // hook at once.
  assert.deepEqual(timers.waits, [1000]);
  timers.pass(1000);
  await stopping;
  assert.equal(started[1]?.process.signalCode, 'SIGKILL');

  // This program reads its input and never reports that it is ready, so the startup limit applies
  // and not the shorter one for a list.
  const silent = open(t, 'process.stdin.resume()');
  const starting = silent.shortcuts.setBindings([binding('S+3')]);
  await t.waitFor(() => assert.deepEqual(silent.timers.waits, [15_000]), PATIENT);
  silent.timers.pass(15_000);
  const TOO_LATE = 'Không khởi động được phím tắt Windows trong thời gian cho phép.';
  assert.deepEqual(await starting, [{ ...binding('S+3'), error: TOO_LATE }]);
  assert.deepEqual(silent.errors, [TOO_LATE]);
});

test('the program that PowerShell gets fits on a command line, and no chord is part of it', async () => {
  let command: readonly string[] = [];
  const shortcuts = createDancerShortcuts({
    onShortcut() {},
    onError() {},
    platform: 'win32',
    // Keeps the command and then fails, so the test needs no PowerShell. The thrown message comes
    // back as the reason for the binding.
    spawn(file, args) {
      command = [file, ...args];
      throw new Error('Không có PowerShell.');
    },
  });
  const [failed] = await shortcuts.setBindings([binding('Q+987')]);
  assert.equal(failed?.error, 'Không có PowerShell.');
  assert.match(command[0] ?? '', /\\System32\\WindowsPowerShell\\v1\.0\\powershell\.exe$/);
  assert.ok(!command.join(' ').includes('987'));
  assert.ok(JSON.stringify(command).length < 20_000);
  // The text stands between these marks; a line that began like the last one would end it early.
  assert.equal(command.at(-1)?.match(/^'@/gm)?.length, 1);
});
