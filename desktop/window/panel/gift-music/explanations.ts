// What the gift music does, in the MC's words. The rules themselves run in `desktop/audio/`.

export type Explanation = readonly (readonly [when: string, then: string])[];

/**
 * The texts are kept untranslated here: Explained puts both halves of a row through tr as it draws
 * them. It also uses the first half as the row's key, so two rows of one table must not share the
 * same condition.
 */
export const SHORT_TRACKS: Explanation = [
  ['Chưa ai nhảy', 'Có quà là phát ngay một bài 15s đã gán cho Dancer đó.'],
  ['Chính Dancer đang nhảy được tặng tiếp', 'Không ngắt. Số quà cộng vào hàng chờ của Dancer đó.'],
  [
    'Tặng nhiều quà một lúc',
    'Phát nối tiếp từng bài 15s cho tới khi hết hàng chờ, MC bấm Dừng, hoặc Dancer khác chen vào.',
  ],
  [
    'Quà của Dancer khác chen vào',
    'Bài đang phát được nghe đủ số giây tối thiểu, rồi phát tiếng ngắt và chuyển nhạc. Trong lúc chờ, Dancer được tặng sau cùng là người chuyển tới; quà cho Dancer đang nhảy thì giữ Dancer đó. Hàng chờ cũ bỏ, không quay lại.',
  ],
  ['MC bấm Dừng (■)', 'Dừng ngay và xóa hàng chờ. Hàng chờ hiện ở thanh phát nhạc phía dưới.'],
];

/**
 * The loop row applies while the bigLoop toggle is on, and the last row describes a level left on
 * the choice without a sound. The limit of 3 minutes is plain text, not read from a setting, so it
 * has to be kept in step with the rules by hand.
 */
export const BIG_GIFTS: Explanation = [
  [
    'Quà lớn tới',
    'Phát tiếng hiệu ứng của mức giá, báo cho MC và xếp vào danh sách Chờ biểu diễn ở thanh dưới. Quà lớn không tự phát nhạc 15s.',
  ],
  [
    'Khi bật lặp',
    'Tiếng hiệu ứng phát lặp lại tới khi MC chọn bài biểu diễn (tối đa 3 phút). Trong lúc đó quà 15s không tự phát nhạc, tới khi bài biểu diễn hết. MC bấm Dừng (■) là tắt tiếng lặp, rồi chọn nhạc tay được.',
  ],
  ['Đang nhạc 15s', 'Nhạc 15s bị ngắt để phát tiếng hiệu ứng. Hàng chờ 15s bỏ.'],
  ['Đang biểu diễn toàn bài', 'Không phát tiếng hiệu ứng. Quà vẫn vào danh sách Chờ biểu diễn.'],
  ['Mức chưa chọn âm', 'Chỉ báo cho MC. Nhạc đang phát giữ nguyên.'],
];

/**
 * The lock mentioned in the second row is the toggle that Performances draws right under this
 * table.
 */
export const PERFORMANCES: Explanation = [
  [
    'Bài biểu diễn',
    'Bài MC bấm từ danh sách 30s, 60s, Đặc biệt của Dancer hoặc từ bảng nhạc chung (Group), hoặc chọn trong danh sách Chờ biểu diễn ở thanh dưới. Bài 15s không phải bài biểu diễn.',
  ],
  [
    'Trong lúc biểu diễn',
    'Quà lớn không phát tiếng. Khi bật khóa, quà 15s cũng không chen vào; quà vẫn tính điểm bình thường. Chỉ MC dừng hoặc đổi được bài.',
  ],
  ['Hết bài', 'Phát tiếng vỗ tay, rồi nhắc MC nếu còn quà lớn chờ biểu diễn. MC bấm Dừng giữa bài thì không vỗ tay.'],
];
