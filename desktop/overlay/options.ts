/** What a widget link may say of its page, apart from the view that it names. */
export interface Options {
  /** Multiplies every size, 0.5 to 3. */
  scale: number;
  layout: 'list' | 'row';
  /** `fixed` keeps the order of the roster. */
  sort: 'score' | 'fixed';
  /** Rows shown, 1 to 24. */
  top: number;
  hasHeader: boolean;
}

/** Never fails: a value that makes no sense counts as none. */
export function readOptions(query: URLSearchParams): Options {
  return {
    scale: clamp(Number(query.get('scale')) || 1, 0.5, 3),
    layout: query.get('layout') === 'row' ? 'row' : 'list',
    sort: query.get('sort') === 'fixed' ? 'fixed' : 'score',
    top: Math.floor(clamp(Number(query.get('top')) || 24, 1, 24)),
    hasHeader: query.get('header') !== '0',
  };
}

function clamp(value: number, minimum: number, maximum: number): number {
  return Math.min(maximum, Math.max(minimum, value));
}
