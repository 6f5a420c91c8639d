/** Report days are those of Vietnam, wherever the server and the browser are. */
const OFFSET_MS = 7 * 3_600_000;
const DAY_MS = 86_400_000;

/** From `from` up to, and without, `to`; what is missing is no bound. */
export interface Period {
  from?: number | undefined;
  to?: number | undefined;
}

/** `YYYY-MM-DD hh:mm:ss`; empty for a time that no calendar has. */
export function reportTime(at: number): string {
  return (new Date(at + OFFSET_MS).toJSON() ?? '').slice(0, 19).replace('T', ' ');
}

/** `YYYY-MM-DD`. */
export function reportDay(at: number): string {
  return reportTime(at).slice(0, 10);
}

/** The time of two days and those between them. What is no day of the calendar is no bound. */
export function periodOfDays(first: string | null, last: string | null): Period {
  const lastStart = dayStart(last);
  return { from: dayStart(first), to: lastStart === undefined ? undefined : lastStart + DAY_MS };
}

function dayStart(day: string | null): number | undefined {
  if (!day) return undefined;
  // The parser takes 30 February for a day in March.
  const start = Date.parse(`${day}T00:00:00Z`) - OFFSET_MS;
  return reportDay(start) === day ? start : undefined;
}
