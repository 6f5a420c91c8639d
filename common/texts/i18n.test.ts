/*
 * Checks how texts are translated and how finished messages are traced back to the source text
 * they were made from. The first tests use fixed examples for `setLocale`, `tr`, `markup` and
 * `errorText`. The last two go through the catalog itself: they fill keys with sample values, have
 * them recognised again and compare the result with what `tr` makes of the same key. A new catalog
 * row can therefore fail here without any change to the code, when its pattern fits another row's
 * message.
 */
import assert from 'node:assert/strict';
import { afterEach, test } from 'node:test';
import type { Language } from '../bridge.ts';
import { catalog } from './catalog/catalog.ts';
import { composedMessages, messageParts } from './catalog/composed-messages.ts';
import { errorText, getLocale, markup, ownText, setLocale, tr } from './i18n.ts';

afterEach(() => {
  // The language is one variable shared by the whole module, so a test that sets it would
  // otherwise change the defaults of the next.
  setLocale('vi');
});

test('only a known language becomes the current one', () => {
  assert.equal(getLocale(), 'vi');
  assert.equal(setLocale('zh-CN'), 'zh-CN');
  // Each refused value must lead back to Vietnamese, not keep the Chinese set just before; case
  // and blanks count, so `EN` and ` en` are unknown.
  for (const value of ['fr', 'EN', ' en', undefined]) assert.equal(setLocale(value), 'vi');
});

test('a text is translated and filled, with the white space around it', () => {
  // Filling is a single pass: an argument that itself reads `{1}` isn't filled again, and `$&` has
  // no special meaning. `Cài đặt` stays Vietnamese because arguments aren't translated.
  const cases: [string, unknown[], Language, string][] = [
    ['  Lưu\n', [], 'en', '  Save\n'],
    ['Vòng {0}', [], 'en', 'Round {0}'],
    ['Vòng {0}', [3], 'zh-CN', '第 3 轮'],
    ['Đã cộng {0} điểm cho {1}.', [5, 'Cài đặt'], 'zh-CN', '已为 Cài đặt 加 5 分。'],
    ['{1} không có trong {0}', ['{1}', '$&'], 'en', '$& không có trong {1}'],
    [' \u00a0', ['x'], 'en', ' \u00a0'],
  ];
  for (const [source, args, language, expected] of cases) assert.equal(tr(source, args, language), expected);
});

test('mark-up keeps its form, whatever its arguments hold', () => {
  setLocale('en');
  // `data-title` keeps its Vietnamese because an attribute name must follow white space to be
  // translated. Arguments are escaped and filled in last, so they can't end the attribute or open
  // a tag.
  assert.equal(
    markup('<label title="Vòng {0}"><input type="checkbox" data-title="Lưu"> Theo màu Dancer</label>{1}', [
      '"><b>',
      '<img onerror=alert(1)>',
    ]),
    '<label title="Round &quot;&gt;&lt;b&gt;"><input type="checkbox" data-title="Lưu"> Use dancer color</label>' +
      '&lt;img onerror=alert(1)&gt;',
  );
});

test('failures are recognised with the values they carry', () => {
  // A field name inside a message is translated too, as in `Invalid file name.`, while an unknown
  // one such as `X-Room-Tokens header` passes through unchanged.
  const cases: [string | undefined, Language, string][] = [
    [' Room not found. ', 'zh-CN', ' 找不到房间。 '],
    ['Pad volume must be between 0 and 2.', 'vi', 'Âm lượng ô phải từ 0 đến 2.'],
    ['Pad volume must be between 0 and 2.', 'en', 'Pad volume must be between 0 and 2.'],
    ['Invalid playback rate.', 'vi', 'Tốc độ phát không hợp lệ.'],
    ['Invalid X-Room-Tokens header.', 'vi', 'X-Room-Tokens header không hợp lệ.'],
    ['Invalid shortcut.', 'vi', 'Phím tắt không hợp lệ.'],
    ['Tên tệp không hợp lệ.', 'en', 'Invalid file name.'],
    ['Mã quà 12 không hợp lệ.', 'en', 'Invalid gift code 12.'],
    ['Không đọc được thư viện cục bộ: EACCES\nopen', 'en', 'Cannot read the local library: EACCES\nopen'],
    ['Đã gán 3 âm vào ô. Lỗi.', 'en', 'Assigned 3 audio files to pads. Lỗi.'],
    ['Lỗi 5', 'en', 'Lỗi 5'],
    ['  disk full ', 'en', '  disk full '],
    [undefined, 'en', ''],
  ];
  for (const [message, language, expected] of cases) assert.equal(errorText(message, language), expected);
});

