/*
 * Builds the settings page of the Sticker Dance mode from three separate drafts: the mode's own
 * settings, the special gift rows and the look of the special gifts. The drafts are created once
 * with the page, and each render only binds controls to them, so unsaved input outlives a redraw.
 * Each draft pairs a function that reads the stored config with one that turns the form back into
 * a change. The round duration stands outside the drafts: it is kept in the stored choices and
 * takes effect when picked.
 */
import type { RoomLiveConfig } from '../../../../common/live/live-config.ts';
import { STICKER_RANGES } from '../../../../common/live/sticker-board.ts';
import { tr } from '../../../../common/texts/i18n.ts';
import { Field, Input, Segmented, Select, Toggle } from '../../kit/control-views.tsx';
import { bounds } from '../../kit/controls.ts';
import { Badge } from '../../kit/views.tsx';
import type { LivePage, LivePageContext } from '../context.ts';
import { specialGiftsLink } from '../parts/gifts.ts';
import { LinksCard } from '../parts/links-card.tsx';
import type { WidgetLink } from '../parts/widget-links.tsx';
import { roundDuration, roundDurationOptions } from '../stored-choices.ts';
import { boardLinks } from './board-links.ts';
import { playsForm, playsPatch, stickerForm, stickerPatch, wholeNumbers } from './forms.ts';
import { Cast } from './line-up.tsx';
import { ModeEdits } from './mode-edits.ts';
import { ModeFrame } from './mode-frame.tsx';
import { SpecialGifts } from './special-gifts.tsx';
import { StickerGrid } from './sticker-grid.tsx';
import { Teams } from './teams.tsx';

export function createStickerPage(ctx: LivePageContext): LivePage {
  // The stored function fills the form from the config and the patch function does the reverse, so
  // a new form field has to be handled by both stickerForm and stickerPatch. The patch also
  // receives the dancers, which stickerPatch needs to build its result.
  const edits = new ModeEdits(ctx, 'sticker', {
    stored: ({ config }) => stickerForm(config),
    patch: (form, _snapshot, dancers) => stickerPatch(form, dancers),
  });
  const { settings, drafts } = edits;
  // These two are the room's, not a phần chơi's: no round holds them.
  const plays = drafts.part('plays', {
    // The patch comes in two steps: the edited rows first, then the config, whose gameplayGifts
    // are merged with the rows in playsPatch. The form therefore need not carry everything a
    // stored gift holds.
    stored: ({ config }) => playsForm(config.gameplayGifts),
    patch:
      (rows) =>
      ({ gameplayGifts }) =>
        playsPatch(rows, gameplayGifts),
    saved: tr('Đã lưu quà đặc biệt.'),
  });
  const look = drafts.part('special', {
    stored: ({ config }) => config.special,
    // Spaces around the title are removed only on saving, so the MC can type a space between words
    // without the field changing under the cursor.
    patch: (special) => ({ special: { ...special, title: special.title.trim() } }),
    saved: tr('Đã lưu giao diện Quà đặc biệt.'),
  });
  return {
    // Decay seconds are bounded from 1 up to the range's own maximum, and the field is disabled
    // while decay is off or the settings are held. The team editor is rendered only while team
    // mode is on in the draft, so it appears before anything is saved.
    render: ({ config }) => (
      <ModeFrame
        edits={edits}
        icon="▦"
        title={tr('Chế độ Sticker Dance')}
        side={
          <>
            <Cast
              ctx={ctx}
              note={tr(
                'Sticker dùng mọi Dancer đang hiện trên Bảng Dancer (Dancer nghỉ không lên widget). Thứ tự ô theo thứ tự Dancer.',
              )}
            />
            <SpecialGifts edits={edits} plays={plays} look={look} />
          </>
        }
        links={<LinksCard ctx={ctx} links={linksOf(config)} />}
      >
        <div class="field-row">
          <Field label={tr('Bố cục lưới')}>
            <Select
              {...settings.choice('columns')}
              options={wholeNumbers(STICKER_RANGES.columns).map((count) => [count, tr('{0} ô mỗi hàng', [count])])}
            />
          </Field>
          <Field group label={tr('Hiển thị điểm dưới dạng')}>
            <Segmented
              {...settings.choice('scoreDisplay')}
              options={[
                ['count', tr('Số lượng')],
                ['score', tr('Điểm vòng (đã liên kết)')],
              ]}
            />
          </Field>
          <Field
            label={tr('RT (thời lượng vòng mặc định)')}
            hint={tr('Đếm ngược mỗi vòng; bấm Bắt đầu vòng ở trang Vận hành.')}
          >
            <Select
              field="round-duration"
              options={roundDurationOptions()}
              value={roundDuration.get()}
              onChange={(seconds) => {
                roundDuration.set(seconds);
                // The stored choice is not part of a draft, and the select reads it with get
                // during render, so the page has to be redrawn to show the new value.
                ctx.redraw();
              }}
            />
          </Field>
        </div>
        <div class="field-row">
          <Toggle {...settings.choice('decayOn')}>{tr('Cơ chế suy giảm')}</Toggle>
          <Field
            label={tr('Thời gian suy giảm (giây)')}
            hint={tr('Không nhận quà trong số giây này thì điểm sticker về 0.')}
          >
            <Input
              {...settings.number('decaySec')}
              {...bounds([1, STICKER_RANGES.decaySec[1]])}
              disabled={settings.held || !settings.value.decayOn}
            />
          </Field>
        </div>
        <StickerGrid edits={edits} />
        <p>
          <Badge tone="info">{tr('Quà riêng lấy từ trang Anchor & quà riêng')}</Badge>
        </p>
        <Toggle {...settings.choice('teamsOn')}>{tr('Chế độ đội')}</Toggle>
        {settings.value.teamsOn && <Teams dancers={ctx.present()} settings={settings} />}
      </ModeFrame>
    ),
  };
}

/**
 * Called on each render, because the special gift link and the board links are made from the
 * config.
 */
function linksOf(config: RoomLiveConfig): WidgetLink[] {
  return [
    { label: tr('Widget chính (lưới quà)'), suffix: '?view=sticker', size: tr('Tuỳ số ô') },
    specialGiftsLink(config),
    { label: tr('Xếp hạng đội'), suffix: '?view=teams', size: '500 × 360' },
    ...boardLinks(config),
  ];
}
