/*
 * Draws a foldable card with a live preview of the widget for the mode in view and the buttons
 * that hand out its link. The mode is turned into a view name, and from that name come two
 * addresses: a local one for this PC and a relayed one for the outside. Either may be empty, and
 * the card then changes its buttons and its caption to suit. The card keeps no state of its own:
 * the fold belongs to the parent through `chosen` and `setOpen`, and the window's height is read
 * from ROOMY at each draw.
 */
import { useEffect } from 'preact/hooks';
import type { PresetMode } from '../../../../common/live/presets.ts';
import { tr } from '../../../../common/texts/i18n.ts';
import { Button } from '../../kit/control-views.tsx';
import { copyText } from '../../kit/copy-text.ts';
import { Icon } from '../../kit/views.tsx';
import type { LivePageContext } from '../context.ts';
import { WidgetPreview } from '../parts/widget-links.tsx';
import { openWidgetRelayDialog } from '../parts/widget-server-dialog.tsx';
import { viewOf } from './live-state.ts';

/** A lower window gives its height to the gifts, until the MC unfolds the preview. */
const ROOMY = matchMedia('(min-height: 860px)');

/** How many times higher than the preview each widget is drawn. */
const SHRINK: Partial<Record<PresetMode, number>> = { duel: 1.4, solo: 1.5, multipk: 1.4, tudo: 1.3, free: 1.8 };

/** `chosen`: whether the MC wants it unfolded; null until she says. */
export function PreviewCard({
  ctx,
  mode,
  chosen,
  setOpen,
}: {
  ctx: LivePageContext;
  mode: PresetMode;
  chosen: boolean | null;
  setOpen(isOpen: boolean): void;
}) {
  // Only null falls through to the window's height, so an explicit false keeps the card folded in
  // a tall window. At 900px high, null gives open and false gives folded.
  const isOpen = chosen ?? ROOMY.matches;
  // ROOMY is read while drawing, so a change of height shows only after a redraw. The clean-up
  // must get the same function as the subscription, or the listener would outlive the card.
  useEffect(() => {
    ROOMY.addEventListener('change', ctx.redraw);
    return () => ROOMY.removeEventListener('change', ctx.redraw);
  }, [ctx]);
  const view = viewOf(mode);
  // The address already carries a query here, which is why the preview below can append its scale
  // with an ampersand. When it is empty, the OBS button is disabled and the figure shows only its
  // caption.
  const local = ctx.overlayUrl(`?view=${view}`);
  const relayed = ctx.publicUrl(`?view=${view}`);
  return (
    <section class="st-card preview-card">
      <header>
        <h2>
          <Button class="quiet" action="preview-fold" aria-expanded={isOpen} onClick={() => setOpen(!isOpen)}>
            {tr('Khu xem trước')}
            <Icon name="down" />
          </Button>
        </h2>
        <Button
          action="copy-obs"
          title={tr('Liên kết trên PC này cho OBS (nguồn Trình duyệt)')}
          disabled={!local}
          onClick={() => copyText(local, ctx.toast)}
        >
          {tr('Sao chép (OBS)')}
        </Button>
        {relayed ? (
          <Button
            class="primary"
            action="copy-studio"
            title={tr('Liên kết qua máy chủ công ty, dán được vào TikTok LIVE Studio')}
            onClick={() => copyText(relayed, ctx.toast)}
          >
            {tr('Sao chép (LIVE Studio)')}
          </Button>
        ) : (
          <Button
            class="primary"
            action="widget-server"
            title={tr('Kết nối máy chủ công ty để có liên kết dán vào TikTok LIVE Studio')}
            onClick={() => openWidgetRelayDialog(ctx)}
          >
            {tr('Cài liên kết LIVE Studio')}
          </Button>
        )}
        <Button action="open-config" onClick={() => ctx.show(mode === 'free' ? 'anchors' : `mode:${mode}`)}>
          {tr('Mở trang Cấu hình')}
        </Button>
      </header>
      {isOpen && (
        <figure>
          {local && (
            <div class="screen" style={{ '--shrink': SHRINK[mode] ?? 1 }}>
              <WidgetPreview url={`${local}&scale=0.6`} />
            </div>
          )}
          <figcaption class="hint">
            {local
              ? tr('Xem trước widget {0} · nền thật là trong suốt', [view])
              : tr(
                  'Widget chưa chạy được trên PC này. Mở lại Tolvrin; nếu vẫn lỗi, kiểm tra phần mềm khác đang dùng cổng 17171.',
                )}
          </figcaption>
        </figure>
      )}
    </section>
  );
}
