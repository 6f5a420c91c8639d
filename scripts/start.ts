import { spawn } from 'node:child_process';
import { stop } from 'esbuild';
import { buildPages } from './build-pages.ts';
import { bundleForElectron, ensureElectron } from './electron.ts';
import { ensureChromium } from './ensure-chromium.ts';

/** Runs the desktop app: in Electron on Windows, in Chromium elsewhere. */
const MAIN = 'desktop/main/main.ts';

if (process.platform === 'win32') {
  const electron = ensureElectron();
  const [script] = await Promise.all([bundleForElectron(MAIN, 'desktop'), buildPages()]);
  spawn(electron, [script], { stdio: 'inherit' }).on('exit', (code) => process.exit(code ?? 1));
} else {
  ensureChromium();
  await buildPages();
  await import('../desktop/main/main.ts');
}
// Its process would otherwise stay for as long as the app runs.
await stop();
