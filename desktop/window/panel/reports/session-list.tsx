/*
 * Draws the totals and the table for the session rows it is given; it loads none itself.
 * `SessionList` sums over the whole list, while `SessionTable` draws a limited batch and adds more
 * on scrolling, so the totals don't depend on how far the MC has scrolled. Each row words its own
 * cells and can have its session exported to Excel.
 */
import type { SessionSummaryRow } from '../../../../common/live/live.ts';
import { liveNow } from '../../../../common/page/live-clock.ts';
import { tr } from '../../../../common/texts/i18n.ts';
import { Button } from '../../kit/control-views.tsx';
import { hms, num } from '../../kit/format.ts';
import { Badge, Card, Empty } from '../../kit/views.tsx';
import type { LivePageContext } from '../context.ts';
import { useBatches } from '../parts/batches.ts';
import { modesText, reportTime } from './report-texts.ts';

const ROWS_AT_ONCE = 60;

/** The sessions of the chosen period, and their totals. `rows` is null until the first answer. */
export function SessionList({ ctx, rows }: { ctx: LivePageContext; rows: readonly SessionSummaryRow[] | null }) {
  // Undefined while `rows` is null, which shows as a dash; an empty list sums to 0.
  const sum = (key: 'gifts' | 'diamonds' | 'gifters') => rows?.reduce((total, row) => total + row[key], 0);
  // The gifters are added up session by session: one person who gave in two sessions counts as 2.
  const totals = [
    [tr('Số phiên'), rows?.length],
    [tr('Tổng quà'), sum('gifts')],
    [tr('Tổng kim cương'), sum('diamonds')],
    [tr('Lượt người tặng'), sum('gifters')],
  ] as const;
  const title = tr('Dữ liệu gần đây');
  // While `rows` is null the card has neither a count nor the empty note, so waiting doesn't look
  // like a period without sessions.
  return (
    <>
      <dl class="totals">
        {totals.map(([label, total]) => (
          <div key={label} class="st-card">
            <dt class="hint">{label}</dt>
            <dd>{total === undefined ? '—' : num(total)}</dd>
          </div>
        ))}
      </dl>
      <Card class="sessions" title={rows ? `${title} · ${rows.length}` : title}>
        {rows?.length === 0 && <Empty icon="📄">{tr('Không có phiên nào trong khoảng đã chọn.')}</Empty>}
        {rows && rows.length > 0 && <SessionTable ctx={ctx} rows={rows} />}
      </Card>
    </>
  );
}

function SessionTable({ ctx, rows }: { ctx: LivePageContext; rows: readonly SessionSummaryRow[] }) {
  // Only `shown` is drawn. Of a year's 365 rows the last gets its element once the MC has scrolled
  // down to it.
  const { shown, onScroll } = useBatches(rows, ROWS_AT_ONCE);
  return (
    <div class="scrolls" onScroll={onScroll}>
      <table>
        <thead>
          <tr>
            <th>{tr('Bắt đầu')}</th>
            <th>{tr('Phòng')}</th>
            <th>{tr('Tài khoản')}</th>
            <th>{tr('Chế độ')}</th>
            <th class="figure">{tr('Vòng')}</th>
            <th class="figure">{tr('Quà')}</th>
            <th class="figure">{tr('Kim cương')}</th>
            <th class="figure">{tr('Người tặng')}</th>
            <th class="figure">{tr('Thời lượng')}</th>
            <th>{tr('Thao tác')}</th>
          </tr>
        </thead>
        <tbody>
          {shown.map((row) => (
            <SessionRow key={row.id} ctx={ctx} row={row} />
          ))}
        </tbody>
      </table>
    </div>
  );
}

/**
 * A null `endedAt` means that the session is running. Its badge then says so even for a simulated
 * session, which gets the test badge only after its end, and its duration is counted up to
 * `liveNow()` instead of the end.
 */
function SessionRow({ ctx, row }: { ctx: LivePageContext; row: SessionSummaryRow }) {
  const exportExcel = async () => {
    // A failed export gives no path: `ctx.act` has shown the failure, and no notice of success may
    // follow it.
    const path = await ctx.act(() => ctx.live.exportExcel(row.id));
    if (path) ctx.toast(tr('Đã lưu {0}', [path]));
  };
  // With `||` an empty name falls back on the id too, not just a missing one.
  const room = row.roomName || row.roomId;
  return (
    <tr data-session={row.id}>
      <td>
        <time>{reportTime(row.startedAt)}</time>{' '}
        {row.endedAt === null ? (
          <Badge tone="on">{tr('Đang chạy')}</Badge>
        ) : (
          row.simulated && <Badge tone="test">{tr('THỬ')}</Badge>
        )}
      </td>
      <td title={room}>
        <span class="words">{room}</span>
      </td>
      <td class="account cut" title={`@${row.account}`}>
        @{row.account}
      </td>
      <td class="played">{modesText(row.modes)}</td>
      <td class="figure">{num(row.rounds)}</td>
      <td class="figure">{num(row.gifts)}</td>
      <td class="figure">{num(row.diamonds)}</td>
      <td class="figure">{num(row.gifters)}</td>
      <td class="figure">{hms((row.endedAt ?? liveNow()) - row.startedAt)}</td>
      <td>
        <Button action="export" onClick={exportExcel}>
          {tr('Xuất Excel')}
        </Button>
      </td>
    </tr>
  );
}
