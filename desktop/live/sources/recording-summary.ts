/*
 * Reads a recording once from start to end and keeps only running totals, so memory grows with the
 * number of distinct viewers and message types, not with the length of the file. `timeline` drops
 * the service's own messages and supplies the times. The file name adds the room and account, and
 * the start when no message has a time.
 */
import { basename } from 'node:path';
import type { RecordingSummary } from '../../../common/live/test-run.ts';
import { unhurried } from '../../../common/node/unhurried.ts';
import { isRecord } from '../../../common/record-checks.ts';
import { localStamp } from '../local-stamp.ts';
import { streamRecords } from './gift-replay.ts';
import { GIFT_MESSAGE } from './live-source.ts';
import { timeline } from './recording-timeline.ts';
import { likesAfter, readInteraction } from './viewer-messages.ts';

/** Sums up a recording, damaged lines left out. A long one takes seconds, and other work goes on meanwhile. */
export async function summarizeRecording(file: string): Promise<RecordingSummary> {
  const name = basename(file);
  const named = readName(name);
  const types: Record<string, number> = {};
  const viewers = new Set<string>();
  let startedAt: number | null = null;
  let durationMs = 0;
  let events = 0;
  let likes = 0;

  const items = unhurried(timeline(streamRecords(file, { skipDamaged: true })));
  for await (const { receivedAt, type, payload, origin } of items) {
    events++;
    types[type] = (types[type] ?? 0) + 1;
    // Stays at the first time found, even if earlier messages had none.
    startedAt ??= receivedAt ?? null;
    // `origin` never decreases, so the last one is the whole length, idle stretches included.
    durationMs = origin;
    const viewer = viewerOf(payload);
    if (viewer) viewers.add(viewer);
    const interaction = readInteraction({ type, data: payload });
    if (interaction?.kind === 'like') likes = likesAfter(likes, interaction);
  }

  return {
    file: name,
    roomId: named?.roomId ?? null,
    account: named?.account ?? null,
    startedAt: startedAt ?? named?.startedAt ?? null,
    durationMs,
    events,
    gifts: types[GIFT_MESSAGE] ?? 0,
    comments: types.WebcastChatMessage ?? 0,
    likes,
    viewers: viewers.size,
    types,
  };
}

/** The file name of a recording that starts at a moment (milliseconds since the epoch), with its room when known. */
export function recordingName({ roomId, account, at }: { roomId?: string; account: string; at: number }): string {
  // `readName` takes this apart again, so the order of the parts and the form of the stamp must
  // keep matching `RECORDING_NAME`.
  return `${roomId === undefined ? '' : `${roomId}-`}${account}-${localStamp(at)}.jsonl`;
}

/** A room id may hold hyphens, an account can't. */
const RECORDING_NAME = /^(.+)-([A-Za-z0-9._]{2,40})-(\d{4})(\d\d)(\d\d)-(\d\d)(\d\d)(\d\d)\.jsonl$/s;

function readName(name: string): { roomId: string; account: string; startedAt: number } | null {
  // "a-b-mia-20240305-201500.jsonl" gives room "a-b", account "mia" and the digits 2024, 03, 05,
  // 20, 15, 00.
  const [, roomId, account, ...digits] = RECORDING_NAME.exec(name) ?? [];
  if (roomId === undefined || account === undefined) return null;
  // The stamp is in local time, and `Date` counts months from 0.
  const [year = 0, month = 0, day, hour, minute, second] = digits.map(Number);
  return { roomId, account, startedAt: new Date(year, month - 1, day, hour, minute, second).getTime() };
}

/**
 * Ids become strings, so 7 and "7" are one viewer. Without an id the result is empty, and the
 * caller doesn't count it.
 */
function viewerOf(payload: unknown): string {
  const user = isRecord(payload) && isRecord(payload.user) ? payload.user : {};
  return String(user.userId ?? user.uniqueId ?? '');
}
