/*
 * Turns a room's card settings into what the widgets draw. A card's avatar source decides whom it
 * shows: a fixed Dancer, an uploaded picture, or a Dancer picked from the latest PK, a session's
 * scoreboard or the week's totals. That pick is made first and handed to the card builder, which
 * falls back to the card's own name and a default colour when it finds no Dancer.
 */
import type { ProfileCardConfig } from '../../../common/live/extras-settings.ts';
import { ownGifts, type RoomLiveConfig } from '../../../common/live/live-config.ts';
import { type AutoKind, isAutoKind, type ProfileCardView } from '../../../common/live/profile-card.ts';
import type { GiftIcons } from '../../../common/node/widgets/gift-icons.ts';
import { isRecord } from '../../../common/record-checks.ts';
import type { LiveCore } from '../config/live-core.ts';
import { currentSession, testTeam } from '../config/room-sessions.ts';
import { DANCER_COLOR } from '../config/settings/people.ts';
import { entryOf } from '../entry-of.ts';
import type { Avatars } from '../pictures/avatars.ts';
import type { Idols } from '../session/idols.ts';
import type { SkinStore } from '../skins/skin-store.ts';
import type { GiftTypes } from '../sources/gift-types.ts';

const SHOWN_GIFTS = 6;

export interface ProfileCardParts {
  giftTypes: GiftTypes;
  icons: GiftIcons;
  avatars: Avatars;
  skins: SkinStore;
  idols: Idols;
}

/** The room's cards as the widgets draw them. `config` has the Dancers under the names that the widgets show. */
export function profileCards(
  core: LiveCore,
  parts: ProfileCardParts,
  roomId: string,
  config: RoomLiveConfig,
): ProfileCardView[] {
  // Cards of the same kind share one pick, so the totals are worked out once per call.
  const picks = new Map<AutoKind, NonNullable<ProfileCardView['auto']>>();
  const pick = (kind: AutoKind) =>
    entryOf(picks, kind, () => ({ kind, dancerId: autoDancer(core, roomId, config, kind) }));
  return config.extras.profileBorder.cards.map((card) => {
    const { source, ref } = card.avatar;
    return profileCard(parts, config, card, source === 'auto' && isAutoKind(ref) ? pick(ref) : undefined);
  });
}

function profileCard(
  { giftTypes, icons, avatars, skins, idols }: ProfileCardParts,
  config: RoomLiveConfig,
  card: ProfileCardConfig,
  auto: ProfileCardView['auto'],
): ProfileCardView {
  const { id, label, visible, layout, text } = card;
  const { source, ref } = card.avatar;
  const dancerId = source === 'dancer' ? ref : (auto?.dancerId ?? null);
  const dancer = config.roster.find((entry) => entry.id === dancerId);
  // Normalizing joins a letter with its combining marks, and destructuring takes a whole code
  // point, so ẩ is not cut apart. An empty name gives an empty letter.
  const [letter = ''] = (dancer?.name ?? card.name).normalize();
  const picture = () => (dancerId ? idols.dancerAvatar(config, dancerId) : null);
  const giftIds = card.showGifts && dancerId ? ownGifts(config, dancerId) : [];
  return {
    id,
    label,
    visible,
    layout,
    text,
    name: auto && dancer ? dancer.name : card.name,
    frame: skins.frame(card.frame, layout),
    avatar: {
      url: source === 'upload' ? avatars.avatarUrl('u', ref) : picture(),
      letter: letter.toLocaleUpperCase('vi'),
      color: dancer?.color ?? DANCER_COLOR,
    },
    gifts: giftIds.slice(0, SHOWN_GIFTS).map((giftId) => ({
      giftId,
      name: giftTypes.giftInfo(giftId)?.name ?? null,
      icon: icons.iconUrl(giftId),
    })),
    ...(auto && { auto }),
  };
}

/** Only a Dancer who is still in the room can be shown. Between two lives, the last one counts. */
function autoDancer(
  { ledger, config, timers }: LiveCore,
  roomId: string,
  { roster }: RoomLiveConfig,
  kind: AutoKind,
): string | null {
  // Stored state may name someone who has left; that ends as null.
  const inRoom = (dancerId: unknown) => roster.find(({ id }) => id === dancerId)?.id ?? null;
  if (kind === 'pk') {
    const star = config.state(roomId, 'pkStar');
    return isRecord(star) ? inRoom(star.dancerId) : null;
  }
  const { sessions, boards } = ledger;
  // A running session comes first, then the room's last one, then the last test. Its team also
  // decides whose week is added up, so without a session the week has no leader either.
  const session =
    currentSession(ledger, roomId) ?? sessions.lastSessionOf(roomId) ?? sessions.lastSessionOf(testTeam(roomId));
  if (!session) return null;
  const board = kind === 'mvp' ? boards.scoreboard(session.id) : boards.teamTotals(session.teamId, thisWeek(timers));
  // Takes the first match, so the board must come highest first. A total of zero leads nothing.
  return board.find(({ dancerId, total }) => total > 0 && inRoom(dancerId) !== null)?.dancerId ?? null;
}

/** By the PC's clock, and up to what is happening now: a session that began under a wrong clock may be a year ahead. */
function thisWeek({ now, aheadMs }: LiveCore['timers']): [from: number, to: number] {
  // With the clocks equal this is the current week; with now() a year ahead it spans from the PC's
  // Monday to the end of that later week.
  return [monday(now() - aheadMs()), monday(now(), 1) - 1];
}

/** The Monday of a moment's week at midnight, or one so many weeks later. */
function monday(at: number, later = 0): number {
  const day = new Date(at);
  // Sunday is 0 in getDay(), so (0 + 6) % 7 goes back six days, while Monday's 1 goes back none.
  // Building from date parts keeps local midnight across clock changes, and a day below 1 runs
  // into the month before.
  return new Date(day.getFullYear(), day.getMonth(), day.getDate() - ((day.getDay() + 6) % 7) + 7 * later).getTime();
}
