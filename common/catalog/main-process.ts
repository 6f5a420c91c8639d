import type { Entry } from './catalog.ts';

export const mainProcess: readonly Entry[] = [
  // Shortcuts and preferences
  // Server, rooms and sharing
  ['Máy chủ trả lỗi {0}', 'Server returned error {0}', '服务器返回错误 {0}'],
  ['Mật khẩu phòng không đúng.', 'Incorrect room password.', '房间密码错误。'],
  // Unlocking rooms
  // The sample library
  // Operations of the bridge
  // Output protection
  // Pads and categories
];
