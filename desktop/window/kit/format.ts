const time = new Intl.DateTimeFormat(undefined, { timeStyle: 'medium', hourCycle: 'h23' });
const dayAndTime = new Intl.DateTimeFormat(undefined, {
  day: '2-digit',
  month: '2-digit',
  year: 'numeric',
  hour: '2-digit',
  minute: '2-digit',
  hourCycle: 'h23',
});
const number = new Intl.NumberFormat(undefined, { maximumFractionDigits: 2 });

/** The local time of day, in 24 hours. */
export function clock(timeMs: number): string {
  return time.format(timeMs);
}

/** The local date, and the time to the minute. */
export function dateTime(timeMs: number): string {
  return dayAndTime.format(timeMs);
}

/** A number as this system writes it; what is missing counts as 0. With `decimals` it has just so many. */
export function num(value: number | string | boolean | null | undefined, decimals?: number): string {
  const digits = { minimumFractionDigits: decimals, maximumFractionDigits: decimals };
  return (decimals === undefined ? number : new Intl.NumberFormat(undefined, digits)).format(Number(value) || 0);
}

/** The parts that say something, in one line. */
export function dotted(...parts: (string | false | null | undefined)[]): string {
  return parts.filter(Boolean).join(' · ');
}

/** Time left ("01:05"): the last second shows until it is over. */
export function mmss(durationMs: number): string {
  const seconds = Math.max(0, Math.ceil(durationMs / 1000));
  return `${twoDigits(seconds / 60)}:${twoDigits(seconds % 60)}`;
}

/** Time gone by ("01:02:03"). */
export function hms(durationMs: number): string {
  const seconds = Math.max(0, Math.floor(durationMs / 1000));
  return `${twoDigits(seconds / 3600)}:${twoDigits((seconds / 60) % 60)}:${twoDigits(seconds % 60)}`;
}

/** A position in a sound ("01:05"); what isn't known yet shows as 00:00. */
export function formatTime(seconds: number): string {
  return Number.isFinite(seconds) ? `${twoDigits(seconds / 60)}:${twoDigits(seconds % 60)}` : '00:00';
}

/** Seconds left, as they are read at a glance ("1:05"). */
export function leftText(seconds: number): string {
  const left = Math.max(0, Math.ceil(seconds));
  return `${Math.floor(left / 60)}:${twoDigits(left % 60)}`;
}

function twoDigits(value: number): string {
  return String(Math.floor(value)).padStart(2, '0');
}
