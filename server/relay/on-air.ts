/** How long a live counts after its PC's last word. While it collects gifts it pushes every minute. */
const PAUSE_MS = 15 * 60_000;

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
  /** By room the PCs that are on air, and until when without another word. */
  readonly #rooms = new Map<string, Map<unknown, number>>();

  constructor(now = Date.now) {
    this.#now = now;
  }

  /** Whether the room is to show what this PC has pushed. One that collects gifts is never kept back. */
  admits(roomId: string, { pc, isCollecting, hasSession }: Sender): boolean {
    const now = this.#now();
    const onAir = new Map([...(this.#rooms.get(roomId) ?? [])].filter(([, until]) => now < until));
    this.#rooms.set(roomId, onAir);
    const wasOnAir = onAir.delete(pc);
    const isAdmitted = isCollecting || onAir.size === 0;
    // A pause or a restart leaves its session open. One that was only forgotten, days ago, keeps nobody back.
    if (isCollecting || (isAdmitted && wasOnAir && hasSession)) onAir.set(pc, now + PAUSE_MS);
    return isAdmitted;
  }
}
