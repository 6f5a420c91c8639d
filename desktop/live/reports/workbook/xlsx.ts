import { STYLE, STYLES_XML, type StyleName } from './xlsx-styles.ts';
import { type ZipEntry, zip } from './zip.ts';

export type CellValue = string | number | boolean | Date | null | undefined;
export type Cell = CellValue | { v: CellValue; s?: StyleName };

export interface SheetSpec {
  /** The tab's name; it is made valid and unique. */
  name: string;
  /** Taken once, while the file is written. */
  rows: Iterable<readonly Cell[]>;
  /** Column widths in characters, from column A. */
  cols?: readonly number[];
  /** Ranges such as A1:D1. */
  merges?: readonly string[];
  /** Rows that stay on top when scrolling. */
  freeze?: number;
  /** The range that gets filter buttons, its first row being the header. */
  filter?: string | null;
}

/** Some milliseconds of work: a report of a long live must not hold up the keys and the widgets. */
const ROWS_AT_ONCE = 500;

const DECLARATION = '<?xml version="1.0" encoding="UTF-8" standalone="yes"?>\n';
const OFFICE = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships';
const PACKAGE = 'http://schemas.openxmlformats.org/package/2006';
const NAMESPACES = `xmlns="http://schemas.openxmlformats.org/spreadsheetml/2006/main" xmlns:r="${OFFICE}"`;
const SPREADSHEET = 'application/vnd.openxmlformats-officedocument.spreadsheetml';

/** The bytes of an XLSX file with these sheets as its tabs; `when` stamps its parts. */
export async function workbook(sheets: readonly SheetSpec[], { when = new Date() } = {}): Promise<Buffer> {
  if (sheets.length === 0) throw new Error('Tệp Excel cần ít nhất một trang.');
  const used = new Set<string>();
  const tabs = sheets.map(({ name, filter }, index) => ({ name: sheetName(name, used), filter, number: index + 1 }));
  const parts: ZipEntry[] = [
    { name: '[Content_Types].xml', data: [contentTypesXml(tabs)] },
    { name: '_rels/.rels', data: [relationshipsXml([['officeDocument', 'xl/workbook.xml']])] },
    { name: 'xl/workbook.xml', data: [workbookXml(tabs)] },
    {
      name: 'xl/_rels/workbook.xml.rels',
      data: [
        relationshipsXml([
          ...tabs.map(({ number }): [string, string] => ['worksheet', `worksheets/sheet${number}.xml`]),
          ['styles', 'styles.xml'],
        ]),
      ],
    },
    { name: 'xl/styles.xml', data: [STYLES_XML] },
    ...sheets.map((sheet, index) => ({ name: `xl/worksheets/sheet${index + 1}.xml`, data: sheetXml(sheet) })),
  ];
  return zip(parts, when);
}

/** The letters of a column, counted from 0: A, B, … Z, AA. */
export function colName(index: number): string {
  const before = index < 26 ? '' : colName(Math.floor(index / 26) - 1);
  return before + String.fromCharCode(65 + (index % 26));
}

/** The day number of a moment's local time, as spreadsheets count days since 1900. */
export function serial(moment: Date): number {
  return (moment.getTime() - moment.getTimezoneOffset() * 60_000) / 86_400_000 + 25569;
}

/** A worksheet, its rows some hundred at a time. */
function* sheetXml({ rows, cols = [], merges = [], freeze = 0, filter }: SheetSpec): Generator<string> {
  const below = `A${freeze + 1}`;
  const view =
    freeze > 0
      ? `<pane ySplit="${freeze}" topLeftCell="${below}" activePane="bottomLeft" state="frozen"/>` +
        `<selection pane="bottomLeft" activeCell="${below}" sqref="${below}"/>`
      : '';
  const widths = cols.map((width, i) => `<col min="${i + 1}" max="${i + 1}" width="${width}" customWidth="1"/>`);
  yield `${DECLARATION}<worksheet ${NAMESPACES}>`;
  yield `<sheetViews><sheetView workbookViewId="0">${view}</sheetView></sheetViews>`;
  yield '<sheetFormatPr defaultRowHeight="15"/>';
  if (widths.length > 0) yield `<cols>${widths.join('')}</cols>`;
  yield '<sheetData>';
  let number = 0;
  let text = '';
  for (const row of rows) {
    text += rowXml(row, ++number);
    if (number % ROWS_AT_ONCE > 0) continue;
    yield text;
    text = '';
  }
  yield text;
  yield '</sheetData>';
  if (filter) yield `<autoFilter ref="${filter}"/>`;
  if (merges.length > 0) {
    yield `<mergeCells count="${merges.length}">${merges.map((ref) => `<mergeCell ref="${ref}"/>`).join('')}</mergeCells>`;
  }
  yield '<pageMargins left="0.5" right="0.5" top="0.6" bottom="0.6" header="0.3" footer="0.3"/></worksheet>';
}

