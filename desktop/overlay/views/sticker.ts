import type { GameplayGiftView, StickerState, StickerTile, TeamScore } from '../../../common/overlay-state.ts';
import { el, format, inColor, picture } from '../elements.ts';
import { runningLabel } from '../fitting.ts';
import { Gains } from '../motion.ts';
import { createShrinkFit } from '../shrink-fit.ts';
import { ticking } from '../ticking.ts';
import type { ViewKind, WidgetState } from '../view.ts';
import { firstLetters, followPerformance, playClasses, playRing } from './gameplay-gift.ts';
import { roundHeader } from './round-header.ts';

/** The Sticker grid: each Dancer's own gift with her score, and the gifts that order a performance. */
export const sticker: ViewKind = {
  hidesAs: 'sticker',
  create({ root, options, show }) {
    const gains = new Gains();
    return {
      draw(state) {
        const header = roundHeader(state, { ...options, isCentred: true });
        show(...header, ...(state.sticker ? drawGrid(state.sticker, decayMs(state), gains) : []));
      },
      fit: createShrinkFit(root, options.scale),
    };
  },
};

/** After how long without a gift a score drops back to 0; 0: never. The score of a round that has ended stands. */
function decayMs({ sticker, round }: WidgetState): number {
  return sticker && round && round.endedAt === null ? sticker.decaySec * 1000 : 0;
}

function drawGrid(state: StickerState, fadesAfterMs: number, gains: Gains): HTMLElement[] {
  const { tiles, plays, cells, teams, columns } = state;
  gains.note([
    ...tiles.map(({ id, score }) => [dancerCell(id), score] as const),
    ...plays.map(({ giftId, count }) => [giftCell(giftId), count] as const),
  ]);
  const best = Math.max(0, ...tiles.map(({ score }) => score));
  const drawn = new Map([
    ...tiles.map((tile) => [dancerCell(tile.id), dancerSticker(tile, best, fadesAfterMs)] as const),
    ...plays.map((gift) => [giftCell(gift.giftId), giftSticker(gift)] as const),
  ]);
  for (const [cell, element] of drawn) gains.mark(element, cell, { hasSum: true });

  const find = (cell: string | null) => (cell !== null && drawn.get(cell)) || el('div', 'sticker gap');
  if (teams) {
    const playRow = plays.map(({ giftId }) => find(giftCell(giftId)));
    const blocks = teams.list.map((team) =>
      teamBlock(
        team,
        isAhead(team, teams.list),
        grid(
          tiles.filter(({ id }) => team.members.includes(id)).map(({ id }) => find(dancerCell(id))),
          teams.columns,
        ),
      ),
    );
    return [
      ...(playRow.length > 0 ? [el('div', 'play-row', ...playRow)] : []),
      ...(teams.pkBar ? [pkBar(teams.list)] : []),
      el('div', 'teams', ...blocks),
    ];
  }
  if (!cells) return [grid([...drawn.values()], columns)];
  // Columns at the end that are empty in every row are left out; the grid stays in the middle.
  const width = Math.max(1, columns);
  const used = 1 + Math.max(-1, ...cells.map((cell, index) => (cell === null ? -1 : index % width)));
  return [grid(cells.filter((_, index) => index % width < used).map(find), used)];
}

function dancerCell(id: string): string {
  return `d:${id}`;
}

function giftCell(giftId: string): string {
  return `g:${giftId}`;
}

function grid(cells: HTMLElement[], columns: number): HTMLElement {
  const element = el('div', 'grid', ...cells);
  element.style.setProperty('--cols', String(Math.min(columns, Math.max(1, cells.length))));
  return element;
}

function dancerSticker(tile: StickerTile, best: number, fadesAfterMs: number): HTMLElement {
  const { color, label, giftName, icon, score, lastAt } = tile;
  const points = el('span', 'sticker-score', format(score));
  const cell = el(
    'div',
    score > 0 && score === best ? 'sticker top' : 'sticker',
    icon ? picture('sticker-icon', icon) : el('span', 'sticker-icon letters', firstLetters(giftName ?? '') || '🎁'),
    runningLabel('sticker-label', label),
    points,
  );
  if (fadesAfterMs > 0 && lastAt !== null) {
    ticking(points, (now) => {
      if (lastAt >= now - fadesAfterMs || points.textContent === '0') return;
      points.textContent = '0';
      cell.classList.remove('top');
    });
  }
  return inColor(cell, color);
}

function giftSticker(gift: GameplayGiftView): HTMLElement {
  const info = el('span', 'play-info');
  const cell = el(
    'div',
    `sticker play ${playClasses(gift)}`,
    playRing(gift, 'p'),
    runningLabel('sticker-label play-name', gift.name),
    info,
  );
  followPerformance(cell, info, gift);
  return cell;
}

/** The share of each team; teams without points share alike. */
function pkBar(teams: readonly TeamScore[]): HTMLElement {
  const total = teams.reduce((sum, { score }) => sum + Math.max(0, score), 0);
  return el(
    'div',
    'pk-bar',
    ...teams.map(({ color, score }) => {
      const share = inColor(el('i'), color);
      share.style.flexGrow = String(total > 0 ? (100 * Math.max(0, score)) / total : 1);
      return share;
    }),
  );
}

/** Alone at the top; a tie marks nobody. */
function isAhead(team: TeamScore, teams: readonly TeamScore[]): boolean {
  return team.score > 0 && teams.every((other) => other === team || other.score < team.score);
}

function teamBlock({ name, color, score }: TeamScore, isLeading: boolean, members: HTMLElement): HTMLElement {
  const head = el('div', 'team-head', el('span', 'team-name', name), el('b', '', format(score)));
  return inColor(el('div', isLeading ? 'team lead' : 'team', head, members), color);
}
