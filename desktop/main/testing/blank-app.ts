import { platform } from '../../shell/platform.ts';
import { startApp } from '../start-app.ts';

/** The app with empty pages: a test does in their place what the pages' own scripts would. */
void startApp({
  platform,
  profileDir: process.env.KESTRUNE_PROFILE ?? '',
  file: (path) =>
    path.endsWith('.html')
      ? {
          type: 'text/html',
          bytes: Buffer.from('<!doctype html><title>Trang thử</title>'),
          policy: "default-src 'self'",
        }
      : undefined,
});
