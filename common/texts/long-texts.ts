/**
 * Texts that pages show and the translation catalog holds, written once because they name an address or another service, or
 * because a page goes by them.
 */

/** Refuses to share a room that was changed on the server since this PC's own changes began. */
export const SERVER_ROOM_CHANGED =
  'Cấu hình máy chủ đã thay đổi. Bản lưu trên PC vẫn được giữ; đối chiếu trước khi chia sẻ lại.';

/** Refuses to share a room that the server no longer has. */
export const SERVER_ROOM_DELETED = 'Phòng đã bị xóa trên máy chủ. Bản lưu trên PC vẫn được giữ.';

/** Why a PC doesn't follow its server, although that answers. */
export const SERVER_EMPTIED =
  'Máy chủ không còn phòng nào của PC này. PC dùng các phòng đã lưu, như khi ngoại tuyến. Hãy báo người quản lý máy chủ; nếu đây đúng là máy chủ mới, hãy kết nối lại ở “Máy chủ”.';

/** The company server has another key than this PC. */
export const WRONG_SERVER_KEY = 'Khóa kết nối không đúng.';

/** While another PC's new sounds arrive: what the MC changes now is of the old room. */
export const ROOM_COMING =
  'Máy chủ có bản mới của phòng, đang tải về. Hãy đợi tải xong rồi sửa phòng: thay đổi lúc này sẽ không chia sẻ được.';

/** The address that a company server on the local network would have. */
export const SERVER_ADDRESS_EXAMPLE = 'http://192.168.1.10:8787';

export const SERVER_ADDRESS_HINT = `Dùng địa chỉ gốc của máy chủ, ví dụ ${SERVER_ADDRESS_EXAMPLE}`;

/** The address that a widget server of the company's own would have. */
export const WIDGET_SERVER_EXAMPLE = 'https://widget.example.com';

export const INVALID_WIDGET_SERVER = `Địa chỉ máy chủ widget không hợp lệ, ví dụ ${WIDGET_SERVER_EXAMPLE}`;

export const WIDGET_SERVER_HINT = `Dùng địa chỉ https (hoặc http trong mạng nội bộ), ví dụ ${WIDGET_SERVER_EXAMPLE}`;

export const EULER_KEY_HINT = 'Dán khóa API lấy từ trang web của Euler Stream';

export const GIFT_INTAKE_SUMMARY =
  'Nhận quà qua Euler Stream; người xem tặng quà riêng của Dancer nào thì mọi quà sau của họ tính cho Dancer đó; bài 15s của Dancer nhận quà tự phát.';
