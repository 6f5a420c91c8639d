import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { build } from 'esbuild';
import { chromium, type Page } from 'playwright-core';
import { shippedFile } from '../common/node/shipped-files.ts';
import { findChromium } from '../desktop/shell/chromium/find-chromium.ts';

async function bundle(source: string): Promise<string> {
  const { outputFiles } = await build({
    entryPoints: [shippedFile(source)],
    bundle: true,
    format: 'iife',
    globalName: 'page',
    target: 'chrome130',
    write: false,
  });
  return outputFiles[0]?.text ?? '';
}

/**
 * Opens an empty page for a test or a benchmark, with one script loaded: what it exports stands in the page's `page`.
 * Every address `/PATH.js` of the page is the bundle of PATH.ts. Sound plays without a click.
 */
export async function openTestPage(
  script: string,
  { args = [] }: { args?: string[] } = {},
): Promise<{ page: Page; close: () => Promise<void> }> {
  const server = createServer(async ({ url = '/' }, response) => {
    if (url === '/') {
      response.setHeader('content-type', 'text/html');
      response.end(`<!doctype html><meta charset="utf-8"><script src="/${script.replace(/\.ts$/, '.js')}"></script>`);
    } else if (url.endsWith('.js')) {
      response.setHeader('content-type', 'text/javascript');
      response.end(await bundle(url.slice(1).replace(/\.js$/, '.ts')));
    } else {
      response.writeHead(404).end();
    }
  }).listen(0, '127.0.0.1');
  await once(server, 'listening');
  const browser = await chromium.launch({
    executablePath: findChromium(),
    args: ['--autoplay-policy=no-user-gesture-required', ...args],
  });
  const page = await browser.newPage();
  await page.goto(`http://127.0.0.1:${(server.address() as AddressInfo).port}/`);
  return {
    page,
    close: async () => {
      await browser.close();
      server.close();
    },
  };
}
