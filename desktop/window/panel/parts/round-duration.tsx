import { tr } from '../../../../common/texts/i18n.ts';
import { Select } from '../../kit/control-views.tsx';
import type { LivePageContext } from '../context.ts';
import { storedChoice } from '../stored-choices.ts';

const DURATIONS_SEC = [0, 60, 120, 180, 300, 600, 900, 1800];

/** The length of the next plain round in seconds; 0 = no limit. */
export const roundDuration = storedChoice('live-round-duration', DURATIONS_SEC, 0);

export function RoundDuration({ ctx }: { ctx: Pick<LivePageContext, 'redraw'> }) {
  return (
    <Select
      field="round-duration"
      aria-label={tr('RT (thời lượng vòng mặc định)')}
      options={DURATIONS_SEC.map((sec) => [sec, sec === 0 ? tr('Không giới hạn') : tr('{0} phút', [sec / 60])])}
      value={roundDuration.get()}
      onChange={(sec) => {
        roundDuration.set(sec);
        ctx.redraw();
      }}
    />
  );
}
