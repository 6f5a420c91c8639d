import { errorText, tr } from '../../../../common/texts/i18n.ts';
import type { Snapshot } from '../live-feed.ts';

type Known = Pick<Snapshot, 'widgetRelay' | 'widgetSync' | 'widgetCloud'>;

/**
 * Whose server shows the room to LIVE Studio. The company's needs no setting up: another one would replace the links that
 * are in use.
 */
export function relayOwner({ widgetRelay, libraryMode }: Pick<Snapshot, 'widgetRelay' | 'libraryMode'>) {
  if (widgetRelay) return 'chosen';
  return libraryMode === 'company' ? 'company' : 'none';
}

/** How that server stands. */
export interface RelayStanding {
  tone: 'on' | 'info' | 'error';
  /** What keeps it from showing the room; empty while all is well. */
  trouble: string;
}

export function relayStanding({ widgetRelay, widgetSync, widgetCloud }: Known): RelayStanding {
  const failure = widgetCloud?.error ?? (widgetSync?.ok === false ? widgetSync.message : null);
  if (failure !== null) return { tone: 'error', trouble: errorText(failure) };
  if (widgetSync?.ok) return { tone: 'on', trouble: '' };
  const isCloud = widgetRelay !== null && 'mode' in widgetRelay;
  return { tone: 'info', trouble: isCloud ? tr('Phòng chưa có liên kết đám mây.') : tr('Đang chờ gửi lần đầu') };
}

/** Null while the server takes all the pictures that the room shows. */
export function refusedPictures({ widgetSync }: Pick<Known, 'widgetSync'>): string | null {
  const refused = widgetSync?.ok ? widgetSync.refused : undefined;
  return refused === undefined ? null : tr('LIVE Studio còn thiếu ảnh: {0}', [errorText(refused)]);
}
