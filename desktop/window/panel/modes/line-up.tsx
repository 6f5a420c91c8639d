/*
 * Draws the card that shows which Dancers take part in a mode, either as an order the MC can edit
 * or as a plain list of those present. Both go through `AnchorCard`, which also decides what to
 * say when the list is empty. The line-up keeps no state: every button builds a complete new list
 * of ids and passes it to `onChange`, and the next `value` brings the result back.
 */
import type { ComponentChildren } from 'preact';
import { ownGifts } from '../../../../common/live/live-config.ts';
import { DANCER_LIMITS } from '../../../../common/room/dancers.ts';
import type { Dancer } from '../../../../common/room/room.ts';
import { tr } from '../../../../common/texts/i18n.ts';
import { Button, Select } from '../../kit/control-views.tsx';
import { Badge, Card, Empty, GiftIcon } from '../../kit/views.tsx';
import type { LivePageContext } from '../context.ts';
import { DancerRow } from '../parts/dancer-row.tsx';
import { giftName } from '../parts/gifts.ts';
import { moveTo } from '../parts/preset-names.ts';

/** The order in which the Dancers take the stage. */
export function LineUp({
  ctx,
  value,
  disabled,
  onChange,
  placeName,
  leading = 1,
  empty,
  note,
}: {
  ctx: LivePageContext;
  value: readonly string[];
  disabled: boolean;
  /**
   * Gets the whole new order, not a single step, and the array in `value` is left untouched.
   */
  onChange(order: string[]): void;
  /** Places count from 1, without who is on break: she has none. */
  placeName(place: number): string;
  /** How many of them begin. */
  leading?: number;
  empty: string;
  note: string;
}) {
  // Ids for which there is no Dancer drop out here, so they get no row.
  const dancers = value.flatMap((id) => ctx.dancerById(id) ?? []);
  // Taken from the Dancers found and not from `value`, so that a row's index is also its index
  // here. With `value` as gone, an, my, the first row is an, and taking out index 0 of `value`
  // would remove the wrong id. The first edit also writes the list back without the unknown ids.
  const order = dancers.map(({ id }) => id);
  const present = dancers.filter(({ hidden }) => !hidden);
  const placeBadge = (dancer: Dancer) => {
    // Someone hidden is not in `present`, so `indexOf` gives -1 and the place becomes 0, which
    // shows no badge. With an, a hidden my, and vy, the badge of vy says place 2 although her row
    // is the third.
    const place = present.indexOf(dancer) + 1;
    return place > 0 && <Badge tone={place <= leading ? 'on' : ''}>{placeName(place)}</Badge>;
  };
  // Compared with `order`, so an id that found no Dancer does not count as taken. The select below
  // disappears once nobody is left to add.
  const others = ctx.dancers().filter(({ id }) => !order.includes(id));
  // Adding all keeps the present order and appends the members who are missing; the set drops the
  // second mention of anyone already there. With no members at all `every` is true, and the button
  // is disabled.
  const actions = (
    <>
      <Button
        action="add-all"
        disabled={disabled || ctx.members().every((id) => order.includes(id))}
        onClick={() => onChange([...new Set([...order, ...ctx.members()])])}
      >
        {tr('Thêm tất cả')}
      </Button>
      <Button class="danger" action="clear-all" disabled={disabled} onClick={() => onChange([])}>
        {tr('Xóa tất cả')}
      </Button>
    </>
  );
  // Props for one arrow button. Above the first row and below the last there is no neighbour,
  // which disables the button. The neighbour comes from the full order, so a move may pass someone
  // on break and leave the numbered places as they were.
  const move = (id: string, at: number, step: -1 | 1) => {
    const neighbour = order[at + step];
    return {
      class: 'quiet only-icon',
      disabled: disabled || !neighbour,
      // The last argument is true for a move down, and the check for a neighbour also narrows its
      // type for `moveTo`.
      onClick: () => neighbour && onChange(moveTo(order, id, neighbour, step > 0)),
    };
  };
  return (
    <AnchorCard
      ctx={ctx}
      dancers={dancers}
      actions={actions}
      empty={empty}
      note={note}
      controls={(dancer, at) => (
        <>
          {placeBadge(dancer)}
          <div class="row-tools">
            <Button action="up" title={tr('Lên trước')} {...move(dancer.id, at, -1)}>
              ▲
            </Button>
            <Button action="down" title={tr('Xuống sau')} {...move(dancer.id, at, 1)}>
              ▼
            </Button>
            <Button
              class="danger quiet only-icon"
              action="take-out"
              title={tr('Bỏ khỏi danh sách')}
              disabled={disabled}
              onClick={() => onChange(order.toSpliced(at, 1))}
            >
              ✕
            </Button>
          </div>
        </>
      )}
    >
      {others.length > 0 && (
        <Select
          field="add-anchor"
          aria-label={tr('+ Thêm anchor…')}
          disabled={disabled}
          options={[['', tr('+ Thêm anchor…')], ...others.map(({ id, name }) => [id, name] as const)]}
          value=""
          onChange={(id) => id && onChange([...order, id])}
        />
      )}
    </AnchorCard>
  );
}

