/*
 * Checks the XLSX writer by unzipping what it makes and comparing the XML inside, so no
 * spreadsheet program is needed. The tests go from the ZIP container over single cells and sheet
 * features to the names of tabs. Most of them pass through one helper that builds a workbook with
 * a single sheet.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { unzip } from '../../testing/unzip.ts';
import { type Cell, colName, type SheetSpec, serial, workbook } from './xlsx.ts';
import { zip } from './zip.ts';

async function sheet(spec: Partial<SheetSpec>): Promise<string> {
  return unzip(await workbook([{ name: 'x', rows: [], ...spec }])).get('xl/worksheets/sheet1.xml') ?? '';
}

test('a ZIP archive holds its entries with their local time', async () => {
  const archive = await zip([{ name: 'ạ.txt', data: ['Ch', 'ào'] }], new Date(2026, 11, 21, 21, 15, 59));
  assert.deepEqual([...unzip(archive)], [['ạ.txt', 'Chào']]);
  // ZIP times have steps of two seconds, so 59 is stored as 29; the year below counts from 1980,
  // which makes 2026 a 46. A date before 1980 cannot be stored and is rejected.
  assert.equal(archive.readUInt16LE(10), (21 << 11) | (15 << 5) | 29);
  assert.equal(archive.readUInt16LE(12), (46 << 9) | (12 << 5) | 21);
  await assert.rejects(zip([], new Date(1979, 1, 1)));
});

test('cells keep numbers, dates and texts apart', async () => {
  const noon = new Date(2026, 0, 5, 12);
  // The `s` numbers are places in the style table, such as 11 for `totalLabel`. An empty cell is
  // left out unless its style shows, and `=1+1` stays text instead of becoming a formula.
  // `_xdead_` looks like an escape with four hex digits, so its underscore is escaped; `_xdea_`
  // has three and stays.
  const cases: [Cell, string][] = [
    ['', ''],
    [{ v: '', s: 'text' }, ''],
    [{ v: null, s: 'totalLabel' }, '<c r="A1" s="11"/>'],
    [0.5, '<c r="A1"><v>0.5</v></c>'],
    [{ v: 1e21, s: 'int' }, '<c r="A1" s="4"><v>1e+21</v></c>'],
    [Number.NaN, ''],
    [noon, '<c r="A1" s="6"><v>46027.5</v></c>'],
    [{ v: noon, s: 'time' }, '<c r="A1" s="7"><v>46027.5</v></c>'],
    [new Date(Number.NaN), ''],
    [true, '<c r="A1" t="inlineStr"><is><t xml:space="preserve">Có</t></is></c>'],
    [{ v: '=1+1', s: 'bold' }, '<c r="A1" s="8" t="inlineStr"><is><t xml:space="preserve">=1+1</t></is></c>'],
    [
      '_xdead_x0041_ _xdea_',
      '<c r="A1" t="inlineStr"><is><t xml:space="preserve">_x005F_xdead_x005F_x0041_ _xdea_</t></is></c>',
    ],
    [
      'a\u0001\t<"&\'>\ud800💖\uffff',
      '<c r="A1" t="inlineStr"><is><t xml:space="preserve">a\t&lt;&quot;&amp;\'&gt;💖</t></is></c>',
    ],
  ];
  for (const [cell, xml] of cases) {
    // A cell that is left out takes its row with it, so the expected text is then empty.
    const rows = xml && `<row r="1">${xml}</row>`;
    assert.equal(/<sheetData>(.*)<\/sheetData>/s.exec(await sheet({ rows: [[cell]] }))?.[1], rows);
  }
  assert.equal(serial(new Date(1970, 0, 1)), 25569);
  assert.deepEqual([0, 25, 26, 701, 702].map(colName), ['A', 'Z', 'AA', 'ZZ', 'AAA']);
});

test('a sheet freezes, filters and merges; rows without cells keep their number', async () => {
  const xml = await sheet({
    rows: [[{ v: 'a', s: 'title' }], [], ['b']],
    freeze: 4,
    filter: 'A4:I9',
    merges: ['A1:D1'],
    cols: [7, 24.5],
  });
  // The empty second row is not written, yet the next one is still `r="3"`. The filter must come
  // before the merged cells, as the format prescribes the order of these elements.
  const parts = [
    '<pane ySplit="4" topLeftCell="A5" activePane="bottomLeft" state="frozen"/>',
    '<col min="2" max="2" width="24.5" customWidth="1"/></cols><sheetData><row r="1" ht="24" customHeight="1">',
    '</row><row r="3"><c r="A3"',
    '</sheetData><autoFilter ref="A4:I9"/><mergeCells count="1"><mergeCell ref="A1:D1"/></mergeCells><pageMargins',
  ];
  for (const part of parts) assert.ok(xml.includes(part), part);
  assert.doesNotMatch(await sheet({}), /<pane|<cols|<autoFilter|<mergeCells/);
});

test('tab names are made valid and unique, and filters name their tab', async () => {
  // Names differing only in case count as equal, hence `data 2`. Names end at 31 characters, and a
  // repeated long one is cut to 28 to make room for its number.
  const names = ['Data', 'data', 'a/b: ', '', 'x'.repeat(40), `${'x'.repeat(31)}`, "D'or"];
  const parts = unzip(
    await workbook(names.map((name) => ({ name, rows: [], filter: name === "D'or" ? 'A4:I9' : null }))),
  );
  const xml = parts.get('xl/workbook.xml') ?? '';
  assert.deepEqual(
    [...xml.matchAll(/<sheet name="(.*?)"/g)].map(([, name]) => name),
    ['Data', 'data 2', 'a b', 'Trang', 'x'.repeat(31), `${'x'.repeat(28)} 2`, "D'or"],
  );
  // Sheet ids count from 0 here, so the seventh tab is 6; the apostrophe in its name is doubled
  // inside the quotes.
  assert.match(xml, /<definedName name="_xlnm._FilterDatabase" localSheetId="6" hidden="1">'D''or'!\$A\$4:\$I\$9</);
  assert.equal(parts.size, 5 + names.length);
  await assert.rejects(workbook([]), { message: 'Tệp Excel cần ít nhất một trang.' });
});
