import { globSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { build } from 'esbuild';
import { replaceFile } from '../common/node/replace-file.ts';
import { shippedFile } from '../common/node/shipped-files.ts';

const SHELLS = ['chromium', 'electron'];

/** How the `.tsx` views of the live panel are bundled. */
export const VIEWS = { jsx: 'automatic', jsxImportSource: 'preact' } as const;

/** The widget page also runs in OBS 28 to 30, whose browser is Chromium 103. */
function targetOf(entry: string): string {
  return entry.startsWith(shippedFile('desktop/overlay')) ? 'chrome103' : 'chrome130';
}

function filesEndingWith(ending: string, folder: string): string[] {
  const root = shippedFile('.');
  return globSync(`${folder}/**/*${ending}`, { cwd: root }).map((name) => join(root, name));
}

/**
 * Bundles every script that a page loads, or those of one folder. `NAME.entry.ts` becomes `NAME.js` beside it, and
 * `NAME.entry.css`, for a page that is served as a fixed set of files, `NAME.css`.
 * `NAME.bridge.ts`, the page side of a window's bridge, becomes `NAME.chromium.js` and `NAME.electron.js`, each joined to
 * the port of that shell.
 */
export async function buildPages(folder = '{server,desktop}'): Promise<void> {
  const options = {
    // A bundle names its sources: with paths from here it is the same wherever it is built.
    absWorkingDir: shippedFile('.'),
    bundle: true,
    format: 'iife',
    target: 'chrome130',
    ...VIEWS,
    charset: 'utf8',
    legalComments: 'none',
    logLevel: 'warning',
    write: false,
  } as const;
  const entries = filesEndingWith('.entry.{ts,css}', folder).map((entry) =>
    build({
      ...options,
      target: targetOf(entry),
      entryPoints: [entry],
      outfile: entry.replace(/\.entry(\.\w+)$/, '$1').replace(/\.ts$/, '.js'),
    }),
  );
  const bridges = filesEndingWith('.bridge.ts', folder).flatMap((entry) =>
    SHELLS.map((shell) =>
      build({
        ...options,
        stdin: {
          contents: `import { expose, port } from ${JSON.stringify(`./desktop/shell/${shell}/page-port.ts`)};
            import { makeBridge } from ${JSON.stringify(entry)};
            expose(makeBridge(port));`,
          resolveDir: shippedFile('.'),
          loader: 'ts',
        },
        external: ['electron'],
        outfile: entry.replace(/\.bridge\.ts$/, `.${shell}.js`),
      }),
    ),
  );
  const built = await Promise.all([...entries, ...bridges]);
  await Promise.all(built.flatMap(({ outputFiles }) => outputFiles).map(({ path, contents }) => put(path, contents)));
}

/** Leaves an unchanged file alone, and never shows half of a new one: an app or a test may be reading it. */
async function put(path: string, contents: Uint8Array): Promise<void> {
  const old = await readFile(path).catch(() => undefined);
  if (!old?.equals(contents)) await replaceFile(path, contents);
}

if (import.meta.main) await buildPages();
