import { clamp } from '../../common/clamp.ts';

/** What a widget link may say of its page, apart from the view that it names. */
export interface Options {
  /** Multiplies every size, 0.5 to 3. */
  scale: number;
  /** A link that gives no scale lets a board or a card fill its source. */
  autoFit: boolean;
  layout: 'list' | 'row';
  /** `fixed` keeps the order of the roster. */
  sort: 'score' | 'fixed';
  /** Rows shown, 1 to 24. */
  top: number;
  hasHeader: boolean;
  /** In place of a board's own. */
  title: string | null;
  /** What the tournament calls a contestant by. */
  label: 'name' | 'code';
  /** Of the special gifts, in place of the room's. */
  style: 'list' | 'row' | 'orbs' | null;
  /** Of the tournament, in place of the one that the MC picks. */
  scene: 'card' | 'chase' | 'rank' | 'announce' | null;
  /** Of the free mode. */
  part: 'all' | 'card' | 'rank' | 'chase';
  /** The id of the only profile card to show. */
  card: string | null;
}

/** Never fails: a value that makes no sense counts as none. */
export function readOptions(query: URLSearchParams): Options {
  const oneOf = <Value extends string>(key: string, ...values: Value[]) =>
    values.find((value) => value === query.get(key)) ?? null;
  return {
    scale: clamp(Number(query.get('scale')) || 1, 0.5, 3),
    autoFit: !query.has('scale'),
    layout: oneOf('layout', 'row') ?? 'list',
    sort: oneOf('sort', 'fixed') ?? 'score',
    top: Math.floor(clamp(Number(query.get('top')) || 24, 1, 24)),
    hasHeader: query.get('header') !== '0',
    title: query.get('title'),
    label: oneOf('label', 'code') ?? 'name',
    // Older links ask for the list by their layout.
    style: oneOf('style', 'list', 'row', 'orbs') ?? oneOf('layout', 'list'),
    scene: oneOf('scene', 'card', 'chase', 'rank', 'announce'),
    part: oneOf('part', 'card', 'rank', 'chase') ?? 'all',
    card: query.get('card') || null,
  };
}
