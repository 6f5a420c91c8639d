import assert from 'node:assert/strict';
import { test } from 'node:test';
import { catalog } from '../common/texts/catalog/catalog.ts';
import { ownText, tr } from '../common/texts/i18n.ts';
import { type SourceText, sourcesOf, textsOf } from './testing/source-texts.ts';

const ENTRIES = [
  'desktop/main/main.ts',
  'desktop/window/index.entry.ts',
  'desktop/floating/index.entry.ts',
  'desktop/bridge/studio.bridge.ts',
  'server/admin/admin.entry.ts',
];
const PAGES = ['desktop/window/index.html', 'desktop/floating/index.html', 'server/admin/admin.html'];

/** Files whose texts are the same in every language. */
const KEPT_FILES = [
  'common/texts/catalog/',
  // The workbook and the CSV files.
  'desktop/live/reports/workbook/',
  'server/reports/report-csv.ts',
];

/** Texts that are the same in every language, by where they stand. */
const KEPT: Readonly<Record<string, readonly string[]>> = {
  // Names, and a language's own name.
  'desktop/window/index.html': ['Tolvrin', 'English', 'ms'],
  'desktop/floating/index.html': ['Tolvrin'],
  'server/admin/admin.html': ['Language / 语言', 'English'],
  'desktop/main/live/live-operations.ts': ['Excel'],
  // One word in every language.
  'desktop/window/dancers/dancer-manager.ts': ['Ghim', 'Ghim {0}'],
  // What widgets show, and names that are stored.
  'common/live/extras-settings.ts': ['Bình chọn', 'Phương án 1', 'Phương án 2'],
  'common/live/sticker-board.ts': ['Đội {0}'],
  'desktop/live/config/settings/extras.ts': ['Phương án {0}'],
  'desktop/live/games/extras/extras.ts': ['Khách'],
  'desktop/live/games/extras/progress.ts': ['Theo dõi'],
  'desktop/live/games/formats/giai/giai-setups.ts': [
    'Mở màn',
    'Vòng 1 · Đội trình diễn',
    'Vòng 2 · Solo',
    'Vòng 3 · Tài năng',
  ],
  // Reasons that are written into the ledger, and the viewer who sends a test gift.
  'desktop/live/ledger/corrections.ts': ['Gắn người xem cả phiên', 'Idol nhận quà'],
  'desktop/live/session/rounds.ts': ['MC chia đều quà chưa gán', 'Hết giờ vòng · chia đều'],
  'desktop/live/session/gifts.ts': ['MC gán người diễn', 'MC gán quà', 'Khách thử'],
  'desktop/live/session/interactions.ts': ['Khách thử'],
  // The simulator's gifts and viewers, and what they write.
  'desktop/live/session/test-options.ts': ['Quà {0}'],
  'desktop/live/sources/sim-source.ts': [
    ...['Quà {0}', 'Khách ảo {0}', 'Chào cả nhà', 'Hay quá', 'Đỉnh quá!', 'Thả tim nào ❤️', 'Nhảy đẹp quá', 'Cố lên'],
    ...['Nhạc hay ghê', 'Xin chào mọi người', 'Xinh quá', 'Quá đã', 'Mê quá', 'Ủng hộ nha', 'đi', 'cố lên'],
  ],
  // Only the log or a command line shows them.
  'desktop/live/sources/gift-replay.ts': ['Quà {0}', 'Dòng {0} {1}', 'không phải JSON hợp lệ.', 'thiếu payload.'],
  'common/node/reference-pictures.ts': ['thiếu danh sách sha256'],
  'desktop/main/preferences.ts': ['Khôi phục khởi động cùng Windows', 'Khôi phục thiết lập'],
  'desktop/main/start-app.ts': ['Đóng sổ quà', 'Đóng máy chủ cục bộ'],
  // The app makes these names itself, so only another program is told.
  'server/relay/room-pictures.ts': ['Tên ảnh không hợp lệ (frame|avatar|skin/<sha256>.png|gif|webp).'],
  // Too short to tell from other messages.
  'desktop/main/connection/server-client.ts': ['Lỗi {0}'],
  // The entry holds the whole sentence.
  'desktop/live/skins/picture-files.ts': ['lỗi'],
};

test('every text that the MC or the owner reads has its English and its Chinese', async () => {
  const files = [...(await sourcesOf(ENTRIES)), ...PAGES].filter(
    (file) => !KEPT_FILES.some((kept) => file.startsWith(kept)),
  );
  const texts = (await Promise.all(files.map(textsOf))).flat();
  const missing = texts.filter(
    (found) => needsEntry(found) && !hasEntry(found) && !KEPT[found.file]?.includes(found.text),
  );
  assert.deepEqual([...new Set(missing.map(({ file, text }) => `${file}: ${text}`))], []);
  const gone = Object.entries(KEPT).flatMap(([place, kept]) =>
    kept.filter((one) => !texts.some(({ file, text }) => file === place && text === one)),
  );
  assert.deepEqual(gone, [], 'kept, but no longer there');
});

const MARKED = /[À-ÖØ-öø-ưẠ-ỹ]|[\u0300-\u0323]/;
const SYLLABLE =
  /^(?:ch|gh?|gi|kh?|ngh?|nh|ph|qu|t[hr]?|[bcdhlmnrsvx])?(?:[aeiouy]|[io]a|u[ay]|oe)(?:ch|n[gh]?|[cimoptuy])?$/i;

/** Not every Vietnamese text has a mark: "Xong" and "Sao" are known by their form. */
function needsEntry({ text, use }: SourceText): boolean {
  if (use === 'logged' || text.length < 2) return false;
  if (MARKED.test(text) || (use === 'shown' && /[a-z]{2}/.test(text))) return true;
  const words = text.match(/[a-z]+/gi) ?? [];
  return /^\W*[A-Z][a-z]{2}/.test(text) && words.every((word) => SYLLABLE.test(word));
}

/**
 * `tr` finds no entry for a template, whose values are in it already. Only `ownText` and `errorText` do, when it has
 * words enough to know it by. Its value may also be a limit or an example that the entry names.
 */
function hasEntry({ text, isTemplate, use }: SourceText): boolean {
  if (!isTemplate) return catalog.has(text);
  if (use === 'shown') return false;
  if (catalog.has(text)) {
    const values = Array.from({ length: 9 }, (_, index) => `‹${index}›`);
    return ownText(tr(text, values, 'vi'), 'zh-CN') === tr(text, values, 'zh-CN');
  }
  const literals = text.split(/\{\d+\}/).map((literal) => literal.replace(/[^\p{L}\p{N}\s]/gu, '\\$&'));
  const pattern = new RegExp(`^${literals.join('(?:\\{\\d+\\}|[\\d.]+|https?:\\S+)')}$`);
  return [...catalog.keys()].some((key) => pattern.test(key));
}
