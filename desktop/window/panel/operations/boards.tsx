/*
 * Draws the card with the score tabs: the Dancers with their gifts, a ranking with Duel points and
 * recent adjustments, and the viewers. The chosen tab and scope live in the closure of
 * createBoards, so they outlast single draws, and a choice by hand asks the page to redraw. A draw
 * picks one board from the snapshot by scope and hands it to one of two components with the same
 * props; the viewers' tab has no scope. Without a session only the tabs and an empty notice
 * appear.
 */
import type { ComponentChildren } from 'preact';
import { PLAIN_ADJUSTMENT, type ScoreboardRow } from '../../../../common/live/ledger-records.ts';
import { ownGifts } from '../../../../common/live/live-config.ts';
import { tr } from '../../../../common/texts/i18n.ts';
import { Button, Segmented, Tabs } from '../../kit/control-views.tsx';
import { clock, num } from '../../kit/format.ts';
import { Empty, GiftIcon, Icon } from '../../kit/views.tsx';
import type { LivePageContext } from '../context.ts';
import type { SessionSnapshot, Snapshot } from '../live-feed.ts';
import { DancerRow } from '../parts/dancer-row.tsx';
import { storedChoice } from '../stored-choices.ts';
import { openAdjustDialog } from './adjust-dialog.tsx';

type Tab = 'gifts' | 'anchors' | 'users';
type Scope = 'round' | 'session' | 'outside';

/**
 * Shared by the two score components, so that drawTab can choose either of them and fill it in one
 * place.
 */
interface BoardProps {
  ctx: LivePageContext;
  snapshot: SessionSnapshot;
  /**
   * The components read the first row as the highest total, so the order of the rows matters.
   */
  board: readonly ScoreboardRow[];
}

const storedScope = storedChoice<Scope>('live-score-scope', ['round', 'session', 'outside'], 'round');

/** The card of the scores: by Dancer, by place, and the viewers'. */
export function createBoards(ctx: LivePageContext) {
  let tab: Tab = 'gifts';
  // Read once, when the card is made. From then on this variable decides what is drawn, and the
  // store only follows what chooseScope writes.
  let scope = storedScope.get();
  const showTab = (chosen: Tab) => {
    tab = chosen;
    ctx.redraw();
  };
  const chooseScope = (chosen: Scope) => {
    scope = chosen;
    storedScope.set(chosen);
    ctx.redraw();
  };

  function drawTab(snapshot: SessionSnapshot) {
    if (tab === 'users')
      return (
        <div key={tab} class="ranks">
          <Viewers snapshot={snapshot} />
        </div>
      );
    const { round, roundBoard, outsideBoard, scoreboard } = snapshot;
    const hasOutside = Boolean(outsideBoard?.length);
    // A chosen 'outside' without any rows shows the round instead. The scope itself isn't changed,
    // so the outside board comes back as soon as it has rows again.
    const shown = scope === 'outside' && !hasOutside ? 'round' : scope;
    // A board that is null or undefined gives way to the whole session's. An empty array doesn't:
    // it is drawn as an empty board.
    const board = { round: roundBoard, session: scoreboard, outside: outsideBoard }[shown] ?? scoreboard;
    // The round's label is built even when there is no round; the switch that would show it is
    // only drawn when there is one.
    const scopes: [Scope, string][] = [
      ['round', tr('Vòng {0}', [round?.number])],
      ['session', tr('Cả phiên')],
    ];
    if (hasOutside) scopes.push(['outside', tr('Ngoài vòng')]);
    const Board = tab === 'gifts' ? DancerScores : TopAnchors;
    return (
      <>
        {round && <Segmented field="scope" options={scopes} value={shown} onChange={chooseScope} />}
        <div key={tab} class="ranks">
          <Board ctx={ctx} snapshot={snapshot} board={board} />
        </div>
      </>
    );
  }

  return {
    draw: (snapshot: Snapshot) => (
      <section class="st-card boards">
        <Tabs<Tab>
          options={[
            ['gifts', tr('Dữ liệu quà')],
            ['anchors', tr('Top anchor')],
            ['users', tr('Bảng xếp hạng người dùng')],
          ]}
          value={tab}
          onChange={showTab}
        />
        {snapshot.session ? (
          drawTab(snapshot)
        ) : (
          <Empty icon={<Icon name="gift" />}>
            {tr('Chưa có phiên. Bấm Bắt đầu thu thập khi phòng đang live, hoặc gửi quà thử từ nút @tài khoản.')}
          </Empty>
        )}
      </section>
    ),
    /** A new round is what the MC wants to see; what she chose herself stays stored. */
    showRound(): void {
      // This goes past chooseScope, so nothing is redrawn here either: the change shows with the
      // next draw.
      scope = 'round';
    },
    // Leaves the viewers' tab, where a scope has no effect. Going through chooseScope stores the
    // scope and redraws once for both changes.
    showSession(): void {
      tab = 'gifts';
      chooseScope('session');
    },
  };
}

