import type { Entry } from './catalog.ts';

export const games: readonly Entry[] = [
  // Rounds and points
  ['Đã cộng {0} điểm cho {1}.', 'Added {0} points to {1}.', '已为 {1} 加 {0} 分。'],
  // Sticker Dance and teams
  ['Sticker Dance', 'Sticker Dance', '贴纸舞'],
  // Duel
  ['Duel Dance', 'Duel Dance', '攻守擂'],
  // Solo and Fever Time
  ['Solo Stage', 'Solo Stage', 'Solo舞台'],
  ['Solo: {0}', 'Solo: {0}', '个人秀：{0}'],
  ['🔥 Fever Time: {0}', '🔥 Fever Time: {0}', '🔥 Fever Time：{0}'],
  // Session sync
  // Hidden scores and Multi-PK
  ['Multi-PK', 'Multi-PK', '多人PK'],
];
