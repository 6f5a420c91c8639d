/*
 * Holds the wording of the release notes, newest first from 0.6.6 down to 0.5, between a line
 * about the app and two closing topics: how to update, and what the app can't do yet. A heading
 * and the paragraphs below it are separate rows, tied together only by their order here. The
 * lookup goes by the text, so that order helps the reader and doesn't change what `tr` returns. A
 * paragraph reworded on the page but not here loses its English and Chinese, since `tr` then falls
 * back to the Vietnamese it was given.
 */
import type { Entry } from './entry.ts';

/**
 * No row has a placeholder, so `buildPatterns` leaves them all out and a note is found only as a
 * whole. The version is part of the key: `Bản 0.5` gives `Version 0.5` but `0.5 版`, where the
 * number comes first, so a number joined on outside the translation would land in the wrong place.
 * A new release needs rows of its own. When a note stands in fixed mark-up, `markup` looks up each
 * stretch between two tags separately, and a line break inside a sentence stays in the key, so the
 * sentence must stand there unbroken, just as it does here.
 */
export const pastReleases: readonly Entry[] = [
  [
    'Ứng dụng điều khiển âm thanh phòng live · tiếng Việt · máy chủ công ty tự quản lý.',
    'Sound control for live rooms · Vietnamese · company-run server.',
    '直播间音频控制应用 · 越南语 · 公司自主管理服务器。',
  ],
  ['Bản 0.6.6 · Bảng hiệu ứng gọn hơn', 'Version 0.6.6 · A more compact effects board', '0.6.6 版 · 更紧凑的音效音板'],
  [
    'Khoảng cách ô hiệu ứng giảm một nửa. Tiêu đề, thêm nhạc, thêm cột và hướng dẫn chuyển sang thanh trái để dành thêm chỗ cho nhạc Dancer.',
    'The space between effect pads is halved. The title, add music, add column and help moved to the left bar to leave more room for dancer music.',
    '音效按钮间距减半。标题、添加音乐、添加列和使用说明移至左侧栏，为舞者音乐留出更多空间。',
  ],
  [
    'Bản 0.6.5 · Tolvrin và quản lý phòng',
    'Version 0.6.5 · Tolvrin and room management',
    '0.6.5 版 · Tolvrin 与房间管理',
  ],
  [
    'Đổi tên ứng dụng; đổi tên nhóm/phòng, màu nền riêng và quản lý mật khẩu.',
    'The app has a new name; groups/rooms can be renamed, with their own background color and password management.',
    '应用更名；可重命名团体/房间，设置专属背景色并管理密码。',
  ],
  ['Bản 0.6.3 · Dancer nghỉ', 'Version 0.6.3 · Dancers off duty', '0.6.3 版 · 舞者休息'],
  [
    'Tạm ẩn cột 15s và tab riêng trong Chỉnh dancer. Nút Đang ẩn mở nhanh danh sách để hiện lại; giữ nhạc và phím đã đặt.',
    "Hide the 15s column and the dancer's tab in Edit dancer. The Hidden button opens the list to show them again; music and keys are kept.",
    '可在“编辑舞者”中暂时隐藏 15s 列和专属标签页。点击“已隐藏”按钮可快速打开列表并重新显示；音乐和快捷键保持不变。',
  ],
  ['Bản 0.6.2 · Lưới bảng nhạc chung', 'Version 0.6.2 · Shared board grid', '0.6.2 版 · 公共音板网格'],
  [
    'Bảng nhạc chung dùng lưới ngang 40 ô, có thể thêm ô trống, thả tệp vào vị trí và kéo bài đổi chỗ.',
    'Shared boards use a horizontal grid of 40 pads; add empty pads, drop files in place and drag tracks to swap them.',
    '公共音板采用 40 个按钮的横向网格，可添加空按钮、将文件拖放到指定位置，并拖动曲目调换位置。',
  ],
  ['Bản 0.6.1 · Nhập liệu và phím tùy chọn', 'Version 0.6.1 · Typing and optional keys', '0.6.1 版 · 输入与可选快捷键'],
  [
    'Tạm nhả phím toàn cục khi nhập tên; chữ phím Dancer có thể để trống. Giảm các cập nhật lặp khi đang phát.',
    'Global keys are released while you type a name; the dancer letter may be left empty. Fewer repeated updates during playback.',
    '输入名称时暂时释放全局快捷键；舞者字母可留空。播放时减少重复更新。',
  ],
  ['Bản 0.6 · Bảng Dancer', 'Version 0.6 · Dancer board', '0.6 版 · 舞者音板'],
  [
    'Bảng 15s theo từng Dancer; nhấp tên để chọn ngẫu nhiên, thả nhiều tệp để thêm bài.',
    'A 15s board for each dancer; press a name for a random track, drop several files to add tracks.',
    '每位舞者都有 15s 音板；点击名称随机选曲，拖放多个文件即可添加曲目。',
  ],
  [
    'Cột tự mở rộng sang phải, màu pastel theo Dancer, nhạc 30s / 60s / đặc biệt tách riêng.',
    'Columns grow to the right, each dancer has a pastel color, and 30s / 60s / special music is kept apart.',
    '列自动向右扩展，每位舞者使用专属柔和色，30s / 60s / 特别音乐分开显示。',
  ],
  [
    'Phím B+12: giữ B, gõ 12 rồi thả B để phát bài số 12. Có thể dùng trong app hoặc toàn cục.',
    'Key B+12: hold B, type 12, release B to play track 12. Works in the app or globally.',
    '快捷键 B+12：按住 B，输入 12，再松开 B，即可播放第 12 首曲目。可在应用内或全局使用。',
  ],
  ['Bản 0.5', 'Version 0.5', '0.5 版'],
  [
    'Mật khẩu riêng cho từng phòng, mở khóa ngoại tuyến và mã khôi phục.',
    'A password for each room, offline unlocking and recovery codes.',
    '每个房间独立密码、离线解锁和恢复码。',
  ],
  [
    'Bộ đệm ổn định, bảo vệ đỉnh không tự tăng âm, làm mượt cuối đoạn và chỗ nối vòng lặp.',
    'A stable buffer, peak protection that never raises the volume, smooth endings and loop joins.',
    '稳定缓冲，峰值保护不会自动增大音量，片段结尾和循环衔接更平滑。',
  ],
  [
    'Đo mức tín hiệu và hiển thị thông tin đầu ra tại Kênh đầu ra.',
    'Signal level meter and output details on the Output page.',
    '可在“输出”页面查看信号电平和输出信息。',
  ],
  [
    'Chỉnh từng bài: cắt đoạn, dạng sóng, nghe thử, phím tắt, tăng âm đầu bài và tốc độ.',
    'Edit each track: trim, waveform, preview, shortcut, fade-in and speed.',
    '单曲编辑：剪辑、波形、试听、快捷键、淡入和速度。',
  ],
  ['Âm lượng tổng và từng bài lên đến 200%.', 'Master and track volume up to 200%.', '总音量和单曲音量最高 200%。'],
  [
    'Cài đặt chung, phím tắt theo chức năng, chọn đầu ra và cửa sổ nổi.',
    'General settings, shortcuts by function, output selection and a floating window.',
    '通用设置、按功能分配的快捷键、输出选择和悬浮窗。',
  ],
  [
    'Giảm âm bằng phím, tự giảm nhạc theo hiệu ứng, tạm dừng/tiếp tục hiệu ứng.',
    'Duck with a key, duck music for effects, pause/resume effects.',
    '快捷键压低音量、播放音效时自动压低音乐、暂停/继续音效。',
  ],
  [
    'Nhập nhiều âm thanh và phần âm thanh của video MP4 vào kho PC.',
    'Import many audio files and the sound of MP4 videos to this PC.',
    '可将多个音频以及 MP4 视频中的声音导入本机音频库。',
  ],
  ['Cập nhật', 'Updates', '更新'],
  [
    'Nhận gói Windows từ người quản lý công ty, đóng app và giải nén bản mới. Kho âm thanh tại PC được giữ riêng với thư mục chương trình.',
    'Get the Windows package from your company administrator, close the app and unzip the new version. The audio on this PC is kept outside the program folder.',
    '请向公司管理员获取 Windows 安装包，关闭应用后解压新版本。本机音频库与程序文件夹分开存放。',
  ],
  ['Phạm vi hiện tại', 'Current scope', '当前范围'],
  [
    'Chưa có chế độ móc phím trong game, bộ phát tương thích thứ hai, di chuyển kho âm bằng nút bấm, cập nhật tự động hoặc thông báo trực tuyến. Các trang này không kết nối máy chủ của RivozAvize.',
    'Not available yet: in-game key capture, a second compatible player, moving the audio folder with a button, automatic updates or online notices. These pages do not connect to RivozAvize servers.',
    '暂不支持游戏内按键捕获、第二个兼容播放器、一键迁移音频库、自动更新或在线通知。这些页面不会连接 RivozAvize 的服务器。',
  ],
];
