import { setProperty } from '../elements.ts';
import { setChildren } from '../parts.ts';

/** Puts cells into a grid, which is no wider than they need. */
export function fillGrid(grid: HTMLElement, cells: readonly HTMLElement[], columns: number): void {
  setChildren(grid, cells);
  setProperty(grid, '--cols', String(Math.min(columns, Math.max(1, cells.length))));
}
