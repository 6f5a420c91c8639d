import type { PresetMode } from '../../common/live/presets.ts';
import type { ViewKind } from './view.ts';
import { duel } from './views/duel.ts';
import { counter } from './views/extras/counter.ts';
import { goal } from './views/extras/goal.ts';
import { lucky } from './views/extras/lucky.ts';
import { timer } from './views/extras/timer.ts';
import { voting } from './views/extras/voting.ts';
import { multipk } from './views/multipk.ts';
import { profile } from './views/profile.ts';
import { rank, tap } from './views/rank.ts';
import { scores, teamRanking, viewers } from './views/scores.ts';
import { solo } from './views/solo/solo.ts';
import { specialGifts } from './views/special-gifts.ts';
import { sticker } from './views/sticker.ts';
import { giai } from './views/turns/giai.ts';
import { tudo } from './views/turns/tudo.ts';

/** The views, by their name in the widget link. The operations page shows that of the mode in view. */
const VIEWS = {
  scores,
  viewers,
  sticker,
  teams: teamRanking,
  duel,
  solo,
  multipk,
  tudo,
  giai,
  profile,
  rank,
  tap,
  group: specialGifts,
  timer,
  counter,
  goal,
  lucky,
  voting,
} satisfies Record<string, ViewKind> & Record<Exclude<PresetMode, 'free'>, ViewKind>;

/** The view of this name, else the scores. */
export function findView(name: string | null): [name: string, view: ViewKind] {
  return Object.entries<ViewKind>(VIEWS).find(([known]) => known === name) ?? ['scores', VIEWS.scores];
}
