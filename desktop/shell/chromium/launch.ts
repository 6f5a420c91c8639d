import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { Readable, Writable } from 'node:stream';
import { setTimeout as wait } from 'node:timers/promises';
import { DevTools } from './devtools.ts';

/*
 * Two variables of the environment are for tests. CHROMIUM_HEADLESS=1 shows no windows. CHROMIUM_ATTACH=1 lets Playwright
 * attach (`chromium.connectOverCDP`), through the port named in the file `DevToolsActivePort` of the browser's profile,
 * and gives the pages a pretended microphone. Any program of this machine can use that port.
 */

/** Chromium with a profile of its own and no window yet. */
export interface Chromium {
  readonly devtools: DevTools;
  /** Whether its windows can be seen. */
  readonly visible: boolean;
  /** Settles when the browser has ended, however it did. */
  readonly ended: Promise<void>;
  /** The end of what it wrote on its error stream: why it ended, if it could say so. */
  lastWords(): string;
  /** Opens a window without the browser's own bars; it appears as a new page target of this address. */
  openWindow(address: string): Promise<void>;
  close(): Promise<void>;
}

function flags(profile: string, appName: string | undefined, visible: boolean): string[] {
  return [
    `--user-data-dir=${profile}`,
    '--test-type', // hides the bar that warns of the other flags
    // As in Electron: a server knows the app's own pages by its name.
    ...(appName ? [`--user-agent=Mozilla/5.0 (Chromium) ${appName}/1`] : []),
    '--no-first-run',
    '--no-default-browser-check',
    '--password-store=basic',
    '--disable-sync',
    '--disable-background-networking',
    '--disable-component-update',
    '--hide-crash-restore-bubble',
    // Pages sound without a click, and keep their pace while they are covered or minimised.
    '--autoplay-policy=no-user-gesture-required',
    '--disable-background-timer-throttling',
    '--disable-renderer-backgrounding',
    '--disable-backgrounding-occluded-windows',
    // The browser calls its maker in spite of the flags above.
    '--host-resolver-rules=MAP *.google.com ~NOTFOUND, MAP *.googleapis.com ~NOTFOUND, MAP *.gvt1.com ~NOTFOUND',
    ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []), // Chromium refuses to sandbox as root
    ...(visible ? [] : ['--headless=new']),
    ...(process.env.CHROMIUM_ATTACH ? ['--remote-debugging-port=0', '--use-fake-device-for-media-stream'] : []),
  ];
}

/** What keeps the browser's own habits out of the app. Read by the browser when it starts for the first time. */
function writePreferences(profile: string, downloadDir: string): void {
  const file = join(profile, 'Default', 'Preferences');
  if (existsSync(file)) return;
  mkdirSync(join(profile, 'Default'), { recursive: true });
  const preferences = {
    translate: { enabled: false }, // else a bubble covers pages that aren't in the system's language
    credentials_enable_service: false,
    download: { prompt_for_download: true, default_directory: downloadDir },
    download_bubble: { partial_view_enabled: false },
  };
  writeFileSync(file, JSON.stringify(preferences));
}

export function hasDisplay(): boolean {
  const { CHROMIUM_HEADLESS, DISPLAY, WAYLAND_DISPLAY } = process.env;
  if (CHROMIUM_HEADLESS) return false;
  return process.platform !== 'linux' || Boolean(DISPLAY || WAYLAND_DISPLAY);
}

export function launchChromium(program: string, profile: string, downloadDir: string, appName?: string): Chromium {
  writePreferences(profile, downloadDir);
  const visible = hasDisplay();
  if (!visible && !process.env.CHROMIUM_HEADLESS) {
    console.log('There is no display: the app runs, but its windows can’t be seen.');
  }
  const common = flags(profile, appName, visible);
  const browser = spawn(program, [...common, '--remote-debugging-pipe', '--no-startup-window'], {
    stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'],
    // Else Ctrl+C in a terminal would end the browser before the app can quit in order. It still ends with this process.
    detached: true,
  });
  const ended = new Promise<void>((resolve) => {
    browser.on('close', () => resolve());
    browser.on('error', () => resolve());
  });
  let lastWords = '';
  browser.stderr?.on('data', (text) => {
    lastWords = (lastWords + text).slice(-1000);
  });
  const [, , , toBrowser, fromBrowser] = browser.stdio;
  if (!(toBrowser instanceof Writable) || !(fromBrowser instanceof Readable)) throw new Error('Chromium has no pipe.');
  // A browser that lost its pipe would stay open and deaf.
  fromBrowser.on('close', () => browser.kill());
  const devtools = new DevTools(toBrowser, fromBrowser);

  async function openWindow(address: string): Promise<void> {
    if (!visible) {
      await devtools.browser.send('Target.createTarget', { url: address, newWindow: true });
      return;
    }
    // Only a second launch opens a window without bars: it hands the address to the running browser and ends.
    const launch = spawn(program, [...common, `--app=${address}`], { stdio: 'ignore', detached: true });
    // If that one has just died, this one would take its place, and no bridge would reach its pages.
    await Promise.race([once(launch, 'exit'), ended.then(() => launch.kill())]);
  }

  async function close(): Promise<void> {
    devtools.browser.send('Browser.close').catch(() => {});
    await Promise.race([ended, wait(2000, undefined, { ref: false })]);
    browser.kill('SIGKILL');
  }

  return { devtools, visible, ended, lastWords: () => lastWords, openWindow, close };
}
