/*
 * Supplies the wording for choosing which server carries the widget links: the cloud, the
 * company's own server, or none beyond this PC. The Vietnamese text of a row is also its key: `tr`
 * trims what a page asks for and looks it up whole. A page's wording and its row must therefore
 * change together; without a match, `tr` shows the Vietnamese in every language.
 */
import type { Entry } from './entry.ts';

/**
 * A placeholder must stand in all three texts but may move: with 3, `Đã nối · {0} nguồn đang xem`
 * becomes `Connected · sources watching: 3`, a form that also reads right for a single source.
 * `Đổi liên kết` and `Đổi liên kết…` need separate rows, because the lookup ignores only the white
 * space around a text, not its punctuation.
 */
export const panelLinks: readonly Entry[] = [
  ['Tuỳ số quà', 'Size varies', '视礼物数量而定'],
  ['Widget chưa chạy được trên PC này.', "The widgets couldn't start on this PC.", '挂件未能在本机运行。'],
  ['Đám mây Tolvrin', 'Tolvrin Cloud', 'Tolvrin 云端'],
  [
    'Chạy suốt ngày đêm, không cần máy chủ riêng. Mỗi phòng một liên kết, không đổi giữa các buổi live.',
    'Always on, with no server of your own. Each room keeps one link for every live.',
    '全天候运行，无需自备服务器。每个房间一个链接，每场直播都不变。',
  ],
  ['Máy chủ riêng', 'Own server', '自有服务器'],
  [
    'Máy chủ widget của công ty, ví dụ {0}. Dùng dự phòng khi đám mây gặp sự cố.',
    "The company's widget server, for example {0}. A fallback for when the cloud is down.",
    '公司的挂件服务器，例如 {0}。云端故障时可作备用。',
  ],
  ['Chỉ widget OBS trên PC này.', 'Only the OBS widgets on this PC.', '仅使用本机的 OBS 挂件。'],
  [
    'TikTok LIVE Studio không nhận liên kết 127.0.0.1 của PC. Tolvrin gửi trạng thái widget lên máy chủ và cho bạn liên kết https để dán vào LIVE Studio (nguồn Liên kết).',
    "TikTok LIVE Studio doesn't accept the PC's 127.0.0.1 links. Tolvrin sends the widgets' state to a server and gives you https links to paste into LIVE Studio (as a Link source).",
    'TikTok LIVE Studio 不接受本机的 127.0.0.1 链接。Tolvrin 会把挂件状态发送到服务器，并提供 https 链接，供你粘贴到 LIVE Studio（“链接”来源）。',
  ],
  [
    'Bấm Lưu để đổi. Liên kết LIVE Studio của cách mới hiện sau vài giây; phải dán lại vào LIVE Studio nếu khác liên kết cũ.',
    'Click Save to switch. The new LIVE Studio links appear in a few seconds; paste them into LIVE Studio again if they differ from the old ones.',
    '点击“保存”即可切换。新的 LIVE Studio 链接将在几秒后显示；若与旧链接不同，需重新粘贴到 LIVE Studio。',
  ],
  [
    'Liên kết cũ thôi chạy ngay; phải dán liên kết mới vào mọi nguồn LIVE Studio của phòng.',
    'The old link stops working at once; you must paste the new one into every LIVE Studio source of this room.',
    '旧链接将立即失效；需要把新链接粘贴到此房间的所有 LIVE Studio 来源。',
  ],
  ['Đổi liên kết widget?', 'Change the widget link?', '更换挂件链接？'],
  ['Đổi liên kết', 'Change link', '更换链接'],
  [
    'Đã đổi liên kết. Dán liên kết mới vào LIVE Studio.',
    'Link changed. Paste the new one into LIVE Studio.',
    '链接已更换。请将新链接粘贴到 LIVE Studio。',
  ],
  ['Đã nối · {0} nguồn đang xem', 'Connected · sources watching: {0}', '已连接 · {0} 个来源正在显示'],
  ['Phòng chưa có liên kết đám mây.', 'This room has no cloud link yet.', '房间还没有云端链接。'],
  [
    'Liên kết của phòng (thêm ?view=… theo widget; mỗi trang có nút Sao chép sẵn)',
    "The room's link (add ?view=… for a widget, or use the Copy button on its page)",
    '房间链接（按挂件添加 ?view=…；各页面都有现成的“复制”按钮）',
  ],
  ['Đổi liên kết…', 'Change link…', '更换链接…'],
];
