import { normalizeShortcut } from '../../../common/keys/shortcut-settings.ts';
import type { PlaybackSettings } from '../../../common/room/room.ts';
import { TRIM_TOLERANCE_SEC } from '../../audio/playback.ts';

/** What the track editor makes: checked, except for what only the room can tell. */
export interface TrackDraft extends PlaybackSettings {
  /** The track of a Dancer takes her colour. */
  inheritColor: boolean;
  assetId: string;
  label: string;
  color: string;
  /** Of a pad. */
  categoryId: string;
  shortcut: string;
  volume: number;
}

export interface Trim {
  start: number;
  /** Null: to the end of the file. */
  end: number | null;
}

/** What stands in the fields of the editor; NaN for what is no number. */
export interface DraftEntries extends Omit<TrackDraft, keyof PlaybackSettings> {
  playbackRate: number;
  fadeInMs: number;
  trim: Trim;
}

const MAX_SEC = 86_400;

/**
 * Makes a draft of the entries; raises what is wrong with the first bad one. While the file's length isn't known, the
 * trim must be the one that the editor was opened with.
 */
export function readDraft(entries: DraftEntries, openedWith: Trim, durationSec: number | undefined): TrackDraft {
  const { trim, ...rest } = entries;
  const { start, end } = trim;
  if (!isWithin(rest.volume, 0, 2)) throw new Error('Âm lượng phải từ 0 đến 200%.');
  if (!isWithin(rest.playbackRate, 0.25, 2)) throw new Error('Tốc độ phải từ 0,25 đến 2 lần.');
  if (!isWithin(start, 0, MAX_SEC) || (end !== null && !(isWithin(end, 0, MAX_SEC) && end > start))) {
    throw new Error('Mốc kết thúc phải lớn hơn mốc bắt đầu.');
  }
  if (durationSec === undefined) {
    if (start !== openedWith.start || end !== openedWith.end) {
      throw new Error('Chờ đọc xong thời lượng tệp trước khi lưu đoạn cắt mới.');
    }
  } else if (start >= durationSec || (end ?? 0) > durationSec + TRIM_TOLERANCE_SEC) {
    throw new Error('Đoạn cắt phải nằm trong thời lượng tệp.');
  }
  if (!isWithin(rest.fadeInMs, 0, 10_000)) throw new Error('Thời gian tăng âm phải từ 0 đến 10.000 ms.');
  return { ...rest, shortcut: normalizeShortcut(rest.shortcut), trimStart: start, trimEnd: end };
}

/** Where a mark may stand: never past the other one. */
export function placeMark(mark: keyof Trim, sec: number, { start, end }: Trim, durationSec: number): Trim {
  const gap = Math.min(0.01, durationSec / 10);
  const stop = end ?? durationSec;
  if (mark === 'start') return { start: tidy(clamp(sec, 0, stop - gap)), end };
  return { start, end: sec >= durationSec ? durationSec : tidy(Math.max(sec, start + gap)) };
}

/** Sums of fractions leave crumbs that nobody wants to read in a field. */
function tidy(sec: number): number {
  return Math.round(sec * 1e6) / 1e6;
}

function isWithin(value: number, minimum: number, maximum: number): boolean {
  return value >= minimum && value <= maximum;
}

function clamp(value: number, minimum: number, maximum: number): number {
  return Math.max(minimum, Math.min(maximum, value));
}
