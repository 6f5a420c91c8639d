/*
 * Draws the log of received gifts with its filters, and lets the MC credit a gift to Dancers or
 * split the waiting ones evenly. The snapshot's recent gifts are filtered, then pass through
 * useHeldRows, which may keep older rows in place under her hand, and useEdgeRows, which needs the
 * first hook's log and isHeld, before each becomes a GiftRow. A choice in a row travels back
 * through one shared assign callback to the live service and, once that has succeeded, into the
 * held rows. Rows redraw only when their drawnFrom list differs, so whatever a row shows has to be
 * represented there.
 */
import { Component } from 'preact';
import { useCallback, useState } from 'preact/hooks';
import type { LedgerGift } from '../../../../common/live/ledger-records.ts';
import { tr } from '../../../../common/texts/i18n.ts';
import { Button, Input, Select, Toggle } from '../../kit/control-views.tsx';
import { confirmDialog } from '../../kit/dialog.ts';
import { joined } from '../../kit/elements.ts';
import { clock, num } from '../../kit/format.ts';
import { PersonName } from '../../kit/person-name.tsx';
import { Empty, GiftIcon, Icon, ownColor } from '../../kit/views.tsx';
import { isSameList } from '../../kit/watch.ts';
import type { LivePageContext } from '../context.ts';
import type { SessionSnapshot } from '../live-feed.ts';
import { type EdgePlace, useEdgeRows } from './edge-rows.ts';
import {
  allocationHint,
  assigned,
  creditedTo,
  filterGifts,
  type GiftFilter,
  giftNameOf,
  hasPerformers,
  performersLabel,
} from './gift-rules.ts';
import type { Hand } from './hand.ts';
import { useHeldRows } from './held-rows.ts';
import { type Assign, openPerformersDialog } from './performers-dialog.tsx';

/** The latest gifts, and whom each counts for. */
export function GiftLog({
  ctx,
  hand,
  chosen,
  setFilter,
}: {
  ctx: LivePageContext;
  hand: Hand;
  chosen: GiftFilter;
  setFilter(filter: GiftFilter): void;
}) {
  const snapshot = ctx.snap();
  // Without a session nothing of the snapshot's gifts is listed: recent becomes empty and pending
  // 0, while snapshot.config is still read.
  const live = snapshot.session ? snapshot : null;
  // A chosen Dancer who can't be found any more would match no option of the select and hide the
  // gifts of all others, so the filter falls back to every Dancer and keeps its kind and text. The
  // parent's state stays as it is until the next setFilter, which spreads this corrected filter.
  const filter = ctx.dancerById(chosen.dancerId) ? chosen : { ...chosen, dancerId: '' };
  const recent = live?.recent ?? [];
  // The source is text because the filter object may be new at each render, and equal contents
  // must compare equal. Another session or a change in any filter field therefore lets go of the
  // held rows. splitAt stays null while splitting at the end of a round is off, or the round
  // hasn't ended.
  const { log, isHeld, rows, isBehind, showNewest, amend } = useHeldRows(hand, {
    listed: filterGifts(ctx, recent, filter),
    recent,
    source: JSON.stringify([live?.session.id, filter]),
    splitAt: (live?.config.splitOnEnd && live.round?.endedAt) || null,
  });
  // Among gifts that all wait, none has to be kept in sight.
  const { placeOf, give, onFocusIn } = useEdgeRows(hand, { log, isHeld, rows: filter.kind === 'pending' ? [] : rows });
  // Not part of drawnFrom, so a row that skipped its redraw may call an older copy. Its amend
  // still reaches the current rows, since it writes to an object that useHeldRows keeps in a ref.
  const assign = useCallback<Assign>(
    (gift, dancerIds) => {
      give(gift);
      return ctx.run(async (roomId) => {
        // No Dancers at all is sent as null, not as an empty list; assigned() mirrors this with a
        // null allocation, so the gift waits again.
        await ctx.live.assign(roomId, gift.id, dancerIds.length > 0 ? dancerIds : null);
        // Runs only after the service has accepted; a rejection above skips it. useHeldRows
        // prefers the snapshot's own record, so this copy shows only for a held gift that the
        // snapshot has dropped.
        amend(assigned(gift, dancerIds));
      });
    },
    [ctx],
  );
  // Taken from the session's totals, not from the rows, so it doesn't change with the filter and
  // may exceed what is listed.
  const pending = live?.received.pendingRecords ?? 0;

  return (
    <section class="st-card gift-log">
      <header>
        <h2>
          {tr('Tổng phiếu {0}', [num(live?.received.points)])}
          {pending > 0 && (
            <>
              {' '}
              · <b class="asks">{tr('chờ gán {0}', [num(pending)])}</b>
            </>
          )}
        </h2>
        <Splitting ctx={ctx} pending={pending} showNewest={showNewest} />
        <div class="filters">
          <Select<GiftFilter['kind']>
            field="gift-kind"
            aria-label={tr('Loại quà')}
            options={[
              ['all', tr('Tất cả')],
              ['pending', tr('Chưa gán')],
              ['group', tr('Quà đặc biệt')],
            ]}
            value={filter.kind}
            onChange={(kind) => setFilter({ ...filter, kind })}
          />
          <Select
            ofPeople
            field="gift-dancer"
            aria-label={tr('Chủ phòng')}
            options={[['', tr('Tất cả chủ phòng')], ...ctx.dancers().map(({ id, name }) => [id, name] as const)]}
            value={filter.dancerId}
            onChange={(dancerId) => setFilter({ ...filter, dancerId })}
          />
          <Input
            type="search"
            field="gift-text"
            placeholder={tr('Tìm người dùng hoặc quà')}
            value={filter.text}
            onInput={(text) => setFilter({ ...filter, text })}
          />
        </div>
      </header>
      <div class="gift-rows" ref={log} onFocusIn={onFocusIn}>
        <table>
          <thead>
            <tr>
              <th>{tr('Giờ')}</th>
              <th>{tr('Người dùng')}</th>
              <th>{tr('Quà')}</th>
              <th>{tr('Kim cương')}</th>
              <th>{tr('Chủ phòng')}</th>
            </tr>
          </thead>
          <tbody>
            {rows.map((gift) => {
              const { edge, isGiven } = placeOf(gift);
              const idol = live && idolName(live, gift.toUserId);
              // Add here whatever a row newly depends on, or it goes stale on screen. The Dancers
              // stand for names and colours, gameplayGifts decides between dialog button and list,
              // and the icon's entries are spread so that they are compared rather than their
              // container.
              const drawnFrom = [
                gift,
                idol,
                edge,
                isGiven,
                ctx.dancers(),
                snapshot.config.gameplayGifts,
                ctx.giftInfo(gift.giftId)?.name,
                ...ctx.iconUrl(gift.giftId),
              ];
              // Keyed by gift, so a row keeps its element and its Recipient state when newer gifts
              // push it down.
              return (
                <GiftRow
                  key={gift.id}
                  ctx={ctx}
                  gift={gift}
                  idol={idol}
                  edge={edge}
                  isGiven={isGiven}
                  assign={assign}
                  drawnFrom={drawnFrom}
                />
              );
            })}
          </tbody>
        </table>
        {rows.length === 0 && (
          <Empty icon={<Icon name="gift" />}>
            {live ? tr('Không có quà khớp bộ lọc.') : tr('Chưa nhận quà nào trong phiên này.')}
          </Empty>
        )}
      </div>
      <footer class="hint">
        <span>{tr('Hiện {0} quà gần nhất', [rows.length])}</span>
        {isBehind && (
          <Button class="primary" action="gifts-newest" onClick={showNewest}>
            ↑ {tr('Có quà mới')}
          </Button>
        )}
        <span>{tr('Mới nhất ở trên · bấm ô Chủ phòng để đổi người nhận')}</span>
      </footer>
    </section>
  );
}

