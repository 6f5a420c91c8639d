import { stop } from 'esbuild';
import { buildPages } from './build-pages.ts';

await buildPages('{server,desktop/overlay}');
// Its process would run for as long as the server does.
await stop();
await import('../server/launcher.ts');
