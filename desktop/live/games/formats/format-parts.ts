/*
 * Holds what the game formats share: the services they are built with, the tag under which a
 * Dancer is shown, and the test for who can play now. Both helpers work from the config they are
 * given and keep no state.
 */
import type { DancerTag } from '../../../../common/live/format-views.ts';
import { everyDancer, ownGifts, type RoomLiveConfig } from '../../../../common/live/live-config.ts';
import type { GiftIcons } from '../../../../common/node/widgets/gift-icons.ts';
import type { RoomConfigs } from '../../config/room-configs.ts';
import { DANCER_COLOR } from '../../config/settings/people.ts';
import type { Avatars } from '../../pictures/avatars.ts';
import type { Idols } from '../../session/idols.ts';
import type { Rounds } from '../../session/rounds.ts';

/** What every format works with. */
export interface FormatParts {
  rooms: RoomConfigs;
  rounds: Rounds;
  icons: GiftIcons;
  avatars: Avatars;
  idols: Idols;
}

/** One who has left the roster stays in her match, under the name she had last. */
export function dancerTag({ icons }: FormatParts, config: RoomLiveConfig, id: string): DancerTag {
  const { name = id, color = DANCER_COLOR } = everyDancer(config).find((dancer) => dancer.id === id) ?? {};
  // The first of her own gifts gives the icon. Without one it is null.
  const [giftId] = ownGifts(config, id);
  return { id, name, color, icon: giftId === undefined ? null : icons.iconUrl(giftId) };
}

/**
 * Returns a predicate, ready for filter and every. It reads the roster of that one config, so take
 * a new one after a change.
 */
export function inRoster({ roster }: RoomLiveConfig): (id: string) => boolean {
  return (id) => roster.some((dancer) => dancer.id === id);
}
