import { unhurried } from '../../../../common/node/unhurried.ts';
import { entryOf } from '../../entry-of.ts';
import type { ExportedGift } from '../../ledger/boards.ts';

/** Gifts summed up one way or another. */
interface Sum {
  units: number;
  /** How many times something was given, whatever the number of pieces. */
  records: number;
  diamonds: number;
}

export interface ViewerTally extends Sum {
  name: string;
  /** The TikTok account; empty when unknown. */
  account: string;
  firstAt: number;
  /** The diamonds that each Dancer had of this viewer's gifts. */
  given: Map<string, number>;
}

export interface GiftTally extends Sum {
  giftId: string;
  name: string;
  diamondsEach: number;
}

/** A Dancer's shares of gifts. */
export interface DancerTally extends Sum {
  senders: Set<string>;
}

export interface SessionTally extends Sum {
  points: number;
  pending: { records: number; diamonds: number };
  /** Most diamonds first, then whoever gave first. */
  viewers: ViewerTally[];
  /** Most diamonds first, then most pieces. */
  gifts: GiftTally[];
  dancers: Map<string, DancerTally>;
}

/** Reads all gifts of a session once. */
export async function tallySession(gifts: readonly ExportedGift[]): Promise<SessionTally> {
  const session = { units: 0, records: 0, diamonds: 0, points: 0 };
  const pending = { records: 0, diamonds: 0 };
  const viewers = new Map<string, ViewerTally>();
  const types = new Map<string, GiftTally>();
  const dancers = new Map<string, DancerTally>();

  for await (const gift of unhurried(gifts)) {
    const { userId, giftId, units, diamondsEach } = gift;
    const diamonds = units * diamondsEach;
    const viewer = entryOf(viewers, userId, () => ({
      ...nothing(),
      name: gift.nickname || gift.uniqueId || '',
      account: gift.uniqueId ?? '',
      firstAt: gift.at,
      given: new Map(),
    }));
    const type = entryOf(types, giftId, () => ({
      ...nothing(),
      giftId,
      name: gift.giftName || `#${giftId}`,
      diamondsEach,
    }));
    for (const sum of [session, viewer, type]) add(sum, units, diamonds);
    session.points += units * gift.pointsEach;

    const parts = gift.allocation?.parts ?? [];
    const weights = parts.reduce((sum, { weight }) => sum + weight, 0);
    if (weights === 0) {
      pending.records++;
      pending.diamonds += diamonds;
    }
    for (const { dancerId, weight } of parts) {
      const share = weight / weights;
      const dancer = entryOf(dancers, dancerId, () => ({ ...nothing(), senders: new Set() }));
      add(dancer, units * share, diamonds * share);
      dancer.senders.add(userId);
      viewer.given.set(dancerId, (viewer.given.get(dancerId) ?? 0) + diamonds * share);
    }
  }

  return {
    ...session,
    pending,
    viewers: [...viewers.values()].sort((a, b) => b.diamonds - a.diamonds || a.firstAt - b.firstAt),
    gifts: [...types.values()].sort((a, b) => b.diamonds - a.diamonds || b.units - a.units),
    dancers,
  };
}

export function nothing(): Sum {
  return { units: 0, records: 0, diamonds: 0 };
}

function add(sum: Sum, units: number, diamonds: number): void {
  sum.units += units;
  sum.records++;
  sum.diamonds += diamonds;
}
