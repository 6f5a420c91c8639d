import type { Language } from '../../bridge.ts';
import { about } from './about.ts';
import { appearance } from './appearance.ts';
import { audioEngine } from './audio-engine.ts';
import { boards } from './boards.ts';
import { companyServer } from './company-server.ts';
import { dancers } from './dancers.ts';
import type { Entry, SystemEntry } from './entry.ts';
import { games } from './games.ts';
import { giftIntake } from './gift-intake.ts';
import { importsAndForms } from './imports-and-forms.ts';
import { library } from './library.ts';
import { livePanel } from './live-panel.ts';
import { mainProcess } from './main-process.ts';
import { mainWindow } from './main-window.ts';
import { pastReleases } from './past-releases.ts';
import { pcLibrary } from './pc-library.ts';
import { quickControls } from './quick-controls.ts';
import { settings } from './settings.ts';
import { systemMessages } from './system-messages.ts';
import { widgetsAndGifts } from './widgets-and-gifts.ts';

type Texts = Readonly<Record<Language, string>>;

const fromVietnamese = ([source, en, zh]: Entry): [string, Texts] => [source, { vi: source, en, 'zh-CN': zh }];
const fromEnglish = ([source, vi, zh, en = source]: SystemEntry): [string, Texts] => [source, { vi, en, 'zh-CN': zh }];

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
 * | lượt | bout | 局 |
 * | phiếu | votes | 票 |
 * | mức (Solo) | level | 等级 |
 * | hồi sinh | revive | 复活 |
 * | anchor, chủ phòng | anchor | 主播 |
 * | người xem, người dùng | viewer | 观众 |
 * | widget | widget | 挂件 |
 */
export const catalog: ReadonlyMap<string, Texts> = new Map([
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
]);
