import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { readFile, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { type Browser, chromium, type Page } from 'playwright-core';
import { shippedFile } from '../../../common/node/shipped-files.ts';

export interface LaunchedApp {
  /** The main window's page, with its bridge. */
  page: Page;
  browser: Browser;
  process: ChildProcess;
  /** Everything written on the error stream so far. */
  errors(): string;
  /** Quits as the user would, and answers once the process has ended. */
  quit(): Promise<void>;
  /** Settles when the process has ended, however it did. */
  ended: Promise<unknown>;
  /** Ends it as a crash would. */
  kill(): Promise<void>;
}

/** Starts the app on a profile, in a window that nobody sees. Its pages are empty unless `program` says otherwise. */
export async function launchApp(
  profileDir: string,
  { program = 'desktop/main/testing/blank-app.ts' } = {},
): Promise<LaunchedApp> {
  const portFile = join(profileDir, 'chromium', 'DevToolsActivePort');
  await rm(portFile, { force: true });
  const app = spawn(process.execPath, [shippedFile(program)], {
    env: {
      ...process.env,
      KESTRUNE_PROFILE: profileDir,
      CHROMIUM_ATTACH: '1',
      CHROMIUM_HEADLESS: '1',
      // Else the key of the secrets would lie in the home of whoever runs the tests.
      XDG_CONFIG_HOME: join(profileDir, 'config'),
    },
    stdio: ['ignore', 'inherit', 'pipe'],
  });
  let errors = '';
  app.stderr.on('data', (text) => {
    errors += text;
  });
  const ended = once(app, 'exit');

  let port = '';
  while (!port) {
    if (app.exitCode !== null) throw new Error(`The app has ended: ${errors}`);
    await wait(50);
    port = (await readFile(portFile, 'utf8').catch(() => '')).split('\n')[0] ?? '';
  }
  const browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`, { isLocal: true });
  const context = browser.contexts()[0];
  let page: Page | undefined;
  while (!page) {
    if (app.exitCode !== null) throw new Error(`The app has ended: ${errors}`);
    for (const candidate of context?.pages() ?? []) {
      if (candidate.url().includes('/window/') && (await candidate.title()) !== '') page = candidate;
    }
    await wait(50);
  }
  const end = async (signal: NodeJS.Signals) => {
    app.kill(signal);
    await ended;
    await browser.close();
  };
  return {
    page,
    browser,
    process: app,
    errors: () => errors,
    ended,
    quit: () => end('SIGTERM'),
    kill: () => end('SIGKILL'),
  };
}
