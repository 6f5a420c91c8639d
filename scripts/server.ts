import { buildPages } from './build-pages.ts';

await buildPages('server');
await import('../server/launcher.ts');
