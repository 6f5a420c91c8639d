/*
 * Supplies the texts for the dancer board's hints, the highlight of the playing pad and the choice
 * of a theme. catalog.ts spreads this list first, so its one entry with a placeholder takes
 * precedence over later messages that fit a text equally well.
 */
import type { Entry } from './entry.ts';

/**
 * Order: Vietnamese source, English, Chinese. A placeholder may move with the grammar: with “A”
 * for `{0}`, “Nhạc của A” becomes “A's music”. Short names such as “Tối” are keys for the whole
 * catalog, so the same word cannot get a second translation under the same source elsewhere.
 */
export const appearance: readonly Entry[] = [
  // The Dancer board: hints
  ['Không thể di chuyển bài trong danh sách này.', 'Tracks in this list cannot be moved.', '此歌单中的曲目无法移动。'],
  [
    'Danh sách Dancer, cuộn lên xuống để xem thêm',
    'Dancer lists, scroll up or down to see more',
    '舞者歌单，上下滚动查看更多',
  ],
  [
    'Nhạc của {0}, cuộn dọc; kéo ô để đổi vị trí.',
    "{0}'s music, scrolls vertically; drag a pad to move it.",
    '{0} 的音乐，可上下滚动；拖动按钮调整位置。',
  ],
  [
    'Thả nhiều tệp vào Dancer; hai cột nhạc gọn và cuộn dọc.',
    'Drop several files on a dancer; two compact columns that scroll vertically.',
    '可将多个文件拖放到舞者上；紧凑双列，上下滚动。',
  ],
  [
    'Kéo ô để sắp xếp bài; giữ nguyên màu, phím tắt và chỉnh sửa.',
    'Drag pads to reorder tracks; colors, shortcuts and edits stay as they are.',
    '拖动按钮调整曲目顺序；颜色、快捷键和编辑内容保持不变。',
  ],
  // Effect of the playing tile
  ['Hiệu ứng ô đang phát', 'Playing pad highlight', '播放中按钮的高亮'],
  ['Viền sáng chuyển động', 'Moving glow', '流动光边'],
  ['Chỉ hiện viền tĩnh', 'Static border only', '仅静态边框'],
  ['Theo cài đặt Windows', 'Follow Windows settings', '跟随 Windows 设置'],
  [
    'Áp dụng ngay. Tạm dừng nhạc: viền đứng yên; dừng nhạc: tắt viền.',
    'Applies immediately. The border holds still while paused and disappears when the music stops.',
    '立即生效。音乐暂停时边框静止；音乐停止时边框消失。',
  ],
  ['Hiệu ứng ô đang phát không hợp lệ.', 'Invalid playing pad highlight.', '播放中按钮的高亮设置无效。'],
  // Themes
  ['Xanh nhạt', 'Light blue', '浅蓝'],
  ['Sáng trắng', 'Bright white', '亮白'],
  ['Tông ấm', 'Warm', '暖色'],
  ['Tối', 'Dark', '深色'],
  ['Đổi giao diện', 'Change theme', '切换主题'],
  ['Giao diện', 'Theme', '主题'],
  ['Lưu trên PC này', 'Saved on this PC', '保存在本机'],
  ['Giao diện màu', 'Color theme', '主题颜色'],
  ['Giao diện không hợp lệ.', 'Invalid theme.', '主题无效。'],
];
