import { serveSharedStream } from './shared-stream.ts';

// A worker has no document, and the views need one as soon as they are loaded.
if (typeof document === 'undefined') serveSharedStream();
else void import('./page.ts');
