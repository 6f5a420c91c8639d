import type { SystemEntry } from './entry.ts';

/**
 * Vietnamese texts that mean something else here than in their own entry: "hiệu ứng" is a sound there, "lượt" a bout.
 * One source text has one translation, so these go by their English.
 */
export const secondMeanings: readonly SystemEntry[] = [
  ['Visual effect', 'Hiệu ứng', '特效', 'Effect'],
  ['▶ Start turn', '▶ Bắt đầu lượt', '▶ 开始回合'],
  ['■ End turn', '■ Kết thúc lượt', '■ 结束回合'],
  [
    'Countdown per turn (seconds, 0 = no limit)',
    'Đếm ngược mỗi lượt (giây, 0 = không giới hạn)',
    '每回合倒计时（秒，0 = 不限时）',
  ],
  ['Call up', 'Lên sân', '上场'],
  ['Follows', 'Theo dõi', '关注'],
  ['Shares', 'Chia sẻ', '分享'],
  ['Picture', 'Ảnh', '头像'],
  ['Period', 'Thời gian', '时间范围'],
  ['Paused', 'Tạm dừng', '已暂停'],
  // In a list of choices, where one of them is a single second.
  ['{0} sec', '{0} giây', '{0} 秒'],
];
