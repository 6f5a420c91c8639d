import { spawnSync } from 'node:child_process';
import { shippedFile } from '../common/node/shipped-files.ts';
import { buildPages } from './build-pages.ts';
import { bundleForElectron, ensureElectron } from './electron.ts';

/** Runs the shell's own tests against Electron, for whoever has a PC that can download it. */
const electron = ensureElectron();
const [testApp] = await Promise.all([bundleForElectron('desktop/shell/testing/app.ts', 'shell-test'), buildPages()]);
const { status } = spawnSync(process.execPath, ['--test', shippedFile('desktop/shell/shell.test.ts')], {
  stdio: 'inherit',
  env: { ...process.env, ELECTRON_PROGRAM: electron, ELECTRON_TEST_APP: testApp },
});
process.exit(status ?? 1);
