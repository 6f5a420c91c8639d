/** What the owner's routes answer. Fields that come straight from a table keep its columns' names. */

/** A longer list of sessions holds the newest ones only. */
export const MAX_LISTED = 2000;

export interface SessionRow {
  id: string;
  room_id: string;
  room_name: string | null;
  account: string;
  source: string;
  device: string | null;
  started_at: number;
  ended_at: number | null;
  uploaded_at: number;
  gift_count: number;
  units: number;
  diamonds: number;
  points: number;
  pending_count: number;
}

/** A gift for several Dancers counts for each by her share, so these may have fractions. */
export interface DancerSums {
  units: number;
  diamonds: number;
  giftPoints: number;
  adjustPoints: number;
  total: number;
}

export interface DancerTotals extends DancerSums {
  dancerId: string;
  name: string;
}

export interface RoundRow {
  id: number;
  number: number;
  mode: string;
  started_at: number;
  ended_at: number | null;
}

export interface SessionReport {
  session: SessionRow;
  dancers: DancerTotals[];
  rounds: (RoundRow & { dancers: DancerTotals[] })[];
  viewers: { user_id: string; unique_id: string | null; nickname: string | null; diamonds: number; units: number }[];
  giftTypes: { gift_id: string; gift_name: string | null; units: number; diamonds: number }[];
  adjustments: {
    session_id: string;
    id: number;
    round_id: number | null;
    dancer_id: string;
    points: number;
    actor: string | null;
    reason: string | null;
    at: number;
  }[];
}

export interface GiftRow {
  session_id: string;
  id: number;
  at: number;
  user_id: string;
  unique_id: string | null;
  nickname: string | null;
  gift_id: string;
  gift_name: string | null;
  units: number;
  diamonds_each: number;
  points_each: number;
  rule: string | null;
  /** The names of those it went to. */
  dancers: string[];
}

export interface PeriodRow extends DancerSums {
  roomId: string;
  roomName: string;
  dancer: string;
  sessions: number;
}
