/*
 * Draws the card that lists a page's widget links. With a local widget address each link gets its
 * rows and a button that opens a preview in a dialog; without one, a hint on what to check takes
 * their place. The closing advice stands apart from that choice: unless it is null or empty it
 * appears in both cases, with the relay hint above it while the room has no working link for LIVE
 * Studio.
 */
import { tr } from '../../../../common/texts/i18n.ts';
import { Button } from '../../kit/control-views.tsx';
import { Dialog } from '../../kit/dialog-view.tsx';
import { Card } from '../../kit/views.tsx';
import type { LivePageContext } from '../context.ts';
import { LinkPair, lacksRelay, RelayHint, type WidgetLink, WidgetPreview } from './widget-links.tsx';

/** The widgets that go with a way of playing, each with its links and a preview. */
export function LinksCard({
  ctx,
  links,
  note,
  previewNote = tr('Nền thật của widget trong suốt; ở đây hiện nền tối để dễ xem.'),
  advice = tr(
    'OBS: thêm nguồn Trình duyệt với liên kết trên PC. TikTok LIVE Studio: thêm nguồn Liên kết với liên kết qua máy chủ. Đặt kích thước như gợi ý; thêm &scale=1.5 vào cuối địa chỉ để phóng to chữ.',
  ),
}: {
  ctx: LivePageContext;
  links: readonly WidgetLink[];
  /** Under the links. */
  note?: string;
  previewNote?: string;
  /** The card's last words. Null leaves out the way to a widget server too. */
  advice?: string | null;
}) {
  const preview = ({ label, suffix }: WidgetLink) =>
    ctx.dialog(() => {
      // The scale joins the link's own query: `?view=group` becomes `?view=group&scale=0.8`, and a
      // link without a query gets `?scale=0.8`. Without an address the dialog opens with its note
      // and no frame.
      const url = ctx.overlayUrl(`${suffix}${suffix ? '&' : '?'}scale=0.8`);
      return (
        <Dialog title={label} class="wide link-preview">
          {url && <WidgetPreview url={url} title={label} />}
          <p class="hint">{previewNote}</p>
        </Dialog>
      );
    });
  return (
    <Card class="links-card" title={tr('Liên kết widget')}>
      {ctx.overlayUrl() ? (
        <>
          {links.map((link) => (
            <div key={link.suffix} class="link-rows">
              <LinkPair ctx={ctx} {...link}>
                <Button action="preview" onClick={() => preview(link)}>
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
      {advice && (
        <>
          {lacksRelay(ctx.snap()) && <RelayHint ctx={ctx} />}
          <p class="hint">{advice}</p>
        </>
      )}
    </Card>
  );
}