/** In the room's order: a board that sorts itself under the hand rewards the wrong Dancer. */
function DancerScores({ ctx, snapshot, board }: BoardProps) {
  // The rows come from the Dancers and not from the board, which is only searched by id. So a
  // Dancer who has no score yet still gets a row, with an empty bar and a button to adjust.
  const dancers = ctx.dancers();
  if (dancers.length === 0)
    return <Empty icon="👤">{tr('Phòng chưa có Dancer. Thêm Dancer ở Bảng Dancer trước.')}</Empty>;
  // The measure of a full bar: with totals of 300 and 150 the shares are 1 and 0.5. Dancers level
  // with the top are all marked as leading, but nobody is while the best is 0 or less.
  const best = board[0]?.total ?? 0;
  // toSorted makes a copy, where sort would reorder the snapshot's own list. The highest has to
  // come first because Standings measures the bars against its first row.
  const teams = snapshot.sticker.teams?.list.toSorted((a, b) => b.score - a.score) ?? [];
  return (
    <>
      <ol class="dancer-rows">
        {dancers.map((dancer, index) => {
          const row = board.find(({ dancerId }) => dancerId === dancer.id);
          return (
            <DancerRow
              key={dancer.id}
              dancer={dancer}
              place={index + 1}
              detail={ownGiftsLine(ctx, ownGifts(snapshot.config, dancer.id))}
              share={shareOf(row?.total ?? 0, best)}
              class={best > 0 && row?.total === best ? 'lead' : ''}
            >
              <output title={row && pointsLine(row)}>{num(row?.total)}</output>
              <Button
                class="quiet only-icon"
                action="adjust"
                title={tr('Thưởng / phạt điểm')}
                onClick={() => openAdjustDialog(ctx, dancer.id)}
              >
                ±
              </Button>
            </DancerRow>
          );
        })}
      </ol>
      <Standings
        title={tr('Đội (theo widget Sticker)')}
        rows={teams.map((team) => ({ ...team, points: team.score }))}
      />
    </>
  );
}

/**
 * Shows one gift and counts the rest: three ids give the first one's icon and name, then +2. A
 * gift without a known name is shown as # and its id.
 */
function ownGiftsLine(ctx: LivePageContext, [first, ...others]: readonly string[]): ComponentChildren {
  if (first === undefined) return <span class="cut">{tr('Chưa có quà riêng')}</span>;
  const name = ctx.giftInfo(first)?.name;
  return (
    <>
      <GiftIcon class="small" src={ctx.iconUrl(first)} name={name} />
      <span class="cut">{name ?? `#${first}`}</span>
      {others.length > 0 && ` +${others.length}`}
    </>
  );
}

/**
 * Here the board decides who is listed and in which order, so the places follow the scores, unlike
 * in DancerScores.
 */
