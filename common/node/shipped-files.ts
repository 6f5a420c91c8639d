import { existsSync, readFileSync } from 'node:fs';
import { dirname, join } from 'node:path';

/**
 * The folder that holds everything shipped: the source tree, the desktop app's bundle or the server's portable folder.
 * Each of them has the package's own package.json at its top.
 */
function findRoot(): string {
  for (let folder = import.meta.dirname; ; folder = dirname(folder)) {
    if (existsSync(join(folder, 'package.json'))) return folder;
    if (folder === dirname(folder)) throw new Error('The program folder is incomplete: package.json is missing.');
  }
}

const root = findRoot();

/** Absolute path of a file delivered with the program, given by its path in the source tree, with "/". */
export function shippedFile(path: string): string {
  return join(root, ...path.split('/'));
}

/** The version of the whole package, such as "1.13.5". */
export const packageVersion: string = (
  JSON.parse(readFileSync(shippedFile('package.json'), 'utf8')) as { version: string }
).version;
