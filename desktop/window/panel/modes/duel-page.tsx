/*
 * Builds the settings page of the duel mode around one draft that lives as long as the page
 * object. The stored duel config passes through `duelForm` into the draft, the controls and the
 * line-up both edit that draft, and `duelPatch` turns it back into a room patch when it is saved.
 * The revive switch exists only in the form: the config itself knows just the streak number. The
 * live config handed to `render` serves only the list of links, so typed values are read from the
 * draft and not from it.
 */
import { GAME_RANGES, NO_REVIVE } from '../../../../common/live/game-settings.ts';
import { tr } from '../../../../common/texts/i18n.ts';
import { Field, Input, Select, Toggle } from '../../kit/control-views.tsx';
import { bounds } from '../../kit/controls.ts';
import type { LivePage, LivePageContext } from '../context.ts';
import { LinksCard } from '../parts/links-card.tsx';
import { boardLinks } from './board-links.ts';
import { duelForm, duelPatch } from './forms.ts';
import { LineUp } from './line-up.tsx';
import { ModeEdits } from './mode-edits.ts';
import { ModeFrame } from './mode-frame.tsx';

/**
 * The edits are made here and not in `render`, so that a redraw keeps what the MC has typed but
 * not yet saved.
 */
export function createDuelPage(ctx: LivePageContext): LivePage {
  const edits = new ModeEdits(ctx, 'duel', {
    // A stored streak of `NO_REVIVE` or more arrives as a switch that is off, with 3 in the field
    // instead of the stored number. That is why the streak input ends at `NO_REVIVE - 1`: the next
    // number up would mean off.
    stored: ({ config }) => duelForm(config.duel),
    // The patch is built wholly from the form, so the snapshot is not needed. `dancers` is: ids in
    // `order` that are not among them are left out of what is saved.
    patch: (form, _snapshot, dancers) => duelPatch(form, dancers),
  });
  const { settings } = edits;
  return {
    render: ({ config }) => (
      <ModeFrame
        edits={edits}
        icon="⚔"
        title={tr('Cấu hình Duel Dance (PK công thủ)')}
        side={
          <LineUp
            ctx={ctx}
            {...settings.choice('order')}
            placeName={placeName}
            empty={tr('Chưa ai trong hàng Duel. Bấm Thêm tất cả hoặc chọn từng anchor.')}
            note={tr(
              'Thứ tự lên sân: số 1 giữ sân trước, số 2 thách đấu đầu tiên; người thắng giữ sân, người thua rời trận.',
            )}
          />
        }
        links={
          <LinksCard
            ctx={ctx}
            links={[
              { label: tr('Widget chính (Duel)'), suffix: '?view=duel', size: '520 × 330' },
              ...boardLinks(config),
            ]}
          />
        }
      >
        <div class="field-row">
          <Field label={tr('Đếm ngược mỗi lượt (giây, 0 = không giới hạn)')}>
            <Input {...settings.number('boutSec')} {...bounds(GAME_RANGES.countdownSec)} />
          </Field>
          <Field label={tr('Lợi thế đội hình (khi hòa)')}>
            <Select
              {...settings.choice('tiePolicy')}
              options={[
                ['defender', tr('Hòa thì bên thủ thắng')],
                ['challenger', tr('Hòa thì bên công thắng')],
                ['draw', tr('Cho phép hòa (bên công xếp lại cuối hàng)')],
              ]}
            />
          </Field>
          <Field label={tr('Phương thức tính điểm')}>
            <Select
              {...settings.choice('pointMode')}
              options={[
                ['own', tr('Phân bổ theo phiếu (mỗi bên giữ phiếu của mình)')],
                ['split', tr('Chia đôi tổng phiếu')],
                ['defender', tr('Toàn bộ cho bên thủ')],
              ]}
            />
          </Field>
        </div>
        <Toggle {...settings.choice('reviveOn')}>{tr('Cho phép hồi sinh')}</Toggle>
        <div class="field-row">
          <Field
            label={tr('Chuỗi thắng để được hồi sinh')}
            hint={tr('Bên thủ thua sau chuỗi thắng này được mở lượt hồi sinh.')}
          >
            <Input
              {...settings.number('reviveStreak')}
              {...bounds([1, NO_REVIVE - 1])}
              disabled={settings.held || !settings.value.reviveOn}
            />
          </Field>
          <Field label={tr('Thời gian hồi sinh (giây)')}>
            <Input {...settings.number('reviveSec')} {...bounds(GAME_RANGES.reviveSec)} />
          </Field>
        </div>
        <p class="hint">
          {tr('Người thắng giữ sân, người thua rời trận. Quà riêng và người xem đã gắn đi theo Dancer đang trên sân.')}
        </p>
      </ModeFrame>
    ),
  };
}

/**
 * Names a place in the line-up, which counts from 1 and skips whoever is hidden. The queue starts
 * its own count after the two who open the duel, so place 3 is queue number 1 and place 5 is queue
 * number 3.
 */
function placeName(place: number): string {
  if (place === 1) return tr('Giữ sân');
  return place === 2 ? tr('Thách đấu đầu') : tr('Hàng chờ {0}', [place - 2]);
}
