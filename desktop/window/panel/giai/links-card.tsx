import { tr } from '../../../../common/texts/i18n.ts';
import { Button } from '../../kit/control-views.tsx';
import { Dialog } from '../../kit/dialog-view.tsx';
import { Card } from '../../kit/views.tsx';
import type { LivePageContext } from '../context.ts';
import { boardHigh } from '../parts/source-sizes.ts';
import { LinkPair, lacksRelay, RelayHint, type WidgetLink, WidgetPreview } from '../parts/widget-links.tsx';

export function LinksCard({ ctx }: { ctx: LivePageContext }) {
  const snapshot = ctx.snap();
  return (
    <Card title={tr('Liên kết widget')}>
      {snapshot.overlayUrl ? (
        <div class="link-rows">
          {linksOf(snapshot.config.giai.rows).map((link) => (
            <LinkPair key={link.suffix} ctx={ctx} {...link}>
              <Button action="giai-preview" onClick={() => preview(ctx, link)}>
                {tr('Xem trước')}
              </Button>
            </LinkPair>
          ))}
          {lacksRelay(snapshot) && <RelayHint ctx={ctx} />}
          <p class="hint">
            {tr(
              'Một nguồn "Widget giải" tự đổi cảnh khi MC bấm ở thẻ Điều khiển; muốn đặt thẻ và bảng ở hai chỗ khác nhau thì dùng các liên kết "Chỉ …".',
            )}
          </p>
        </div>
      ) : (
        <p class="hint">
          {tr(
            'Widget chưa chạy được trên PC này. Mở lại Tolvrin; nếu vẫn lỗi, kiểm tra phần mềm khác đang dùng cổng 17171.',
          )}
        </p>
      )}
    </Card>
  );
}

function linksOf(rows: number): WidgetLink[] {
  const board = boardHigh(rows);
  const anyScene = `420 × ${Math.max(board, 200)}`;
  return [
    { label: tr('Widget giải (đổi cảnh theo MC)'), suffix: '?view=giai', size: anyScene },
    { label: tr('Chỉ thẻ thí sinh'), suffix: '?view=giai&scene=card', size: '420 × 200' },
    { label: tr('Chỉ khung đuổi hạng (Chasing)'), suffix: '?view=giai&scene=chase', size: '282 × 104' },
    { label: tr('Chỉ bảng xếp hạng'), suffix: '?view=giai&scene=rank', size: `360 × ${board}` },
    { label: tr('Chỉ công bố'), suffix: '?view=giai&scene=announce', size: anyScene },
  ];
}

function preview(ctx: LivePageContext, { label, suffix }: WidgetLink): Promise<null> {
  return ctx.dialog(() => {
    const url = ctx.overlayUrl(`${suffix}&scale=0.8`);
    return (
      <Dialog title={label} class="wide giai-preview">
        {url && <WidgetPreview url={url} title={label} />}
        <p class="hint">
          {tr('Nền thật của widget trong suốt; ở đây hiện nền tối để dễ xem. Chưa bắt đầu giải thì widget trống.')}
        </p>
      </Dialog>
    );
  });
}
