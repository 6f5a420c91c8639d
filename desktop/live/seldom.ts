const ONCE_IN_MS = 60_000;

/** For what a full disk fails with every message: tells of the first failure, and then of one a minute. */
export function seldom(tell: (error: unknown) => void): (error: unknown, at: number) => void {
  let toldAt = Number.NEGATIVE_INFINITY;
  return (error, at) => {
    if (Math.abs(at - toldAt) < ONCE_IN_MS) return;
    toldAt = at;
    tell(error);
  };
}

/** For whoever looks into the app's log. */
export function logSeldom(): (error: unknown, at: number) => void {
  return seldom((error) => console.error('Dịch vụ live:', error));
}
