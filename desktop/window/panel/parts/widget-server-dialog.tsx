/*
 * Shows and changes the server through which the room's widgets reach LIVE Studio. The dialog
 * keeps its own draft of choice, address and key, and nothing is sent before Save, which turns the
 * draft into one setting for `setWidgetRelay`. Beneath the choices it reports on the saved server
 * from the snapshot: how it stands, which pictures it refused and, for the cloud, the room's link
 * with a way to replace it. That report is drawn only while the draft's choice equals the saved
 * one, as it would say nothing about another server.
 */
import { useState } from 'preact/hooks';
import type { WidgetRelayView } from '../../../../common/live/widget-server.ts';
import { tr } from '../../../../common/texts/i18n.ts';
import { WIDGET_SERVER_EXAMPLE } from '../../../../common/texts/long-texts.ts';
import { Button, Field, Input } from '../../kit/control-views.tsx';
import { confirmDialog } from '../../kit/dialog.ts';
import { Dialog } from '../../kit/dialog-view.tsx';
import { Badge } from '../../kit/views.tsx';
import type { LivePageContext } from '../context.ts';
import { LinkRow } from './link-row.tsx';
import { refusedPictures, relayStanding } from './relay-standing.ts';

/**
 * 'off' is saved as null. On a PC with the company library it doesn't mean no server: the widgets
 * then go through the company's, and the dialog words that choice accordingly.
 */
type Server = 'cloud' | 'custom' | 'off';

/** By then the server has answered the first push with the room's link. */
const LINK_KNOWN_MS = 2500;

interface Props {
  ctx: LivePageContext;
  close(): void;
}

/** Lets the MC choose the server that gives this PC's widgets a link for LIVE Studio. */
export function openWidgetRelayDialog(ctx: LivePageContext): Promise<unknown> {
  return ctx.dialog((close) => <WidgetServer ctx={ctx} close={close} />);
}

function WidgetServer({ ctx, close }: Props) {
  const { widgetRelay, cloudWidget, libraryMode } = ctx.snap();
  // Set only when the MC's own server is saved. It fills in the address and tells whether a key is
  // stored.
  const own = widgetRelay && 'url' in widgetRelay ? widgetRelay : null;
  // Worked out from the snapshot at each drawing, while `server` takes it only as a start. So the
  // MC's choice stays put when newer data arrives, and the two can be compared.
  const saved = serverOf(widgetRelay);
  const [server, setServer] = useState(saved);
  const [url, setUrl] = useState(own?.url ?? '');
  // Starts empty even when a key is stored: the view brings only `hasKey`, which changes the
  // placeholder, and never the key's text.
  const [key, setKey] = useState('');

  const isCompany = libraryMode === 'company';
  const noCloud = isCompany
    ? tr('PC này chưa được nối với đám mây Tolvrin: widget đi qua máy chủ công ty.')
    : tr('PC này chưa được nối với đám mây Tolvrin. Hãy chọn máy chủ riêng.');
  // The order here is the order on screen. The third entry has the same id in both cases and
  // differs only in its words.
  const choices: [Server, title: string, line: string][] = [
    [
      'cloud',
      tr('Đám mây Tolvrin'),
      cloudWidget
        ? tr('Chạy suốt ngày đêm, không cần máy chủ riêng. Mỗi phòng một liên kết, không đổi giữa các buổi live.')
        : noCloud,
    ],
    [
      'custom',
      tr('Máy chủ riêng'),
      tr('Máy chủ widget của công ty, ví dụ {0}. Dùng dự phòng khi đám mây gặp sự cố.', [WIDGET_SERVER_EXAMPLE]),
    ],
    isCompany
      ? ['off', tr('Máy chủ công ty'), tr('Widget đi qua máy chủ công ty mà PC này đang kết nối.')]
      : ['off', tr('Không dùng'), tr('Chỉ widget OBS trên PC này.')],
  ];
  const save = async () => {
    // Builds the three settings and picks the one for the chosen server. Spaces around the address
    // are dropped, while the key goes out exactly as typed. What was typed for the own server is
    // left out when another choice is saved.
    const setting = { cloud: { mode: 'cloud' } as const, custom: { url: url.trim(), key }, off: null }[server];
    // Null on a company PC still leads to a link, through the company's server, so it gets the
    // same notice as a chosen server. Only elsewhere does it mean that the widget server is off.
    const notice =
      setting || isCompany
        ? tr('Đã lưu máy chủ widget. Liên kết LIVE Studio sẽ hiện sau vài giây.')
        : tr('Đã tắt máy chủ widget.');
    // After a refusal the dialog stays open and keeps the address and key for another try.
    if (!(await ctx.run(() => ctx.live.setWidgetRelay(setting), notice))) return;
    close();
    // The link isn't known yet when the setting is saved. The refresh runs 2.5 seconds later, with
    // the dialog already gone, so that the page picks the link up.
    setTimeout(ctx.refresh, LINK_KNOWN_MS);
  };
  const footer = (
    <>
      <Button onClick={() => close()}>{tr('Hủy')}</Button>
      <Button type="submit" class="primary" action="widget-server-save" onClick={save}>
        {tr('Lưu')}
      </Button>
    </>
  );
  return (
    <Dialog title={tr('Máy chủ widget cho TikTok LIVE Studio')} footer={footer}>
      <p class="hint">
        {tr(
          'TikTok LIVE Studio không nhận liên kết 127.0.0.1 của PC. Tolvrin gửi trạng thái widget lên máy chủ và cho bạn liên kết https để dán vào LIVE Studio (nguồn Liên kết).',
        )}
      </p>
      {choices.map(([id, title, line]) => (
        <label key={id} class="server-choice">
          <input
            type="radio"
            name="widget-server"
            data-field={`widget-server-${id}`}
            autofocus={id === saved}
            checked={id === server}
            onChange={() => setServer(id)}
          />
          <strong>{title}</strong>
          <small class="hint">{line}</small>
        </label>
      ))}
      {server === 'custom' && (
        <>
          <Field label={tr('Địa chỉ máy chủ widget')}>
            <Input
              type="url"
              field="widget-server-url"
              placeholder={WIDGET_SERVER_EXAMPLE}
              value={url}
              onInput={setUrl}
            />
          </Field>
          <Field
            label={tr('Khóa kết nối')}
            hint={tr('Cùng khóa kết nối của máy chủ Tolvrin công ty. Khóa được Windows mã hóa trên PC này.')}
          >
            <Input
              type="password"
              field="widget-server-key"
              placeholder={
                own?.hasKey
                  ? tr('Đã lưu, mã hóa trên PC này (để trống nếu không đổi)')
                  : tr('Khóa kết nối do người quản lý máy chủ cấp')
              }
              value={key}
              onInput={setKey}
            />
          </Field>
        </>
      )}
      {server !== saved && (
        <p class="hint">
          {tr(
            'Bấm Lưu để đổi. Liên kết LIVE Studio của cách mới hiện sau vài giây; phải dán lại vào LIVE Studio nếu khác liên kết cũ.',
          )}
        </p>
      )}
      {server === saved && (saved !== 'off' || isCompany) && <RelayState ctx={ctx} />}
      {server === saved && saved === 'cloud' && <CloudLink ctx={ctx} close={close} />}
    </Dialog>
  );
}

