/*
 * Puts backup states, session times, played modes and the kind of connection into the words that
 * the reports page shows. The functions keep no state, so they can be checked without a page. A
 * backup's text is made of parts joined by `dotted`, and a part that doesn't apply is given as
 * null or false and left out.
 */
import type { BackupStatus, ConnectionSummary } from '../../../../common/bridge.ts';
import { type RoundTexts, roundText } from '../../../../common/live/round-modes.ts';
import { errorText, tr } from '../../../../common/texts/i18n.ts';
import { dotted, num } from '../../kit/format.ts';

const MEGABYTE = 1024 * 1024;

const ROUND_LABELS: RoundTexts = {
  free: 'Vòng',
  duel: 'Duel',
  'duel-revive': 'Hồi sinh',
  solo: 'Solo',
  'solo-fever': 'Fever',
  multipk: 'Multi-PK',
  'tu-do': 'tu-do',
  giai: 'giai',
};

const day = new Intl.DateTimeFormat('vi-VN');
const minute = new Intl.DateTimeFormat('vi-VN', { hour: '2-digit', minute: '2-digit', hourCycle: 'h23' });

/** The day before the month in every language, as the company's reports have it. */
export function reportTime(timeMs: number): string {
  return `${day.format(timeMs)} ${minute.format(timeMs)}`;
}

export function modesText(modes: readonly string[]): string {
  // A mode without a label shows its own name. An empty list joins to an empty string, which `||`
  // turns into the dash and `??` would let through.
  return modes.map((mode) => tr(roundText(ROUND_LABELS, mode) ?? mode)).join(', ') || '—';
}

export function backupText(status: BackupStatus): string {
  return dotted(backupState(status), status.error && tr('Lần gần nhất lỗi: {0}', [errorText(status.error)]));
}

function backupState({ running, last, days }: BackupStatus): string {
  if (running) return tr('Đang sao lưu…');
  if (!last) return tr('Chưa có bản sao lưu nào.');
  const { at, bytes } = last;
  // Below 10 MB one decimal is kept: one byte less than that reads as 10.0 MB, and 10 MB itself as
  // 10 MB.
  return dotted(
    tr('Bản gần nhất: {0}', [at === null ? last.day : reportTime(at)]),
    bytes !== null && `${num(bytes / MEGABYTE, bytes < 10 * MEGABYTE ? 1 : 0)} MB`,
    tr('{0} bản đang giữ', [days]),
  );
}

export function serverText({ mode, serverUrl }: Pick<ConnectionSummary, 'mode' | 'serverUrl'>): string {
  return mode === 'company'
    ? tr(
        'Mỗi phiên thật được gửi về máy chủ công ty. Chủ quản trị xem báo cáo đầy đủ và tải Excel tại {0}/admin/bao-cao',
        [serverUrl],
      )
    : tr('PC chưa kết nối máy chủ công ty: số liệu chỉ lưu trên PC này.');
}
