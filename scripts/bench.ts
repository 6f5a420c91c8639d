import { spawnSync } from 'node:child_process';
import { globSync } from 'node:fs';
import { shippedFile } from '../common/node/shipped-files.ts';
import { buildPages } from './build-pages.ts';
import { ensureChromium } from './ensure-chromium.ts';

/** Runs every `*.bench.ts`, one after the other so that none disturbs another; or those whose path holds a given text. */
const wanted = process.argv.slice(2);
ensureChromium();
await buildPages();
let failed = false;
for (const file of globSync('{common,server,desktop}/**/*.bench.ts', { cwd: shippedFile('.') }).sort()) {
  if (wanted.length > 0 && !wanted.some((text) => file.includes(text))) continue;
  console.log(`\n${file}`);
  const { status } = spawnSync(process.execPath, ['--disable-warning=ExperimentalWarning', shippedFile(file)], {
    stdio: 'inherit',
  });
  failed ||= status !== 0;
}
process.exit(failed ? 1 : 0);
