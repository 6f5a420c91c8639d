/*
 * Builds the on-air page, where the MC sets when background widgets hide, how they do it and for
 * how long. There is no draft here: each control sends its change through save, which works on the
 * settings current at that time. The label tables at the top hold source texts that are translated
 * during render. The button that hides or shows the layer is separate from these settings and acts
 * on the live room directly.
 */
import {
  type AutoHideSettings,
  BACKGROUND_WIDGETS,
  type BackgroundWidget,
  HIDE_STYLES,
  type HideStyle,
  type WidgetHiding,
} from '../../../../common/live/auto-hide.ts';
import { getLocale, tr } from '../../../../common/texts/i18n.ts';
import { Button, Checkbox, Field, Select, Toggle } from '../../kit/control-views.tsx';
import { Badge, Card } from '../../kit/views.tsx';
import type { LivePage, LivePageContext } from '../context.ts';
import { PageFrame } from '../parts/page-frame.tsx';
import { FORMAT_LABELS, hideStatusText, toggledText } from './hide-status.ts';

/**
 * Each entry holds the widget's name and the view parameters it belongs to. Only the name is
 * passed to tr; the views are shown as written. The Record type makes the compiler demand an entry
 * for each BackgroundWidget.
 */
const WIDGETS: Readonly<Record<BackgroundWidget, [name: string, views: string]>> = {
  sticker: ['Lưới Sticker (đếm quà)', 'view=sticker'],
  rank: ['Bảng rank tối giản', 'view=rank'],
  scores: ['Bảng xếp hạng anchor / đội', 'view=scores, teams'],
  special: ['Quà đặc biệt', 'view=group'],
  tap: ['Bảng thả tim', 'view=tap'],
  viewers: ['Top người tặng', 'view=viewers'],
  profile: ['Khung hồ sơ', 'view=profile'],
};

const STYLES: Readonly<Record<HideStyle, string>> = {
  fade: 'Mờ dần',
  corner: 'Thu nhỏ vào góc',
  right: 'Trượt ra mép phải',
  left: 'Trượt ra mép trái',
  down: 'Trượt xuống',
};

/**
 * The keys must match those of the "when" settings, since switches uses them both to read and to
 * write the values.
 */
const PERFORMANCES: Readonly<Record<keyof AutoHideSettings['when'], string>> = {
  full: 'Nhạc biểu diễn toàn bài (bài MC bấm từ danh sách 30s, 60s, Đặc biệt hoặc bảng nhạc chung)',
  special: 'Quà đặc biệt đang diễn (trong lúc đếm ngược của quà)',
  big: 'Tiếng hiệu ứng của quà lớn',
};

/**
 * These are milliseconds and the list below is in seconds, so each is given to waits with its own
 * divisor.
 */
const FADES_MS = [0, 300, 600, 1000, 1500];
const AFTER_SEC = [0, 1, 2, 3, 5, 10];

