import type { LiveStatus } from '../../../../common/live/live.ts';
import { isSameAccount, ownGifts } from '../../../../common/live/live-config.ts';
import { BETWEEN_LIVES_MS, isAccountOffline } from '../../../../common/live/live-end.ts';
import type { RoundView } from '../../../../common/live/overlay-state.ts';
import { PRESET_MODES, type PresetMode } from '../../../../common/live/presets.ts';
import { type RoundTexts, roundText } from '../../../../common/live/round-modes.ts';
import type { Dancer } from '../../../../common/room/room.ts';
import { errorText, tr } from '../../../../common/texts/i18n.ts';
import { dateTime, num } from '../../kit/format.ts';
import type { LivePageContext } from '../context.ts';
import type { Snapshot } from '../live-feed.ts';
import { refusedPictures, relayOwner, relayStanding } from '../parts/relay-standing.ts';

// Where a live stands, in the words of the operations page.

const RUNNING: RoundTexts = {
  free: 'Vòng {0} đang chạy',
  duel: 'Duel lượt {0} đang đấu',
  'duel-revive': 'Hồi sinh Duel đang chạy',
  solo: 'Solo đang chạy',
  'solo-fever': 'Fever đang chạy',
  multipk: 'PK lượt {0} đang đấu',
  'tu-do': 'Lượt Chế độ tự do đang chạy',
  giai: 'Lượt thi Giải đấu đang chạy',
};

/** Both run the same plain rounds. */
const TWINS: Partial<Record<PresetMode, PresetMode>> = { sticker: 'free', free: 'sticker' };

/** One evening of gifts may pass over a tournament. After two it was given up. */
const TOURNAMENT_WAITS_MS = 46 * 60 * 60 * 1000;

/** The widget that shows a way of playing. */
export function viewOf(mode: PresetMode): string {
  return mode === 'free' ? 'scores' : mode;
}

/** Whose gifts this PC collects. */
export function collector({ roomId }: LiveStatus, shownId: string): 'mine' | 'other' | 'none' {
  if (roomId === null) return 'none';
  return roomId === shownId ? 'mine' : 'other';
}

/** The room that is collected for although it was deleted: nobody can open it any more to pause it. */
export function orphanOf({ roomId }: LiveStatus, hasRoom: LivePageContext['hasRoom']): string | null {
  return roomId === null || hasRoom(roomId) ? null : roomId;
}

/** No gifts come into this room, neither real ones nor those of a test. */
export function isOffAir({ status, session }: Snapshot, roomId: string): boolean {
  return status.roomId !== roomId && !session?.simulated;
}

/** Nothing goes on in the room's test session: what comes next is the live. `mode`: the one in view. */
export function isTestOver(snapshot: Snapshot, roomId: string, mode: PresetMode): boolean {
  if (!snapshot.session?.simulated || snapshot.testRun?.roomId === roomId) return false;
  const { round, underWay, giai } = snapshot;
  // Between its turns a tournament isn't under way, but whoever rehearses it at its desk isn't done.
  const isRehearsing = mode === 'giai' && giai !== null && giai.phase !== 'done';
  return round?.endedAt !== null && !underWay && !isRehearsing;
}

/** Collecting goes on with the room's open session. One of another account ends when this one's begins. */
export function goesOn({ session, config: { account } }: Snapshot): boolean {
  return session !== null && !session.simulated && (account === '' || isSameAccount(session.account, account));
}

/** The room's session has a tournament that may go on another evening. */
export function isTournamentOpen(snapshot: Snapshot): boolean {
  const giai = snapshot.session && snapshot.giai;
  return giai !== null && giai.phase !== 'done' && giai.stages.some(({ done }) => !done);
}

/** No live is on, and the session that would go on belongs to one that ended hours ago. */
function isForgotten(snapshot: Snapshot, roomId: string, now: number): boolean {
  if (!snapshot.session || !goesOn(snapshot)) return false;
  if (!isOffAir(snapshot, roomId) && !isAccountOffline(snapshot.status)) return false;
  const { lastSignAt } = snapshot.session;
  // One without gifts may have been opened hours before its live.
  return lastSignAt !== null && now - lastSignAt >= BETWEEN_LIVES_MS;
}

/** No live is on, and the session is to end before the next one. */
export function isLiveOver(snapshot: Snapshot, roomId: string, now: number): boolean {
  return isForgotten(snapshot, roomId, now) && !isTournamentAwaited(snapshot);
}

/** Its tournament isn't over, and gifts and likes haven't gone on for too long without it. */
function isTournamentAwaited(snapshot: Snapshot): boolean {
  if (!snapshot.session || !isTournamentOpen(snapshot)) return false;
  const { session, giai } = snapshot;
  const playedAt = giai?.log.at(-1)?.at ?? 0;
  return (session.lastSignAt ?? 0) - playedAt < TOURNAMENT_WAITS_MS;
}

