import { matchIdols } from '../../../../common/live/idol-match.ts';
import type { LiveSnapshot } from '../../../../common/live/live.ts';
import type { RoomLiveConfig } from '../../../../common/live/live-config.ts';
import { nextSentence, tr } from '../../../../common/texts/i18n.ts';
import { dotted } from '../../kit/format.ts';

type Receivers = RoomLiveConfig['receivers'];
type Named = { id: string; name: string };

/** A guest of the live, as the MC chooses her for a Dancer. */
export interface Idol {
  memberId: string;
  /** Her member id while nothing better is known. */
  nickname: string;
  uniqueId: string | null;
  picture: string | null;
  /** Received in this session. */
  gifts: number | undefined;
  dancerId: string | undefined;
}

/** Those who received gifts in the session, the most first, and then the others who are bound. */
export function idolList(snapshot: LiveSnapshot): Idol[] {
  const gifts = new Map(snapshot.session ? snapshot.receivers.map((row) => [row.memberId, row.gifts]) : []);
  const bindings = new Map(Object.entries(snapshot.config.receivers));
  return snapshot.idols.map((idol) => {
    const { memberId } = idol;
    const binding = bindings.get(memberId);
    const nickname = idol.nickname || binding?.nickname || `#${memberId}`;
    return { ...idol, nickname, gifts: gifts.get(memberId), dancerId: binding?.dancerId };
  });
}

/** An idol's entry in the list of one Dancer. */
export function idolEntry(idol: Idol, chooserId: string, nameOf: (dancerId: string) => string): string {
  const { nickname, uniqueId, gifts, dancerId } = idol;
  return dotted(
    nickname,
    uniqueId && `@${uniqueId}`,
    gifts ? tr('{0} quà', [gifts]) : null,
    dancerId && dancerId !== chooserId && tr('đang gắn {0}', [nameOf(dancerId)]),
  );
}

/** The idols in the order that they had before; who has come since stands last. */
export function inFormerOrder(idols: readonly Idol[], former: readonly Idol[]): Idol[] {
  const places = new Map(former.map(({ memberId }, place) => [memberId, place]));
  const placeOf = ({ memberId }: Idol) => places.get(memberId) ?? former.length;
  return idols.toSorted((a, b) => placeOf(a) - placeOf(b));
}

/** The table in which this idol, or none, stands for the Dancer. Whoever had the idol loses her. */
export function bindIdol(receivers: Receivers, dancerId: string, idol: Idol | undefined): Receivers {
  const others = Object.fromEntries(Object.entries(receivers).filter(([, binding]) => binding.dancerId !== dancerId));
  return idol ? { ...others, [idol.memberId]: { dancerId, nickname: idol.nickname } } : others;
}

/** Adds the bindings that the names leave no doubt about, and says what was done. Raises when there is none. */
export function bindByName(
  snapshot: LiveSnapshot,
  dancers: readonly Named[],
): { receivers: Receivers; notice: string } {
  const idols = idolList(snapshot);
  const taken = Object.entries(snapshot.config.receivers).map(([memberId, { dancerId }]) => [memberId, dancerId]);
  const { pairs, unsure } = matchIdols(dancers, idols, Object.fromEntries(taken));
  if (pairs.length === 0) throw new Error('Không ghép thêm được Dancer nào theo tên. Chọn idol bằng tay ở từng dòng.');

  let { receivers } = snapshot.config;
  for (const { dancerId, memberId } of pairs) {
    receivers = bindIdol(
      receivers,
      dancerId,
      idols.find((idol) => idol.memberId === memberId),
    );
  }
  const names = (ids: readonly string[]) =>
    dancers.flatMap(({ id, name }) => (ids.includes(id) ? name : [])).join(', ');
  const bound = tr('Đã gắn idol cho {0}.', [names(pairs.map(({ dancerId }) => dancerId))]);
  return {
    receivers,
    notice: unsure.length > 0 ? bound + nextSentence(tr('Chưa chắc, chọn tay: {0}.', [names(unsure)])) : bound,
  };
}
