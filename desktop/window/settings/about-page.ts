/*
 * Builds the feature list of the about page from a fixed table of Vietnamese texts. Each row
 * becomes one section with a heading and its paragraphs, in the order of the table. The texts pass
 * through the translation only when the page is filled, not when the module loads.
 */
import { byId } from '../../../common/page/by-id.ts';
import { tr } from '../../../common/texts/i18n.ts';
import { GIFT_INTAKE_SUMMARY } from '../../../common/texts/long-texts.ts';
import { el } from '../kit/elements.ts';

/**
 * The first string of a row is its title and the rest are its lines, of which there may be any
 * number: a title with three lines gives one heading and three paragraphs. Title and lines are
 * translated one by one, so a changed string here is also a changed input to `tr`.
 */
const FEATURES: readonly (readonly [title: string, ...lines: string[]])[] = [
  [
    'Thu quà TikTok và tính điểm',
    GIFT_INTAKE_SUMMARY,
    'Vòng hẹn giờ, thưởng/phạt; Sticker Dance, Đội, Duel, Solo Stage, Multi-PK.',
    'Widget OBS cho từng chế độ; tự gửi phiên về máy chủ công ty để xem báo cáo.',
  ],
  [
    'Bảng Dancer',
    'Bảng 15s chung; bấm tên hoặc ảnh để chọn bài ngẫu nhiên.',
    'Thả nhiều tệp vào Dancer; tự thêm ô và cột theo chiều dọc.',
    'Tab nhạc riêng đổi tên được; ẩn Dancer nghỉ và hiện lại khi cần.',
  ],
  [
    'Bảng nhạc và hiệu ứng quà tặng',
    'Bảng Group, nhạc nháp và ô âm thanh dạng lưới; sao chép, dán và sắp xếp bài.',
    'Hai hàng hiệu ứng; thêm, xóa ô và chọn màu riêng cho từng bài.',
    'Bấm hiệu ứng sẽ dừng bài Dancer; viền sáng cho biết ô đang phát.',
  ],
  [
    'Chỉnh từng bài',
    'Đổi tên, màu, phím tắt; cắt đoạn và nghe thử theo dạng sóng.',
    'Âm lượng đến 200%, tốc độ 0,25–2× và tăng âm dần đầu bài.',
    'Cài đặt phát lưu theo bài; tệp gốc trong kho được giữ nguyên.',
  ],
  [
    'Phát nhạc và đầu ra',
    'Phát, tạm dừng, chuyển bài, lặp bài và dừng tất cả.',
    'Chọn thiết bị đầu ra; điều chỉnh âm lượng nhạc nền và hiệu ứng.',
    'Giảm nhạc bằng phím, theo micro hoặc hiệu ứng; bảo vệ đỉnh tín hiệu.',
  ],
  [
    'Phím tắt và điều khiển nhanh',
    'Phím tắt tùy chọn, dùng trong app hoặc toàn cục; hỗ trợ S+3, S+13.',
    'Giữ chữ, gõ số rồi thả chữ để phát; nhả phím khi đang nhập nội dung.',
    'Cửa sổ điều khiển nổi, nút dừng tất cả và tùy chọn mở cùng Windows.',
  ],
  [
    'Kho nhạc trên PC',
    'Nhập nhiều tệp WAV, MP3, OGG, FLAC, M4A và âm thanh trong MP4.',
    'Nhạc và cấu hình được lưu riêng tại PC của phòng để dùng ngoại tuyến.',
    'Kéo thả, tìm bài và quản lý thư viện; mở lại vẫn giữ vị trí đã sắp xếp.',
  ],
  [
    'Phòng live và máy chủ công ty',
    'Tạo phòng, đổi tên nhóm, màu chủ đạo và đặt hoặc đổi mật khẩu.',
    'Hiện/ẩn mật khẩu, mở khóa ngoại tuyến và mã khôi phục khẩn cấp.',
    'Chia sẻ thư viện, cấu hình qua máy chủ công ty; chủ quản trị cấp lại mật khẩu từ xa.',
  ],
  [
    'Ngôn ngữ và giao diện',
    'Tiếng Việt, 简体中文 và English; giữ nguyên tên nhạc và tên tự đặt.',
    'Đổi giao diện, màu phòng, màu Dancer và màu từng ô nhạc.',
    'Viền chuyển động khi phát, viền tĩnh khi tạm dừng; ô hiệu ứng giữ kích thước cố định.',
  ],
];

/** Fills the page that tells what the app can do. */
export function drawFeatures(): void {
  // The sections are put together off the page first, so they can all be added in one go.
  const groups = FEATURES.map(([title, ...lines]) => {
    const group = el('section');
    group.append(el('h4', '', tr(title)), ...lines.map((line) => el('p', '', tr(line))));
    return group;
  });
  // Adds to what the element already holds and clears nothing, so this is meant to run once per
  // page: a second call would show every section twice.
  byId('features').append(...groups);
}
