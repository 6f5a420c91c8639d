/*
 * Works out what the play, pause and step buttons of the bar do, from what the transport is set on
 * and what the engine reports. Music goes out as `run` commands. Effects are resumed, paused or
 * started again here, through the driver for a Dancer's track and through `playPad` for a pad.
 * Nothing is remembered between calls: both methods read the transport, the engine and the room
 * afresh.
 */
import type { ActionId } from '../../../common/keys/shortcut-settings.ts';
import type { Desk } from '../desk.ts';
import { findDancerTrack } from '../model/dancer-tracks.ts';
import type { GiftCueDriver } from '../playback/gift-cue-driver.ts';
import type { Transport } from '../playback/transport.ts';

export interface TransportButtons {
  /** Plays, pauses or resumes what the bar works on; effects that have ended play again. */
  play(): unknown;
  /** Plays the one before (-1) or after (1) it, round and round. */
  step(direction: 1 | -1): unknown;
}

export function createTransportButtons(
  { engine, state, settings }: Pick<Desk, 'engine' | 'state' | 'settings'>,
  {
    transport,
    driver,
    playPad,
    shownCategory,
    run,
  }: {
    transport: Transport;
    driver: GiftCueDriver;
    playPad: (id: string) => unknown;
    /** The category open on the pad board. */
    shownCategory: () => string;
    run: (id: ActionId) => unknown;
  },
): TransportButtons {
  function play(): unknown {
    state.requireRoom();
    if (transport.current(engine.status) === 'music') return run('__music_toggle');
    const { effectsPaused, effectState } = engine.status;
    // Asked before `effectState`, so that paused effects resume instead of being paused once more.
    if (effectsPaused) return engine.resumeEffects();
    if (effectState !== 'stopped') return engine.pauseEffects();
    const { assetId = '', padId, dancerTrackId, options } = transport.effect ?? {};
    if (dancerTrackId) return driver.playDancerTrack(dancerTrackId);
    if (padId) return playPad(padId);
    if (!options) return undefined;
    // `exclusive` stands after the spread, so today's setting wins over the one the effect was
    // first started with.
    return driver.manualFx(undefined, assetId, { ...options, exclusive: settings.effectsPlayback === 'single' });
  }

  function step(direction: 1 | -1): unknown {
    const room = state.requireRoom();
    if (transport.current(engine.status) === 'music') return run(direction > 0 ? '__music_next' : '__music_prev');
    const { padId, dancerTrackId = '' } = transport.effect ?? {};
    const found = findDancerTrack(room, dancerTrackId);
    if (found) {
      // Steps stay within one list of one Dancer and pass over tracks without a file.
      const tracks = found.dancer.lists[found.key].filter(({ assetId }) => assetId);
      const next = neighbour(tracks, found.track.id, direction);
      return next && driver.playDancerTrack(next.id);
    }
    // A pad that has left the room has no category to offer, so the open one counts.
    const categoryId = room.pads.find(({ id }) => id === padId)?.categoryId ?? shownCategory();
    const pads = room.pads.filter((pad) => pad.categoryId === categoryId && pad.assetId);
    // The array isn't in board order, as saving a pad moves it to the end.
    const next = neighbour(
      pads.toSorted((a, b) => a.slot - b.slot),
      padId,
      direction,
    );
    return next && playPad(next.id);
  }

  return { play, step };
}

/** From none, the next is the first and the previous the last but one. */
function neighbour<Item extends { id: string }>(
  items: readonly Item[],
  id: string | undefined,
  direction: number,
): Item | undefined {
  const place = items.findIndex((item) => item.id === id);
  // Adding the length keeps the sum from going negative: of three, back from the first is (0 - 1 +
  // 3) % 3 = 2. An empty list gives NaN, and so undefined.
  return items[(place + direction + items.length) % items.length];
}