/** The session has gone on from one live to the next, and gifts of the first are still in view. */
function holdsTwoLives(snapshot: Snapshot): boolean {
  if (!snapshot.session || !goesOn(snapshot)) return false;
  const { recent, giai, session } = snapshot;
  // A tournament has gone on with it on purpose, and its winners may just have been announced.
  if (giai !== null && giai.phase !== 'done') return false;
  return recent.some(({ at }) => at < session.liveSince);
}

/** What the MC must enter before collecting can begin: there is none, or the service has refused it. */
export function missingEntry({ config, status }: Snapshot, roomId: string): 'account' | 'key' | null {
  const refusal = status.refusedRoomId === roomId ? status.code : null;
  if (!config.account || refusal === 4400) return 'account';
  return !status.hasKey || refusal === 4401 || refusal === 4403 ? 'key' : null;
}

export function captureStatus(status: LiveStatus, roomId: string, now: number): { tone: string; text: string } {
  if (collector(status, roomId) === 'other') return { tone: 'busy', text: tr('PC đang thu quà cho phòng khác') };
  const message = errorText(status.message ?? '');
  switch (status.state) {
    case 'connecting':
      return { tone: 'busy', text: tr('Đang kết nối…') };
    case 'connected':
      return { tone: 'on', text: tr('Đang thu quà @{0}', [status.account]) };
    case 'retrying': {
      const seconds = Math.max(0, Math.round(((status.retryAt ?? now) - now) / 1000));
      return { tone: 'warn', text: tr('{0} Thử lại sau {1} giây.', [message || tr('Mất kết nối.'), seconds]) };
    }
    case 'error':
      return { tone: 'error', text: tr('Đã dừng: {0}', [message]) };
    case 'idle':
      return { tone: 'off', text: tr('Chưa thu quà') };
  }
}

export interface LiveState {
  tone: 'off' | 'busy' | 'wait' | 'error' | 'idle' | 'run';
  text: string;
  detail?: string;
  /** The one that runs. */
  round?: RoundView;
}

export function liveState(
  snapshot: Snapshot,
  roomId: string,
  { hasRoom, now }: Pick<LivePageContext, 'hasRoom'> & { now: number },
): LiveState {
  const { status } = snapshot;
  const whose = collector(status, roomId);
  if (whose === 'other') {
    const detail = orphanOf(status, hasRoom)
      ? tr('Đang thu quà @{0} cho phòng đã bị xóa. Bấm Kết thúc phiên để dừng.', [status.account])
      : tr('Đang thu quà @{0}. Mở phòng đó và bấm Tạm dừng; nếu phòng đang khóa, đóng app rồi mở lại.', [
          status.account,
        ]);
    return { tone: 'busy', text: tr('PC đang thu quà cho phòng khác'), detail };
  }
  const { session } = snapshot;
  const forgotten =
    session && (isForgotten(snapshot, roomId, now) || holdsTwoLives(snapshot))
      ? tr('Phiên mở từ {0}. Với buổi live mới, bấm Kết thúc phiên trước.', [dateTime(session.startedAt)])
      : undefined;
  const ended = isAccountOffline(status) ? forgotten : undefined;
  if (whose === 'mine' && status.state === 'connecting') {
    return { tone: 'wait', text: tr('Đang kết nối tới TikTok…'), detail: ended };
  }
  if (whose === 'mine' && status.state === 'retrying') {
    return { tone: 'error', text: tr('Mất kết nối · đang thử lại'), detail: ended ?? errorText(status.message ?? '') };
  }
  if (isOffAir(snapshot, roomId) && status.refusedRoomId === roomId) {
    const text = tr('Đã dừng: {0}', [errorText(status.message ?? '')]);
    return { tone: 'error', text, detail: forgotten ?? (session ? tr('Điểm của phiên vẫn giữ.') : undefined) };
  }
  if (!snapshot.session) {
    const detail = tr('Kiểm tra mục Chuẩn bị lên sóng rồi bắt đầu thu thập khi phòng đã live.');
    return { tone: 'off', text: tr('Chưa thu quà'), detail };
  }
  if (isOffAir(snapshot, roomId)) {
    const kept = goesOn(snapshot)
      ? tr('Điểm của phiên vẫn giữ; bấm Tiếp tục thu thập khi live lại.')
      : tr('Phiên của @{0}. Thu quà @{1} sẽ mở phiên mới.', [snapshot.session.account, snapshot.config.account]);
    return { tone: 'off', text: tr('Đã tạm dừng thu quà'), detail: forgotten ?? kept };
  }
  const { round, outsideRound: outside } = snapshot;
  if (round && round.endedAt === null) {
    return { tone: 'run', text: tr(roundText(RUNNING, round.mode) ?? RUNNING.free, [round.number]), round };
  }
  return {
    tone: 'idle',
    text: whose === 'mine' ? tr('Đang thu quà · chưa có vòng nào chạy') : tr('Phiên THỬ · chưa có vòng nào chạy'),
    detail:
      forgotten ??
      (outside
        ? tr('{0} quà · {1} điểm chưa tính vào vòng nào', [num(outside.records), num(outside.points)])
        : tr('Quà đến lúc này chỉ tính vào Cả phiên.')),
  };
}

