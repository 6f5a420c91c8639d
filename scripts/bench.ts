import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { globSync } from 'node:fs';
import { createInterface } from 'node:readline';
import { shippedFile } from '../common/node/shipped-files.ts';
import { buildPages } from './build-pages.ts';
import { ensureChromium } from './ensure-chromium.ts';
import { MISSED } from './testing/figures.ts';

/**
 * Runs every `*.bench.ts`, one after the other so that none disturbs another; or those whose path holds a given text.
 * A missed aim is told, but fails nothing: it may be the machine's fault.
 */
const wanted = process.argv.slice(2);
ensureChromium();
await buildPages();
const missed: string[] = [];
const failed: string[] = [];
for (const file of globSync('{common,server,desktop}/**/*.bench.ts', { cwd: shippedFile('.') }).sort()) {
  if (wanted.length > 0 && !wanted.some((text) => file.includes(text))) continue;
  console.log(`\n${file}`);
  const bench = spawn(process.execPath, ['--disable-warning=ExperimentalWarning', shippedFile(file)], {
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  const closed = once(bench, 'close');
  for await (const line of createInterface(bench.stdout)) {
    console.log(line);
    if (line.startsWith(MISSED)) missed.push(`${line} in ${file}`);
  }
  if ((await closed)[0] !== 0) failed.push(`${MISSED} ${file} did not run to its end`);
}
const faults = [...missed, ...failed];
console.log(faults.length > 0 ? `\nMissed:\n${faults.join('\n')}` : '\nEvery aim is met.');
process.exit(failed.length > 0 ? 1 : 0);
