/*
 * Supplies translations for messages of the desktop app, the widget servers and the company
 * server, in two lists that are keyed differently. `appMessages` has Vietnamese sources and goes
 * through `fromVietnamese` in catalog.ts; `serverStates` has English sources and goes through
 * `fromEnglish`, which expects the texts in another order. Both end up in one Map, so a source
 * must be unique across the two lists and the rest of the catalog. The code that raises a message
 * has to use the source text to the letter, apart from what fills its placeholders; otherwise it
 * is shown untranslated.
 */
import type { Entry, SystemEntry } from './entry.ts';

/**
 * Order: Vietnamese source, English, Chinese. `{0}`, `{1}` and so on stand for values such as a
 * path or a status, and each translation needs the same set, though their order within the
 * sentence is free. Where a failure fits two such messages equally well, the earlier one wins, so
 * moving an entry can change which translation appears. File names, keys such as `roomKey`, and
 * figures written into the text, such as 3 GB or 5 minutes, are not compared by the tests and must
 * be kept equal in all three texts by hand. Messages that carry another translated text inside
 * belong in `composedMessages`.
 */
export const appMessages: readonly Entry[] = [
  // The desktop
  ['Không sao chép được vào bộ nhớ tạm.', 'Could not copy to the clipboard.', '无法复制到剪贴板。'],
  ['Chromium không khởi động được: {0}', 'Chromium could not start: {0}', 'Chromium 无法启动：{0}'],
  ['Không mở được thư mục: {0}', 'Could not open the folder: {0}', '无法打开文件夹：{0}'],
  ['Không có cửa sổ nào để sao chép.', 'There is no window to copy from.', '没有可用于复制的窗口。'],
  [
    'Khởi động cùng máy chỉ có trên Windows.',
    'Starting with the computer is only available on Windows.',
    '开机自启动仅支持 Windows。',
  ],
  ['Nội dung sao chép không hợp lệ.', 'Invalid text to copy.', '要复制的内容无效。'],
  ['Chưa có thao tác {0}.', 'The action {0} is not available.', '操作 {0} 不可用。'],
  [
    'Chưa chia sẻ được phòng: PC này thiếu tệp của {0}. Hãy nhập lại tệp gốc rồi thay vào phòng, hoặc gỡ ra.',
    'The room could not be shared: this PC lacks the files of {0}. Import the originals again and put them into the room, or take them out.',
    '无法共享房间：本机缺少 {0} 的文件。请重新导入原文件并放回房间，或将其移除。',
  ],
  [
    'Chưa lưu được phòng về PC: máy chủ thiếu tệp của âm thanh “{0}”.',
    'Could not save the room to this PC: the audio file for “{0}” is missing on the server.',
    '无法将房间保存到本机：服务器上缺少音频“{0}”的文件。',
  ],
  [
    'Thiếu địa chỉ máy chủ trong connection.json.',
    'The server address is missing from connection.json.',
    'connection.json 中缺少服务器地址。',
  ],
  [
    '{0} phải là địa chỉ {1}// (hoặc {2}// trên chính máy này).',
    '{0} must start with {1}// (or {2}// for this computer itself).',
    '{0} 须为 {1}// 地址（本机地址可用 {2}//）。',
  ],
  ['Đã đóng ứng dụng.', 'The app was closed.', '应用已关闭。'],
  // File dialogs
  ['Chọn ảnh thí sinh', "Choose a contestant's picture", '选择选手照片'],
  ['Chọn ảnh cho Khung hồ sơ', 'Choose a picture for Profile cards', '选择资料卡图片'],
  ['Lưu báo cáo phiên (Excel)', 'Save session report (Excel)', '保存场次报表（Excel）'],
  ['Chọn thư mục bộ hình', 'Choose a picture pack folder', '选择图片包文件夹'],
  ['Chọn ảnh thay vào bộ hình', 'Choose replacement pictures for the pack', '选择用于替换的图片'],
  ['Chọn ảnh khung', 'Choose frame pictures', '选择边框图片'],
  ['Ảnh khung', 'Frame pictures', '边框图片'],
  // What the live pages ask of the main process
  ['Thao tác chạy thử không hợp lệ.', 'Invalid test run action.', '试运行操作无效。'],
  ['Thao tác phần chơi không hợp lệ.', 'Invalid game action.', '玩法操作无效。'],
  ['Thao tác tự ẩn không hợp lệ.', 'Invalid auto-hide action.', '自动隐藏操作无效。'],
  ['Thao tác tính năng bổ sung không hợp lệ.', 'Invalid extras action.', '附加功能操作无效。'],
  ['Thao tác Duel không hợp lệ.', 'Invalid Duel action.', '攻守擂操作无效。'],
  ['Thao tác Solo không hợp lệ.', 'Invalid Solo action.', '个人秀操作无效。'],
  ['Thao tác Multi-PK không hợp lệ.', 'Invalid Multi-PK action.', '多人PK操作无效。'],
  ['Thao tác Chế độ tự do không hợp lệ.', 'Invalid Free mode action.', '自由模式操作无效。'],
  ['Thao tác giải đấu không hợp lệ.', 'Invalid tournament action.', '比赛操作无效。'],
  ['Thao tác bộ hình không hợp lệ.', 'Invalid picture pack action.', '图片包操作无效。'],
  ['Thao tác khung không hợp lệ.', 'Invalid frame action.', '边框操作无效。'],
  ['Thao tác widget đám mây không hợp lệ.', 'Invalid cloud widget action.', '云挂件操作无效。'],
  ['Cấu hình thu quà không hợp lệ.', 'Invalid gift collection settings.', '礼物接收设置无效。'],
  ['Phiên không hợp lệ.', 'Invalid session.', '场次无效。'],
  [
    'Ổ đĩa còn dưới 3 GB. Khi đầy, quà sẽ không được tính: hãy chuyển các bản ghi live cũ trong {0} sang ổ khác.',
    'The disk has less than 3 GB left. Once it is full, gifts will not count: move the old live recordings in {0} to another disk.',
    '磁盘剩余空间不足 3 GB。磁盘写满后礼物将不会计入：请将 {0} 中旧的直播记录移到其他磁盘。',
  ],
  [
    'Sổ quà {0} bị hỏng. Hãy mở lại ứng dụng để ghi quà vào sổ mới. Bản sao lưu nằm trong thư mục sao-luu.',
    'The gift ledger {0} is damaged. Open the app again to record gifts in a new one. The backups are in the folder sao-luu.',
    '礼物账本 {0} 已损坏。请重新打开应用，礼物将记入新账本。备份位于 sao-luu 文件夹。',
  ],
  [
    'Sổ quà cũ bị hỏng và được cất ở {0}. Quà được ghi vào sổ mới. Bản sao lưu nằm trong {1}.',
    'The old gift ledger is damaged and was moved to {0}. Gifts are booked in a new one. The backups are in {1}.',
    '旧礼物账本已损坏，已移至 {0}。礼物将记入新账本。备份位于 {1}。',
  ],
  [
    'Thay đổi chưa chia sẻ của các phòng và danh sách âm thanh đã nhập bị hỏng. Tệp cũ được cất ở {0}. Bản sao imports.json của từng ngày nằm trong {1}.',
    "The rooms' unshared changes and the list of imported audio are damaged. The old file was moved to {0}. Each day's copy of imports.json is in {1}.",
    '房间未共享的更改和已导入音频的列表已损坏。旧文件已移至 {0}。每天的 imports.json 备份位于 {1}。',
  ],
  [
    'Dữ liệu mở phòng khi mất mạng bị hỏng và được cất ở {0}. Hãy mở lại mỗi phòng có mật khẩu một lần khi có máy chủ.',
    'The data that opens rooms offline is damaged and was moved to {0}. Open each room with a password once more while the server can be reached.',
    '离线打开房间所需的数据已损坏，已移至 {0}。请在能连接服务器时将每个有密码的房间重新打开一次。',
  ],
  [
    'Dữ liệu thống kê của PC bị hỏng và được cất ở {0}. Bản sao lưu nằm trong {1}.',
    "This PC's report data is damaged and was moved to {0}. The backups are in {1}.",
    '本机的统计数据已损坏，已移至 {0}。备份位于 {1}。',
  ],
  [
    'Không đọc được tệp kết nối {0}: đang dùng các phòng của riêng PC. Hãy đóng ứng dụng rồi chép lại tệp từ bản sao lưu trong {1}, hoặc xóa tệp để kết nối lại.',
    "The connection file {0} can't be read: the PC's own rooms are in use. Close the app and copy the file back from a backup in {1}, or delete it to connect again.",
    '无法读取连接文件 {0}：正在使用本机自己的房间。请关闭应用，从 {1} 中的备份复制该文件，或删除它后重新连接。',
  ],
  [
    'Không đọc được {0}: thay đổi chưa chia sẻ của các phòng có thể không hiện ra. Hãy đóng rồi mở lại ứng dụng; nếu vẫn vậy, đóng ứng dụng và chép lại tệp từ bản sao lưu trong {1}.',
    "{0} can't be read: unshared changes of the rooms may not be shown. Close the app and open it again; if that doesn't help, close it and copy the file back from a backup in {1}.",
    '无法读取 {0}：房间未共享的更改可能不会显示。请关闭应用后重新打开；如果仍然如此，请关闭应用并从 {1} 中的备份复制该文件。',
  ],
  ['Không đọc được tệp kết nối.', "The connection file can't be read.", '无法读取连接文件。'],
  [
    'Cấu hình live bị hỏng: cần đặt lại khóa, cài đặt và link OBS. Tệp cũ được cất ở {0}. Bản sao lưu nằm trong {1}.',
    'The live settings file was damaged: keys, settings and OBS links have to be set up again. The old file was moved to {0}. The backups are in {1}.',
    '直播配置已损坏：需要重新设置密钥、各项设置和 OBS 链接。旧文件已移至 {0}。备份位于 {1}。',
  ],
  // Widget servers
  ['Liên kết widget không hợp lệ.', 'Invalid widget link.', '挂件链接无效。'],
  ['Thiếu nội dung ảnh đã kiểm.', "The checked picture's data is missing.", '缺少已校验的图片内容。'],
  [
    'Máy chủ widget đã giữ {0} ảnh cho phòng này; bớt khung hoặc ảnh trên các thẻ rồi thử lại.',
    'The widget server already holds {0} pictures for this room; use fewer frames or pictures on the cards and try again.',
    '挂件服务器已为此房间保存 {0} 张图片；请减少卡片上的边框或图片后重试。',
  ],
  [
    'Máy chủ widget đã giữ {0} ảnh bộ hình Solo cho phòng này; ảnh của các bộ không còn dùng sẽ được dọn sau 10 phút, hãy thử lại sau.',
    'The widget server already holds {0} Solo pack pictures for this room; those of packs no longer in use are cleared after 10 minutes, so try again later.',
    '挂件服务器已为此房间保存 {0} 张个人秀图片包的图片；不再使用的图片会在 10 分钟后清理，请稍后重试。',
  ],
  [
    'Ảnh tham khảo không được đưa lên máy chủ.',
    'Reference pictures cannot be uploaded to the server.',
    '参考图不能上传到服务器。',
  ],
  [
    'Nội dung ảnh không khớp mã băm trong tên.',
    'The picture does not match the hash in its name.',
    '图片内容与文件名中的哈希值不符。',
  ],
  [
    'Ảnh không phải {0} như đuôi tệp.',
    'The picture is not a {0}, although its extension says so.',
    '图片不是扩展名所示的 {0} 格式。',
  ],
  ['Ảnh quá lớn (tối đa {0}).', 'The picture is too large ({0} at most).', '图片过大（最大 {0}）。'],
  ['Tải ảnh lên bị gián đoạn.', 'The picture upload was interrupted.', '图片上传中断。'],
  [
    'Không lưu được ảnh trên máy chủ widget.',
    'Could not save the picture on the widget server.',
    '无法在挂件服务器上保存图片。',
  ],
  ['Dữ liệu widget quá lớn.', 'The widget data is too large.', '挂件数据过大。'],
  ['JSON không hợp lệ.', 'Invalid JSON.', 'JSON 无效。'],
  ['Thiếu trạng thái widget.', 'The widget state is missing.', '缺少挂件状态。'],
  ['Trạng thái widget quá lớn.', 'The widget state is too large.', '挂件状态数据过大。'],
  ['Máy chủ widget trả lỗi {0}.', 'The widget server returned error {0}.', '挂件服务器返回错误 {0}。'],
  [
    'CLOUD_WIDGET_CREDENTIALS phải là đối tượng JSON, mỗi mục có bearer, nonce và roomKey.',
    'CLOUD_WIDGET_CREDENTIALS must be a JSON object in which every entry has bearer, nonce and roomKey.',
    'CLOUD_WIDGET_CREDENTIALS 须为 JSON 对象，每项包含 bearer、nonce 和 roomKey。',
  ],
  [
    'Một kết nối khác đang phát widget cho phòng này.',
    "Another connection is already sending this room's widgets.",
    '另一个连接正在推送此房间的挂件。',
  ],
  [
    'Quản trị đã ngắt widget đám mây của phòng này (thử nối lại sau 5 phút).',
    "An administrator disconnected this room's cloud widgets (reconnecting in 5 minutes).",
    '管理员已断开此房间的云挂件（5 分钟后尝试重连）。',
  ],
  [
    'Mất kết nối máy chủ widget đám mây.',
    'Lost the connection to the cloud widget server.',
    '与云挂件服务器的连接已断开。',
  ],
  ['Phòng này chưa có liên kết widget đám mây.', 'This room has no cloud widget link yet.', '此房间还没有云挂件链接。'],
  ['Chưa dùng widget đám mây.', 'Cloud widgets are not in use.', '尚未启用云挂件。'],
  // The company server and its reports
  [
    'Tệp dữ liệu {0} bị hỏng và được giữ nguyên. Hãy khôi phục tệp từ bản sao lưu.',
    'The data file {0} is damaged and was left untouched. Restore it from a backup.',
    '数据文件 {0} 已损坏，未作改动。请从备份恢复该文件。',
  ],
  ['Dữ liệu phiên không hợp lệ.', 'Invalid session data.', '场次数据无效。'],
  ['Cần khóa chủ quản trị.', 'The owner key is required.', '需要管理员密钥。'],
  ['Phiên quá lớn.', 'The session is too large.', '场次数据过大。'],
  ['Mã phiên không khớp.', 'The session ID does not match.', '场次 ID 不匹配。'],
  ['Không tìm thấy báo cáo.', 'Report not found.', '找不到报表。'],
  ['Không tìm thấy phiên.', 'Session not found.', '找不到场次。'],
];

/**
 * Order: English source, Vietnamese, Chinese, and optionally the English to show. The first entry
 * uses the fourth place: “The server is silent.” stays the key, while English readers see “The
 * server is not responding.” The second leaves it out, so `fromEnglish` falls back to the source
 * and English shows “The server is stopping.” unchanged. Rewording what readers see therefore
 * needs only the fourth text; changing the first also means changing the place that raises it. An
 * entry written in the order of `appMessages` would put Vietnamese in the wrong column, and
 * Chinese for the Vietnamese.
 */
export const serverStates: readonly SystemEntry[] = [
  ['The server is silent.', 'Máy chủ không trả lời.', '服务器没有响应。', 'The server is not responding.'],
  ['The server is stopping.', 'Máy chủ đang dừng.', '服务器正在停止。'],
];
