import { randomUUID } from 'node:crypto';
import type { GiftCueEvent } from '../../../common/live/gift-music.ts';
import { PLAIN_ADJUSTMENT } from '../../../common/live/ledger-records.ts';
import type { EarlierGifts, GiftOutcome, TestReceiver } from '../../../common/live/live.ts';
import type { RoomLiveConfig } from '../../../common/live/live-config.ts';
import type { GiftIcons } from '../../../common/node/widgets/gift-icons.ts';
import { isWhole } from '../../../common/record-checks.ts';
import { cut, lineUp, refuse } from '../checks.ts';
import { giftRules } from '../config/gift-bindings.ts';
import type { LiveCore } from '../config/live-core.ts';
import type { RoomConfigs } from '../config/room-configs.ts';
import { currentSession, roomOfSession, validRoom } from '../config/room-sessions.ts';
import type { LedgerEvents } from '../ledger/ledger-store.ts';
import { giftPayload } from '../sources/gift-replay.ts';
import type { GiftTypes } from '../sources/gift-types.ts';
import { GIFT_MESSAGE } from '../sources/live-source.ts';
import type { Idols } from './idols.ts';
import type { Rounds } from './rounds.ts';
import type { TestRuns } from './test-runs.ts';
import { testSession } from './test-session.ts';

interface GiftsParts {
  rooms: RoomConfigs;
  rounds: Rounds;
  giftTypes: GiftTypes;
  icons: GiftIcons;
  idols: Idols;
  testRuns: TestRuns;
}

interface TestGift {
  giftId: unknown;
  units?: number;
  /** Price of one piece; else the known one. */
  diamonds?: number;
  members?: readonly string[];
  /** The guest of the live who receives it; null: the host. */
  to?: TestReceiver | null;
}

/** The way of a gift: from the ledger to the games, and on to the music of the main window. */
export class Gifts {
  readonly #core: LiveCore;
  readonly #parts: GiftsParts;

  constructor(core: LiveCore, parts: GiftsParts) {
    this.#core = core;
    this.#parts = parts;
  }

  /** Takes over a gift that the ledger has counted. */
  forwardGift(counted: CountedGift): void {
    const { ledger, events } = this.#core;
    const { rooms, rounds, icons, testRuns } = this.#parts;
    const { sessionId, gift } = counted;
    const roomId = roomOfSession(ledger, sessionId);
    if (roomId === null) return;
    rounds.giftCounted(sessionId);
    icons.ensureIcon(gift.giftId, roomId);
    if (testRuns.isSilent(sessionId)) return;
    events.emit('gift', cueOf(roomId, rooms.roomConfig(roomId), counted));
  }

  /** Sends a gift of a test viewer into the room's test session. */
  simulate(roomId: string, { giftId, units = 1, diamonds, members = [], to = null }: TestGift): GiftOutcome {
    const { ledger, timers } = this.#core;
    const { rooms, giftTypes, idols } = this.#parts;
    validRoom(roomId);
    if (ledger.sessions.openSessionOf(roomId)) {
      refuse('Phòng đang có phiên thu quà thật. Kết thúc phiên đó trước khi gửi quà thử.');
    }
    const id = typeof giftId === 'string' ? giftId.trim() : '';
    if (!id) refuse('Nhập mã quà để thử.');
    const config = rooms.roomConfig(roomId);
    const sessionId = testSession(this.#core, { roomId, account: config.account, rules: giftRules(config, members) });

    const known = giftTypes.giftInfo(id);
    const message = giftPayload({
      userId: 'khach-thu',
      nickname: 'Khách thử',
      giftId: id,
      diamonds: diamonds ?? known?.diamonds ?? 1,
      repeatCount: units,
      msgId: `thu-${randomUUID()}`,
    });
    const giftDetails = {
      ...message.giftDetails,
      ...(known?.name && { name: known.name }),
      ...(known?.imageUrl && { giftImage: { url: [known.imageUrl] } }),
    };
    const toUser = to?.id ? { userId: cut(to.id, 80), nickname: cut(to.nickname ?? '', 120) } : undefined;
    const at = timers.now();
    const { outcome } = ledger.booking.ingest(sessionId, { ...message, giftDetails, toUser }, { receivedAt: at });
    if (toUser)
      idols.learnPeople({ type: GIFT_MESSAGE, data: { toUser: { ...toUser, uniqueId: to?.uniqueId } } }, at, roomId);
    return outcome;
  }

  /** Gives a booked gift to Dancers, in equal parts; an empty list puts it back among those that wait. */
  assign(roomId: string, giftRef: unknown, dancers: readonly string[]): void {
    const { ledger, timers } = this.#core;
    validRoom(roomId);
    const gift = isWhole(giftRef, 0, Number.MAX_SAFE_INTEGER) ? ledger.booking.gift(giftRef) : null;
    if (!gift || roomOfSession(ledger, gift.sessionId) !== roomId) refuse('Quà không thuộc phòng này.');
    const dancerIds = lineUp(dancers, 24, 'Danh sách Dancer nhận quà không hợp lệ.');
    ledger.corrections.assignGift(gift.id, dancerIds, {
      actor: 'mc',
      reason: dancerIds.length > 1 ? 'MC gán người diễn' : 'MC gán quà',
      at: timers.now(),
    });
  }

  /**
   * How many gifts of a guest still count for the Dancer with whom she was paired before; null when there are none. With
   * `move` they go to her Dancer of now.
   */
  earlierGifts(roomId: string, memberId: string, { move = false } = {}): EarlierGifts | null {
    const { ledger, timers } = this.#core;
    const session = currentSession(ledger, roomId);
    const gifts = session ? ledger.corrections.earlierGifts(session.id, memberId) : [];
    const dancerId = gifts[0]?.allocation?.parts[0]?.dancerId;
    if (!session || dancerId === undefined) return null;
    if (move) ledger.corrections.applyReceivers(session.id, { actor: 'mc', at: timers.now(), corrected: memberId });
    return { dancerId, gifts: gifts.length };
  }

  /** Books a bonus or a penalty. It counts as points, and never as a gift. */
  adjust(
    roomId: string,
    { dancerId, points, reason = '' }: { dancerId: string; points: number; reason?: string },
  ): void {
    const { ledger, timers } = this.#core;
    const session = currentSession(ledger, roomId) ?? refuse('Chưa có phiên để cộng điểm.');
    ledger.corrections.adjust(session.id, {
      dancerId,
      points,
      roundId: this.#parts.rounds.bonusRound(roomId, session.id),
      actor: 'mc',
      reason: reason.trim() || PLAIN_ADJUSTMENT,
      at: timers.now(),
    });
    // A bonus may reach a turn's target, just as a gift does.
    this.#parts.rounds.giftCounted(session.id);
  }
}

type CountedGift = LedgerEvents['gift'][0];

/** What the gift music of a room reads. */
function cueOf(roomId: string, config: RoomLiveConfig, { simulated, gift, allocation }: CountedGift): GiftCueEvent {
  const special = config.gameplayGifts.find(({ giftId }) => giftId === gift.giftId);
  return {
    roomId,
    simulated,
    rule: allocation?.rule ?? null,
    dancerIds: allocation?.parts.map(({ dancerId }) => dancerId) ?? [],
    giftId: gift.giftId,
    giftName: gift.giftName ?? '',
    units: gift.units,
    diamondsEach: gift.diamondsEach,
    music: config.giftMusic,
    at: gift.at,
    giftRef: gift.id,
    from: cut(gift.nickname || gift.uniqueId || '', 60),
    special: special ? special.name || gift.giftName || '' : null,
  };
}
