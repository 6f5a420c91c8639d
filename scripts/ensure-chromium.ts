import { spawnSync } from 'node:child_process';
import { existsSync } from 'node:fs';
import { findChromium } from '../desktop/shell/chromium/find-chromium.ts';

const COMMAND = 'apt-get install -y chromium';

/** Installs Chromium where this process may; ends it with a sentence that says what to do where it may not. */
export function ensureChromium(): void {
  if (findChromium()) return;
  const debian = existsSync('/etc/debian_version');
  if (debian && process.getuid?.() === 0) {
    console.log('Installing Chromium…');
    // The package lists of a new machine are often missing or too old to install from.
    spawnSync(`apt-get update -qq && ${COMMAND} -qq`, {
      shell: true,
      stdio: ['ignore', 'ignore', 'inherit'],
      env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
    });
    if (findChromium()) return;
    console.error(`\nChromium could not be installed: see the lines above. The command was: ${COMMAND}`);
  } else {
    console.error(
      debian
        ? `\nChromium is missing. Install it with: sudo ${COMMAND}`
        : '\nChromium is missing. Install it, or name an installed one in CHROMIUM_PATH.',
    );
  }
  process.exit(1);
}