function rowXml(row: readonly Cell[], number: number): string {
  const cells = row.map((cell, column) => cellXml(cell, colName(column) + number)).join('');
  // Programs fit a row to its text, but not to a merged one, and a title would lose its accents.
  const height = styleOf(row[0]) === 'title' ? ' ht="24" customHeight="1"' : '';
  return cells && `<row r="${number}"${height}>${cells}</row>`;
}

function styleOf(cell: Cell): StyleName | undefined {
  return typeof cell === 'object' && cell !== null && 's' in cell ? cell.s : undefined;
}

function cellXml(cell: Cell, ref: string): string {
  const { v, s } = typeof cell === 'object' && cell !== null && !(cell instanceof Date) ? cell : { v: cell };
  const style = s ? STYLE[s] : 0;
  const start = `<c r="${ref}"${style > 0 ? ` s="${style}"` : ''}`;

  // An empty cell still carries the fill and the borders of its row.
  if (v === null || v === undefined || v === '') return style > 0 ? `${start}/>` : '';
  if (v instanceof Date) {
    if (Number.isNaN(v.getTime())) return '';
    return `<c r="${ref}" s="${s ? style : STYLE.date}"><v>${serial(v)}</v></c>`;
  }
  if (typeof v === 'number') return Number.isFinite(v) ? `${start}><v>${v}</v></c>` : '';
  const text = typeof v === 'boolean' ? (v ? 'Có' : 'Không') : v;
  // Spreadsheets read _x, four hex digits and _ as a character's number.
  const plain = text.replace(/_(?=x[\dA-Fa-f]{4}_)/g, '_x005F_');
  return `${start} t="inlineStr"><is><t xml:space="preserve">${esc(plain)}</t></is></c>`;
}

const ENTITIES: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' };

/** Escapes a text for XML and drops what XML can't hold: one such character makes the whole workbook unreadable. */
function esc(text: string): string {
  return text
    .replace(/[\u0000-\u0008\u000b\u000c\u000e-\u001f\ufffe\uffff\p{Surrogate}]/gu, '')
    .replace(/[&<>"]/g, (character) => ENTITIES[character] ?? character);
}

/** A valid tab name that no tab before it has. */
function sheetName(wanted: string, used: Set<string>): string {
  const clean =
    wanted
      .replace(/[[\]:*?/\\]/g, ' ')
      .trim()
      .slice(0, 31) || 'Trang';
  let name = clean;
  for (let count = 2; used.has(name.toLowerCase()); count++) name = `${clean.slice(0, 28)} ${count}`.slice(0, 31);
  used.add(name.toLowerCase());
  return name;
}

interface Tab {
  name: string;
  number: number;
  filter?: string | null;
}

function workbookXml(tabs: readonly Tab[]): string {
  const sheets = tabs.map(({ name, number }) => `<sheet name="${esc(name)}" sheetId="${number}" r:id="rId${number}"/>`);
  // Spreadsheet programs expect the range of each filter under this hidden name too.
  const filters = tabs.flatMap(({ name, number, filter }) => {
    if (!filter) return [];
    const range = `'${name.replaceAll("'", "''")}'!${filter.replace(/([A-Z]+)(\d+)/g, '$$$1$$$2')}`;
    return `<definedName name="_xlnm._FilterDatabase" localSheetId="${number - 1}" hidden="1">${esc(range)}</definedName>`;
  });
  return (
    `${DECLARATION}<workbook ${NAMESPACES}><bookViews><workbookView activeTab="0"/></bookViews>` +
    `<sheets>${sheets.join('')}</sheets>` +
    `${filters.length > 0 ? `<definedNames>${filters.join('')}</definedNames>` : ''}</workbook>`
  );
}

/** Relationships rId1, rId2, … of an Office type to their targets. */
function relationshipsXml(targets: readonly [type: string, target: string][]): string {
  const list = targets.map(
    ([type, target], index) => `<Relationship Id="rId${index + 1}" Type="${OFFICE}/${type}" Target="${target}"/>`,
  );
  return `${DECLARATION}<Relationships xmlns="${PACKAGE}/relationships">${list.join('')}</Relationships>`;
}

function contentTypesXml(tabs: readonly Tab[]): string {
  const override = (part: string, type: string) =>
    `<Override PartName="/xl/${part}.xml" ContentType="${SPREADSHEET}.${type}+xml"/>`;
  return (
    `${DECLARATION}<Types xmlns="${PACKAGE}/content-types">` +
    '<Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/>' +
    '<Default Extension="xml" ContentType="application/xml"/>' +
    override('workbook', 'sheet.main') +
    override('styles', 'styles') +
    `${tabs.map(({ number }) => override(`worksheets/sheet${number}`, 'worksheet')).join('')}</Types>`
  );
}
