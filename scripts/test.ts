import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { shippedFile } from '../common/node/shipped-files.ts';
import { buildPages } from './build-pages.ts';
import { ensureChromium } from './ensure-chromium.ts';

/** The checks that failed. Their output stands above that of the tests. */
const failed: string[] = [];

/** Runs a program of node_modules with this Node; its output is shown only when it fails. */
function check(title: string, script: string, args: string[]): Promise<void> {
  return new Promise((resolve) => {
    const child = spawn(process.execPath, [shippedFile(`node_modules/${script}`), ...args], { cwd: shippedFile('.') });
    let output = '';
    child.stdout.on('data', (text) => (output += text));
    child.stderr.on('data', (text) => (output += text));
    child.on('close', (code) => {
      console.log(`${code === 0 ? '✔' : '✖'} ${title}`);
      if (code !== 0) {
        console.log(output);
        failed.push(title);
      }
      resolve();
    });
  });
}

/** Runs the named test files, or all of them. */
async function runTests(files: string[]): Promise<boolean> {
  const which =
    files.length > 0 ? files : ['common', 'server', 'desktop', 'scripts'].map((room) => join(room, '**/*.test.ts'));
  // A browser that is killed leaves files behind, in the system's folders unless it is given others.
  const leftovers = await mkdtemp(join(tmpdir(), 'tests-'));
  // A test that waits for what never comes would otherwise hold up everything.
  const options = ['--disable-warning=ExperimentalWarning', '--test', '--test-timeout=300000'];
  const run = spawn(process.execPath, [...options, ...which], {
    cwd: shippedFile('.'),
    stdio: 'inherit',
    env: {
      ...process.env,
      TMPDIR: leftovers,
      XDG_CONFIG_HOME: join(leftovers, 'config'),
      XDG_CACHE_HOME: join(leftovers, 'cache'),
    },
  });
  const [code] = await once(run, 'close');
  await rm(leftovers, { recursive: true, force: true, maxRetries: 5 });
  return code === 0;
}

const files = process.argv.slice(2);
ensureChromium();
await Promise.all([
  check('format and lint', '@biomejs/biome/bin/biome', ['ci', '--colors=off', '--max-diagnostics=40']),
  ...['common', 'node', 'pages', 'overlay', 'tests'].map((part) =>
    check(`types: ${part}`, 'typescript/bin/tsc', ['-p', `tsconfig.${part}.json`]),
  ),
  buildPages(),
]);
const passed = await runTests(files);
if (failed.length > 0) console.log(`\n✖ ${failed.join(', ')}: see the beginning.`);
process.exit(passed && failed.length === 0 ? 0 : 1);
