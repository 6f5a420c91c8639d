/*
 * Decides whether data sent by a PC have the form and size that the reports can work with. Small
 * checks are put together by `list` and `record` into one for a whole session. validateUpload
 * applies that first, then checks the gifts one by one, and last makes sure that the adjustments
 * can be added up exactly. Whatever is wrong, the refusal is the same 400.
 */
import { fail } from '../../common/http-error.ts';
import { EXPORTED_DANCERS, type SessionExport } from '../../common/live/session-export.ts';
import { unhurried } from '../../common/node/unhurried.ts';
import { isRecord, isWhole } from '../../common/record-checks.ts';

type Check = (value: unknown) => boolean;

export function isSessionId(value: unknown): value is string {
  // No slash, space, quote or percent sign can occur, so an id fits into a path or a file name as
  // it is.
  return typeof value === 'string' && /^[\w.:-]{1,100}$/.test(value);
}

const integer = (least: number) => (value: unknown) => isWhole(value, least, Number.MAX_SAFE_INTEGER);
const text = (longest: number) => (value: unknown) => typeof value === 'string' && value.length <= longest;
const orNull = (check: Check) => (value: unknown) => value === null || check(value);
/**
 * Also accepts a field that is absent, which orNull refuses: a running session must say `endedAt:
 * null`.
 */
const optional = (check: Check) => (value: unknown) => value === undefined || value === null || check(value);

function list(check: Check, most: number, least = 0): Check {
  // The length is compared before the entries are looked at, so an overlong list costs no time.
  return (value) => Array.isArray(value) && value.length >= least && value.length <= most && value.every(check);
}

function record(fields: Record<string, Check>): Check {
  const checks = Object.entries(fields);
  // Fields that have no check here don't lead to a refusal.
  return (value) => isRecord(value) && checks.every(([name, check]) => check(value[name]));
}

const id = integer(1);
const time = integer(0);
const dancerId = text(80);

/**
 * An allocation is null while the gift waits. Otherwise it has 1 to 100 parts with weights of at
 * least 1, so the weights never add up to zero when shares are worked out.
 */
const gift = record({
  id,
  at: time,
  userId: text(80),
  uniqueId: optional(text(80)),
  nickname: optional(text(120)),
  giftId: text(40),
  giftName: optional(text(120)),
  units: integer(1),
  diamondsEach: integer(0),
  pointsEach: integer(0),
  allocation: orNull(record({ rule: text(20), parts: list(record({ dancerId, weight: integer(1) }), 100, 1) })),
});

/**
 * Points may be negative, for a penalty, but must be whole.
 */
const adjustment = record({
  id,
  roundId: orNull(id),
  dancerId,
  points: Number.isSafeInteger,
  at: time,
  actor: optional(text(80)),
  reason: optional(text(500)),
});

/**
 * Of the gifts only the number is checked here; validateUpload looks at each one.
 */
const sessionExport = record({
  format: (format) => format === 1,
  device: optional(text(120)),
  session: record({
    id: isSessionId,
    roomId: isSessionId,
    roomName: optional(text(120)),
    tiktokAccount: text(80),
    source: text(40),
    startedAt: time,
    endedAt: orNull(time),
  }),
  dancers: list(record({ id: dancerId, name: text(80) }), EXPORTED_DANCERS),
  gifts: list(() => true, 500_000),
  rounds: list(record({ id, number: integer(1), mode: text(20), startedAt: time, endedAt: orNull(time) }), 10_000),
  adjustments: list(adjustment, 100_000),
});

/** Whether a PC may ask for these sessions in one go: those of many years. */
export const areSessionIds = (value: unknown): value is string[] => list(isSessionId, 50_000)(value);

const isSessionExport = (value: unknown): value is SessionExport => sessionExport(value);
const refuse = () => fail(400, 'Dữ liệu phiên không hợp lệ.');

/** The gifts are checked apart from the rest, so that other work goes on meanwhile. */
export async function validateUpload(upload: unknown): Promise<SessionExport> {
  if (!isSessionExport(upload)) return refuse();
  for await (const given of unhurried(upload.gifts)) if (!gift(given)) refuse();
  // Signs are dropped so that large opposite values can't cancel out: two of 9e15 and two of -9e15
  // add up to 0, but go beyond the exact range on the way.
  assertExact(upload.adjustments.reduce((sum, { points }) => sum + Math.abs(points), 0));
  return upload;
}

/** A larger sum could be stored but never read again, and would take the list of all sessions with it. */
export function assertExact(...sums: number[]): void {
  if (!sums.every(Number.isSafeInteger)) refuse();
}
