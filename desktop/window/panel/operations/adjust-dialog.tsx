/*
 * Shows a dialog that adds points to a Dancer or takes them away, with an optional reason. Both
 * buttons go through one function, which checks the amount, sends it signed through the page
 * context and closes the dialog only when that has succeeded. The Dancer can still be changed
 * after opening. A hint under the fields tells from the current snapshot which scores the change
 * will reach.
 */
import { useState } from 'preact/hooks';
import { tr } from '../../../../common/texts/i18n.ts';
import { Button, Field, Input, Select } from '../../kit/control-views.tsx';
import { wholeOf } from '../../kit/controls.ts';
import { Dialog } from '../../kit/dialog-view.tsx';
import { num } from '../../kit/format.ts';
import type { LivePageContext } from '../context.ts';
import type { Snapshot } from '../live-feed.ts';

/** A bonus or a penalty for a Dancer. */
export function openAdjustDialog(ctx: LivePageContext, dancerId: string): Promise<unknown> {
  return ctx.dialog((close) => <Adjust ctx={ctx} first={dancerId} close={close} />);
}

function Adjust({ ctx, first, close }: { ctx: LivePageContext; first: string; close(): void }) {
  const [dancerId, setDancerId] = useState(first);
  const [amount, setAmount] = useState('');
  const [reason, setReason] = useState('');
  const [isBusy, setBusy] = useState(false);
  const adjust = async (sign: 1 | -1) => {
    const points = wholeOf(amount);
    // Written as a negation so that NaN is turned away together with zero and negatives. The
    // direction comes from the button alone: 50 with the minus button is sent as -50, while the
    // notice still says 50.
    if (!(points > 0)) return ctx.toast('Nhập số điểm lớn hơn 0.', true);
    const values = [num(points), ctx.dancerName(dancerId)];
    const notice = sign > 0 ? tr('Đã cộng {0} điểm cho {1}.', values) : tr('Đã trừ {0} điểm của {1}.', values);
    // Both buttons stay off until the answer is there, so that a second press doesn't count the
    // points twice. After a failure they come back and the entries are still in place.
    setBusy(true);
    if (await ctx.run((roomId) => ctx.live.adjust(roomId, dancerId, sign * points, reason), notice)) close();
    else setBusy(false);
  };
  const footer = (
    <>
      <Button class="danger" action="adjust-minus" disabled={isBusy} onClick={() => adjust(-1)}>
        {tr('− Trừ')}
      </Button>
      <Button type="submit" class="primary" action="adjust-plus" disabled={isBusy} onClick={() => adjust(1)}>
        {tr('+ Cộng')}
      </Button>
    </>
  );
  return (
    <Dialog title={tr('Thưởng / phạt điểm')} footer={footer}>
      <Field label={tr('Dancer')}>
        <Select
          field="adjust-dancer"
          options={ctx.dancers().map(({ id, name }) => [id, name])}
          value={dancerId}
          onChange={setDancerId}
        />
      </Field>
      <Field label={tr('Số điểm')}>
        <Input
          type="number"
          field="adjust-points"
          autofocus
          min={1}
          step={1}
          placeholder={tr('Số điểm')}
          value={amount}
          onInput={setAmount}
        />
      </Field>
      <Field label={tr('Lý do')}>
        <Input
          field="adjust-reason"
          maxLength={200}
          placeholder={tr('Lý do (không bắt buộc)')}
          value={reason}
          onInput={setReason}
        />
      </Field>
      <p class="hint">{whereItCounts(ctx.snap())}</p>
    </Dialog>
  );
}

function whereItCounts(snapshot: Snapshot): string {
  // Without a session all five are undefined, so every check below fails and the general text is
  // returned.
  const { openResult, multipk, duel, round, underWay } = snapshot.session ? snapshot : {};
  if (openResult === 'multipk' && multipk) {
    return tr('Tính vào cả phiên và kết quả PK lượt {0} đang hiện; không tính là quà nhận được.', [multipk.number]);
  }
  if (openResult === 'duel' && duel) {
    return tr('Tính vào cả phiên và kết quả Duel lượt {0} đang hiện; không tính là quà nhận được.', [duel.bout]);
  }
  // An open result has already returned above, so this text is for a free round that has ended
  // with nothing under way since.
  if (round?.mode === 'free' && round.endedAt !== null && !underWay) {
    return tr(
      'Vòng {0} đã kết thúc: chỉ tính vào cả phiên, không đổi kết quả vòng. Để sửa vòng, bấm Tiếp tục vòng {0} trước.',
      [round.number],
    );
  }
  return tr('Tính vào vòng đang chạy (nếu có) và cả phiên; không tính là quà nhận được.');
}
