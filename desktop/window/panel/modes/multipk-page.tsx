/*
 * Builds the page on which the MC sets up Multi-PK: who takes part and in which order, the number
 * of places, the countdown and what the widget shows. The edits object is made once per page and
 * holds the draft, while the render function runs again for a new snapshot. Inputs and line-up
 * both read and write that draft, so they agree with each other before anything is saved. The
 * snapshot itself is needed just for the links.
 */
import { GAME_RANGES } from '../../../../common/live/game-settings.ts';
import { tr } from '../../../../common/texts/i18n.ts';
import { Field, Input, Select, Toggle } from '../../kit/control-views.tsx';
import { bounds } from '../../kit/controls.ts';
import type { LivePage, LivePageContext } from '../context.ts';
import { LinksCard } from '../parts/links-card.tsx';
import { boardLinks } from './board-links.ts';
import { inRoom, wholeNumbers } from './forms.ts';
import { LineUp } from './line-up.tsx';
import { ModeEdits } from './mode-edits.ts';
import { ModeFrame } from './mode-frame.tsx';

export function createMultiPkPage(ctx: LivePageContext): LivePage {
  // Made outside `render`, so that a redraw doesn't throw away what has been typed. `stored` picks
  // this mode's part out of a snapshot. `patch` turns the draft into the change to save, passing
  // it through `inRoom` with the dancers.
  const edits = new ModeEdits(ctx, 'multipk', {
    stored: ({ config }) => config.multipk,
    patch: (multipk, _snapshot, dancers) => ({ multipk: inRoom(multipk, dancers) }),
  });
  const { settings } = edits;
  return {
    // The line-up takes its number of leading places from the draft, so the badges follow the
    // slots at once. With three slots, places 1 to 3 are on stage and place 4 waits.
    render: ({ config }) => (
      <ModeFrame
        edits={edits}
        icon="🏆"
        title={tr('Cấu hình Multi-PK')}
        side={
          <LineUp
            ctx={ctx}
            {...settings.choice('order')}
            leading={settings.value.slots}
            placeName={(place) => (place <= settings.value.slots ? tr('Lên sân') : tr('Chờ'))}
            empty={tr('Chưa ai trong danh sách Multi-PK. Bấm Thêm tất cả hoặc chọn từng anchor.')}
            note={tr('Các vị trí đầu lên sân trước (theo Số vị trí). Muốn xoay người, đổi thứ tự trước lượt sau.')}
          />
        }
        links={
          <LinksCard
            ctx={ctx}
            links={[
              { label: tr('Widget chính (Multi-PK)'), suffix: '?view=multipk', size: '560 × 300' },
              ...boardLinks(config),
            ]}
          />
        }
      >
        <div class="field-row">
          <Field label={tr('Số người tham gia')}>
            <Select
              {...settings.choice('slots')}
              options={wholeNumbers(GAME_RANGES.slots).map((slots) => [slots, tr('{0} người', [slots])])}
            />
          </Field>
          <Field label={tr('Đếm ngược (giây, 0 = không giới hạn)')}>
            <Input {...settings.number('roundSec')} {...bounds(GAME_RANGES.countdownSec)} />
          </Field>
        </div>
        <div class="switches">
          <Toggle {...settings.choice('showParticipants')}>{tr('Hiện số người ủng hộ')}</Toggle>
          <Toggle {...settings.choice('fog')}>{tr('Ẩn điểm (sương mù) cho tới khi MC hiện')}</Toggle>
        </div>
        <p class="hint">
          {tr(
            'Người dẫn đầu duy nhất được phóng to kèm vương miện trên widget. Quà riêng và người xem đã gắn đi theo Dancer ở vị trí đó.',
          )}
        </p>
      </ModeFrame>
    ),
  };
}
