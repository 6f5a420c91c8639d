import { SteadyClock } from '../steady-clock.ts';

const clock = new SteadyClock();

/** The live side's time, to which all its moments belong. The PC's clock may have been set since. */
export const liveNow = clock.now;

/** Takes the time from what the live side has sent; left out: as the PC's clock has it. */
export function followLiveClock({ clockAheadMs = 0 }: { clockAheadMs?: number | null }): void {
  clock.setAhead(clockAheadMs ?? 0);
}
