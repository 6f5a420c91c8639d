import type { PictureExtension } from '../live/widget-push.ts';

/** What the first bytes of a picture say it is, whatever its name; null for anything that widgets don't show. */
export function pictureType(bytes: Uint8Array): PictureExtension | null {
  const start = String.fromCharCode(...bytes.subarray(0, 12));
  if (start.startsWith('\x89PNG\r\n\x1a\n')) return 'png';
  if (start.startsWith('GIF87a') || start.startsWith('GIF89a')) return 'gif';
  return start.startsWith('RIFF') && start.endsWith('WEBP') && start.length === 12 ? 'webp' : null;
}