/** When and how the background widgets give way to a performance. Every change is saved at once. */
export function createAutoHidePage(ctx: LivePageContext): LivePage {
  // The callback gets the latest autoHide settings and returns just the part that changes. A
  // nested object such as modes or widgets has to be returned whole, with its other keys copied,
  // or those keys would be missing from the change.
  const save = (changeOf: (settings: AutoHideSettings) => Partial<AutoHideSettings>) =>
    ctx.change(({ autoHide }) => ({ autoHide: changeOf(autoHide) }), tr('Đã lưu cài đặt tự ẩn.'));

  // Makes one toggle per label, in the order of the label table. A key with no stored value counts
  // as off. Switching "duel" on in the "modes" group saves a copy of modes with only duel changed.
  const switches = (
    group: 'when' | 'modes',
    labels: Readonly<Record<string, string>>,
    values: Readonly<Record<string, boolean>>,
  ) =>
    Object.entries(labels).map(([key, label]) => (
      <Toggle
        key={key}
        field={`${group}-${key}`}
        value={values[key] ?? false}
        onChange={(on) => save((now) => ({ [group]: { ...now[group], [key]: on } }))}
      >
        {tr(label)}
      </Toggle>
    ));

  const widgetRow = (widget: BackgroundWidget, hiding: WidgetHiding) => {
    const [source, views] = WIDGETS[widget];
    const name = tr(source);
    // Ties a control to one key of this widget's hiding settings, with the type of the value
    // following the key. The accessible name joins widget and purpose, because the table cells
    // hold controls without a visible label of their own.
    const bind = <Key extends keyof WidgetHiding>(key: Key, what: string) => ({
      field: `${widget}-${key}`,
      'aria-label': `${name} · ${what}`,
      value: hiding[key],
      // Copies on two levels, so that changing the style of "rank" keeps its other two choices and
      // the settings of the other widgets. The copy starts from the settings passed in at saving
      // time, not from the row as drawn.
      onChange: (value: WidgetHiding[Key]) =>
        save(({ widgets }) => ({ widgets: { ...widgets, [widget]: { ...widgets[widget], [key]: value } } })),
    });
    return (
      <tr key={widget}>
        <th scope="row">
          <strong>{name}</strong> <small>{views}</small>
        </th>
        <td>
          <Checkbox {...bind('perform', tr('ẩn khi biểu diễn'))} />
        </td>
        <td>
          <Checkbox {...bind('mode', tr('ẩn khi chạy thể thức khác'))} />
        </td>
        <td>
          <Select {...bind('style', tr('kiểu ẩn'))} options={HIDE_STYLES.map((style) => [style, tr(STYLES[style])])} />
        </td>
      </tr>
    );
  };

  return {
    // Two different things share a name in the snapshot: the top-level autoHide is the live
    // status, and the one inside config is the saved settings. The badge and the hide button
    // follow the status, the other controls the settings. The button sends a toggle, and
    // toggledText words the resulting state for the MC.
    render: ({ autoHide: status, config: { autoHide: settings } }) => (
      <PageFrame class="on-air" icon="👁" title={tr('Hiển thị trên sóng')} hint={tr('Mỗi phòng một bộ cài đặt riêng.')}>
        <Card title={tr('Tự ẩn lớp nền khi trình diễn')}>
          <p class="hint">
            {tr(
              'Lưới Sticker, bảng rank và các widget nền mờ đi khi có biểu diễn hoặc khi chạy thể thức khác, để không che người diễn. Trong lúc ẩn, quà vẫn được đếm bình thường. Không cần đổi gì ở OBS hay TikTok LIVE Studio.',
            )}
          </p>
          <div class="line">
            <Toggle field="on" value={settings.on} onChange={(on) => save(() => ({ on }))}>
              {tr('Bật tự ẩn')}
            </Toggle>
            <span class="grows">
              {!settings.on && <Badge tone="error">{tr('Tự ẩn đang tắt: lớp nền chỉ ẩn khi MC bấm.')}</Badge>}
            </span>
            <Badge tone={status.hidden ? 'warn' : ''}>{hideStatusText(status)}</Badge>
            <Button
              action="hide-toggle"
              title={tr('Phím tắt F9 (đổi ở Cài đặt → Phím tắt)')}
              onClick={() => ctx.run((roomId) => ctx.live.hide(roomId, 'toggle'), toggledText)}
            >
              {status.hidden ? tr('Hiện lớp nền ngay') : tr('Ẩn lớp nền ngay')}
            </Button>
          </div>
        </Card>
        <Card title={tr('Theo từng widget')} class="by-widget">
          <table>
            <thead>
              <tr>
                <th>{tr('Widget')}</th>
                <th>{tr('Khi biểu diễn')}</th>
                <th>{tr('Khi chạy thể thức khác')}</th>
                <th>{tr('Kiểu ẩn')}</th>
              </tr>
            </thead>
            <tbody>
              {BACKGROUND_WIDGETS.map((widget) => widgetRow(widget, settings.widgets[widget]))}
              <tr>
                <th scope="row">
                  <strong>{tr('Widget của phần đang chạy')}</strong>{' '}
                  <small>{tr('Duel, Solo, Multi-PK, Tự do, Giải đấu, công cụ bổ sung')}</small>
                </th>
                <td colSpan={3} class="hint">
                  {tr('Không bao giờ ẩn: đây là thứ khán giả cần thấy.')}
                </td>
              </tr>
            </tbody>
          </table>
        </Card>
        <div class="columns">
          <Card title={tr('Khi nào ẩn')}>
            <h3>{tr('Thế nào là biểu diễn')}</h3>
            <div class="switches">{switches('when', PERFORMANCES, settings.when)}</div>
            <h3>{tr('Thể thức khác')}</h3>
            <div class="switches in-row">{switches('modes', FORMAT_LABELS, settings.modes)}</div>
            <p class="hint">
              {tr('Thể thức đang bật thì lớp nền ẩn suốt từ lúc bắt đầu tới lúc MC đóng thể thức đó.')}
            </p>
          </Card>
          <Card title={tr('Thời gian')}>
            <Field label={tr('Mờ đi trong')}>
              <Select
                field="fadeMs"
                options={waits(FADES_MS, settings.fadeMs, 1000)}
                value={settings.fadeMs}
                onChange={(fadeMs) => save(() => ({ fadeMs }))}
              />
            </Field>
            <Field
              label={tr('Hiện lại sau khi xong')}
              hint={tr('Biểu diễn hoặc thể thức xong thì chờ chừng này rồi lớp nền mới hiện lại.')}
            >
              <Select
                field="afterSec"
                options={waits(AFTER_SEC, settings.afterSec, 1)}
                value={settings.afterSec}
                onChange={(afterSec) => save(() => ({ afterSec }))}
              />
            </Field>
            <p class="hint">
              {tr(
                'MC giữ quyền cuối: nút Ẩn / Hiện lớp nền ở trang Vận hành và phím tắt F9. Bấm tay thì giữ nguyên tới khi bấm lại hoặc đổi thể thức.',
              )}
            </p>
          </Card>
        </div>
      </PageFrame>
    ),
  };
}

/** The offered times, and the saved one when it is none of them. */
function waits(offered: readonly number[], saved: number, perSecond: number) {
  // The Set drops the saved value when it is already offered, so a saved 3 adds nothing, while a
  // saved 7 comes last, after 10. Without it the select would have no option for an unusual stored
  // value. Dividing by perSecond turns 300 milliseconds into 0.3, written with the decimal sign of
  // the current locale, and 0 gets a word in place of a number.
  return [...new Set([...offered, saved])].map(
    (value) =>
      [value, value === 0 ? tr('Ngay') : tr('{0} sec', [(value / perSecond).toLocaleString(getLocale())])] as const,
  );
}
