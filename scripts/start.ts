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
  // Windows kills whatever is attached to a console when that is closed. The app's lines reach it through pipes.
  const app = spawn(electron, [script], {
    detached: true,
    stdio: ['ignore', 'pipe', 'pipe'],
    env: { ...process.env, ELECTRON_NO_ATTACH_CONSOLE: '1' },
  });
  app.stdout.pipe(process.stdout);
  app.stderr.pipe(process.stderr);
  app.on('exit', (code) => process.exit(code ?? 1));
} else {
  ensureChromium();
  await buildPages();
  await import('../desktop/main/main.ts');
}
// Its process would otherwise stay for as long as the app runs.
await stop();
