/*
 * Holds the texts of the language setting, of form checks and of the Dancer label, each entry in
 * the order Vietnamese, English, Simplified Chinese. The setting's own label names the language in
 * several languages at once, and "Tiếng Việt" stays the same in all three, so its speakers
 * recognise it whichever language is active.
 */
import type { Entry } from './catalog.ts';

export const importsAndForms: readonly Entry[] = [
  ['Ngôn ngữ / Language / 语言', 'Language / 语言', '语言 / Language'],
  ['Tiếng Việt', 'Tiếng Việt', 'Tiếng Việt'],
  [
    'Áp dụng khi mở lại app. Nhạc đang phát không bị gián đoạn. Tên nhạc và tên tự đặt được giữ nguyên.',
    'Applies when the app reopens. Current music is not interrupted. Track names and custom names stay unchanged.',
    '重新打开应用后生效，不会中断当前音乐。曲目名称和自定义名称保持不变。',
  ],
  ['Ngôn ngữ không hợp lệ.', 'Invalid language.', '语言无效。'],
  [
    'Đã lưu ngôn ngữ. Đóng rồi mở lại Tolvrin để áp dụng.',
    'Language saved. Close and reopen Tolvrin to apply.',
    '语言已保存，关闭并重新打开 Tolvrin 后生效。',
  ],
  ['Vui lòng điền trường này.', 'Please fill in this field.', '请填写此字段。'],
  ['Vui lòng nhập đúng định dạng.', 'Please enter the correct format.', '请输入正确格式。'],
  ['Nội dung quá ngắn.', 'The value is too short.', '内容过短。'],
  ['Giá trị nằm ngoài giới hạn cho phép.', 'The value is outside the allowed range.', '数值超出允许范围。'],
  ['+ Dancer', '+ Dancer', '+ 舞者'],
  ['Dancer', 'Dancer', '舞者'],
];
