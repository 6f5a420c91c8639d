import type { PlaybackSettings } from '../../common/room/room.ts';

/** How a file is played. What is left out takes its default; the file itself never changes. */
export interface PlaybackOptions extends Partial<PlaybackSettings> {
  /** 0 to 2, clamped; 1 by default. */
  volume?: number;
}

export interface CheckedPlayback extends PlaybackSettings {
  volume: number;
}

/** The part of a decoded file that is played, in seconds of the file. */
export interface PlaybackSegment {
  readonly start: number;
  readonly end: number;
  readonly duration: number;
}

/**
 * By how much a trim may end after its file. The same file decodes to slightly different lengths on outputs of different
 * sample rates, so a track trimmed to its end on one PC would else be refused on another.
 */
export const TRIM_TOLERANCE_SEC = 0.001;

/** The value within its range; what converts to no finite number counts as `fallback`. */
export function clampedNumber(value: unknown, fallback: number, minimum: number, maximum: number): number {
  const number = Number(value);
  return Math.min(maximum, Math.max(minimum, Number.isFinite(number) ? number : fallback));
}

/** The volume of a bus or a voice, 0 to 2; 1 for what is no number. */
export const audioVolume = (value: unknown): number => clampedNumber(value, 1, 0, 2);

function inRange(value: unknown, minimum: number, maximum: number): value is number {
  return typeof value === 'number' && value >= minimum && value <= maximum;
}

/** Checks the options and fills in their defaults. */
export function playbackOptions(options: PlaybackOptions): CheckedPlayback {
  if (typeof options !== 'object' || options === null) throw new Error('Thiết lập phát âm thanh không hợp lệ.');
  const { playbackRate = 1, trimStart = 0, trimEnd = null, fadeInMs = 0 } = options;
  if (!inRange(playbackRate, 0.25, 2)) throw new Error('Tốc độ phát phải từ 0,25 đến 2 lần.');
  if (!inRange(trimStart, 0, Number.MAX_VALUE)) throw new Error('Điểm bắt đầu đoạn phát không hợp lệ.');
  if (trimEnd !== null && !(inRange(trimEnd, 0, Number.MAX_VALUE) && trimEnd > trimStart)) {
    throw new Error('Điểm kết thúc phải lớn hơn điểm bắt đầu.');
  }
  if (!inRange(fadeInMs, 0, 10_000)) throw new Error('Thời gian tăng âm phải từ 0 đến 10.000 ms.');
  return { volume: audioVolume(options.volume), playbackRate, trimStart, trimEnd, fadeInMs };
}

export function isSamePlayback(one: CheckedPlayback, other: CheckedPlayback): boolean {
  // Both have come from `playbackOptions`, with their members in its order.
  return JSON.stringify(one) === JSON.stringify(other);
}

export function playbackSegment(fileDuration: number, { trimStart, trimEnd }: CheckedPlayback): PlaybackSegment {
  const end = Math.min(trimEnd ?? fileDuration, fileDuration);
  if ((trimEnd ?? 0) > fileDuration + TRIM_TOLERANCE_SEC || end <= trimStart) {
    throw new Error('Đoạn phát nằm ngoài thời lượng tệp âm thanh.');
  }
  return { start: trimStart, end, duration: end - trimStart };
}
