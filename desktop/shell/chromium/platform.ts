/*
 * Brings the app up on an installed Chromium. `start` claims the profile before it looks for the
 * browser, so a second launch gets null without one, and the first gets a `ChromiumShell`.
 */
import { mkdirSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import type { Platform } from '../shell.ts';
import { ChromiumShell } from './chromium-shell.ts';
import { showErrorBox } from './error-box.ts';
import { findChromium } from './find-chromium.ts';
import { hasDisplay, launchChromium } from './launch.ts';
import { createSecrets } from './secrets.ts';
import { claimProfile } from './single-instance.ts';

export const platform: Platform = {
  name: 'chromium',
  // With `||` an empty XDG_CONFIG_HOME falls back to ~/.config as an unset one does.
  appDataDir: () => process.env.XDG_CONFIG_HOME || join(homedir(), '.config'),
  documentsDir: () => join(homedir(), 'Documents'),
  async errorBox(title, text) {
    // The console gets the message even where no browser or display can show it.
    console.error(`${title}: ${text}`);
    const program = findChromium();
    // A browser that doesn't start can't say so itself.
    if (program && hasDisplay()) await showErrorBox(program, title, text).catch(() => {});
  },
  async start(options) {
    // The claim names its socket after the folder's real path, so the folder must exist first.
    mkdirSync(options.profileDir, { recursive: true });
    if (!(await claimProfile(options.profileDir, options.onOtherLaunch))) return null;
    const program = findChromium();
    if (!program) throw new Error('Chromium is missing.');
    const profile = join(options.profileDir, 'chromium');
    const secrets = createSecrets(join(platform.appDataDir(), options.appName, 'secret.key'));
    return new ChromiumShell(
      launchChromium(program, profile, platform.documentsDir(), options.appName),
      options,
      secrets,
    );
  },
};
