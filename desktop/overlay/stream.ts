const LANE_LIMIT_MS = 4000;
const REFUSED_RETRY_MS = 15_000;

/** An event of a widget server: a state as JSON text, or the id of its widget files. */
export interface StreamEvent {
  type: 'state' | 'build';
  data: string;
}

export type Hear = (event: StreamEvent) => void;

/**
 * Follows the event stream beside this script, and answers how to stop. With a lane it runs on that address in place of
 * the page's own, as long as it delivers.
 */
export function openStream(hear: Hear, firstLane?: string): () => void {
  let stream: EventSource;
  let nextOpening: ReturnType<typeof setTimeout> | undefined;
  const openAfter = (delayMs: number, lane?: string) => {
    nextOpening = setTimeout(() => {
      stream.close();
      open(lane);
    }, delayMs);
  };

  function open(lane?: string): void {
    const address = new URL('events', location.href);
    if (lane) address.hostname = lane;
    stream = new EventSource(address);
    let isOnTrial = lane !== undefined;
    if (isOnTrial) openAfter(LANE_LIMIT_MS);

    stream.addEventListener('state', ({ data }) => {
      clearTimeout(nextOpening);
      isOnTrial = false;
      hear({ type: 'state', data });
    });
    stream.addEventListener('build', ({ data }) => hear({ type: 'build', data }));
    stream.addEventListener('error', () => {
      // After a lost connection the browser tries by itself; after a wrong answer, such as a proxy's 502, it never would.
      if (stream.readyState === EventSource.CLOSED && !isOnTrial) openAfter(REFUSED_RETRY_MS, lane);
    });
  }

  open(firstLane);
  return () => {
    clearTimeout(nextOpening);
    stream.close();
  };
}
