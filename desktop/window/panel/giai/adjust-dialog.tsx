/*
 * Asks for a contestant, a number of points and a reason, and sends them to the live side as one
 * adjustment. The list is worked out once from the view passed in, the dialog then keeps its own
 * state, and a request follows only if it closes with a value.
 */
import { useState } from 'preact/hooks';
import type { GiaiView } from '../../../../common/live/giai.ts';
import { tr } from '../../../../common/texts/i18n.ts';
import { Button, Field, Input, Select } from '../../kit/control-views.tsx';
import { wholeOf } from '../../kit/controls.ts';
import { Dialog } from '../../kit/dialog-view.tsx';
import type { LivePageContext } from '../context.ts';
import { contestantLabel } from './vocabulary.ts';

/** Gives points to a contestant who has performed in this stage, or takes them. Its list holds still under the gifts. */
export async function adjustDialog(ctx: LivePageContext, { ranking }: GiaiView, preselected?: string): Promise<void> {
  // A contestant without a counted turn is still offered while `now` is set. With 0 turns and no
  // `now`, they are left out.
  const offered = ranking.filter(({ turns, now }) => turns > 0 || now);
  // The preselected contestant may be missing from the list, or none may be given; the first in
  // the ranking then takes the place.
  const first = offered.find(({ id }) => id === preselected) ?? offered[0];
  if (!first) return ctx.toast('Chưa có thí sinh nào thi ở chặng này.', true);
  const options = offered.map((contestant) => [contestant.id, contestantLabel(contestant)] as const);

  const adjustment = await ctx.dialog<{ cid: string; points: number; reason: string }>((close) => {
    const [cid, setCid] = useState(first.id);
    const [typed, setTyped] = useState('');
    const [reason, setReason] = useState('');
    const points = wholeOf(typed);
    // Zero points, or text that yields zero, leave the dialog open with a message. A negative
    // number passes and takes points away.
    const save = () => (points ? close({ cid, points, reason }) : ctx.toast('Nhập số điểm khác 0.', true));
    const footer = (
      <>
        <Button onClick={() => close()}>{tr('Hủy')}</Button>
        <Button type="submit" class="primary" action="giai-adjust-save" onClick={save}>
          {tr('Lưu')}
        </Button>
      </>
    );
    return (
      <Dialog title={tr('Cộng hoặc trừ điểm')} footer={footer}>
        <Field label={tr('Thí sinh')}>
          <Select field="giai-contestant" options={options} value={cid} onChange={setCid} />
        </Field>
        <Field label={tr('Điểm')}>
          <Input
            field="giai-points"
            type="number"
            step={1}
            autofocus
            placeholder={tr('Ví dụ 500 hoặc -200')}
            value={typed}
            onInput={setTyped}
          />
        </Field>
        <Field label={tr('Lý do')}>
          <Input
            field="giai-reason"
            maxLength={200}
            placeholder={tr('Lý do (ghi vào nhật ký)')}
            value={reason}
            onInput={setReason}
          />
        </Field>
        <p class="hint">{tr('Điểm cộng vào lượt gần nhất của thí sinh ở chặng này.')}</p>
      </Dialog>
    );
  });
  // Cancelling closes the dialog without a value, and nothing is sent.
  if (adjustment) await ctx.run((roomId) => ctx.live.giai(roomId, 'adjust', adjustment));
}