test('a text of ours inside a message is translated with it, and a name never', () => {
  // `Lưu` alone is `Save`, yet as a team's name it must stay.
  const cases: [string, Language, string][] = [
    ['Quà mỗi phút phải từ 0 đến 600.', 'en', 'Gifts per minute must be from 0 to 600.'],
    ['Tên thí sinh thứ 3 tối đa 40 ký tự.', 'zh-CN', '第 3 位选手的姓名最多 40 个字符。'],
    ['Đội của Lưu tối đa 20 ký tự.', 'en', "Lưu's team can have at most 20 characters."],
    [
      'Chặng Vòng 1: Solo: điểm mục tiêu phải là số nguyên từ 1 đến 9.',
      'en',
      'Stage Vòng 1: Solo: the target must be a whole number from 1 to 9.',
    ],
    [
      'Bộ Khung Tết đang lỗi: Ô name: w phải là số dương. Nhập lại bộ từ thư mục gốc.',
      'en',
      'The pack Khung Tết is broken: Slot name: w must be a positive number. Import it again from its original folder.',
    ],
    ['Không ghi được quà vào sổ: database is locked', 'en', 'Could not write a gift to the ledger: database is locked'],
    [
      'Không mở được thiết bị âm thanh: Bộ phát đã đóng.',
      'en',
      'Could not open the audio device: The player is closed.',
    ],
    ['Khung Tết', 'en', 'Khung Tết'],
  ];
  for (const [message, language, expected] of cases) {
    assert.equal(errorText(message, language), expected);
    // In Vietnamese the values read out and filled back in must give exactly the same message.
    assert.equal(errorText(message, 'vi'), message);
  }
});

const PARTS = messageParts.map(([source]) => source);
const filled = (source: string, args: readonly string[]) => source.replace(/\{(\d)\}/g, (_, at) => args[at] ?? '');

// A general text that comes too early, or a longer one that happens to fit, would take a message and garble it.
test('no key takes over the message of another', () => {
  const taken: string[] = [];
  // The values differ from each other, so a swapped one shows; the second set is numeric because
  // many messages carry numbers.
  for (const args of [
    [...'abcdefgh'].map((letter) => `‹${letter}›`),
    ['71', '72', '73', '74', '75', '76', '77', '78'],
  ]) {
    for (const source of [...catalog.keys()].filter((key) => key.includes('{0}'))) {
      const isPart = PARTS.includes(source);
      // Keeps step with `MIN_FIXED_LENGTH`: such short keys have no pattern unless they are
      // message parts.
      if (!isPart && source.replace(/\{\d\}/g, '').length < 6) continue;
      // `errorText` leaves the parts out, so only `ownText` can recognise them.
      const shown = (isPart ? ownText : errorText)(filled(source, args), 'zh-CN');
      if (shown !== tr(source, args, 'zh-CN')) taken.push(`${source} → ${shown}`);
    }
  }
  assert.deepEqual(taken, []);
});

test('no key takes over a message by what stands inside it', () => {
  const args = ['71', '72', '73', '74', '75'];
  const fields = PARTS.filter((part) => /^(Tên|Đội|Mã|Chặng)/.test(part));
  const places = ['Khung {0}', 'Ô {0}'];
  const taken: string[] = [];
  for (const source of ['{0} không hợp lệ.', ...composedMessages.map(([key]) => key)]) {
    // Only a message that opens with the field could be mistaken for a longer key beginning with
    // the same words.
    if (!source.startsWith('{0}')) continue;
    for (const part of source.startsWith('{0}:') ? places : fields) {
      // `with` returns a copy, so `args` stays the same for the next part.
      const shown = errorText(filled(source, args.with(0, filled(part, ['‹a›']))), 'en');
      const expected = tr(source, args.with(0, tr(part, ['‹a›'], 'en')), 'en');
      if (shown !== expected) taken.push(`${expected} → ${shown}`);
    }
  }
  assert.deepEqual(taken, []);
});
