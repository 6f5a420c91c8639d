import { audioEngine } from './audio-engine.ts';
import type { ComposedEntry, Entry } from './entry.ts';

/** Messages that are raised with one of our own texts inside. */
export const composedMessages: readonly ComposedEntry[] = [
  // A field's name
  ['{0} phải từ {1} đến {2}.', '{0} must be from {1} to {2}.', '{0}须在 {1} 至 {2} 之间。', [0]],
  ['{0} phải từ 0 đến {1}.', '{0} must be from 0 to {1}.', '{0}须在 0 至 {1} 之间。', [0]],
  [
    '{0} phải là số nguyên từ {1} đến {2}.',
    '{0} must be a whole number from {1} to {2}.',
    '{0}须为 {1} 至 {2} 的整数。',
    [0],
  ],
  ['{0} tối đa {1} ký tự.', '{0} can have at most {1} characters.', '{0}最多 {1} 个字符。', [0]],
  ['{0} không được để trống.', '{0} cannot be empty.', '{0}不能为空。', [0]],
  // The audio engine says what failed, without a full stop, and then why.
  ...audioEngine
    .filter(([source]) => !source.endsWith('.'))
    .map(([source, en, zh]): ComposedEntry => [`${source}: {0}`, `${en}: {0}`, `${zh}：{0}`, [0]]),
  ['Không phát được hiệu ứng “{0}”: {1}', 'Could not play the effect “{0}”: {1}', '无法播放音效“{0}”：{1}', [1]],
  ['Không phát được nhạc “{0}”: {1}', 'Could not play the music “{0}”: {1}', '无法播放音乐“{0}”：{1}', [1]],
  // Another failure
  ['Không đọc được cấu hình live: {0}', 'Could not read the live settings: {0}', '无法读取直播配置：{0}', [0]],
  [
    'Không ghi được sự kiện của buổi live: {0}',
    "Could not record the live's events: {0}",
    '无法记录直播事件：{0}',
    [0],
  ],
  ['Không ghi được quà vào sổ: {0}', 'Could not write a gift to the ledger: {0}', '无法将礼物写入账本：{0}', [0]],
  // A live page
  [
    'Không đọc được cài đặt của trang “{0}”: đang dùng mặc định. Bản đã lưu được giữ lại cho tới khi đổi cài đặt đó.',
    'Could not read the settings of the page “{0}”: the defaults are in use. What was saved is kept until you change that setting.',
    '无法读取“{0}”页面的设置：正在使用默认值。已保存的内容会保留，直到您更改该设置。',
    [0],
  ],
  // A pack
  [
    'Bộ {0} đang lỗi: {1} Nhập lại bộ từ thư mục gốc.',
    'The pack {0} is broken: {1} Import it again from its original folder.',
    '图片包 {0} 有错误：{1}请从原文件夹重新导入。',
    [1],
  ],
  [
    'Bộ {0} đang lỗi: {1} Xóa bộ này trong Quản lý bộ hình rồi nhập lại.',
    'The pack {0} is broken: {1} Delete it under Manage picture packs, then import again.',
    '图片包 {0} 有错误：{1}请在“管理图片包”中删除后重新导入。',
    [0, 1],
  ],
  [
    'Bộ sau khi thay ảnh không hợp lệ: {0}',
    'The pack would be invalid with these pictures: {0}',
    '替换图片后图片包无效：{0}',
    [0],
  ],
  // What a picture is for, and the pack of uploads
  [
    'Ảnh nặng {0} MB, vượt giới hạn {1} MB cho {2}.',
    'The picture is {0} MB, over the limit of {1} MB for a {2}.',
    '图片大小为 {0} MB，超过{2}的 {1} MB 上限。',
    [2],
  ],
  [
    'Ảnh {0} × {1} px; {2} cần mỗi cạnh từ {3} đến {4} px.',
    'The picture is {0} × {1} px; each side of a {2} must be {3} to {4} px.',
    '图片为 {0} × {1} px；{2}的每边须在 {3} 至 {4} px 之间。',
    [2],
  ],
  ['Bộ {0} đã đủ {1} khung.', 'The pack {0} already has {1} frames.', '图片包 {0} 已满 {1} 个边框。', [0]],
  // A frame of a manifest
  [
    '{0}: size phải là [rộng, cao] từ 16 đến 2048.',
    '{0}: size must be [width, height], from 16 to 2048.',
    '{0}：size 须为 [宽, 高]，取 16 至 2048。',
    [0],
  ],
  [
    '{0}: avatar phải là [tâm x, tâm y, đường kính] nằm trong khung.',
    '{0}: avatar must be [center x, center y, diameter] within the frame.',
    '{0}：avatar 须为 [圆心 x, 圆心 y, 直径]，且位于边框之内。',
    [0],
  ],
  ['{0}: màu chữ không hợp lệ ({1}).', '{0}: invalid text color ({1}).', '{0}：文字颜色无效（{1}）。', [0]],
  [
    '{0}: default phải là true hoặc false.',
    '{0}: default must be true or false.',
    '{0}：default 须为 true 或 false。',
    [0],
  ],
  ['{0}: nameBox không hợp lệ.', '{0}: invalid nameBox.', '{0}：nameBox 无效。', [0]],
  [
    '{0}: màu nameBox.{1} không hợp lệ ({2}).',
    '{0}: invalid color in nameBox.{1} ({2}).',
    '{0}：nameBox.{1} 的颜色无效（{2}）。',
    [0],
  ],
  ['{0}: plate không hợp lệ.', '{0}: invalid plate.', '{0}：plate 无效。', [0]],
  ['{0}: plate.{1} không hợp lệ.', '{0}: invalid plate.{1}.', '{0}：plate.{1} 无效。', [0]],
  [
    '{0}: plate.{1}.size phải là [rộng, cao] từ 16 đến 2048.',
    '{0}: plate.{1}.size must be [width, height], from 16 to 2048.',
    '{0}：plate.{1}.size 须为 [宽, 高]，取 16 至 2048。',
    [0],
  ],
  [
    '{0}: plate.{1}.text phải là [x, y, rộng, cao] nằm trong tấm chữ.',
    '{0}: plate.{1}.text must be [x, y, width, height] within the name plate.',
    '{0}：plate.{1}.text 须为 [x, y, 宽, 高]，且位于铭牌之内。',
    [0],
  ],
  [
    '{0}: tags là danh sách chữ (tối đa 20 nhãn, mỗi nhãn ≤ 40 ký tự).',
    '{0}: tags must be a list of texts (at most 20, each ≤ 40 characters).',
    '{0}：tags 须为文本列表（最多 20 个标签，每个 ≤ 40 个字符）。',
    [0],
  ],
  // A slot of a manifest
  ['{0}: {1} phải là số.', '{0}: {1} must be a number.', '{0}：{1} 须为数字。', [0]],
  ['{0}: {1} phải là số dương.', '{0}: {1} must be a positive number.', '{0}：{1} 须为正数。', [0]],
  ['{0}: size phải là số dương.', '{0}: size must be a positive number.', '{0}：size 须为正数。', [0]],
  [
    '{0}: weight phải là 100–900, "normal" hoặc "bold".',
    '{0}: weight must be 100–900, “normal” or “bold”.',
    '{0}：weight 须为 100–900、“normal”或“bold”。',
    [0],
  ],
  ['{0}: màu không hợp lệ ({1}).', '{0}: invalid color ({1}).', '{0}：颜色无效（{1}）。', [0]],
  [
    '{0}: shadow phải dạng "0 2px 4px #000".',
    '{0}: shadow must look like “0 2px 4px #000”.',
    '{0}：shadow 的格式须如“0 2px 4px #000”。',
    [0],
  ],
  [
    '{0}: align phải là left, center hoặc right.',
    '{0}: align must be left, center or right.',
    '{0}：align 须为 left、center 或 right。',
    [0],
  ],
  ['{0}: minScale từ 0,3 đến 1.', '{0}: minScale must be from 0.3 to 1.', '{0}：minScale 须在 0.3 至 1 之间。', [0]],
  [
    '{0}: stroke cần { width, color } hợp lệ.',
    '{0}: stroke needs a valid { width, color }.',
    '{0}：stroke 需要有效的 { width, color }。',
    [0],
  ],
  [
    '{0}: stroke phải dạng "2px #000" hoặc một màu.',
    '{0}: stroke must look like “2px #000” or be a color.',
    '{0}：stroke 的格式须如“2px #000”，或为一种颜色。',
    [0],
  ],
];

