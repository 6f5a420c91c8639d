import { join, resolve } from 'node:path';
import { platform } from '../shell/platform.ts';
import { startApp } from './start-app.ts';
import { pageFile } from './windows/page-files.ts';

// Certificates are always verified, whatever the environment of the PC says.
delete process.env.NODE_TLS_REJECT_UNAUTHORIZED;

// The show goes on: neither a fault that nobody caught nor a console that was closed may end it.
process.on('uncaughtException', (error) => console.error(error));
for (const stream of [process.stdout, process.stderr]) stream.on('error', () => {});

const { KESTRUNE_PROFILE } = process.env;
const profileDir = KESTRUNE_PROFILE ? resolve(KESTRUNE_PROFILE) : join(platform.appDataDir(), 'KestruneStudio');

// Not awaited: Electron becomes ready only after this module has run.
void startApp({ platform, profileDir, file: pageFile });
