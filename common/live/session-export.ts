/** How many Dancers a report can name. */
export const EXPORTED_DANCERS = 200;

/** A whole live session, as a PC hands it to the central reports. Times are milliseconds since the epoch. */
export interface SessionExport {
  format: 1;
  /** The PC's host name. */
  device?: string | null;
  session: {
    id: string;
    roomId: string;
    roomName?: string | null;
    tiktokAccount: string;
    source: string;
    startedAt: number;
    /** Null while the session is open. */
    endedAt: number | null;
  };
  /** The room's roster of now, which may lack Dancers who got gifts earlier. */
  dancers: { id: string; name: string }[];
  /** In booking order. */
  gifts: UploadedGift[];
  rounds: { id: number; number: number; mode: string; startedAt: number; endedAt: number | null }[];
  /** Oldest first. */
  adjustments: {
    id: number;
    roundId: number | null;
    dancerId: string;
    points: number;
    actor?: string | null;
    reason?: string | null;
    at: number;
  }[];
}

/** What a server tells of its copy of a session. */
export interface StoredCopy {
  id: string;
  /** Null for one that was open when it was sent. */
  endedAt: number | null;
  /** When it came, as the answer to its upload said: another time is another copy. */
  uploadedAt: number;
}

export interface UploadedGift {
  id: number;
  at: number;
  userId: string;
  uniqueId?: string | null;
  nickname?: string | null;
  giftId: string;
  giftName?: string | null;
  units: number;
  diamondsEach: number;
  pointsEach: number;
  /** Null for a gift that counts for nobody yet. */
  allocation: { rule: string; parts: readonly { dancerId: string; weight: number }[] } | null;
}
