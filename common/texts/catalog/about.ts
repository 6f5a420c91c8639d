/*
 * Supplies the wording that describes the product in Vietnamese, English and Chinese: its features
 * under short headings, and a note on installing it. It holds data only. catalog.ts passes each
 * entry through `fromVietnamese`, which makes the first text both the key and the Vietnamese
 * wording, and the other two the English and Chinese ones. A text is then found by its exact
 * Vietnamese source, so an entry has no tie to its neighbours or to the heading above it. A source
 * that is reworded here but not where it is shown misses its key, and appears in Vietnamese in
 * every language.
 */
import type { Entry } from './entry.ts';

/**
 * A source may occur once in the whole catalog, not just in this list: the Map would keep the last
 * of two translations, and catalog.test.ts fails on the repeat. Headings have no full stop and
 * sentences do, and all three texts of an entry must agree on that; “。” counts as “.”. Signs must
 * agree too, so the “×” of the speed range stands in each language. Numbers are not compared:
 * “0,25–2×” beside “0.25–2×” passes, and so would a wrong limit, so a changed figure has to be
 * corrected in all three texts by hand.
 */
export const about: readonly Entry[] = [
  [
    'Bảng 15s chung; bấm tên hoặc ảnh để chọn bài ngẫu nhiên.',
    'A shared 15s board; click a name or picture for a random track.',
    '共用 15s 音板；点击名称或头像随机选曲。',
  ],
  [
    'Thả nhiều tệp vào Dancer; tự thêm ô và cột theo chiều dọc.',
    'Drop several files on a dancer; pads and columns are added downwards.',
    '可将多个文件拖放到舞者上；按钮和列自动纵向增加。',
  ],
  [
    'Tab nhạc riêng đổi tên được; ẩn Dancer nghỉ và hiện lại khi cần.',
    'Music tabs can be renamed; hide dancers off duty and show them again.',
    '专属音乐标签页可重命名；可隐藏休息的舞者，需要时重新显示。',
  ],
  ['Bảng nhạc và hiệu ứng quà tặng', 'Music boards and gift effects', '音板和礼物音效'],
  [
    'Bảng Group, nhạc nháp và ô âm thanh dạng lưới; sao chép, dán và sắp xếp bài.',
    'Boards for the group, drafts and sounds in a grid; copy, paste and reorder tracks.',
    '网格式团体音板、草稿音乐和音频按钮；可复制、粘贴和排列曲目。',
  ],
  [
    'Hai hàng hiệu ứng; thêm, xóa ô và chọn màu riêng cho từng bài.',
    'Two rows of effects; add or delete pads and color each track.',
    '两行音效；可添加、删除按钮，并为每首曲目设置颜色。',
  ],
  [
    'Bấm hiệu ứng sẽ dừng bài Dancer; viền sáng cho biết ô đang phát.',
    'An effect stops the dancer track; a glowing border marks the playing pad.',
    '点击音效会停止舞者曲目；发光边框标示正在播放的按钮。',
  ],
  ['Chỉnh từng bài', 'Track editing', '单曲编辑'],
  [
    'Đổi tên, màu, phím tắt; cắt đoạn và nghe thử theo dạng sóng.',
    'Change name, color and shortcut; trim and preview on the waveform.',
    '更改名称、颜色、快捷键；按波形剪辑和试听。',
  ],
  [
    'Âm lượng đến 200%, tốc độ 0,25–2× và tăng âm dần đầu bài.',
    'Volume up to 200%, speed 0.25–2× and fade-in.',
    '音量最高 200%，速度 0.25–2×，支持淡入。',
  ],
  [
    'Cài đặt phát lưu theo bài; tệp gốc trong kho được giữ nguyên.',
    'Playback settings are saved per track; the original file is unchanged.',
    '播放设置按曲目保存；素材库中的原文件保持不变。',
  ],
  ['Phát nhạc và đầu ra', 'Playback and output', '播放与输出'],
  [
    'Phát, tạm dừng, chuyển bài, lặp bài và dừng tất cả.',
    'Play, pause, skip, repeat and stop all.',
    '播放、暂停、切换曲目、循环和全部停止。',
  ],
  [
    'Chọn thiết bị đầu ra; điều chỉnh âm lượng nhạc nền và hiệu ứng.',
    'Choose the output device; set the volume of background music and effects.',
    '选择输出设备；调节背景音乐和音效的音量。',
  ],
  [
    'Giảm nhạc bằng phím, theo micro hoặc hiệu ứng; bảo vệ đỉnh tín hiệu.',
    'Duck music by key, microphone or effects; signal peak protection.',
    '通过快捷键、麦克风或音效压低音乐；信号峰值保护。',
  ],
  ['Phím tắt và điều khiển nhanh', 'Shortcuts and quick controls', '快捷键与快速控制'],
  [
    'Phím tắt tùy chọn, dùng trong app hoặc toàn cục; hỗ trợ S+3, S+13.',
    'Optional shortcuts, in the app or global; supports S+3, S+13.',
    '可选快捷键，应用内或全局使用；支持 S+3、S+13。',
  ],
  [
    'Giữ chữ, gõ số rồi thả chữ để phát; nhả phím khi đang nhập nội dung.',
    'Hold the letter, type the number, release the letter to play; shortcuts pause while you type text.',
    '按住字母，输入数字，再松开字母即可播放；输入文字时快捷键自动暂停。',
  ],
  [
    'Cửa sổ điều khiển nổi, nút dừng tất cả và tùy chọn mở cùng Windows.',
    'Floating controls, a stop all button and optional start with Windows.',
    '悬浮控制窗、全部停止按钮，可选随 Windows 启动。',
  ],
  ['Kho nhạc trên PC', 'Music stored on this PC', '本机音乐库'],
  [
    'Nhập nhiều tệp WAV, MP3, OGG, FLAC, M4A và âm thanh trong MP4.',
    'Import many WAV, MP3, OGG, FLAC and M4A files, and the sound of MP4 videos.',
    '批量导入 WAV、MP3、OGG、FLAC、M4A 文件以及 MP4 中的声音。',
  ],
  [
    'Nhạc và cấu hình được lưu riêng tại PC của phòng để dùng ngoại tuyến.',
    "Music and configuration are kept on the room's PC for offline use.",
    '音乐和配置单独保存在房间电脑上，可离线使用。',
  ],
  [
    'Kéo thả, tìm bài và quản lý thư viện; mở lại vẫn giữ vị trí đã sắp xếp.',
    'Drag and drop, find tracks and manage the library; your order is kept when you reopen.',
    '拖放、查找曲目和管理素材库；重新打开后保持原有排列。',
  ],
  ['Phòng live và máy chủ công ty', 'Live rooms and company server', '直播间与公司服务器'],
  [
    'Tạo phòng, đổi tên nhóm, màu chủ đạo và đặt hoặc đổi mật khẩu.',
    'Create rooms, rename groups, choose a main color and set or change the password.',
    '创建房间、重命名团体、选择主色，设置或更改密码。',
  ],
  [
    'Hiện/ẩn mật khẩu, mở khóa ngoại tuyến và mã khôi phục khẩn cấp.',
    'Show/hide passwords, unlock offline and use emergency recovery codes.',
    '显示/隐藏密码、离线解锁和紧急恢复码。',
  ],
  [
    'Chia sẻ thư viện, cấu hình qua máy chủ công ty; chủ quản trị cấp lại mật khẩu từ xa.',
    'Share the library and configuration through the company server; the owner resets passwords remotely.',
    '通过公司服务器共享素材库和配置；管理员可远程重置密码。',
  ],
  ['Ngôn ngữ và giao diện', 'Language and theme', '语言与主题'],
  [
    'Tiếng Việt, 简体中文 và English; giữ nguyên tên nhạc và tên tự đặt.',
    'Vietnamese, 简体中文 and English; music and custom names stay unchanged.',
    '支持越南语、简体中文和英语；音乐及自定义名称保持不变。',
  ],
  [
    'Đổi giao diện, màu phòng, màu Dancer và màu từng ô nhạc.',
    'Change the theme, room color, dancer colors and the color of each pad.',
    '更改主题、房间颜色、舞者颜色和每个按钮的颜色。',
  ],
  [
    'Viền chuyển động khi phát, viền tĩnh khi tạm dừng; ô hiệu ứng giữ kích thước cố định.',
    'A moving border while playing, a still one while paused; effect pads keep their size.',
    '播放时边框流动，暂停时边框静止；音效按钮保持固定大小。',
  ],
  [
    'Điều khiển âm thanh và quản lý phòng live trên PC.',
    'Sound control and live room management on the PC.',
    '在电脑上控制音频并管理直播间。',
  ],
  ['Tính năng hiện có', 'Features', '现有功能'],
  [
    'Người vận hành chọn Dancer và bấm nhạc hoặc hiệu ứng phù hợp với quà tặng.',
    'The operator chooses the dancer and plays the music or effect that suits the gift.',
    '操作人员选择舞者，并播放与礼物相配的音乐或音效。',
  ],
  ['Cài đặt và cập nhật', 'Installation and updates', '安装与更新'],
  [
    'Dùng Tolvrin-Setup.exe do công ty cung cấp. Đóng app trước khi cài; nhạc, mật khẩu và cấu hình trên PC được giữ lại.',
    'Use the Tolvrin-Setup.exe from your company. Close the app before installing; music, passwords and configuration on this PC are kept.',
    '请使用公司提供的 Tolvrin-Setup.exe。安装前请关闭应用；本机的音乐、密码和配置会保留。',
  ],
];
