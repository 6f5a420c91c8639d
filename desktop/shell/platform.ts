export { platform } from './chromium/platform.ts';
