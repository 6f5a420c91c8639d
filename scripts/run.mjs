// Runs one of the project's scripts with the project's own Node, after installing what is missing.
// Plain JavaScript, because any Node may start it: `node scripts/run.mjs scripts/start.ts [arguments]`.
import { spawn, spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { accessSync, existsSync, constants as fileConstants, readFileSync, writeFileSync } from 'node:fs';
import { constants, homedir } from 'node:os';
import { dirname, join, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';

const root = dirname(dirname(fileURLToPath(import.meta.url)));
const [script, ...args] = process.argv.slice(2);

function fail(sentence) {
  console.error(`\n${sentence}`);
  process.exit(1);
}

function isWritable(folder) {
  try {
    accessSync(folder, fileConstants.W_OK);
    return true;
  } catch {
    return false;
  }
}

/** Installs the packages when package-lock.json has changed since they were last installed. */
function installPackages() {
  const stampFile = join(root, 'node_modules', '.installed');
  const wanted = createHash('sha256')
    .update(readFileSync(join(root, 'package-lock.json')))
    .update(`${process.platform} ${process.arch}`)
    .digest('hex');
  if (existsSync(stampFile) && readFileSync(stampFile, 'utf8') === wanted) return;

  console.log('Installing packages…');
  // Not `npm ci`: it removes node_modules first, which Windows refuses while the Node in there is the one running.
  // Without the registry npm would try for more than a minute before it says so.
  const command = ['install', '--no-save', '--loglevel=error', '--fetch-retry-mintimeout=1000'];
  const env = { ...process.env };
  // npm keeps its cache in the home, which the user of a container may lack.
  if (!isWritable(homedir())) env.npm_config_cache = join(root, 'node_modules', '.cache', 'npm');
  const npm = process.env.npm_execpath;
  const { status } = npm?.endsWith('.js')
    ? spawnSync(process.execPath, [npm, ...command], { cwd: root, stdio: 'inherit', env })
    : spawnSync(`npm ${command.join(' ')}`, { cwd: root, stdio: 'inherit', env, shell: true });
  if (status !== 0) {
    fail(
      'The packages could not be installed: see the lines above. Is the npm registry reachable? If a file is in use, close the app and delete the folder node_modules.',
    );
  }
  writeFileSync(stampFile, wanted);
}

/** The pinned Node where there is a package of it for this machine, else the one that runs this file. */
function findNode() {
  const system = { linux: 'linux', win32: 'win' }[process.platform];
  const pinned = join(
    root,
    'node_modules',
    `node-${system}-${process.arch}`,
    'bin',
    process.platform === 'win32' ? 'node.exe' : 'node',
  );
  if (existsSync(pinned)) return pinned;
  if (Number.parseInt(process.versions.node, 10) >= 24) return process.execPath;
  return fail(
    `There is no packaged Node for this machine (${process.platform} ${process.arch}): install Node 24 or newer. This is Node ${process.versions.node}.`,
  );
}

installPackages();
const child = spawn(
  findNode(),
  // SQLite is still marked as experimental in Node 24; the warning would stand above every command's output.
  ['--disable-warning=ExperimentalWarning', resolve(root, script), ...args],
  {
    stdio: 'inherit',
    // Keeps what Node compiled of our TypeScript: the next start takes half the time.
    env: { NODE_COMPILE_CACHE: join(root, 'node_modules', '.cache', 'node'), ...process.env },
  },
);
// A terminal sends its signals to the child as well; this process only has to outlive it and pass on how it ended.
// On Windows every signal that a process sends kills at once, without an orderly end.
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) {
  process.on(signal, () => signal !== 'SIGINT' && process.platform !== 'win32' && child.kill(signal));
}
child.on('error', (error) => fail(`Node could not be started: ${error.message}`));
child.on('exit', (code, signal) => process.exit(code ?? 128 + (constants.signals[signal] ?? 0)));