/**
 * What only `ownText` recognises. A failure is never taken for one of these: they are too short to tell, or are long
 * names of fields that would fit better than the sentence that begins with them.
 */
export const messageParts: readonly Entry[] = [
  ['Tên thí sinh thứ {0}', 'Name of contestant {0}', '第 {0} 位选手的姓名'],
  ['Đội của {0}', "{0}'s team", '{0} 的队伍'],
  ['Mã của {0}', "{0}'s code", '{0} 的编号'],
  ['Tên chặng thứ {0}', 'Name of stage {0}', '第 {0} 个赛段的名称'],
  ['Chặng {0}: thời gian lượt (giây)', 'Stage {0}: the turn time (seconds)', '赛段 {0}：回合时长（秒）'],
  ['Chặng {0}: điểm mục tiêu', 'Stage {0}: the target', '赛段 {0}：目标积分'],
  ['Chặng {0}: phần trăm mang theo', 'Stage {0}: the percentage carried over', '赛段 {0}：积分带入比例'],
  ['Chặng {0}: số người đi tiếp', 'Stage {0}: the number who advance', '赛段 {0}：晋级人数'],
  ['Chặng {0}: mức điểm đi tiếp', 'Stage {0}: the score needed to advance', '赛段 {0}：晋级分数线'],
  ['Chặng {0}: chữ trên widget', 'Stage {0}: the widget text', '赛段 {0}：挂件文字'],
  ['Xong {0}', 'Finished {0}', '{0} 已完成'],
  ['Khung {0}', 'Frame {0}', '边框 {0}'],
  ['Ô {0}', 'Slot {0}', '槽位 {0}'],
  ['khung', 'frame', '边框'],
  ['tấm chữ', 'name plate', '铭牌'],
  ['lớp Solo', 'Solo layer', '个人秀图层'],
  ['không phải bộ khung.', 'it is not a frame pack.', '不是边框图片包。'],
  ['tệp không phải cấu hình.', 'the file does not hold settings.', '该文件不是配置文件。'],
];
