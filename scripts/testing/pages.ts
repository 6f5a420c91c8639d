import { once } from 'node:events';
import { existsSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { extname } from 'node:path';
import { build } from 'esbuild';
import { type Browser, type BrowserContext, type BrowserContextOptions, chromium, type Page } from 'playwright-core';
import { shippedFile } from '../../common/node/shipped-files.ts';
import { findChromium } from '../../desktop/shell/chromium/find-chromium.ts';
import { VIEWS } from '../build-pages.ts';

const TYPES: Record<string, string> = { '.html': 'text/html', '.css': 'text/css', '.js': 'text/javascript' };

const bundles = new Map<string, Promise<string>>();

function bundle(source: string): Promise<string> {
  const made = bundles.get(source) ?? makeBundle(source);
  bundles.set(source, made);
  return made;
}

async function makeBundle(source: string): Promise<string> {
  const { outputFiles } = await build({
    entryPoints: [shippedFile(source)],
    bundle: true,
    format: 'iife',
    ...(!source.endsWith('.entry.ts') && { globalName: 'page' }),
    target: 'chrome130',
    ...VIEWS,
    write: false,
  });
  return outputFiles[0]?.text ?? '';
}

/** A browser a set of flags: starting one takes longer than most tests. */
const browsers = new Map<string, { browser: Promise<Browser>; pages: number }>();

async function openContext(args: string[], options: BrowserContextOptions): Promise<BrowserContext> {
  const flags = args.join(' ');
  const shared = browsers.get(flags) ?? {
    browser: chromium.launch({ executablePath: findChromium(), args }),
    pages: 0,
  };
  browsers.set(flags, shared);
  shared.pages++;
  const browser = await shared.browser;
  const context = await browser.newContext(options);
  context.on('close', () => {
    shared.pages--;
    // The next test opens its page at once.
    setTimeout(() => {
      if (shared.pages > 0 || browsers.get(flags) !== shared) return;
      browsers.delete(flags);
      browser.close();
    }, 200);
  });
  return context;
}

/** What stands at an address of a test's page; a script is bundled from its source, never taken from an older build. */
async function readAddress(path: string, script: string): Promise<string | undefined> {
  if (path === '')
    return `<!doctype html><meta charset="utf-8"><script src="/${script.replace(/\.ts$/, '.js')}"></script>`;
  if (extname(path) === '.js') {
    const entry = path.replace(/\.js$/, '.entry.ts');
    return bundle(existsSync(shippedFile(entry)) ? entry : path.replace(/\.js$/, '.ts'));
  }
  return extname(path) in TYPES && existsSync(shippedFile(path)) ? readFile(shippedFile(path), 'utf8') : undefined;
}

export interface TestPageOptions extends BrowserContextOptions {
  /** Flags for Chromium. */
  args?: string[];
  /** A page of ours to open in place of an empty one, by its path in the tree. The script runs before its own. */
  path?: string;
  /** Stands in the page's global `testOptions` when the script runs. */
  testOptions?: unknown;
}

/**
 * Opens a page for a test or a benchmark, with one script loaded: what it exports stands in the page's `page`. Every
 * address `/PATH.js` of the page is the bundle of PATH.ts. Sound plays without a click.
 */
export async function openTestPage(
  script: string,
  { args = [], path, testOptions, ...contextOptions }: TestPageOptions = {},
): Promise<{ page: Page; close: () => Promise<void> }> {
  const server = createServer(async ({ url = '/' }, response) => {
    const address = decodeURIComponent(url).slice(1);
    const text = await readAddress(address, script);
    if (text === undefined) response.statusCode = 404;
    response.setHeader('content-type', TYPES[extname(address)] ?? 'text/html');
    response.end(text);
  }).listen(0, '127.0.0.1');
  await once(server, 'listening');
  const context = await openContext(['--autoplay-policy=no-user-gesture-required', ...args], contextOptions);
  if (path) {
    const options = `globalThis.testOptions = ${JSON.stringify(testOptions)};`;
    await context.addInitScript({ content: `${options}${await bundle(script)};globalThis.page = page;` });
  }
  const page = await context.newPage();
  await page.goto(`http://127.0.0.1:${(server.address() as AddressInfo).port}/${path ?? ''}`);
  return {
    page,
    close: async () => {
      await context.close();
      server.close();
    },
  };
}

/** Opens the main window; `testOptions` are those of the main process that is played for it, `fake-studio.page.ts`. */
export async function openTestWindow(
  testOptions: unknown = {},
  options: BrowserContextOptions & Pick<TestPageOptions, 'args'> = {},
): ReturnType<typeof openTestPage> {
  const opened = await openTestPage('desktop/window/testing/fake-studio.page.ts', {
    path: 'desktop/window/index.html',
    viewport: { width: 1040, height: 980 },
    testOptions,
    ...options,
  });
  await opened.page.waitForSelector('body[data-ready]');
  return opened;
}
