/*
 * Holds two error sentences in three languages; every translation must keep the same numbered
 * placeholders.
 */
import type { Entry } from './catalog.ts';

export const pcLibrary: readonly Entry[] = [
  ['{0} không hợp lệ.', 'Invalid {0}.', '{0}无效。'],
  [
    'Tải chưa đủ dữ liệu cho {0}: cần {1} byte, nhận {2} byte.',
    'Incomplete download for {0}: expected {1} bytes, received {2} bytes.',
    '{0} 下载不完整：需要 {1} 字节，收到 {2} 字节。',
  ],
];
