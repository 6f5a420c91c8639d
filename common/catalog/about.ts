/*
 * Supplies one sentence on languages and unchanged names, in Vietnamese, English and Simplified
 * Chinese.
 */
import type { Entry } from './catalog.ts';

export const about: readonly Entry[] = [
  [
    'Tiếng Việt, 简体中文 và English; giữ nguyên tên nhạc và tên tự đặt.',
    'Vietnamese, 简体中文 and English; music and custom names stay unchanged.',
    '支持越南语、简体中文和英语；音乐及自定义名称保持不变。',
  ],
];
