import assert from 'node:assert/strict';
import { afterEach, test } from 'node:test';
import type { Language } from '../bridge.ts';
import { catalog } from './catalog/catalog.ts';
import { errorText, getLocale, markup, setLocale, tr } from './i18n.ts';

afterEach(() => {
  setLocale('vi');
});

test('only a known language becomes the current one', () => {
  assert.equal(getLocale(), 'vi');
  assert.equal(setLocale('zh-CN'), 'zh-CN');
  for (const value of ['fr', 'EN', ' en', undefined]) assert.equal(setLocale(value), 'vi');
});

test('a text is translated and filled, with the white space around it', () => {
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

// A general text that comes too early would take the message of a special one and garble it.
test('every message with values is recognised as itself', () => {
  const args = ['‹a›', '‹b›', '‹c›'];
  const sources = [...catalog.keys()].filter((key) => key.includes('{0}') && key.replace(/\{\d\}/g, '').length >= 6);
  assert.equal(sources.length, 161);
  for (const source of sources) {
    const message = source.replace(/\{(\d)\}/g, (_, number) => args[number] ?? '');
    assert.equal(errorText(message, 'en'), tr(source, args, 'en'));
  }
});
