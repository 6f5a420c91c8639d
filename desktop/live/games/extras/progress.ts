import type { ExtrasSettings } from '../../../../common/live/extras-settings.ts';
import type { ExtrasView, Interactions } from '../../../../common/live/overlay-state.ts';
import type { GiftCount } from '../../ledger/session-boards.ts';

// How far a session has come towards the targets that the MC set.

/** Gift id → what the session has received of it, in the order in which each first came. */
type Received = ReadonlyMap<string, GiftCount>;

export function giftCounterView(
  { title, unit, target, giftIds }: ExtrasSettings['giftCounter'],
  received: Received,
): ExtrasView['giftCounter'] {
  const gifts = [...received]
    .filter(([giftId]) => giftIds.length === 0 || giftIds.includes(giftId))
    .map(([giftId, { name, units, diamonds }]) => ({ giftId, name, count: units, diamonds }))
    .sort((a, b) => b.count - a.count);
  const value = gifts.reduce((sum, gift) => sum + gift[unit], 0);
  return { title, unit, ...progress(value, target), gifts };
}

const GOALS = [
  { key: 'diamonds', label: 'Kim cương' },
  { key: 'likes', label: 'Lượt thích' },
  { key: 'follows', label: 'Theo dõi' },
  { key: 'shares', label: 'Chia sẻ' },
] as const;

export function goalView(
  settings: ExtrasSettings['goal'],
  received: Received,
  interactions: Interactions,
): ExtrasView['goal'] {
  const values = { ...interactions, diamonds: [...received.values()].reduce((sum, gift) => sum + gift.diamonds, 0) };
  const items = GOALS.filter(({ key }) => settings[`${key}Target`] > 0).map((goal) => ({
    ...goal,
    ...progress(values[goal.key], settings[`${goal.key}Target`]),
  }));
  return { title: settings.title, items };
}

/** To one decimal, and 100 at most; 0 of nothing. */
export function percentOf(value: number, whole: number): number {
  return whole > 0 ? Math.min(100, Math.round((value / whole) * 1000) / 10) : 0;
}

function progress(value: number, target: number) {
  return { value, target, percent: percentOf(value, target), reached: value >= target };
}
