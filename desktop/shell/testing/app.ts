import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { platform } from '../platform.ts';
import type { Caller, Shell, ShellWindow, ShippedPageFile, Value, WindowOptions } from '../shell.ts';

/*
 * The main process of the app that the shell's tests drive (`shell.test.ts`). It runs functions that they send: here, or
 * in the page of one of its windows.
 */

const { SHELL_TEST_PROFILE: profileDir = '', SHELL_TEST_FILES: folder = '' } = process.env;

interface Run {
  code: string;
  arg?: Value;
  /** The path of the window whose page runs it. */
  path?: string;
}

/** What the functions that run in this process are given. */
export interface TestApp {
  shell: Shell;
  windows: Map<string, ShellWindow>;
  /** What happened, in order. */
  log: string[];
  open(options: Partial<WindowOptions> & { path: string }): Promise<ShellWindow>;
}

const log: string[] = [];
const windows = new Map<string, ShellWindow>();
const runs = new Map<number, PromiseWithResolvers<Value | undefined>>();

async function answer({ window, address }: Caller, name: string, args: Value[]): Promise<Value | undefined> {
  switch (name) {
    case 'done':
      runs.get(Number(args[0]))?.resolve(args[1]);
      return;
    case 'failed':
      runs.get(Number(args[0]))?.reject(new Error(String(args[1])));
      return;
    case 'whoami':
      return [[...windows].find(([, known]) => known === window)?.[0] ?? null, address];
    case 'fail':
      throw new Error(String(args[0]));
    case 'count':
      for (let number = 0; number < Number(args[0]); number++) window.send('number', number);
      return;
    default:
      return args;
  }
}

function runInPage({ path = '', code, arg = null }: Run): Promise<Value | undefined> {
  const run = Promise.withResolvers<Value | undefined>();
  runs.set(runs.size, run);
  windows.get(path)?.send('run', { id: runs.size - 1, code, arg });
  return run.promise;
}

function pageFile(path: string): ShippedPageFile | undefined {
  if (path.endsWith('.html')) {
    const bytes = readFileSync(join(folder, 'page.html'));
    return { type: 'text/html', bytes, policy: "default-src 'self' 'unsafe-inline' 'unsafe-eval'; frame-src *" };
  }
  // A sound processor that copies nothing: its output is silence.
  const worklet = 'registerProcessor("still", class extends AudioWorkletProcessor { process() { return true; } })';
  return path === 'worklet.js' ? { type: 'text/javascript', bytes: Buffer.from(worklet) } : undefined;
}

async function start(): Promise<void> {
  const shell = await platform.start({
    profileDir,
    appName: 'Shell test',
    file: pageFile,
    onCall: answer,
    onOtherLaunch: () => log.push('other launch'),
    onAllWindowsClosed: () => log.push('all windows closed'),
    async onQuit() {
      await wait(100);
      process.send?.({ event: 'ready to quit' });
    },
  });
  if (!shell) {
    process.send?.({ event: 'refused' }, () => process.exit());
    return;
  }

  const app: TestApp = {
    shell,
    windows,
    log,
    async open(options) {
      const bridge = join(folder, `test.${platform.name}.js`);
      const window = await shell.openWindow({ bridge, title: 'Shell test', width: 800, height: 600, ...options });
      windows.set(options.path, window);
      await window.load();
      return window;
    },
  };
  process.on('message', async ({ id, ...run }: Run & { id: number }) => {
    const work = async () => (run.path ? runInPage(run) : new Function(`return ${run.code}`)()(app, run.arg));
    await work().then(
      (value) => process.send?.({ id, value }),
      (error) => process.send?.({ id, error: String(error) }),
    );
  });
  process.send?.({ event: 'started' });
}

// Not awaited: Electron becomes ready only after this module has run.
void start();
