import type { Entry } from './catalog.ts';

export const dancers: readonly Entry[] = [
  // The board
  // The editor
  ['×', '×', '×'],
  ['Phát {0}', 'Play {0}', '播放 {0}'],
  // Tracks and lists
  // The manager and its dialogs
  // A track's menu
  // Icons
  ['ϟ', 'ϟ', 'ϟ'],
  // The manager
  ['{0} · {1} bài', '{0} · {1} tracks', '{0} · {1} 首'],
  // Checks of lists and chords
  // The chord hook
  ['Bộ phím tắt Windows đã dừng{0}', 'The Windows shortcut service stopped{0}', 'Windows 快捷键服务已停止{0}'],
];