/**
 * Offers the even split in two ways, as a setting for the end of a round and as a button that acts
 * at once. The pending count comes from GiftLog, so heading, question and button agree.
 */
function Splitting({ ctx, pending, showNewest }: { ctx: LivePageContext; pending: number; showNewest(): void }) {
  const setOnEnd = (splitOnEnd: boolean) =>
    ctx.change(
      { splitOnEnd },
      splitOnEnd
        ? tr('Hết giờ vòng sẽ chia đều quà chưa gán cho Dancer trên sân.')
        : tr('Đã tắt chia đều khi hết giờ vòng.'),
    );
  // The question names all that wait in the session, but the answer counts what was really split:
  // with 5 waiting, 3 of them in the running round, it asks about 5 and may report 3.
  const splitNow = async () => {
    const message = tr(
      'Các quà chưa gán của vòng đang chạy (không có vòng nào đang chạy thì cả phiên) sẽ được chia đều cho các Dancer đang trên sân. Hiện có {0} quà chờ gán trong phiên. Quà đặc biệt kiểu MC chọn người diễn vẫn chờ MC. Vẫn sửa lại từng quà được sau đó.',
      [num(pending)],
    );
    if (!(await confirmDialog(tr('Chia đều quà chưa gán?'), message, tr('Chia đều')))) return;
    // The members are asked for only after the confirmation, not when the button was pressed.
    const isDone = await ctx.run(
      (roomId) => ctx.live.splitPending(roomId, ctx.members()),
      ({ split }) =>
        split > 0 ? tr('Đã chia đều {0} quà chưa gán.', [num(split)]) : tr('Không còn quà chưa gán nào để chia.'),
    );
    // Those that have left the snapshot would still ask.
    if (isDone) showNewest();
  };
  return (
    <>
      <Toggle
        field="splitOnEnd"
        title={tr(
          'Khi vòng kết thúc (hết giờ hoặc MC bấm Kết thúc vòng), quà chưa gán trong vòng được chia đều cho các Dancer đang trên sân. Quà đặc biệt kiểu MC chọn người diễn vẫn chờ MC.',
        )}
        value={ctx.snap().config.splitOnEnd}
        onChange={setOnEnd}
      >
        {tr('Hết giờ vòng: chia đều quà chưa gán')}
      </Toggle>
      <Button action="split-pending" disabled={pending === 0} onClick={splitNow}>
        {tr('Chia đều quà chưa gán')}
      </Button>
    </>
  );
}

