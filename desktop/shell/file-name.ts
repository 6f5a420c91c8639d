import { existsSync } from 'node:fs';
import type { Filter } from './shell.ts';

/**
 * The path that a user chose, with the first filter's extension added unless it ends in one that the filters name. It
 * stays as it is where that would replace another file, since the user was only asked about the one that was typed.
 */
export function withExtension(path: string, filters: readonly Filter[]): string {
  const extensions = filters.flatMap((filter) => filter.extensions);
  const known = extensions.some((extension) => path.toLowerCase().endsWith(`.${extension.toLowerCase()}`));
  const named = `${path}.${extensions[0]}`;
  return known || extensions.length === 0 || existsSync(named) ? path : named;
}
