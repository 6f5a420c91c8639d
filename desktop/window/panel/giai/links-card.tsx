/*
 * Offers the tournament's widget links, each with the size its source needs. The first link
 * changes its scene with the MC, the others are fixed to one. Sizes follow the row count in the
 * snapshot, so an edit of that number shows here once it is saved.
 */
import { tr } from '../../../../common/texts/i18n.ts';
import type { LivePageContext } from '../context.ts';
import { LinksCard } from '../parts/links-card.tsx';
import { boardHigh } from '../parts/source-sizes.ts';
import type { WidgetLink } from '../parts/widget-links.tsx';

export function GiaiLinks({ ctx }: { ctx: LivePageContext }) {
  const advice = tr(
    'Một nguồn "Widget giải" tự đổi cảnh khi MC bấm ở thẻ Điều khiển; muốn đặt thẻ và bảng ở hai chỗ khác nhau thì dùng các liên kết "Chỉ …".',
  );
  return (
    <LinksCard
      ctx={ctx}
      links={linksOf(ctx.snap().config.giai.rows)}
      previewNote={tr(
        'Nền thật của widget trong suốt; ở đây hiện nền tối để dễ xem. Chưa bắt đầu giải thì widget trống.',
      )}
      advice={ctx.overlayUrl() && advice}
    />
  );
}

function linksOf(rows: number): WidgetLink[] {
  const board = boardHigh(rows);
  // High enough for the board and for the card of 200: a board of 510 gives 420 × 510, a lower one
  // than 200 gives 420 × 200.
  const anyScene = `420 × ${Math.max(board, 200)}`;
  return [
    { label: tr('Widget giải (đổi cảnh theo MC)'), suffix: '?view=giai', size: anyScene },
    { label: tr('Chỉ thẻ thí sinh'), suffix: '?view=giai&scene=card', size: '420 × 200' },
    { label: tr('Chỉ khung đuổi hạng (Chasing)'), suffix: '?view=giai&scene=chase', size: '282 × 104' },
    { label: tr('Chỉ bảng xếp hạng'), suffix: '?view=giai&scene=rank', size: `360 × ${board}` },
    { label: tr('Chỉ công bố'), suffix: '?view=giai&scene=announce', size: anyScene },
  ];
}
