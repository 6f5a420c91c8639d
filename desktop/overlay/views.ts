import type { ViewKind } from './view.ts';
import { duel } from './views/duel.ts';
import { scores } from './views/scores.ts';
import { sticker } from './views/sticker.ts';

/** The views, by their name in the widget link. */
const VIEWS = { scores, sticker, duel } satisfies Record<string, ViewKind>;

/** The view of this name, else the scores. */
export function findView(name: string | null): [name: string, view: ViewKind] {
  return Object.entries<ViewKind>(VIEWS).find(([known]) => known === name) ?? ['scores', VIEWS.scores];
}