/** Who takes part in a mode that has no order of its own. */
export function Cast({ ctx, note }: { ctx: LivePageContext; note: string }) {
  // Without `controls` and `actions` the same card is read-only: rows, the note and the way to the
  // gifts.
  return <AnchorCard ctx={ctx} dancers={ctx.present()} note={note} />;
}

/**
 * An empty list has two meanings: there are members to choose from, which shows the caller's
 * `empty` text, or the room has none, which shows the way to the Dancers' page instead.
 */
function AnchorCard({
  ctx,
  dancers,
  actions,
  controls,
  empty,
  note,
  children,
}: {
  ctx: LivePageContext;
  dancers: readonly Dancer[];
  actions?: ComponentChildren;
  /**
   * `at` is the index of the row from 0, while the place drawn in the row is one higher.
   */
  controls?(dancer: Dancer, at: number): ComponentChildren;
  /** Said while she could choose some. */
  empty?: string;
  note: string;
  children?: ComponentChildren;
}) {
  // Counts all rows, those on break included, against the most Dancers a room may have.
  const title = `${tr('Cấu hình anchor')} ${dancers.length}/${DANCER_LIMITS.dancers}`;
  return (
    <Card class="line-up" title={title} actions={actions}>
      {dancers.length === 0 ? (
        ctx.members().length > 0 ? (
          <Empty icon="👤">{empty}</Empty>
        ) : (
          <NoDancers ctx={ctx} />
        )
      ) : (
        <ol class="dancer-rows">
          {dancers.map((dancer, at) => (
            <DancerRow key={dancer.id} dancer={dancer} place={at + 1} detail={<StickerGift ctx={ctx} id={dancer.id} />}>
              {controls?.(dancer, at)}
            </DancerRow>
          ))}
        </ol>
      )}
      {children}
      <p class="hint">{note}</p>
      <Button action="own-gifts" onClick={() => ctx.show('anchors')}>
        {tr('Quà riêng →')}
      </Button>
    </Card>
  );
}

function NoDancers({ ctx }: { ctx: LivePageContext }) {
  return (
    <>
      <Empty icon="👤">{tr('Phòng chưa có Dancer đang hoạt động. Thêm hoặc hiện Dancer ở Bảng Dancer.')}</Empty>
      <Button class="primary" action="add-dancers" onClick={() => ctx.show('dancers')}>
        {`${tr('Bảng Dancer')} →`}
      </Button>
    </>
  );
}

function StickerGift({ ctx, id }: { ctx: LivePageContext; id: string }) {
  // Only the first of her own gifts is shown; without one the row carries a warning instead.
  const [giftId] = ownGifts(ctx.snap().config, id);
  if (!giftId) return <Badge tone="warn">{tr('Chưa có quà riêng')}</Badge>;
  return (
    <>
      <GiftIcon class="small" src={ctx.iconUrl(giftId)} name={ctx.giftInfo(giftId)?.name} />
      <span class="cut">{giftName(ctx, giftId)}</span>
    </>
  );
}
