import type { PagePort } from '../shell.ts';

/** The port itself, as `window.port`, for the page that the shell's tests drive. */
export function makeBridge(port: PagePort): { port: PagePort } {
  return { port };
}
