import type { RecordedMessage } from './gift-replay.ts';
import { isOfLive } from './live-source.ts';

/** An idle stretch of a recording is played as at most this long. */
export const GAP_CAP_MS = 30_000;

export interface TimelineItem extends RecordedMessage {
  /** Milliseconds since the first message, as recorded. */
  origin: number;
  /** The same with every idle stretch shortened. */
  played: number;
}

/**
 * Gives the messages of the live itself their places in time; those of the service are left out. A message without a
 * time, or older than one before it, stands where the one before it stands.
 */
export function* timeline(records: Iterable<RecordedMessage>): Generator<TimelineItem, void> {
  let latest: number | undefined;
  let origin = 0;
  let played = 0;
  for (const record of records) {
    if (!isOfLive(record)) continue;
    const at = record.receivedAt ?? latest;
    if (at !== undefined) {
      const gap = Math.max(0, at - (latest ?? at));
      origin += gap;
      played += Math.min(gap, GAP_CAP_MS);
      latest = Math.max(at, latest ?? at);
    }
    yield { ...record, origin, played };
  }
}
