import { spawnSync } from 'node:child_process';
import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { build } from 'esbuild';
import { shippedFile } from '../common/node/shipped-files.ts';

const PACKAGE = shippedFile('node_modules/electron');

function findElectron(): string | undefined {
  // Written by the package's installer. Importing the package instead would start a download of its own.
  const pathFile = join(PACKAGE, 'path.txt');
  const program = existsSync(pathFile) ? join(PACKAGE, 'dist', readFileSync(pathFile, 'utf8')) : '';
  return existsSync(program) ? program : undefined;
}

/** Electron's program, downloaded when it is missing; ends this process with a sentence when it can't be had. */
export function ensureElectron(): string {
  if (!findElectron()) {
    console.log('Installing Electron…');
    spawnSync(process.execPath, [join(PACKAGE, 'install.js')], { stdio: 'inherit' });
  }
  // Electron's own Node shares no compiled code with ours.
  delete process.env.NODE_COMPILE_CACHE;
  // An editor that is an Electron app itself hands this on to its terminal: ours would run as plain Node.
  delete process.env.ELECTRON_RUN_AS_NODE;
  const program = findElectron();
  if (program) return program;
  console.error(
    '\nElectron could not be downloaded: see the lines above. It comes from github.com: is that reachable?',
  );
  process.exit(1);
}

/** Joins a main process into one script, `dist/NAME.mjs`, that Electron can run. Answers its path. */
export async function bundleForElectron(entry: string, name: string): Promise<string> {
  const outfile = shippedFile(`dist/${name}.mjs`);
  await build({
    entryPoints: [shippedFile(entry)],
    outfile,
    bundle: true,
    platform: 'node',
    format: 'esm',
    target: 'node24',
    packages: 'external',
    charset: 'utf8',
    logLevel: 'warning',
  });
  return outfile;
}
