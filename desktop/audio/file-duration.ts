const GIVE_UP_MS = 2000;

/**
 * How long an audio file says it is, in seconds, without decoding it; NaN when it doesn't say. For an MP3 file without a
 * header of its own the browser guesses from the first frames.
 */
export async function fileDuration(file: Blob): Promise<number> {
  const { promise, resolve } = Promise.withResolvers<number>();
  const url = URL.createObjectURL(file);
  const player = new Audio();
  player.preload = 'metadata';
  player.onloadedmetadata = () => resolve(player.duration);
  player.onerror = () => resolve(Number.NaN);
  const timer = setTimeout(() => resolve(Number.NaN), GIVE_UP_MS);
  player.src = url;
  const duration = await promise;
  clearTimeout(timer);
  player.removeAttribute('src');
  player.load();
  URL.revokeObjectURL(url);
  return duration;
}
