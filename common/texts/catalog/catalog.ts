import type { Language } from '../../bridge.ts';
import { about } from './about.ts';
import { appMessages, serverStates } from './app-messages.ts';
import { appearance } from './appearance.ts';
import { audioEngine } from './audio-engine.ts';
import { boards } from './boards.ts';
import { companyServer } from './company-server.ts';
import { composedMessages, messageParts } from './composed-messages.ts';
import { dancers } from './dancers.ts';
import type { ComposedEntry, Entry, SystemEntry } from './entry.ts';
import { gameMessages } from './game-messages.ts';
import { games } from './games.ts';
import { giftIntake } from './gift-intake.ts';
import { importsAndForms } from './imports-and-forms.ts';
import { library } from './library.ts';
import { liveMessages } from './live-messages.ts';
import { livePanel } from './live-panel.ts';
import { mainProcess } from './main-process.ts';
import { mainWindow } from './main-window.ts';
import { packMessages } from './pack-messages.ts';
import { panelExtras } from './panel-extras.ts';
import { panelGifts } from './panel-gifts.ts';
import { panelLinks } from './panel-links.ts';
import { panelModes } from './panel-modes.ts';
import { panelOperations } from './panel-operations.ts';
import { panelPacks } from './panel-packs.ts';
import { panelTestRun } from './panel-test-run.ts';
import { panelTournament } from './panel-tournament.ts';
import { pastReleases } from './past-releases.ts';
import { pcLibrary } from './pc-library.ts';
import { quickControls } from './quick-controls.ts';
import { secondMeanings } from './second-meanings.ts';
import { settings } from './settings.ts';
import { soundPages } from './sound-pages.ts';
import { systemMessages } from './system-messages.ts';
import { widgetsAndGifts } from './widgets-and-gifts.ts';

type Texts = Readonly<Record<Language, string>>;

const fromVietnamese = ([source, en, zh]: Entry | ComposedEntry): [string, Texts] => [
  source,
  { vi: source, en, 'zh-CN': zh },
];
const fromEnglish = ([source, vi, zh, en = source]: SystemEntry): [string, Texts] => [source, { vi, en, 'zh-CN': zh }];

/** In the catalog's order. */
export const entries: readonly (readonly [source: string, texts: Texts])[] = [
  ...[
    ...appearance,
    ...audioEngine,
    ...dancers,
    ...quickControls,
    ...library,
    ...settings,
    ...pastReleases,
    ...mainWindow,
    ...pcLibrary,
    ...mainProcess,
    ...boards,
    ...companyServer,
    ...importsAndForms,
  ].map(fromVietnamese),
  ...systemMessages.map(fromEnglish),
  ...[...about, ...giftIntake, ...games, ...livePanel, ...widgetsAndGifts].map(fromVietnamese),
  ...[
    ...soundPages,
    ...appMessages,
    ...liveMessages,
    ...gameMessages,
    ...packMessages,
    ...composedMessages,
    ...messageParts,
    ...panelOperations,
    ...panelModes,
    ...panelTournament,
    ...panelGifts,
    ...panelExtras,
    ...panelPacks,
    ...panelLinks,
    ...panelTestRun,
  ].map(fromVietnamese),
  ...secondMeanings.map(fromEnglish),
  ...serverStates.map(fromEnglish),
];

