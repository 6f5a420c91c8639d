import type { ComponentChildren } from 'preact';
import { tr } from '../../../../common/texts/i18n.ts';
import { Button } from '../../kit/control-views.tsx';
import { joined } from '../../kit/elements.ts';
import { Badge } from '../../kit/views.tsx';
import type { LivePageContext } from '../context.ts';
import type { Snapshot } from '../live-feed.ts';
import { LinkRow } from './link-row.tsx';
import { relayOwner, relayStanding } from './relay-standing.ts';
import { openWidgetRelayDialog } from './widget-server-dialog.tsx';

export interface WidgetLink {
  label: string;
  /** The widget's query, such as `?view=group`. */
  suffix: string;
  /** The size to give its source in OBS, and in LIVE Studio where that is another one. */
  size: string;
  pubSize?: string;
  /** Told after the link for LIVE Studio is copied. */
  pubWarning?: string | undefined;
}

/** The links of one widget, and what keeps it from LIVE Studio. */
export function WidgetLinkRows({ ctx, ...link }: WidgetLink & { ctx: LivePageContext }) {
  if (!ctx.overlayUrl()) return <NoWidgetNote />;
  return (
    <div class="link-rows">
      <LinkPair ctx={ctx} {...link} />
      {lacksRelay(ctx.snap()) && <RelayHint ctx={ctx} />}
    </div>
  );
}

/** A widget's link for OBS and the one for LIVE Studio. Its children stand in the first row. */
export function LinkPair({
  ctx,
  label,
  suffix,
  size,
  pubSize = size,
  pubWarning,
  children,
}: WidgetLink & { ctx: LivePageContext; children?: ComponentChildren }) {
  const local = ctx.overlayUrl(suffix);
  const relayed = ctx.publicUrl(suffix);
  return (
    <>
      {local && (
        <LinkRow label={`${label} · ${tr('OBS trên PC này')}`} url={local} toast={ctx.toast}>
          {children}
          <small class="hint">{size}</small>
        </LinkRow>
      )}
      {relayed && (
        <LinkRow
          label={`${label} · ${tr('TikTok LIVE Studio (qua máy chủ)')}`}
          url={relayed}
          toast={ctx.toast}
          warning={pubWarning}
          primary
        >
          <small class="hint">{pubSize}</small>
        </LinkRow>
      )}
    </>
  );
}

export function NoWidgetNote() {
  return <p class="hint">{tr('Widget chưa chạy được trên PC này.')}</p>;
}

export function lacksRelay({ publicOverlayUrl, widgetSync }: Snapshot): boolean {
  return !publicOverlayUrl || widgetSync?.ok === false;
}

/** Why the room has no working link for LIVE Studio, and the way to one. */
export function RelayHint({ ctx }: { ctx: LivePageContext }) {
  const snapshot = ctx.snap();
  const owner = relayOwner(snapshot);
  return (
    <div class="relay-hint">
      <RelayState {...snapshot} />
      {owner !== 'company' && (
        <Button class="primary" action="widget-server" onClick={() => openWidgetRelayDialog(ctx)}>
          {owner === 'chosen' ? tr('Sửa máy chủ widget') : tr('Cài máy chủ widget')}
        </Button>
      )}
    </div>
  );
}

function RelayState(snapshot: Snapshot) {
  if (relayOwner(snapshot) === 'none') {
    return (
      <p class="hint">
        {tr(
          'TikTok LIVE Studio không nhận liên kết 127.0.0.1. Cài máy chủ widget để có liên kết https dán thẳng vào LIVE Studio; OBS vẫn dùng liên kết trên PC.',
        )}
      </p>
    );
  }
  const { tone, trouble } = relayStanding(snapshot);
  if (tone === 'error') return <Badge tone="error">{tr('Máy chủ widget chưa nhận: {0}', [trouble])}</Badge>;
  if (snapshot.widgetRelay && 'mode' in snapshot.widgetRelay)
    return <Badge tone="info">{tr('Phòng chưa có liên kết đám mây.')}</Badge>;
  return <Badge tone="info">{tr('Đang lấy liên kết LIVE Studio từ máy chủ…')}</Badge>;
}

/** A widget page of this PC inside the window. It is loaded once, and again only when its address changes. */
export function WidgetPreview({
  url,
  title = tr('Xem trước widget'),
  class: className = '',
}: {
  url: string;
  title?: string;
  class?: string;
}) {
  // A new frame for a new address: one that is sent elsewhere writes into the window's history.
  return (
    <iframe
      key={url}
      class={joined('widget-preview', className)}
      title={title}
      sandbox="allow-scripts allow-same-origin"
      tabIndex={-1}
      src={url}
    />
  );
}
