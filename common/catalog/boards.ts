import type { Entry } from './catalog.ts';

export const boards: readonly Entry[] = [
  // Sound board and playlist
  ['Thêm âm vào ô {0}{1}', 'Add audio to pad {0}{1}', '向按钮 {0}{1} 添加音频'],
  ['Đã gán {0} âm vào ô.{1}{2}', 'Assigned {0} audio files to pads.{1}{2}', '已为按钮分配 {0} 个音频。{1}{2}'],
  // Tracks and Dancers
  // Room access
  // The password vault
  // Shared boards
  // The room profile
  // Settings and shortcuts
  // The track editor
  ['{0} giây', '{0} seconds', '{0} 秒'],
];
