import { errorMessage } from '../../../common/error-message.ts';
import type { IngestResult } from '../ledger/booking.ts';
import type { GiftLedger } from '../ledger/gift-ledger.ts';
import { seldom } from '../seldom.ts';
import type { Recorder } from './gift-replay.ts';
import { type GiftSourceStatus, type LiveMessage, type LiveSource, UNREADABLE } from './live-source.ts';

interface CaptureWiring {
  source: LiveSource;
  ledger: GiftLedger;
  /** The open session that the gifts are booked into. */
  sessionId: string;
  /** Null for a test run, which is not recorded again. */
  recorder?: Recorder | null;
  /** Called for every gift message with what became of it, counted or not. */
  onGift?: (result: IngestResult, data: unknown) => void;
  /** Hears the source's states, and warnings of what could not be kept. */
  onStatus?: (status: GiftSourceStatus) => void;
}

/**
 * Keeps a live: every message goes to the recording first, then every gift into the ledger. A gift that the recording
 * doesn't hold is not booked. Returns what ends it; the source goes on until someone stops it.
 */
export function attachCapture({
  source,
  ledger,
  sessionId,
  recorder,
  onGift = () => {},
  onStatus = () => {},
}: CaptureWiring): () => void {
  let recorded = true;
  const warn = seldom((error) =>
    onStatus({ state: 'warning', reason: `Không ghi được sự kiện của buổi live: ${errorMessage(error)}` }),
  );
  const warnUnreadable = seldom(() => onStatus(UNREADABLE));

  const record = ({ type, data }: LiveMessage, receivedAt: number) => {
    try {
      recorder?.write(data, receivedAt, type);
      recorded = true;
    } catch (error) {
      recorded = false;
      warn(error, receivedAt);
    }
  };

  const book = (data: unknown, receivedAt: number) => {
    if (!recorded) return;
    let result: IngestResult;
    try {
      result = ledger.booking.ingest(sessionId, data, { receivedAt });
    } catch (error) {
      onStatus({ state: 'warning', reason: `Không ghi được quà vào sổ: ${errorMessage(error)}` });
      return;
    }
    if (result.outcome === 'invalid') warnUnreadable(null, receivedAt);
    onGift(result, data);
  };

  const note = (status: GiftSourceStatus) => {
    try {
      logStatus(ledger, sessionId, status);
    } catch {
      // The log explains a live afterwards; the live itself must not depend on it.
    }
    onStatus(status);
  };

  source.on('message', record).on('gift', book).on('status', note);
  return () => {
    source.off('message', record).off('gift', book).off('status', note);
  };
}

function logStatus(ledger: GiftLedger, sessionId: string, status: GiftSourceStatus): void {
  switch (status.state) {
    case 'connected':
      ledger.sessions.markSource(sessionId, 'connected');
      break;
    case 'disconnected':
    case 'stopped': {
      const refused = status.state === 'stopped' && status.code !== 1000;
      ledger.sessions.markSource(sessionId, refused ? 'error' : 'disconnected', `${status.code} ${status.reason}`);
    }
  }
}
