/*
 * Shows the widget links of a mode with a preview for each, and supplies the links to the boards
 * that cover the whole session. A link is a label, a suggested size and a suffix for the overlay
 * address; the suffix also serves as the row's key, so it must differ within one card. While there
 * is no overlay address a notice takes the place of the rows.
 */
import type { RoomLiveConfig } from '../../../../common/live/live-config.ts';
import { tr } from '../../../../common/texts/i18n.ts';
import { Button } from '../../kit/control-views.tsx';
import { Dialog } from '../../kit/dialog-view.tsx';
import { Card } from '../../kit/views.tsx';
import type { LivePageContext } from '../context.ts';
import { rankSize } from '../parts/source-sizes.ts';
import { LinkPair, lacksRelay, RelayHint, type WidgetLink, WidgetPreview } from '../parts/widget-links.tsx';

/**
 * The likes board gets a fixed size of ten rows, whatever the number of Dancers.
 */
const LIKES_ROWS = 10;

/** The widgets that go with a mode. */
export function LinksCard({ ctx, links, note }: { ctx: LivePageContext; links: readonly WidgetLink[]; note?: string }) {
  // The relay hint and the advice on sources stand outside the choice, so they can appear even
  // while there are no links.
  return (
    <Card class="mode-links" title={tr('Liên kết widget')}>
      {ctx.overlayUrl() ? (
        <>
          {links.map((link) => (
            <div key={link.suffix} class="link-rows">
              <LinkPair ctx={ctx} {...link}>
                <Button action="preview" onClick={() => preview(ctx, link)}>
                  {tr('Xem trước')}
                </Button>
              </LinkPair>
            </div>
          ))}
          {note && <p class="hint">{note}</p>}
        </>
      ) : (
        <p class="hint">
          {tr(
            'Widget chưa chạy được trên PC này. Mở lại Tolvrin; nếu vẫn lỗi, kiểm tra phần mềm khác đang dùng cổng 17171.',
          )}
        </p>
      )}
      {lacksRelay(ctx.snap()) && <RelayHint ctx={ctx} />}
      <p class="hint">
        {tr(
          'OBS: thêm nguồn Trình duyệt với liên kết trên PC. TikTok LIVE Studio: thêm nguồn Liên kết với liên kết qua máy chủ. Đặt kích thước như gợi ý; thêm &scale=1.5 vào cuối địa chỉ để phóng to chữ.',
        )}
      </p>
    </Card>
  );
}

/** The boards of the whole session. */
export function boardLinks({ roster }: RoomLiveConfig): WidgetLink[] {
  // The size suggested for the rank board follows the roster, so it changes when a Dancer is added
  // or removed.
  return [
    { label: tr('Bảng xếp hạng anchor'), suffix: '', size: '500 × 700' },
    { label: tr('Bảng rank tối giản'), suffix: '?view=rank', size: rankSize(roster.length) },
    likesLink(),
  ];
}

export function likesLink(): WidgetLink {
  return { label: tr('Bảng thả tim (Tapping rank)'), suffix: '?view=tap', size: rankSize(LIKES_ROWS) };
}

function preview(ctx: LivePageContext, { label, suffix }: WidgetLink): Promise<unknown> {
  // A suffix that already opens a query is continued with `&`: `?view=tap` becomes
  // `?view=tap&scale=0.8`. A bare address needs the `?` first.
  const url = ctx.overlayUrl(`${suffix}${suffix ? '&' : '?'}scale=0.8`);
  // The address is worked out once, before the dialog opens. If there is none, the dialog shows
  // its hint without the widget.
  return ctx.dialog(() => (
    <Dialog title={label} class="wide mode-preview">
      {url && <WidgetPreview url={url} title={label} />}
      <p class="hint">{tr('Nền thật của widget trong suốt; ở đây hiện nền tối để dễ xem.')}</p>
    </Dialog>
  ));
}
