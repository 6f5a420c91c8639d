import { createHash, randomUUID } from 'node:crypto';
import { open, readFile, rm, stat, utimes } from 'node:fs/promises';
import { createServer } from 'node:net';
import { uptime } from 'node:os';
import { join } from 'node:path';
import { patiently } from '../common/node/replace-file.ts';
import { isRecord } from '../common/record-checks.ts';

const LOCK_FILE = '.server-lock.json';
const IN_USE = 'The server data directory is already in use.';
const BEING_OPENED = 'The server data directory is being opened by another process.';

/** The locks of this process: the lock's instance by its folder. */
const held = new Map<string, string>();

interface LockOptions {
  /** The caller knows that no other process uses the folder, so any lock file is left over. */
  soleOwner?: boolean;
  /**
   * The local name is held for as long as the folder, and decides alone. Windows ends a server without a word, may keep
   * its uptime over a shutdown, and soon gives its process id to another program.
   */
  holdsName?: boolean;
}

/**
 * Keeps every other server of this machine off a data folder, and answers how to release it. A lock whose owner is gone
 * is taken over.
 */
export async function acquireDirectoryLock(
  root: string,
  { soleOwner = false, holdsName = process.platform === 'win32' }: LockOptions = {},
): Promise<() => Promise<void>> {
  const key = process.platform === 'win32' ? root.toLowerCase() : root;
  if (held.has(key)) throw new Error(IN_USE);
  const file = join(root, LOCK_FILE);
  const instance = randomUUID();
  held.set(key, instance);
  let freeName = async () => {};
  try {
    freeName = await takeName(key, holdsName ? IN_USE : BEING_OPENED);
    if (!(await createLock(file, instance))) {
      if (!soleOwner && !holdsName) await refuseLivingOwner(file);
      await patiently(() => rm(file));
      if (!(await createLock(file, instance))) throw new Error(BEING_OPENED);
    }
    if (!holdsName) await freeName();
  } catch (error) {
    await freeName();
    held.delete(key);
    throw error;
  }

  // A lock older than the machine's last start is left over. Both times come from a clock that may be set right later.
  const refresh = setInterval(() => utimes(file, new Date(), new Date()).catch(() => undefined), 60_000).unref();

  let released = false;
  return async () => {
    if (released) return;
    released = true;
    clearInterval(refresh);
    try {
      const owner: unknown = JSON.parse(await readFile(file, 'utf8'));
      if (isRecord(owner) && owner.instance === instance) await patiently(() => rm(file));
    } finally {
      if (holdsName) await freeName();
      held.delete(key);
    }
  };
}

async function createLock(file: string, instance: string): Promise<boolean> {
  try {
    const lock = await open(file, 'wx', 0o600);
    try {
      await lock.writeFile(JSON.stringify({ pid: process.pid, instance }));
      await lock.sync();
    } finally {
      await lock.close();
    }
    return true;
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'EEXIST') return false;
    throw error;
  }
}

async function refuseLivingOwner(file: string): Promise<void> {
  const { mtimeMs, size } = await stat(file);
  const startOfMachine = Date.now() - uptime() * 1000;
  // An empty lock is that of a server killed before it had written its name.
  if (size === 0 || mtimeMs < startOfMachine) return;

  const owner = await readFile(file, 'utf8')
    .then((text): unknown => JSON.parse(text))
    .catch(() => {
      throw new Error('Server lock cannot be verified. Check that no other server uses this data directory.');
    });
  if (!isRecord(owner) || !isProcessId(owner.pid) || typeof owner.instance !== 'string') {
    throw new Error('Invalid server data-directory lock.');
  }
  // In a container every start has the same process id: such a lock is this process's own only when it holds it.
  const isRunning = owner.pid === process.pid ? [...held.values()].includes(owner.instance) : await isAlive(owner.pid);
  if (isRunning) throw new Error(IN_USE);
}

function isProcessId(value: unknown): value is number {
  return Number.isSafeInteger(value) && Number(value) > 0;
}

async function isAlive(pid: number): Promise<boolean> {
  try {
    process.kill(pid, 0);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ESRCH') return false;
    throw error;
  }
  // A killed process answers until its parent has cleared it away, which in some containers never happens.
  const status = await readFile(`/proc/${pid}/status`, 'utf8').catch(() => '');
  return !/^State:\s*[ZX]/m.test(status);
}

/**
 * Takes a local name that one process of this machine at a time can have, so that two servers that find the same left
 * lock can't both take it. Answers how to free it; the system does so when the process ends, however it ends.
 */
async function takeName(key: string, refusal: string): Promise<() => Promise<void>> {
  const name = `kestrune-${createHash('sha256').update(key).digest('hex').slice(0, 32)}`;
  // Only these two systems have such names.
  const addresses: Partial<Record<NodeJS.Platform, string>> = { win32: `\\\\.\\pipe\\${name}`, linux: `\0${name}` };
  const address = addresses[process.platform];
  if (!address) return async () => {};
  const gate = createServer().unref();
  await new Promise<void>((resolve, reject) => {
    gate.once('error', (error: NodeJS.ErrnoException) => {
      reject(error.code === 'EADDRINUSE' ? new Error(refusal) : error);
    });
    gate.listen(address, resolve);
  });
  return () => new Promise((resolve) => void gate.close(() => resolve()));
}
