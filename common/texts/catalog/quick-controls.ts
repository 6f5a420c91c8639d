/*
 * Supplies the wording of two sets of controls: the small floating window, and the dock with two
 * rows of gift effects together with its help. Short labels come along with the longer sentences
 * that explain them, and the messages for a refused action stand among them. Those messages can
 * arrive as failures, where `errorText` tries the whole text first. So `Vị trí hiệu ứng không hợp
 * lệ.` gets its own row here, `Invalid effect position.`, before the general `{0} không hợp lệ.`
 * is tried.
 */
import type { Entry } from './entry.ts';

/**
 * Limits such as 12–96 pads and 20 categories are written into the sentences, so a changed limit
 * means changing the key and both translations. `Hiệu ứng` is a sound here; the visual kind has
 * its own row in `secondMeanings`, found by its English. In `Thêm hiệu ứng vào ô {0}{1}` nothing
 * separates the two values. If `matchRuns` reads back a text ending in `A3`, the first run is
 * empty and the second is `A3`; the result is still right because all three languages keep the two
 * placeholders side by side in that order.
 */
export const quickControls: readonly Entry[] = [
  // The floating window
  ['Điều khiển Tolvrin', 'Tolvrin controls', 'Tolvrin 控制台'],
  ['Kéo để di chuyển', 'Drag to move', '拖动以移动'],
  ['Hiệu ứng', 'Effects', '音效'],
  ['Nhạc nền', 'Background music', '背景音乐'],
  ['Giảm nhạc', 'Duck music', '压低音乐'],
  ['Dừng hết', 'Stop all', '全部停止'],
  ['Cửa sổ', 'Window', '窗口'],
  ['Tạm dừng hoặc tiếp tục hiệu ứng', 'Pause or resume effects', '暂停或继续音效'],
  ['Phát hoặc tạm dừng nhạc', 'Play or pause music', '播放或暂停音乐'],
  ['Bật hoặc tắt giảm nhạc khi nói', 'Turn music ducking for speech on or off', '开启或关闭说话时压低音乐'],
  ['Dừng toàn bộ âm thanh', 'Stop all audio', '停止所有音频'],
  ['Mở cửa sổ chính', 'Open the main window', '打开主窗口'],
  [
    'Đã giảm âm lượng. Bấm lần nữa để khôi phục.',
    'The volume is ducked. Press again to restore it.',
    '已压低音量。再按一次即可恢复。',
  ],
  ['Đã khôi phục âm lượng.', 'Volume restored.', '已恢复音量。'],
  // The gifts dock
  [
    'Bảng quà tặng cần 12–96 ô, theo cặp hai hàng.',
    'The gift board needs 12–96 pads, in pairs over two rows.',
    '礼物音板需要 12–96 个按钮，两行成对排列。',
  ],
  [
    'Phòng đã đủ 20 danh mục. Hãy gộp một danh mục trước khi thêm bảng quà tặng.',
    'The room already has 20 categories. Merge one before adding the gift board.',
    '房间已有 20 个分类。请先合并一个分类，再添加礼物音板。',
  ],
  ['Hiệu ứng quà tặng', 'Gift effects', '礼物音效'],
  ['Vị trí hiệu ứng không hợp lệ.', 'Invalid effect position.', '音效位置无效。'],
  ['Tiện ích hiệu ứng quà tặng', 'Gift effect tools', '礼物音效工具'],
  ['Hiện hai hàng hiệu ứng quà tặng', 'Show two rows of gift effects', '显示两行礼物音效'],
  ['+ Cột', '+ Column', '+ 列'],
  ['Thêm nhạc…', 'Add music…', '添加音乐…'],
  [
    'Thêm hai ô hiệu ứng ở cột bên phải',
    'Add a column of two effect pads on the right',
    '在右侧添加一列（两个音效按钮）',
  ],
  [
    'Chọn nhiều tệp để thêm hiệu ứng vào các ô trống',
    'Select several files to fill the empty pads with effects',
    '可选择多个文件，将音效添加到空按钮',
  ],
  ['? Cách dùng', '? How to use', '? 使用说明'],
  ['Bảng nhạc và hiệu ứng', 'Music boards and effects', '音板和音效'],
  ['Đóng hướng dẫn', 'Close help', '关闭说明'],
  [
    'Bấm hiệu ứng quà tặng sẽ dừng bài Dancer đang phát. Bấm lại nhạc Dancer khi muốn tiếp tục.',
    'A gift effect stops the dancer track that is playing. Click the dancer track again to resume it.',
    '播放礼物音效会停止正在播放的舞者曲目。需要继续时，请再次点击舞者曲目。',
  ],
  [
    'Bấm ô trống hoặc thả tệp vào ô để thêm hiệu ứng. “Thêm nhạc…” chọn nhiều tệp; “+ Cột” thêm hai ô bên phải. Cuộn ngang để xem thêm. Chuột phải hoặc bấm ⋯ để đổi tên, màu và chỉnh bài.',
    'To add an effect, click an empty pad or drop a file on it. “Add music…” takes several files; “+\u00a0Column” adds two pads on the right. Scroll sideways to see more. Right-click or click ⋯ to change the name or color and edit the track.',
    '点击空按钮或将文件拖放到按钮上，即可添加音效。“添加音乐…”可选择多个文件；“+ 列”在右侧添加两个按钮。左右滚动查看更多。右键点击或点击 ⋯ 可更改名称、颜色并编辑曲目。',
  ],
  [
    'Nhạc Dancer: kéo tệp vào tên Dancer để thêm bài. Phím tắt: giữ chữ cái, gõ số rồi thả chữ cái; ví dụ giữ S, bấm 3 rồi thả S. Bật công tắc Phím tắt ở thanh dưới.',
    "Dancer music: drag files onto a dancer's name to add tracks. Shortcut: hold the letter, type the number, release the letter; for example hold S, press 3, release S. Turn on the Shortcuts switch in the bottom bar.",
    '舞者音乐：将文件拖到舞者名称上即可添加曲目。快捷键：按住字母，输入数字，再松开字母；例如按住 S，按 3，再松开 S。请在底栏开启“快捷键”开关。',
  ],
  [
    'Hai hàng hiệu ứng quà tặng; cuộn ngang để xem thêm',
    'Two rows of gift effects; scroll sideways to see more',
    '两行礼物音效，左右滚动查看更多',
  ],
  ['Phát hiệu ứng · {0}', 'Play effect · {0}', '播放音效 · {0}'],
  ['Đổi tên, màu và chỉnh hiệu ứng', 'Change name and color, edit effect', '更改名称、颜色并编辑音效'],
  ['Chỉnh hiệu ứng {0}', 'Edit effect {0}', '编辑音效 {0}'],
  ['Bấm hoặc thả tệp để thêm hiệu ứng', 'Click or drop a file to add an effect', '点击或拖放文件以添加音效'],
  ['Thêm hiệu ứng vào ô {0}{1}', 'Add effect to pad {0}{1}', '向按钮 {0}{1} 添加音效'],
];
