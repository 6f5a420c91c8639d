/**
 * Describes the looks of cells in one small table and renders it as the style sheet of an XLSX
 * file. A format refers to fonts, fills and borders by their position in the XML lists below, and
 * to number formats by id. The order of the table's keys fixes the number of each style, both in
 * `STYLE` and in the rendered cell formats, so the two cannot drift apart. New entries in the XML
 * lists belong at their ends, or existing positions shift.
 */
interface CellFormat {
  /** Places in the lists of `STYLES_XML`; a missing one is the default. */
  number?: number;
  font?: number;
  fill?: number;
  border?: number;
  alignment?: string;
}

/** The looks a cell can have, in the order of the style sheet. */
const FORMATS = {
  text: {},
  title: { font: 2 },
  head: { font: 3, fill: 2, alignment: 'vertical="center" wrapText="1"' },
  label: { font: 1, fill: 3, border: 1 },
  int: { number: 164 },
  num: { number: 165 },
  date: { number: 166, alignment: 'horizontal="left"' },
  time: { number: 167, alignment: 'horizontal="left"' },
  bold: { font: 1 },
  muted: { font: 4 },
  totalInt: { number: 164, font: 1, fill: 3, border: 2 },
  totalLabel: { font: 1, fill: 3, border: 2 },
  section: { font: 5 },
  wrap: { alignment: 'wrapText="1" vertical="top"' },
  totalNum: { number: 165, font: 1, fill: 3, border: 2 },
} satisfies Record<string, CellFormat>;

/**
 * `satisfies` checks the table without widening its keys, so this is the exact set of names and a
 * mistyped style fails the type check.
 */
export type StyleName = keyof typeof FORMATS;

/**
 * `text` has to stay first: place 0 is the format of cells that name no style.
 */
const names = Object.keys(FORMATS) as StyleName[];

/** The place of each style among the cell formats of the style sheet. */
export const STYLE = Object.fromEntries(names.map((name, index) => [name, index])) as Record<StyleName, number>;

/**
 * `title` sets only `font: 2`, so it gets font 2, zeros elsewhere and a single `applyFont` flag.
 */
function formatXml({ number = 0, font = 0, fill = 0, border = 0, alignment }: CellFormat): string {
  const taken = { NumberFormat: number, Font: font, Fill: fill, Border: border, Alignment: alignment };
  // Zero and undefined both mean the default and get no flag.
  const apply = Object.entries(taken).map(([part, value]) => (value ? ` apply${part}="1"` : ''));
  return (
    `<xf numFmtId="${number}" fontId="${font}" fillId="${fill}" borderId="${border}" xfId="0"${apply.join('')}>` +
    `${alignment ? `<alignment ${alignment}/>` : ''}</xf>`
  );
}

/**
 * Colours are written as alpha, red, green, blue; a solid pattern is painted in its foreground
 * colour.
 */
const solid = (color: string) =>
  `<fill><patternFill patternType="solid"><fgColor rgb="${color}"/><bgColor indexed="64"/></patternFill></fill>`;
const font = (look: string, size: number, color?: string) =>
  `<font>${look}<sz val="${size}"/>${color ? `<color rgb="${color}"/>` : ''}<name val="Calibri"/><family val="2"/></font>`;

/**
 * The backslashes swallow the line breaks, so only the one after the XML declaration remains. The
 * counts of number formats, fonts, fills and borders are written by hand and must match their
 * lists; that of the cell formats is computed. The first two fills are the ones spreadsheets
 * reserve, so own fills start at 2.
 */
export const STYLES_XML = `<?xml version="1.0" encoding="UTF-8" standalone="yes"?>
<styleSheet xmlns="http://schemas.openxmlformats.org/spreadsheetml/2006/main">\
<numFmts count="4">\
<numFmt numFmtId="164" formatCode="#,##0"/>\
<numFmt numFmtId="165" formatCode="#,##0.00"/>\
<numFmt numFmtId="166" formatCode="dd/mm/yyyy hh:mm:ss"/>\
<numFmt numFmtId="167" formatCode="[h]:mm:ss"/>\
</numFmts>\
<fonts count="6">\
${font('', 11)}\
${font('<b/>', 11)}\
${font('<b/>', 16, 'FF1B2133')}\
${font('<b/>', 11, 'FFFFFFFF')}\
${font('<i/>', 10, 'FF5B6478')}\
${font('<b/>', 12, 'FF3D5BD9')}\
</fonts>\
<fills count="4">\
<fill><patternFill patternType="none"/></fill>\
<fill><patternFill patternType="gray125"/></fill>\
${solid('FF1B2133')}\
${solid('FFF1F3F8')}\
</fills>\
<borders count="3">\
<border><left/><right/><top/><bottom/><diagonal/></border>\
<border><left/><right/><top/><bottom style="thin"><color rgb="FFC7CDDB"/></bottom><diagonal/></border>\
<border><left/><right/><top style="thin"><color rgb="FF1B2133"/></top><bottom/><diagonal/></border>\
</borders>\
<cellStyleXfs count="1"><xf numFmtId="0" fontId="0" fillId="0" borderId="0"/></cellStyleXfs>\
<cellXfs count="${names.length}">${names.map((name) => formatXml(FORMATS[name])).join('')}</cellXfs>\
<cellStyles count="1"><cellStyle name="Normal" xfId="0" builtinId="0"/></cellStyles>\
</styleSheet>`;
