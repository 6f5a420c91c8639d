/*
 * Checks who may take the lock of a data directory: one server at a time, and a new one when the
 * old lock was left behind. Locks are either taken by acquireDirectoryLock or written by hand as
 * JSON with a process id and an instance, to play a server that is gone or still runs. Real child
 * processes supply those ids, since the answer depends on whether a process lives. The options
 * soleOwner and holdsName choose what besides the id counts as proof.
 */
import assert from 'node:assert/strict';
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { readFile, rm, stat, utimes, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { type TestContext, test } from 'node:test';
import { acquireDirectoryLock } from './directory-lock.ts';
import { newFolder } from './testing/serve.ts';

const IN_USE = { message: 'The server data directory is already in use.' };

async function temporaryFolder(t: TestContext): Promise<string> {
  const folder = await newFolder();
  t.after(() => rm(folder, { recursive: true }));
  return folder;
}

async function sleepingProcess(t: TestContext): Promise<{ pid: number; end: () => Promise<void> }> {
  const child = spawn(process.execPath, ['-e', 'console.log(1); setInterval(() => {}, 1000)']);
  const end = async () => {
    // May be called twice, by a test and again by its cleanup. Waiting for the exit of a process
    // that has already ended would never finish.
    if (child.exitCode !== null || child.signalCode !== null) return;
    child.kill('SIGKILL');
    await once(child, 'exit');
  };
  t.after(end);
  // The first output shows that the process really runs before its id is used.
  await once(child.stdout, 'data');
  return { pid: child.pid ?? 0, end };
}

test('a folder has one server at a time, and its lock goes with the server', async (t) => {
  const root = await temporaryFolder(t);
  const release = await acquireDirectoryLock(root);
  await assert.rejects(acquireDirectoryLock(root), IN_USE);
  await release();
  const again = await acquireDirectoryLock(root);
  // The first release is used again while the second lock is held, which must not free it.
  await release();
  await assert.rejects(acquireDirectoryLock(root), IN_USE, 'a second release does nothing');

  const file = join(root, '.server-lock.json');
  const otherLock = JSON.stringify({ pid: 1, instance: 'another' });
  await writeFile(file, otherLock);
  // The file now names another instance, so this release has to leave it alone.
  await again();
  assert.equal(await readFile(file, 'utf8'), otherLock, "another server's lock stays");
});

test('a left lock is taken over, that of a living server is respected', async (t) => {
  const root = await temporaryFolder(t);
  const file = join(root, '.server-lock.json');
  const other = await sleepingProcess(t);
  const lockOf = (pid: number) => JSON.stringify({ pid, instance: 'left' });
  // As where only the process id tells.
  const acquire = (soleOwner = false) => acquireDirectoryLock(root, { soleOwner, holdsName: false });

  await writeFile(file, lockOf(other.pid));
  await assert.rejects(acquire(), IN_USE);
  // The same living process no longer counts when the caller says it is the sole owner. The double
  // call takes the lock and releases it at once, here and below.
  await (await acquire(true))();

  await writeFile(file, lockOf(other.pid));
  // Dates the lock to 1970. The id does belong to a living process, but that one can't have
  // written a lock from before the machine started.
  await utimes(file, 0, 0);
  await (await acquire())();
  await assert.rejects(stat(file), { code: 'ENOENT' }, 'older than the machine’s last start');

  await writeFile(file, lockOf(other.pid));
  await other.end();
  await (await acquire())();

  // A container's next start has the same process id as the one that was killed.
  await writeFile(file, lockOf(process.pid));
  await (await acquire())();
  // An empty file names no owner and is taken over, unlike the broken content further down.
  await writeFile(file, '');
  await (await acquire())();

  // Readable JSON, but 0 is no id of a single process. It is refused with a message other than
  // that for text that can't be parsed.
  await writeFile(file, lockOf(0));
  await assert.rejects(acquire(), { message: 'Invalid server data-directory lock.' });
  await writeFile(file, '{');
  await assert.rejects(acquire(), /^Error: Server lock cannot be verified\./);
});

test('a killed server is gone at once', { skip: process.platform !== 'linux' }, async (t) => {
  const root = await temporaryFolder(t);
  // The shell starts sleep, prints its id and then becomes cat, which never collects its ended
  // children. The killed sleep so keeps its id as a zombie.
  const parent = spawn('sh', ['-c', 'sleep 60 & echo $!; exec cat']);
  t.after(() => parent.kill());
  const pid = Number((await once(parent.stdout, 'data'))[0]);
  // Its answer comes from `cat`, which clears nothing away.
  parent.stdin.write('.');
  await once(parent.stdout, 'data');
  process.kill(pid);
  await writeFile(join(root, '.server-lock.json'), JSON.stringify({ pid, instance: 'left' }));
  // Tries again until the lock is granted, as the signal takes a moment to work.
  await t.waitFor(async () => (await acquireDirectoryLock(root))());
  // Signal 0 only asks whether the id exists. It still does, so the lock was granted in spite of
  // it.
  assert.ok(process.kill(pid, 0));
});

test('where the system tells who lives, a left lock with the id of another program is taken over', async (t) => {
  const root = await temporaryFolder(t);
  const file = join(root, '.server-lock.json');
  const options = JSON.stringify({ holdsName: true });
  const start = `
    import { acquireDirectoryLock } from ${JSON.stringify(import.meta.resolve('./directory-lock.ts'))};
    await acquireDirectoryLock(${JSON.stringify(root)}, ${options});
    console.log(1);
    setInterval(() => {}, 1000);`;
  const server = spawn(process.execPath, ['--input-type=module', '-e', start]);
  t.after(() => server.kill('SIGKILL'));
  await once(server.stdout, 'data');
  // As long as the first server lives its lock holds, so the takeover below comes from its end and
  // not from the option.
  await assert.rejects(acquireDirectoryLock(root, { holdsName: true }), IN_USE);

  server.kill('SIGKILL');
  await once(server, 'exit');
  // A living process that has nothing to do with the lock now has the id in it, as when the system
  // gives an old id out again.
  const { pid } = await sleepingProcess(t);
  await writeFile(file, JSON.stringify({ pid, instance: 'left' }));
  const release = await acquireDirectoryLock(root, { holdsName: true });
  await release();
  // Taking the lock a second time shows that the release gave back all that was held.
  await (await acquireDirectoryLock(root, { holdsName: true }))();
});

test('of several servers that find the same left lock one takes it', async (t) => {
  const root = await temporaryFolder(t);
  const gone = await sleepingProcess(t);
  await gone.end();
  await writeFile(join(root, '.server-lock.json'), JSON.stringify({ pid: gone.pid, instance: 'left' }));

  // Each child stays alive after its answer. If the winner ended, its lock would be a left one
  // again and a slower child could take it too.
  const start = `
    import { acquireDirectoryLock } from ${JSON.stringify(import.meta.resolve('./directory-lock.ts'))};
    await acquireDirectoryLock(${JSON.stringify(root)}).then(() => console.log('mine'), () => console.log('refused'));
    setInterval(() => {}, 1000);`;
  const children = Array.from({ length: 6 }, () => spawn(process.execPath, ['--input-type=module', '-e', start]));
  t.after(() => children.map((child) => child.kill('SIGKILL')));
  const outcomes = await Promise.all(
    children.map(async ({ stdout }) => String((await once(stdout, 'data'))[0]).trim()),
  );
  // Which child wins is open, so the answers are sorted: exactly one 'mine', then five refusals.
  assert.deepEqual(outcomes.toSorted(), ['mine', 'refused', 'refused', 'refused', 'refused', 'refused']);
});
