/*
 * Defines the figures of a generated live, remembers the MC's choices and turns figures into the
 * options of a run. The key type, the stored figures and the checks are all derived from `SIM`, so
 * a field added there reaches each of them. Bad input is met in two ways: `rememberedChoices`
 * quietly takes the default, while `checkFigures` raises a sentence for the MC. `blocker` stands
 * apart and judges from the snapshot whether a run may start.
 */
import { type ReplaySpeed, SIM_FIELDS, SPEEDS, type TestRunOptions } from '../../../../common/live/test-run.ts';
import { quietly } from '../../../../common/quietly.ts';
import { isRecord, isWhole } from '../../../../common/record-checks.ts';
import { tr } from '../../../../common/texts/i18n.ts';
import { numberOf } from '../../kit/controls.ts';
import type { Snapshot } from '../live-feed.ts';

const STORAGE_KEY = 'live-test-run';

/** The figures of a generated live, as the MC enters them. */
export const SIM = [
  { key: 'viewers', ...SIM_FIELDS.viewers, label: 'Khách ảo', hint: 'Khách ảo 001, 002… với mã người dùng cố định.' },
  { key: 'giftsPerMin', ...SIM_FIELDS.giftsPerMin, label: 'Quà/phút' },
  { key: 'commentsPerMin', ...SIM_FIELDS.commentsPerMin, label: 'Bình luận/phút' },
  { key: 'likesPerMin', ...SIM_FIELDS.likesPerMin, max: 3000, label: 'Lượt thích/phút' },
  { key: 'followsPerMin', ...SIM_FIELDS.followsPerMin, label: 'Theo dõi/phút' },
  { key: 'sharesPerMin', ...SIM_FIELDS.sharesPerMin, label: 'Chia sẻ/phút' },
  { key: 'joinsPerMin', ...SIM_FIELDS.joinsPerMin, label: 'Vào phòng/phút' },
  {
    key: 'comboPct',
    min: 0,
    max: 100,
    byDefault: SIM_FIELDS.comboChance.byDefault * 100,
    label: 'Quà combo (%)',
    hint: 'Phần quà gửi thành chuỗi combo như trên TikTok.',
  },
  {
    key: 'minutes',
    min: 0,
    max: SIM_FIELDS.durationSec.max / 60,
    byDefault: 0,
    label: 'Thời lượng (phút)',
    hint: '0 = chạy tới khi bấm Dừng.',
  },
] as const;
/**
 * The union of the literal keys, which `as const` keeps from widening to `string`.
 */
export type SimKey = (typeof SIM)[number]['key'];

export interface TestChoices {
  tab: 'replay' | 'sim';
  /** The recording that was started last. */
  file: string | null;
  speed: ReplaySpeed;
  pool: 'room' | 'popular';
  /**
   * In the units that the MC types, percent and minutes; `simOptions` converts them.
   */
  sim: Record<SimKey, number>;
}

/** What the MC chose last time; whatever doesn't read takes its default. */
export function rememberedChoices(): TestChoices {
  const { tab, file, speed, pool, sim } = readStored();
  const figures = isRecord(sim) ? sim : {};
  return {
    tab: tab === 'sim' ? tab : 'replay',
    file: typeof file === 'string' ? file : null,
    speed: SPEEDS.find((offered) => String(offered) === String(speed)) ?? 1,
    pool: pool === 'popular' ? pool : 'room',
    sim: eachFigure(({ key, min, max, byDefault }) => {
      const figure = figures[key];
      // Out of range counts as unreadable: a stored `comboPct` of 101 gives the default, not 100.
      return isWhole(figure, min, max) ? figure : byDefault;
    }),
  };
}

export function remember(choices: Partial<TestChoices>): void {
  // The merge is shallow: fields not given keep their stored value, but `sim` is replaced as a
  // whole.
  quietly(() => localStorage.setItem(STORAGE_KEY, JSON.stringify({ ...readStored(), ...choices })));
}

function readStored(): Record<string, unknown> {
  const stored: unknown = quietly(() => JSON.parse(localStorage.getItem(STORAGE_KEY) ?? '{}'));
  // Valid JSON needn't be a record: a stored `5` parses, and then counts as nothing stored.
  return isRecord(stored) ? stored : {};
}

/** Reads what was typed; raises the sentence for the MC, translated. */
export function checkFigures(typed: Readonly<Record<SimKey, string | number>>): Record<SimKey, number> {
  const figures = eachFigure(({ key, label, min, max }) => {
    const text = String(typed[key]);
    // A blank field becomes null and is refused, even where 0 would be allowed, as for `minutes`.
    const figure = text.trim() === '' ? null : numberOf(text);
    if (!isWhole(figure, min, max)) throw new Error(tr('{0}: nhập số nguyên từ {1} đến {2}.', [tr(label), min, max]));
    return figure;
  });
  // Raised only when all six rates are 0. Viewers, combo share and minutes don't count: 50 viewers
  // without any rate would do nothing.
  if (SIM.every(({ key }) => !key.endsWith('PerMin') || figures[key] === 0)) {
    throw new Error(tr('Đặt ít nhất một loại sự kiện mỗi phút lớn hơn 0.'));
  }
  return figures;
}

export function simOptions(
  { comboPct, minutes, ...rates }: Record<SimKey, number>,
  pool: TestChoices['pool'],
): TestRunOptions {
  // A `comboPct` of 30 becomes a chance of 0.3, and 5 minutes become 300 seconds. The other
  // figures pass through under their own keys.
  return { kind: 'sim', ...rates, comboChance: comboPct / 100, durationSec: minutes * 60, pool };
}

function eachFigure(read: (field: (typeof SIM)[number]) => number): Record<SimKey, number> {
  // `Object.fromEntries` loses the key type. The cast holds because `SimKey` is taken from this
  // same list.
  return Object.fromEntries(SIM.map((field) => [field.key, read(field)])) as Record<SimKey, number>;
}

/** Why no run can start now. */
export function blocker({ status, session, testRun }: Snapshot, roomId: string): string | null {
  // The order decides which reason is told when several apply: real collecting first, then a real
  // session, which can still be open while collecting is paused, then another test run.
  if (status.roomId) return tr('PC đang thu quà thật. Tạm dừng thu quà trước khi chạy thử.');
  if (session && !session.simulated)
    return tr('Phòng đang có phiên thu quà thật. Kết thúc phiên đó trước khi chạy thử.');
  // A simulated session by itself bars nothing; a test run does, in whichever room it goes on.
  if (!testRun) return null;
  return testRun.roomId === roomId
    ? tr('Đang chạy thử. Dừng lần chạy này trước khi bắt đầu lần khác.')
    : tr('Phòng khác đang chạy thử. Dừng lần chạy đó trước.');
}