function serverOf(relay: WidgetRelayView): Server {
  // Null has to be ruled out first, as `in` throws on it. A saved cloud setting is told by its
  // `mode`; what remains has a `url`.
  if (!relay) return 'off';
  return 'mode' in relay ? 'cloud' : 'custom';
}

/**
 * Replacing the link stops the old one at once in every source that uses it, hence the question
 * first. On success the dialog closes, and opening it again shows the link of the newer snapshot.
 */
function CloudLink({ ctx, close }: Props) {
  const { widgetCloud: cloud, publicOverlayUrl: link } = ctx.snap();
  const rotate = async () => {
    const message = tr('Liên kết cũ thôi chạy ngay; phải dán liên kết mới vào mọi nguồn LIVE Studio của phòng.');
    if (!(await confirmDialog(tr('Đổi liên kết widget?'), message, tr('Đổi liên kết'), true))) return;
    const notice = tr('Đã đổi liên kết. Dán liên kết mới vào LIVE Studio.');
    if (await ctx.run((roomId) => ctx.live.widgetCloud(roomId, 'rotate'), notice)) close();
  };
  // A room just moved to the cloud may have no link yet; until both are known there is nothing to
  // show or replace.
  if (!cloud || !link) return null;
  return (
    <LinkRow
      label={tr('Liên kết của phòng (thêm ?view=… theo widget; mỗi trang có nút Sao chép sẵn)')}
      url={link}
      toast={ctx.toast}
      primary
    >
      <Button class="danger" action="widget-rotate" onClick={rotate}>
        {tr('Đổi liên kết…')}
      </Button>
    </LinkRow>
  );
}

function RelayState({ ctx }: Pick<Props, 'ctx'>) {
  const snapshot = ctx.snap();
  const { tone, trouble } = relayStanding(snapshot);
  const { widgetCloud: cloud } = snapshot;
  // Stands in a badge of its own, because the server can take the widgets and still refuse a
  // picture: the first badge is then good and the second a warning.
  const refused = refusedPictures(snapshot);
  const text = () => {
    if (tone === 'error') return tr('Chưa gửi được: {0}', [trouble]);
    if (tone === 'info') return trouble;
    // The count of watching sources comes with the cloud's state alone; any other server gets the
    // plain words.
    return cloud ? tr('Đã nối · {0} nguồn đang xem', [cloud.viewers]) : tr('Máy chủ đã nhận widget');
  };
  return (
    <>
      <p class="relay-hint">
        <Badge tone={tone}>{text()}</Badge>
      </p>
      {refused && (
        <p class="relay-hint">
          <Badge tone="warn">{refused}</Badge>
        </p>
      )}
    </>
  );
}
