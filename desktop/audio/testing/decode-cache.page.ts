import { DecodeCache } from '../decode-cache.ts';

/** A cache of files whose names tell their decoded size: "a:40" takes 40 MiB, "a" nothing, and "lost" fails. */
export function openCache() {
  /** The files that were read, in order. */
  const loaded: string[] = [];
  /** Files that don't arrive before their promise ends. */
  const held = new Map<string, Promise<void>>();
  const context = new OfflineAudioContext(1, 1, 48_000);
  context.decodeAudioData = async (bytes) => {
    const length = (Number(new TextDecoder().decode(bytes).split(':')[1] ?? 0) * 1024 * 1024) / 4;
    return { length, numberOfChannels: 1 } as AudioBuffer;
  };
  const cache = new DecodeCache(
    async (assetId) => {
      loaded.push(assetId);
      await held.get(assetId);
      if (assetId === 'lost') throw new Error('Không có tệp.');
      return new TextEncoder().encode(assetId);
    },
    () => context,
  );
  /** Answers what was read since the last call, once nothing more is. */
  const settled = async () => {
    // The cache takes a turn of the timers a file.
    for (let turn = 0; turn < 40; turn++) await new Promise((resolve) => setTimeout(resolve));
    return loaded.splice(0);
  };
  return { cache, held, settled };
}
