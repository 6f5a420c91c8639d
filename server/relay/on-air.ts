/** How long a live may pause. While its PC collects gifts it says so every minute. */
const PAUSE_MS = 30 * 60_000;
/** How long a PC that collects may be silent: a line that is down for a minute can cost it two and a half. */
const SILENCE_MS = 3 * 60_000;

/** The PC that has pushed a room's widgets. */
export interface Sender {
  /** Its name; undefined for all of an older version. */
  pc: unknown;
  /** It collects the gifts of the room's live. */
  isCollecting: boolean;
  /** The room's session is open there. */
  hasSession: boolean;
}

/** Whose widgets a room shows: a PC that merely runs, or tries things, must not take the place of one that is on air. */
export class OnAir {
  readonly #now: () => number;
  /** By room the PCs that are on air, and when each has collected gifts last. */
  readonly #rooms = new Map<string, Map<unknown, number>>();

  /** `now`: a clock in milliseconds that nobody sets back, or a room would show one PC for as long. */
  constructor(now = () => performance.now()) {
    this.#now = now;
  }

  /** Whether the room is to show what this PC has pushed: while it collects gifts, and until another one does. */
  admits(roomId: string, { pc, isCollecting, hasSession }: Sender): boolean {
    const now = this.#now();
    // Whoever collects has taken over from a PC that has stopped, whose pause must not outlast the end of the live.
    const limit = isCollecting ? SILENCE_MS : PAUSE_MS;
    const onAir = new Map([...(this.#rooms.get(roomId) ?? [])].filter(([, collectedAt]) => now - collectedAt < limit));
    this.#rooms.set(roomId, onAir);
    if (isCollecting) onAir.set(pc, now);
    // A pause or a restart leaves the session open. One that was only forgotten, days ago, keeps nobody back.
    else if (!hasSession) onAir.delete(pc);
    const own = onAir.get(pc) ?? Number.NEGATIVE_INFINITY;
    return isCollecting || [...onAir.values()].every((collectedAt) => collectedAt <= own);
  }
}
