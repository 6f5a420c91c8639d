/** What plays in a room; without a room, nothing does. */
interface Playing {
  roomId: string | undefined;
  /** A whole song or its applause. */
  full: boolean;
  /** A big gift's sound. */
  big: boolean;
}

/** The live side, as far as it hears what plays. */
export interface PlayingListener {
  hide(roomId: string, action: 'perform', playing: { full: boolean; big: boolean }): Promise<unknown>;
}

const NOTHING: Playing = { roomId: undefined, full: false, big: false };

/**
 * Answers how to tell the live side what plays now, so that the room's background widgets make way for it. It may be
 * called at any time: only what is new is told.
 */
export function createHideReport(live: PlayingListener): (playing: Playing) => void {
  let told = NOTHING;

  async function tell(roomId: string, playing: Playing): Promise<void> {
    const { full, big } = playing;
    try {
      await live.hide(roomId, 'perform', { full, big });
    } catch {
      // Told again by the next call: else the widgets would stay hidden on air.
      if (told === playing) told = NOTHING;
    }
  }

  return (now) => {
    const playing = now.roomId ? now : NOTHING;
    const { roomId, full, big } = playing;
    const before = told;
    if (before.roomId === roomId && before.full === full && before.big === big) return;
    told = playing;
    if (before.roomId && before.roomId !== roomId && (before.full || before.big)) {
      void tell(before.roomId, NOTHING);
    }
    if (roomId) void tell(roomId, playing);
  };
}
