/*
 * Pins how playback options are checked and how a trim becomes the segment that is played, at the
 * exact edges of the allowed ranges.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { type PlaybackOptions, playbackOptions, playbackSegment } from './playback.ts';

test('options are checked, and a volume is brought into its range', () => {
  // The first case breaks two rules; the rate is checked before the start, so its message wins.
  const refused: [PlaybackOptions, RegExp][] = [
    [{ playbackRate: 0.24, trimStart: -1 }, /Tốc độ phát/],
    [{ playbackRate: 2.01 }, /Tốc độ phát/],
    [{ trimStart: Number.POSITIVE_INFINITY }, /Điểm bắt đầu/],
    [{ trimStart: 2, trimEnd: 2 }, /Điểm kết thúc/],
    [{ fadeInMs: 10_001 }, /Thời gian tăng âm/],
  ];
  for (const [options, reason] of refused) assert.throws(() => playbackOptions(options), reason);
  const volumes = [undefined, 3, -1, Number.NaN].map((volume) => playbackOptions({ volume }).volume);
  assert.deepEqual(volumes, [1, 2, 0, 1]);
});

test('a segment may end a little after its file, which then ends it', () => {
  const segment = (trimStart: number, trimEnd: number | null) =>
    playbackSegment(10, playbackOptions({ trimStart, trimEnd }));
  assert.deepEqual(segment(4, null), { start: 4, end: 10, duration: 6 });
  // 0.9 ms past the end is within the tolerance of 1 ms, and the end is cut back to 10.
  assert.deepEqual(segment(4, 10.0009), { start: 4, end: 10, duration: 6 });
  assert.throws(() => segment(4, 10.0011), /nằm ngoài thời lượng/);
  // Within the tolerance too, but cut back to 10 the segment would be empty.
  assert.throws(() => segment(10, 10.0005), /nằm ngoài thời lượng/);
  assert.throws(() => segment(10, null), /nằm ngoài thời lượng/);
});
