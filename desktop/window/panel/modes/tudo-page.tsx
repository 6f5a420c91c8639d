/*
 * Builds the settings page of the free mode: turn length, target score, ranking and the order in
 * which dancers go on. One draft, created with the page, holds the whole tudo config, and each
 * render binds the controls to it. On saving, inRoom adjusts the form to the room's dancers before
 * it becomes the patch. The widget links follow the saved config and not the draft, so their sizes
 * change only after a save.
 */
import { GAME_RANGES } from '../../../../common/live/game-settings.ts';
import { tr } from '../../../../common/texts/i18n.ts';
import { Field, Input, Select, Toggle } from '../../kit/control-views.tsx';
import { bounds } from '../../kit/controls.ts';
import type { LivePage, LivePageContext } from '../context.ts';
import { LinksCard } from '../parts/links-card.tsx';
import { rankSize } from '../parts/source-sizes.ts';
import type { WidgetLink } from '../parts/widget-links.tsx';
import { likesLink } from './board-links.ts';
import { inRoom } from './forms.ts';
import { LineUp } from './line-up.tsx';
import { ModeEdits } from './mode-edits.ts';
import { ModeFrame } from './mode-frame.tsx';

/** The free mode. */
export function createTudoPage(ctx: LivePageContext): LivePage {
  const edits = new ModeEdits(ctx, 'tudo', {
    // The form is the stored tudo object itself, with no conversion, unlike modes that have a form
    // shape of their own. A new setting there reaches the draft without further mapping.
    stored: ({ config }) => config.tudo,
    // The order in the form refers to dancers, and the room can change while the form is open, so
    // the dancers are taken into account when the patch is made.
    patch: (tudo, _snapshot, dancers) => ({ tudo: inRoom(tudo, dancers) }),
  });
  const { settings } = edits;
  // Kept as a function because this body runs once per page, while the hold and the target switch
  // change later. Each render has to ask again; a plain value would stay as it was when the page
  // was created. It disables both the target score and the choice of what happens on reaching it.
  const lacksTarget = () => settings.held || !settings.value.targetOn;
  return {
    // In the line-up, place counts from 1: the first place has its own wording and later ones show
    // their number. The turn length accepts 0, which means no limit.
    render: ({ config }) => (
      <ModeFrame
        edits={edits}
        icon="⏱"
        title={tr('Cấu hình Chế độ tự do')}
        side={
          <LineUp
            ctx={ctx}
            {...settings.choice('order')}
            placeName={(place) => (place === 1 ? tr('Lên đầu tiên') : tr('Thứ {0}', [place]))}
            empty={tr('Chưa sắp thứ tự: lượt lên sân theo thứ tự Bảng Dancer. Bấm Thêm tất cả để tự sắp.')}
            note={tr(
              'Thứ tự lên sân: trang Vận hành đề xuất người kế tiếp theo danh sách này, hết danh sách thì quay lại đầu. MC đổi được người trước khi bấm Bắt đầu lượt.',
            )}
          />
        }
        links={<LinksCard ctx={ctx} links={linksOf(config.tudo.rows)} />}
      >
        <div class="field-row">
          <Field label={tr('Countdown per turn (seconds, 0 = no limit)')}>
            <Input {...settings.number('turnSec')} {...bounds(GAME_RANGES.countdownSec)} />
          </Field>
        </div>
        <h3>{tr('Điểm mục tiêu')}</h3>
        <Toggle {...settings.choice('targetOn')}>{tr('Điểm mục tiêu mỗi lượt')}</Toggle>
        <div class="field-row">
          <Field label={tr('Điểm')}>
            <Input {...settings.number('target')} {...bounds(GAME_RANGES.target)} disabled={lacksTarget()} />
          </Field>
          <Field label={tr('Khi đạt mục tiêu')}>
            <Select
              {...settings.choice('onReach')}
              disabled={lacksTarget()}
              options={[
                ['continue', tr('Đồng hồ vẫn chạy hết giờ, quà vẫn tính')],
                ['stop', tr('Kết thúc lượt ngay khi đạt')],
              ]}
            />
          </Field>
        </div>
        <h3>{tr('Bảng xếp hạng')}</h3>
        <div class="field-row">
          <Field label={tr('Xếp hạng theo')}>
            <Select
              {...settings.choice('rank')}
              options={[
                ['sum', tr('Tổng điểm các lượt')],
                ['best', tr('Lượt cao nhất')],
              ]}
            />
          </Field>
          <Field label={tr('Số dòng trên widget')}>
            <Input {...settings.number('rows')} {...bounds(GAME_RANGES.rows)} />
          </Field>
        </div>
        <Toggle {...settings.choice('showScores')}>{tr('Hiện điểm trên bảng xếp hạng')}</Toggle>
        <p class="hint">
          {tr(
            'Từng người lên sân lần lượt. Mọi quà đến trong lượt tính cho người đang trên sân, kể cả quà riêng của Dancer khác. Đạt mục tiêu: widget báo ĐẠT MỤC TIÊU ngay; hết giờ ghi kết quả lượt Đạt hoặc Chưa đạt. Không bật mục tiêu thì chỉ đếm điểm.',
          )}
        </p>
        <p class="hint">
          {tr(
            'Bảng xếp hạng tính các lượt từ khi mở Chế độ tự do tới khi MC bấm Đóng ở trang Vận hành. Cài đặt mới áp dụng từ lượt sau.',
          )}
        </p>
      </ModeFrame>
    ),
  };
}

/**
 * Takes the saved number of rows because two of the widgets grow with it.
 */
function linksOf(rows: number): WidgetLink[] {
  // The main widget has a fixed 250 pixels plus 48 for each ranking row, so 5 rows give 250 + 240
  // = 490 and the size reads 340 × 490. The card and chase views have fixed sizes, and the ranking
  // alone gets its size from rankSize.
  return [
    {
      label: tr('Widget chính (thẻ người trên sân + bảng xếp hạng)'),
      suffix: '?view=tudo',
      size: `340 × ${250 + 48 * rows}`,
    },
    { label: tr('Chỉ thẻ người trên sân'), suffix: '?view=tudo&part=card', size: '340 × 190' },
    { label: tr('Khung đuổi hạng (Chasing)'), suffix: '?view=tudo&part=chase', size: '282 × 104' },
    { label: tr('Chỉ bảng xếp hạng Chế độ tự do'), suffix: '?view=tudo&part=rank', size: rankSize(rows) },
    likesLink(),
  ];
}