/**
 * Every translated text by its source text, without white space around it. A text that isn't here shows as it was
 * written, in every language.
 *
 * The order counts where two messages with placeholders fit a failure equally well: the earlier one is taken.
 *
 * One word for one thing:
 * | | English | Chinese |
 * |---|---|---|
 * | ô | pad | 按钮 |
 * | bài | track | 曲目 (counted 首) |
 * | bảng (nhạc) | board | 音板 |
 * | danh sách (nhạc) | list, playlist | 歌单 |
 * | danh mục | category | 分类 |
 * | hiệu ứng | effect | 音效 |
 * | nhạc nền | background music | 背景音乐 |
 * | giảm nhạc, giảm âm | duck | 压低 |
 * | phòng, phòng live | room, live room | 房间, 直播间 |
 * | thư viện | library | 素材库 |
 * | mã khôi phục | recovery code | 恢复码 |
 * | khóa kết nối | connection key | 连接密钥 |
 * | quà riêng, quà đại diện | exclusive gift | 专属礼物 |
 * | chờ gán | unassigned | 待分配 |
 * | phiên | session | 场次 |
 * | vòng | round | 轮 |
 * | lượt (Duel, PK) | bout | 局 |
 * | phiếu | votes | 票 |
 * | mức (Solo) | level | 等级 |
 * | hồi sinh | revive | 复活 |
 * | chủ phòng (whose account is live) | host | 主播 |
 * | người xem đã gắn, đã liên kết | linked viewers | 已绑定的观众 |
 * | người xem, người dùng | viewer | 观众 |
 * | widget | widget | 挂件 |
 * | thu quà | collect gifts | 接收礼物 |
 * | sổ quà | gift ledger | 礼物账本 |
 * | quà thử | test gift | 测试礼物 |
 * | chạy thử | test run | 试运行 |
 * | phát lại, giả lập | replay, simulation | 回放, 模拟 |
 * | bản ghi (of a live) | recording | 直播记录 |
 * | quà đặc biệt | special gift | 特殊礼物 |
 * | quà lớn | big gift | 大礼物 |
 * | tiếng (ngắt, quà lớn) | (interrupt, big gift) sound | （打断、大礼物）音效 |
 * | mức quà lớn | big gift threshold | 大礼物门槛 |
 * | biểu diễn | performance | 表演 |
 * | tự ẩn, lớp nền | auto-hide, background widgets | 自动隐藏, 背景挂件 |
 * | bấm | click (a key: press) | 点击 |
 * | phần chơi | game | 玩法 |
 * | thể thức | format | 赛制 |
 * | chế độ | mode | 模式 |
 * | Chế độ tự do | Free mode | 自由模式 |
 * | Duel, Solo, Multi-PK | Duel, Solo, Multi-PK | 攻守擂, 个人秀, 多人PK |
 * | lượt (free mode, tournament) | turn | 回合 |
 * | đuổi hạng | rank chase | 追榜 |
 * | giải, giải đấu | tournament | 比赛 |
 * | chặng | stage | 赛段 |
 * | tiết mục | act | 节目 |
 * | thí sinh | contestant | 选手 |
 * | điểm đầu vào | starting points | 初始积分 |
 * | thứ tự lên sân | running order | 上场顺序 |
 * | thi lại | retake | 重赛 |
 * | đi tiếp | advance | 晋级 |
 * | công bố | publish | 公布 |
 * | vạch đi tiếp | cut line | 晋级线 |
 * | mẫu (of a tournament) | template | 模板 |
 * | idol | guest | 嘉宾 |
 * | gắn idol | link a guest | 关联嘉宾 |
 * | Dancer, anchor, chủ phòng (the room's Dancers) | dancer | 舞者 |
 * | Khung hồ sơ, thẻ | Profile cards, card | 资料卡, 卡片 |
 * | khung | frame | 边框 |
 * | tấm chữ | name plate | 铭牌 |
 * | ô (of a pack), lớp | slot, layer | 槽位, 图层 |
 * | mẫu trống, MẪU THỬ | blank frame, SAMPLE | 空白边框, 样例 |
 * | lỗ avatar | avatar hole | 头像孔 |
 * | bộ hình | picture pack | 图片包 |
 * | ảnh tham khảo | reference picture | 参考图 |
 * | máy chủ widget | widget server | 挂件服务器 |
 * | widget đám mây | cloud widgets | 云挂件 |
 * | chip, thẻ (on the operations page) | chip | 标签 |
 * | phím điều khiển phần mềm, phím chức năng | app control key | 应用控制快捷键 |
 * | xóa gán, xóa phím tắt | clear key, shortcut | 清除快捷键 |
 * | báo cáo | report | 报表 |
 * | nhóm, Group | group | 团体 |
 * | khách ảo | virtual viewers | 虚拟观众 |
 * | bậc (of a pack); mức (big gifts) | tier; level | 阶; 档 |
 * | hiệu ứng, kiểu (special gifts) | effect, style | 特效, 样式 |
 * | người tải | uploader | 上传者 |
 * | lượt cao nhất | best turn | 单回合最高分 |
 * | mục tiêu (of a turn) | target | 目标 |
 */
export const catalog: ReadonlyMap<string, Texts> = new Map(entries);