/** The guest whom a gift was sent to, by her name in this live or the one she was paired under. */
function idolName({ receivers, config }: SessionSnapshot, memberId: string | null): string | null {
  if (memberId === null) return null;
  // Uses || so that an empty nickname falls through as well: member 77, nameless in both places,
  // is shown as #77.
  return (
    receivers.find((idol) => idol.memberId === memberId)?.nickname ||
    config.receivers[memberId]?.nickname ||
    `#${memberId}`
  );
}

interface GiftRowProps extends EdgePlace {
  ctx: LivePageContext;
  gift: LedgerGift;
  idol: string | null;
  assign: Assign;
  /** It is drawn again only when one of these is another. */
  drawnFrom: readonly unknown[];
}

/**
 * A class because function components have no shouldComponentUpdate.
 */
class GiftRow extends Component<GiftRowProps> {
  override shouldComponentUpdate({ drawnFrom }: GiftRowProps): boolean {
    // A skipped row also keeps its old handlers, with the ctx and gift of its last drawing.
    return !isSameList(this.props.drawnFrom, drawnFrom);
  }

  override render({ ctx, gift, idol, edge, isGiven, assign }: GiftRowProps) {
    const { giftId, uniqueId, units, allocation } = gift;
    // Null when neither the gift list nor the gift itself has a name; the cell then shows a
    // general word without a tooltip, and the id tells it apart.
    const name = giftNameOf(ctx, gift);
    // Only a missing allocation waits. One without parts is a decision that the gift counts for
    // nobody, as performersLabel words it.
    return (
      <tr
        class={joined(allocation ? '' : 'waits', edge ? 'kept' : '', isGiven ? 'given' : '')}
        style={edge}
        data-gift={gift.id}
      >
        <td>{clock(gift.at)}</td>
        <td>
          <div class="sender">
            <PersonName name={gift.nickname || uniqueId || gift.userId} title={uniqueId ? `@${uniqueId}` : undefined} />
            {idol && (
              <small class="cut" title={tr('Idol nhận quà')}>
                → {idol}
              </small>
            )}
          </div>
        </td>
        <td>
          <div class="what">
            <GiftIcon class="small" src={ctx.iconUrl(giftId)} name={name} />
            <span class="cut" title={name ?? undefined}>
              {name ?? tr('Quà')}
            </span>
            <b>×{num(units)}</b>
            <small>#{giftId}</small>
          </div>
        </td>
        <td>
          {num(units * gift.diamondsEach)} <i class="gem">💎</i>
        </td>
        <td>
          {hasPerformers(ctx, gift) ? (
            <Button
              class={allocation ? 'who' : 'who asks'}
              action="performers"
              title={tr('Chọn Dancer nhận quà này (chia đều)')}
              onClick={() => openPerformersDialog(ctx, gift, assign)}
            >
              {creditedTo(gift).length > 0 ? (
                <PersonName name={performersLabel(ctx, gift)} />
              ) : (
                <span>{performersLabel(ctx, gift)}</span>
              )}
            </Button>
          ) : (
            <Recipient ctx={ctx} gift={gift} assign={assign} />
          )}
        </td>
      </tr>
    );
  }
}

/**
 * Serves ordinary gifts with at most one Dancer; hasPerformers sends the others to the dialog.
 * Choosing the empty entry assigns an empty list, which puts the gift back among the waiting.
 */
function Recipient({ ctx, gift, assign }: Pick<GiftRowProps, 'ctx' | 'gift' | 'assign'>) {
  // Most gifts pass untouched, and the entries of a list cost more than all the rest of its row.
  const [isNear, setNear] = useState(false);
  const [dancerId = ''] = creditedTo(gift);
  // Until pointer or focus arrives, the one current entry suffices to show the value. Afterwards
  // the Set drops the repeated id, yet keeps a credited Dancer who is no longer listed: with an
  // and my listed, a gift of an gives '', an, my, and a gift of mai gives '', an, my, mai.
  const ids = isNear ? new Set(['', ...ctx.dancers().map(({ id }) => id), dancerId]) : [dancerId];
  const dancer = ctx.dancerById(dancerId);
  return (
    <Select
      ofPeople
      class={gift.allocation ? 'who' : 'who asks'}
      style={dancer ? ownColor(dancer.color) : undefined}
      field="recipient"
      title={allocationHint(gift)}
      options={[...ids].map((id) => [id, id ? ctx.dancerName(id) : tr('— Chờ gán —')])}
      value={dancerId}
      onPointerOver={() => setNear(true)}
      onFocus={() => setNear(true)}
      onChange={(id) => assign(gift, id ? [id] : [])}
    />
  );
}
