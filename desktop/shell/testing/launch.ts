import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { TestContext } from 'node:test';
import type { PagePort, Value } from '../shell.ts';
import type { TestApp } from './app.ts';

/** `npm run test:electron` names Electron and the bundled test app; else Chromium is the shell under test. */
const { ELECTRON_PROGRAM, ELECTRON_TEST_APP = '' } = process.env;
const COMMAND: [string, ...string[]] = ELECTRON_PROGRAM
  ? [ELECTRON_PROGRAM, '--use-fake-device-for-media-stream', ELECTRON_TEST_APP]
  : [process.execPath, join(import.meta.dirname, 'app.ts')];

/** What the functions that run in a page find in their global scope. */
declare global {
  var port: PagePort;
}

interface Message {
  event?: string;
  id?: number;
  value: never;
  error?: string;
}

export interface LaunchedApp {
  /** What it said of itself: "started" or, when another launch holds its profile, "refused"; then "ready to quit". */
  events: string[];
  /** Settles with the exit code. */
  ended: Promise<number | null>;
  /** Runs a function in the main process. It is sent as text: all that it needs comes in `arg`. */
  run<Result>(work: (app: TestApp, arg: never) => Result | Promise<Result>, arg?: Value): Promise<Result>;
  /** Runs a function in the page of the window with this path. */
  inPage<Result>(path: string, work: (arg: never) => Result | Promise<Result>, arg?: Value): Promise<Result>;
}

/** What ends the apps of each profile. */
const running = new Map<string, (() => Promise<unknown>)[]>();

/** A folder for the profile of one or more launches, until the test ends. */
export async function makeProfile(t: TestContext): Promise<string> {
  const folder = await mkdtemp(join(tmpdir(), 'shell-'));
  t.after(() => removeProfile(folder));
  return folder;
}

/** Ends the apps of this profile first. */
export async function removeProfile(folder: string): Promise<void> {
  for (const end of running.get(folder) ?? []) await end();
  await rm(folder, { recursive: true, maxRetries: 5, retryDelay: 100 });
}

export async function launchApp(profile: string): Promise<LaunchedApp> {
  const [program, ...args] = COMMAND;
  const app = spawn(program, args, {
    env: {
      ...process.env,
      SHELL_TEST_PROFILE: join(profile, 'profile'),
      SHELL_TEST_FILES: import.meta.dirname,
      CHROMIUM_HEADLESS: '1',
      CHROMIUM_ATTACH: '1',
      // Else the key of the secrets would lie in the home of whoever runs the tests.
      XDG_CONFIG_HOME: join(profile, 'config'),
    },
    stdio: ['ignore', 'inherit', 'inherit', 'ipc'],
  });
  const ended = once(app, 'exit').then(([code]) => code);
  const end = () => {
    app.kill();
    return ended;
  };
  running.set(profile, [...(running.get(profile) ?? []), end]);

  const answers = new Map<number, PromiseWithResolvers<never>>();
  const events: string[] = [];
  app.on('message', ({ event, id, value, error }: Message) => {
    if (event) events.push(event);
    const answer = answers.get(id ?? 0);
    if (error === undefined) answer?.resolve(value);
    else answer?.reject(new Error(error));
  });
  ended.then(() => {
    for (const answer of answers.values()) answer.reject(new Error('The app has ended.'));
  });
  const send = <Result>(work: unknown, arg?: Value, path?: string): Promise<Result> => {
    const answer = Promise.withResolvers<never>();
    const id = answers.size + 1;
    answers.set(id, answer);
    app.send({ id, code: String(work), arg, path });
    return answer.promise;
  };
  await once(app, 'message');
  return {
    events,
    ended,
    run: (work, arg) => send(work, arg),
    inPage: (path, work, arg) => send(work, arg, path),
  };
}
