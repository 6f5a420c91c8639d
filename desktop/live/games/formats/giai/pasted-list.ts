import type { GiaiContestant } from '../../../../../common/live/game-settings.ts';
import { foldName } from '../../../../../common/live/packs/names.ts';
import { refuse } from '../../../checks.ts';

export interface PastedContestant extends Pick<GiaiContestant, 'name' | 'code' | 'team'> {
  /** Undefined where the list gives none, which is not a 0. */
  seed: number | undefined;
}

type Column = keyof PastedContestant;

/** In the order of a list without headings. The paste dialog names them in the app's language. */
const HEADINGS: readonly [Column, string[]][] = [
  ['name', ['ten', 'ho ten', 'ho va ten', 'ten thi sinh', 'name', '名称']],
  ['code', ['ma', 'ma thi sinh', 'code', '编号']],
  ['team', ['doi', 'team', 'cong hoi', '队伍']],
  ['seed', ['diem', 'diem dau vao', 'diem vong loai', 'starting points', 'seed', '初始积分']],
];

/** Reads rows copied from a spreadsheet or a CSV file. Only the entry points are checked here. */
export function contestantsFromText(text: string): PastedContestant[] {
  const lines = text.split(/\r?\n/).filter((line) => line.trim());
  // Where the comma is the decimal mark, a spreadsheet saves with semicolons.
  const separator = ['\t', ';'].find((mark) => lines.some((line) => line.includes(mark))) ?? ',';
  const rows = lines.map((line) => split(line, separator).map(unquote));
  const named = (rows[0] ?? []).map((cell) => HEADINGS.find(([, names]) => names.includes(foldName(cell)))?.[0]);
  const hasHeading = named.includes('name');
  const columns = hasHeading ? named : HEADINGS.map(([column]) => column);
  return rows.slice(hasHeading ? 1 : 0).flatMap((cells, index) => {
    const cell = (column: Column) => cells[columns.lastIndexOf(column)] ?? '';
    if (!cell('name').trim()) return [];
    const seed = cell('seed') ? readPoints(cell('seed')) : undefined;
    if (seed !== undefined && !Number.isFinite(seed))
      refuse(`Dòng ${index + 1}: điểm "${cell('seed')}" không phải số.`);
    return { name: cell('name'), code: cell('code'), team: cell('team'), seed };
  });
}

/** A separator that an odd number of quote marks follows stands inside a cell. */
function split(line: string, separator: string): string[] {
  const pieces = line.split(separator);
  if (separator === '\t') return pieces;
  const cells: string[] = [];
  let quotes = 0;
  for (const piece of pieces.reverse()) {
    cells.push(quotes % 2 === 0 ? piece : piece + separator + cells.pop());
    quotes += piece.split('"').length - 1;
  }
  return cells.reverse();
}

function unquote(cell: string): string {
  return cell
    .trim()
    .replace(/^"(.*)"$/s, '$1')
    .replaceAll('""', '"')
    .replace(/\s+/g, ' ');
}

/** "1.000" and "1,000" are a thousand, "1,5" is one and a half. */
function readPoints(cell: string): number {
  const digits = cell.replace(/\s/g, '');
  return Number(/^\d{1,3}([.,]\d{3})+$/.test(digits) ? digits.replace(/[.,]/g, '') : digits.replace(',', '.'));
}
