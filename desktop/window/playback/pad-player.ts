/*
 * Turns a pad's id into a sounding effect: the pad is looked up in the room, its options are
 * worked out, and the driver gets the file.
 */
import type { Desk } from '../desk.ts';
import { giftPlaybackOptions, isGiftPad } from '../model/gift-board-model.ts';
import type { GiftCueDriver } from './gift-cue-driver.ts';
import type { Transport } from './transport.ts';

/** Plays the pad with this id, wherever it is shown. One without a sound does nothing. */
export type PlayPad = (id: string) => Promise<void>;

export function createPadPlayer(
  { state, settings }: Pick<Desk, 'state' | 'settings'>,
  transport: Transport,
  driver: Pick<GiftCueDriver, 'manualFx'>,
): PlayPad {
  return async (id) => {
    const pad = state.requireRoom().pads.find((candidate) => candidate.id === id);
    if (!pad?.assetId) return;
    // Only a pad that isn't a gift pad follows the setting by which one effect silences the
    // others.
    const options = isGiftPad(pad)
      ? giftPlaybackOptions(pad)
      : { ...pad.playback, volume: pad.volume, exclusive: settings.effectsPlayback === 'single' };
    // Noted before the wait, so the bar turns to this pad at once.
    transport.chooseEffect({ assetId: pad.assetId, padId: id });
    await driver.manualFx(undefined, pad.assetId, options);
  };
}