export interface ReadinessCheck {
  id: 'account' | 'key' | 'dancers' | 'widget' | 'relay';
  passes: boolean;
  /** A live can do without it. */
  optional?: boolean;
  label: string;
}

/** Off air all that a live needs; on air only what is wrong. `present`: the Dancers who are not on break. */
export function readiness(snapshot: Snapshot, roomId: string, present: readonly Dancer[]): ReadinessCheck[] {
  const { config, status, widgetSources: sources } = snapshot;
  const lacking = missingEntry(snapshot, roomId);
  const paired = new Set(Object.values(config.receivers).map(({ dancerId }) => dancerId));
  const missing = present.filter(({ id }) => !paired.has(id) && ownGifts(config, id).length === 0);
  const having = present.length - missing.length;
  const hasRelay = relayOwner(snapshot) !== 'none';
  const { tone: relayTone, trouble } = relayStanding(snapshot);
  const refused = refusedPictures(snapshot);

  const dancersLabel = () => {
    if (present.length === 0) return tr('Phòng chưa có Dancer');
    if (missing.length === 0) return tr('{0}/{0} Dancer có quà riêng', [having]);
    const names = missing.map(({ name }) => name).join(', ');
    return tr('{0}/{1} Dancer có quà riêng · thiếu: {2}', [having, present.length, names]);
  };
  const keyLabel = () => {
    if (!status.hasKey) return tr('Chưa có khóa kết nối');
    return lacking === 'key' ? tr('Khóa kết nối bị từ chối') : tr('Khóa kết nối đã lưu');
  };
  const widgetLabel = () => {
    if (sources === null) return tr('Widget trên PC chưa chạy');
    return sources > 0 ? tr('{0} nguồn widget đang mở', [sources]) : tr('Chưa có nguồn widget nào mở (OBS)');
  };
  const relayLabel = () => {
    if (!hasRelay) return tr('Máy chủ widget (LIVE Studio): chưa cài');
    if (relayTone !== 'on') return tr('Máy chủ widget chưa nhận: {0}', [trouble]);
    return refused ?? tr('Máy chủ widget đã nhận');
  };
  const checks: ReadinessCheck[] = [
    {
      id: 'account',
      passes: lacking !== 'account',
      label: config.account ? `@${config.account}` : tr('Chưa đặt tài khoản TikTok'),
    },
    { id: 'key', passes: status.hasKey && lacking !== 'key', label: keyLabel() },
    { id: 'dancers', passes: present.length > 0 && missing.length === 0, label: dancersLabel() },
    { id: 'widget', passes: Boolean(sources), label: widgetLabel() },
    { id: 'relay', passes: hasRelay && relayTone === 'on' && !refused, optional: !hasRelay, label: relayLabel() },
  ];
  return isOffAir(snapshot, roomId) ? checks : checks.filter(({ passes, optional }) => !passes && !optional);
}

/** The mode in view: the chosen one while it has a phần chơi or a match, else the nearest that has. */
export function modeInView(snapshot: Snapshot, chosen: PresetMode): PresetMode {
  if (hasPreset(snapshot, chosen)) return chosen;
  const twin = TWINS[chosen];
  if (twin && hasPreset(snapshot, twin)) return twin;
  return isUnderWay(snapshot, chosen) ? chosen : (snapshot.presets.list[0]?.mode ?? chosen);
}

/** The modes whose match the MC must still be able to reach after deleting their last phần chơi. */
export function strandedModes(snapshot: Snapshot): PresetMode[] {
  return PRESET_MODES.filter(
    (mode) => isUnderWay(snapshot, mode) && !hasPreset(snapshot, mode) && !hasPreset(snapshot, TWINS[mode]),
  );
}

function hasPreset({ presets }: Snapshot, mode: PresetMode | undefined): boolean {
  return presets.list.some((preset) => preset.mode === mode);
}

/** Also a match that is over, until it is closed. */
function isUnderWay(snapshot: Snapshot, mode: PresetMode): boolean {
  if (mode === 'sticker' || mode === 'free') return snapshot.presets.locked.includes(mode);
  return snapshot.session !== null && snapshot[mode] !== null;
}
