import { closeSync, constants, fstatSync, ftruncateSync, openSync, readSync, writeSync } from 'node:fs';
import { StringDecoder } from 'node:string_decoder';
import { isRecord } from '../../../common/record-checks.ts';
import type { IngestResult } from '../ledger/booking.ts';
import type { GiftLedger } from '../ledger/gift-ledger.ts';
import { GIFT_MESSAGE } from './live-source.ts';

/** One message of a recording. */
export interface RecordedMessage {
  /** Milliseconds since the epoch; a record of another origin may have no time. */
  receivedAt: number | undefined;
  type: string;
  payload: unknown;
}

export interface Recorder {
  /** Appends one message. When this fails, the recording is as it was before. */
  write(payload: unknown, receivedAt?: number, type?: string): void;
  close(): void;
}

/** Opens the recording of a live: one line of JSON a message, each in the file before `write` returns. */
export function createRecorder(file: string): Recorder {
  // Not opened for appending: Windows then refuses to cut the file back.
  let handle = openSync(file, constants.O_CREAT | constants.O_WRONLY);
  let length = fstatSync(handle).size;

  return {
    write(payload, receivedAt = Date.now(), type = GIFT_MESSAGE) {
      const line = Buffer.from(`${JSON.stringify({ receivedAt, type, payload: payload ?? null })}\n`);
      try {
        const written = writeSync(handle, line, 0, line.length, length);
        if (written < line.length) throw new Error('Ổ đĩa đã đầy.');
        length += written;
      } catch (error) {
        ftruncateSync(handle, length);
        throw error;
      }
    },
    close() {
      closeSync(handle);
      // The next file that is opened may get the same number: a late message must not end up in there.
      handle = -1;
    },
  };
}

/**
 * Reads a recording message by message: a long live doesn't fit in memory. The first bad line ends it with an error
 * that names the line; with `skipDamaged` such lines are passed over, like one that a power cut left half written.
 */
export function* streamRecords(file: string, { skipDamaged = false } = {}): Generator<RecordedMessage, void> {
  let number = 0;
  for (const line of readLines(file)) {
    number++;
    if (line.trim() === '') continue;
    const record = readRecord(line);
    if (typeof record !== 'string') yield record;
    else if (!skipDamaged) throw new Error(`Dòng ${number} ${record}`);
  }
}

/** All messages of a recording, in file order. One bad line refuses the whole file. */
export function readRecords(file: string): RecordedMessage[] {
  return [...streamRecords(file)];
}

/** The messages of a recording that can be read, in file order. */
export function readRecording(file: string): RecordedMessage[] {
  return [...streamRecords(file, { skipDamaged: true })];
}

/** The message of a line, or what is wrong with it. */
function readRecord(line: string): RecordedMessage | string {
  let value: unknown;
  try {
    value = JSON.parse(line);
  } catch {
    return 'không phải JSON hợp lệ.';
  }
  if (!isRecord(value) || !Object.hasOwn(value, 'payload')) return 'thiếu payload.';
  const { receivedAt, type, payload } = value;
  return {
    receivedAt: Number.isSafeInteger(receivedAt) ? Number(receivedAt) : undefined,
    type: String(type ?? GIFT_MESSAGE),
    payload,
  };
}

function* readLines(file: string): Generator<string, void> {
  const handle = openSync(file, 'r');
  try {
    // Texts of larger chunks would pile up in memory until the engine tidies its old ones.
    const chunk = Buffer.allocUnsafe(32 * 1024);
    const decoder = new StringDecoder('utf8');
    let rest = '';
    for (;;) {
      const size = readSync(handle, chunk);
      if (size === 0) break;
      // Only the new text is searched: a message may fill thousands of chunks.
      const [more = '', ...lines] = decoder.write(chunk.subarray(0, size)).split('\n');
      rest += more;
      for (const line of lines) {
        yield rest;
        rest = line;
      }
    }
    yield rest + decoder.end();
  } finally {
    closeSync(handle);
  }
}

export type ReplayCounts = Record<IngestResult['outcome'], number>;

/** Books the gifts of a recording into an open session, each at its recorded time, and counts the outcomes. */
export function replay(ledger: GiftLedger, sessionId: string, records: Iterable<RecordedMessage>): ReplayCounts {
  const counts: ReplayCounts = { counted: 0, duplicate: 0, 'combo-repeat': 0, invalid: 0 };
  for (const { type, payload, receivedAt } of records) {
    if (type === GIFT_MESSAGE) counts[ledger.booking.ingest(sessionId, payload, { receivedAt }).outcome]++;
  }
  return counts;
}

export interface GiftPayloadOptions {
  userId: string;
  /** The user id when none is given. */
  nickname?: string;
  giftId: string | number;
  /** The price of one piece. */
  diamonds?: number;
  /** Whether the gift is sent as a combo, whose messages carry a running total. */
  streakable?: boolean;
  repeatCount?: number;
  repeatEnd?: boolean;
  groupId?: string;
  msgId?: string;
}

let messages = 0;

/** A gift message in the shape of a real one. */
export function giftPayload({
  userId,
  nickname = userId,
  giftId,
  diamonds = 1,
  streakable = false,
  repeatCount = 1,
  repeatEnd = false,
  groupId,
  msgId = `sim-${++messages}`,
}: GiftPayloadOptions) {
  return {
    giftId,
    repeatCount,
    repeatEnd,
    ...(groupId !== undefined && { groupId }),
    user: { userId, uniqueId: userId, nickname },
    giftDetails: { id: giftId, name: `Quà ${giftId}`, diamondCount: diamonds, giftType: streakable ? 1 : 2 },
    common: { msgId },
  };
}

/** The messages of one combo: each running total of `counts`, then its end with the last one. */
export function comboPayloads({
  counts,
  ...options
}: Omit<GiftPayloadOptions, 'repeatCount' | 'repeatEnd' | 'streakable'> & { counts: readonly number[] }) {
  return [
    ...counts.map((repeatCount) => giftPayload({ ...options, streakable: true, repeatCount })),
    giftPayload({ ...options, streakable: true, repeatCount: counts.at(-1), repeatEnd: true }),
  ];
}
