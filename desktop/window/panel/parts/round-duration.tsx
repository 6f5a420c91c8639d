/*
 * Picks the default length of a round from the stored choices.
 */
import { tr } from '../../../../common/texts/i18n.ts';
import { Select } from '../../kit/control-views.tsx';
import type { LivePageContext } from '../context.ts';
import { roundDuration, roundDurationOptions } from '../stored-choices.ts';

export function RoundDuration({ ctx }: { ctx: Pick<LivePageContext, 'redraw'> }) {
  return (
    <Select
      field="round-duration"
      aria-label={tr('RT (thời lượng vòng mặc định)')}
      options={roundDurationOptions()}
      value={roundDuration.get()}
      onChange={(sec) => {
        roundDuration.set(sec);
        // The choice is kept outside the component's state, so setting it draws nothing by itself.
        ctx.redraw();
      }}
    />
  );
}
