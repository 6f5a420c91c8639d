/*
 * Shows the sessions of a chosen period, with the backup card and a line about the company server
 * below them. The filter, the rows and the pending load live in the closure of `createReportsPage`
 * and not in component state, so a change shows only after `ctx.redraw()`. The filter controls and
 * the reload button go through `load`, which merges the change into the filter, asks for rows and
 * drops an answer that a newer load has overtaken. `reset` empties the rows and disowns a pending
 * load, but keeps the filter.
 */
import { useEffect, useMemo, useState } from 'preact/hooks';
import type { SessionSummaryRow } from '../../../../common/live/live.ts';
import { tr } from '../../../../common/texts/i18n.ts';
import { Button, Select, Toggle } from '../../kit/control-views.tsx';
import type { LivePage, LivePageContext } from '../context.ts';
import { PageFrame } from '../parts/page-frame.tsx';
import { createBackupCard } from './backup-card.tsx';
import { serverText } from './report-texts.ts';
import { SessionList } from './session-list.tsx';

interface Filter {
  rooms: 'this' | 'all';
  days: number;
  includeSimulated: boolean;
}

/** The sessions in this PC's ledger, and its backups. Nothing here comes from the snapshot: it is asked for when shown. */
export function createReportsPage(ctx: LivePageContext): LivePage {
  // Made once for the page: made inside `Reports` it would be a new component type at each render,
  // and be mounted afresh each time.
  const BackupCard = createBackupCard(ctx);
  let filter: Filter = { rooms: 'this', days: 60, includeSimulated: false };
  let rows: readonly SessionSummaryRow[] | null = null;
  /** The load whose answer is waited for. An earlier one is for another filter, or another room. */
  let loading: unknown = null;

  async function load(changes: Partial<Filter> = {}): Promise<void> {
    filter = { ...filter, ...changes };
    // `period` is what remains, the days and the simulated flag. The room goes as an argument of
    // its own, with null for all rooms.
    const { rooms, ...period } = filter;
    const asked = ctx.act(() => ctx.live.reports(rooms === 'all' ? null : ctx.getRoomId(), period));
    loading = asked;
    ctx.redraw();
    const answer = await asked;
    // The promise itself marks the load. If days and then the toggle are changed, the first answer
    // finds the second promise here and is dropped, whichever arrives first. After `reset` it
    // finds null.
    if (loading !== asked) return;
    loading = null;
    // A load that failed has no answer, and the rows from before stay.
    rows = answer ?? rows;
    ctx.redraw();
  }

  function Reports() {
    useEffect(() => void load(), []);
    // A year of sessions is not gone through again for every gift.
    const list = useMemo(() => <SessionList ctx={ctx} rows={rows} />, [rows]);
    return (
      <PageFrame
        class={loading ? 'reports loading' : 'reports'}
        icon="📊"
        title={tr('Thống kê dữ liệu')}
        tools={
          <Button action="reload" onClick={() => void load()}>
            <span aria-hidden="true">↻</span> {tr('Làm mới')}
          </Button>
        }
      >
        <div class="line">
          <Select
            field="rooms"
            aria-label={tr('Phòng')}
            options={[
              ['this', tr('Phòng này')],
              ['all', tr('Tất cả phòng trên PC')],
            ]}
            value={filter.rooms}
            onChange={(rooms) => load({ rooms })}
          />
          <Select
            field="days"
            aria-label={tr('Period')}
            options={[
              [7, tr('7 ngày')],
              [30, tr('30 ngày')],
              [60, tr('60 ngày')],
              [365, tr('1 năm')],
            ]}
            value={filter.days}
            onChange={(days) => load({ days })}
          />
          <Toggle
            field="includeSimulated"
            value={filter.includeSimulated}
            onChange={(includeSimulated) => load({ includeSimulated })}
          >
            {tr('Gồm phiên thử')}
          </Toggle>
        </div>
        {list}
        <BackupCard />
        <ServerLine ctx={ctx} />
      </PageFrame>
    );
  }

  return {
    render: () => <Reports />,
    reset() {
      rows = null;
      loading = null;
    },
  };
}

/** Asked at every showing: the PC may have been connected since the last. */
function ServerLine({ ctx }: { ctx: LivePageContext }) {
  const [text, setText] = useState('');
  // A config that can't be read leaves the line empty.
  useEffect(
    () =>
      void ctx
        .getConfig()
        .then(serverText, () => '')
        .then(setText),
    [],
  );
  return (
    <p class="hint" data-role="server">
      {text}
    </p>
  );
}