function TopAnchors({ ctx, snapshot: { duel, adjustments }, board }: BoardProps) {
  const best = board[0]?.total ?? 0;
  return (
    <>
      {board.length === 0 && <Empty icon={<Icon name="cup" />}>{tr('Chưa có điểm.')}</Empty>}
      <ol class="dancer-rows">
        {board.map((row, index) => {
          // Looks among the Dancers first, then among the contestants. When neither has the id,
          // the row gets a bare name and the 'unknown' picture, so its points stay in sight.
          const person = ctx.dancerById(row.dancerId) ?? ctx.contestantById(row.dancerId);
          return (
            <DancerRow
              key={row.dancerId}
              dancer={person ?? { name: ctx.dancerName(row.dancerId) }}
              picture={person ? 'sm' : 'unknown'}
              place={index + 1}
              detail={<span class="points-line">{pointsLine(row)}</span>}
              share={shareOf(row.total, best)}
              class={best > 0 && row.total === best ? 'lead' : ''}
            >
              <output>{num(row.total)}</output>
            </DancerRow>
          );
        })}
      </ol>
      <Standings title={tr('Điểm Duel')} rows={duel?.points ?? []} />
      {adjustments.length > 0 && (
        <>
          <h3>{tr('Thưởng / phạt gần đây')}</h3>
          <ol class="adjustments">
            {adjustments.map(({ id, at, dancerId, points, reason }) => (
              <li
                key={id}
              >{`${clock(at)} · ${ctx.dancerName(dancerId)} ${points > 0 ? '+' : ''}${num(points)} · ${reasonText(reason)}`}</li>
            ))}
          </ol>
        </>
      )}
    </>
  );
}

/**
 * Serves both the teams and the Duel. It keeps the order it is given and shows a bullet instead of
 * a place; the first row sets the length of a full bar.
 */
function Standings({
  title,
  rows,
}: {
  title: string;
  rows: readonly { id: string; name: string; color: string; points: number }[];
}) {
  // Returns before the heading, so a list without rows leaves no lone title behind.
  if (rows.length === 0) return null;
  return (
    <>
      <h3>{title}</h3>
      <ol class="dancer-rows">
        {rows.map(({ id, name, color, points }) => (
          <DancerRow
            key={id}
            dancer={{ name, color }}
            picture="none"
            place="•"
            share={shareOf(points, rows[0]?.points ?? 0)}
          >
            <output>{num(points)}</output>
          </DancerRow>
        ))}
      </ol>
    </>
  );
}

/**
 * The first viewer is marked as leading and measures the other bars, so the list has to arrive
 * with the most diamonds first. A viewer is named by nickname, then uniqueId, then userId; the ||
 * lets an empty nickname fall through as well.
 */
function Viewers({ snapshot: { viewers, extras } }: Pick<BoardProps, 'snapshot'>) {
  const { likes, comments, follows, shares } = extras.interactions;
  const counts = [
    [tr('Lượt thích'), likes],
    [tr('Bình luận'), comments],
    [tr('Theo dõi mới'), follows],
    [tr('Shares'), shares],
  ] as const;
  return (
    <>
      <dl class="interactions">
        {counts.map(([label, count]) => (
          <div key={label}>
            <dt>{label}</dt>
            <dd>{num(count)}</dd>
          </div>
        ))}
      </dl>
      {viewers.length === 0 && <Empty icon="👥">{tr('Chưa có người tặng quà.')}</Empty>}
      <ol class="dancer-rows">
        {viewers.map(({ userId, uniqueId, nickname, diamonds }, index) => (
          <DancerRow
            key={userId}
            dancer={{ name: nickname || uniqueId || userId }}
            picture="none"
            place={index + 1}
            detail={uniqueId && <span class="cut">@{uniqueId}</span>}
            share={shareOf(diamonds, viewers[0]?.diamonds ?? 0)}
            class={index === 0 ? 'lead' : ''}
          >
            <output>
              {num(diamonds)} <i class="gem">💎</i>
            </output>
          </DancerRow>
        ))}
      </ol>
    </>
  );
}

/**
 * Only the constant reason is a text to translate. Any other one is shown as it was written, since
 * it has no entry among the texts.
 */
function reasonText(reason: string): string {
  return reason === PLAIN_ADJUSTMENT ? tr(reason) : reason;
}

function pointsLine({ giftPoints, adjustPoints }: ScoreboardRow): string {
  return tr('Quà {0} · điều chỉnh {1}', [num(giftPoints), num(adjustPoints)]);
}

/**
 * The guard keeps a board of zeros from dividing by zero, and a negative best from turning the
 * bars round: -20 over -10 would give 2, a longer bar for the lower score.
 */
function shareOf(points: number, best: number): number {
  return best > 0 ? points / best : 0;
}
