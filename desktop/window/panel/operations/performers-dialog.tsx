import { useState } from 'preact/hooks';
import type { LedgerGift } from '../../../../common/live/ledger-records.ts';
import { tr } from '../../../../common/texts/i18n.ts';
import { Button, Toggle } from '../../kit/control-views.tsx';
import { Dialog } from '../../kit/dialog-view.tsx';
import { num } from '../../kit/format.ts';
import type { LivePageContext } from '../context.ts';
import { creditedTo, giftNameOf, playNameOf } from './gift-rules.ts';

/** Gives a gift to Dancers in equal parts; to none, and it waits. Answers whether that was accepted. */
export type Assign = (gift: LedgerGift, dancerIds: readonly string[]) => Promise<boolean>;

export function openPerformersDialog(ctx: LivePageContext, gift: LedgerGift, assign: Assign): Promise<unknown> {
  return ctx.dialog((close) => <Performers ctx={ctx} gift={gift} assign={assign} close={close} />);
}

function Performers({
  ctx,
  gift,
  assign,
  close,
}: {
  ctx: LivePageContext;
  gift: LedgerGift;
  assign: Assign;
  close(): void;
}) {
  const [chosen, setChosen] = useState(creditedTo(gift));
  const play = playNameOf(ctx, gift);
  const save = async (dancerIds: readonly string[]) => {
    if (await assign(gift, dancerIds)) close();
  };
  // A gift that counts for nobody would wait for the MC from then on, and its points be split among all.
  const saveChosen = () => (chosen.length === 0 && creditedTo(gift).length === 0 ? close() : save(chosen));
  // One who has left the room has a share that the MC must be able to take off.
  const ids = new Set([...ctx.dancers().map(({ id }) => id), ...creditedTo(gift)]);
  const footer = (
    <>
      <Button action="performers-none" onClick={() => save([])}>
        {tr('Chờ gán')}
      </Button>
      <Button type="submit" class="primary" action="performers-save" onClick={saveChosen}>
        {tr('Lưu')}
      </Button>
    </>
  );
  return (
    <Dialog title={play ? tr('Người diễn · {0}', [play]) : tr('Dancer nhận quà')} footer={footer}>
      <p class="hint">
        {tr('{0} ×{1} · {2} điểm, chia đều cho những Dancer được chọn.', [
          giftNameOf(ctx, gift) ?? `#${gift.giftId}`,
          num(gift.units),
          num(gift.units * gift.pointsEach),
        ])}
      </p>
      <div class="field-grid">
        {[...ids].map((id, index) => (
          <Toggle
            key={id}
            field={`performer-${id}`}
            autofocus={index === 0}
            value={chosen.includes(id)}
            onChange={(on) => setChosen(on ? [...chosen, id] : chosen.filter((other) => other !== id))}
          >
            {ctx.dancerName(id)}
          </Toggle>
        ))}
      </div>
    </Dialog>
  );
}
