import type { SystemEntry } from './entry.ts';

/**
 * Vietnamese texts that mean something else here than in their own entry: "hiệu ứng" is a sound there, "lượt" a bout.
 * One source text has one translation, so these go by their English.
 */
export const secondMeanings: readonly SystemEntry[] = [
  ['Visual effect', 'Hiệu ứng', '特效', 'Effect'],
  ['▶ Start turn', '▶ Bắt đầu lượt', '▶ 开始回合'],
  ['■ End turn', '■ Kết thúc lượt', '■ 结束回合'],
  ['Send on', 'Lên sân', '上场'],
  ['Picture', 'Ảnh', '头像'],
  ['Period', 'Thời gian', '时间范围'],
];
