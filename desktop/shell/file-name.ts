import type { Filter } from './shell.ts';

/** The path with the first filter's extension added, unless it ends in one that the filters name. */
export function withExtension(path: string, filters: readonly Filter[]): string {
  const extensions = filters.flatMap((filter) => filter.extensions);
  const known = extensions.some((extension) => path.toLowerCase().endsWith(`.${extension.toLowerCase()}`));
  return known || extensions.length === 0 ? path : `${path}.${extensions[0]}`;
}
