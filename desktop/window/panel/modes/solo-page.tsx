/*
 * Builds the page for the Solo mode: style, countdown, fever, the levels with their targets, and
 * the widget's picture pack. The draft held by the edits object feeds the inputs, and every redraw
 * also puts it through `soloLook`, so notes and sizes describe the choice on screen and not the
 * saved one. The levels are one list in the settings, and a change to one of them sets a new list.
 */
import { GAME_RANGES, SOLO_STAGE_NAME, type SoloSettings } from '../../../../common/live/game-settings.ts';
import { tr } from '../../../../common/texts/i18n.ts';
import { Button, Field, Input, Segmented, Select, Toggle } from '../../kit/control-views.tsx';
import { bounds } from '../../kit/controls.ts';
import { Badge } from '../../kit/views.tsx';
import type { LivePage, LivePageContext } from '../context.ts';
import type { Draft } from '../drafts/drafts.ts';
import { openSkinManager } from '../packs/pack-manager.tsx';
import { LinksCard } from '../parts/links-card.tsx';
import { boardLinks } from './board-links.ts';
import { soloPatch, withNextStage } from './forms.ts';
import { Cast } from './line-up.tsx';
import { ModeEdits } from './mode-edits.ts';
import { ModeFrame } from './mode-frame.tsx';
import { packChoices, soloLook } from './solo-look.ts';

export function createSoloPage(ctx: LivePageContext): LivePage {
  // One edits object per page, kept across redraws so that unsaved input isn't lost. `soloPatch`
  // makes the change to store out of the draft.
  const edits = new ModeEdits(ctx, 'solo', { stored: ({ config }) => config.solo, patch: soloPatch });
  const { settings } = edits;
  return {
    render(snapshot) {
      // Snapshot and draft are both needed: the snapshot knows the saved skin and what the relay
      // has, the draft knows what is chosen now. With an unsaved pack that suggests 720 × 1280,
      // the sizes on the card of links change before any save.
      const { size, pubSize, isSample, notes, linkNote } = soloLook(snapshot, settings.value);
      const main = { label: tr('Widget chính (Solo)'), suffix: '?view=solo', size, pubSize };
      // The pack select works with strings, so a null skin is shown as the empty option and turned
      // back into null when chosen. It is set by hand instead of through `choice`, and must
      // therefore heed `held` itself. When the pack holds reference pictures the sample badge goes
      // to the first note, because `soloLook` puts the note about them there.
      return (
        <ModeFrame
          edits={edits}
          icon="👤"
          title={tr('Cấu hình Solo Stage')}
          side={
            <Cast
              ctx={ctx}
              note={tr(
                'Solo: chọn người biểu diễn khi bấm Bắt đầu Solo ở trang Vận hành. Mọi quà trong Solo tính cho người đó.',
              )}
            />
          }
          links={<LinksCard ctx={ctx} links={[main, ...boardLinks(snapshot.config)]} note={linkNote} />}
        >
          <div class="field-row">
            <Field group label={tr('Kiểu Solo')}>
              <Segmented
                {...settings.choice('submode')}
                options={[
                  ['free', tr('Kiểu tự do')],
                  ['stage', tr('Chế độ giai đoạn')],
                ]}
              />
            </Field>
            <Field label={tr('Đếm ngược (giây, 0 = không giới hạn)')}>
              <Input {...settings.number('baseSec')} {...bounds(GAME_RANGES.countdownSec)} />
            </Field>
          </div>
          <div class="field-row">
            <Toggle {...settings.choice('feverEnabled')}>{tr('Fever Time')}</Toggle>
            <Field label={tr('Fever tối thiểu (giây)')}>
              <Input {...settings.number('feverSec')} {...bounds(GAME_RANGES.feverSec)} />
            </Field>
            <Toggle {...settings.choice('feverOverflow')}>{tr('Cộng giờ còn dư vào Fever')}</Toggle>
          </div>
          <h3>{tr('Cài đặt mức: tên và điểm mục tiêu, tăng dần')}</h3>
          <Stages settings={settings} />
          <p class="hint">
            {tr(
              'Đạt mức cuối trước khi hết giờ thì MC mới bấm được Fever. Kiểu tự do chỉ đổi màu theo mức và chạy hết giờ.',
            )}
          </p>
          <h3>{tr('Giao diện widget Solo')}</h3>
          <div class="pack-choice">
            <Field label={tr('Bộ hình')}>
              <Select
                field="skin"
                disabled={settings.held}
                options={packChoices(snapshot)}
                value={settings.value.skin ?? ''}
                onChange={(id) => settings.set({ skin: id || null })}
              />
            </Field>
            <Button action="pack-manager" onClick={() => openSkinManager(ctx)}>
              {tr('Quản lý bộ hình…')}
            </Button>
          </div>
          {notes.map((note, at) => (
            <p key={note} class="hint">
              {isSample && at === 0 && <Badge tone="warn">{tr('MẪU THỬ')}</Badge>} {note}
            </p>
          ))}
        </ModeFrame>
      );
    },
  };
}

/**
 * Draws the list of levels with their names and targets. Typing goes through the draft's own
 * helpers for text and numbers, while adding and removing set the whole list at once and are
 * switched off while the draft is held.
 */
function Stages({ settings }: { settings: Draft<SoloSettings> }) {
  const { stages } = settings.value;
  // The two ends of the allowed number of levels. Removing stops at the fewest and adding at the
  // most, so these buttons can't take the list out of its range.
  const [fewest, most] = GAME_RANGES.soloStages;
  // Reads the draft again when it is called, not the list from the last drawing, so a late commit
  // builds on changes made in between. For `at` 1 and a target of 500, the second level is copied
  // with the new target and the others are passed on as they are.
  const changed = (at: number, changes: Partial<SoloSettings['stages'][number]>) => ({
    stages: settings.value.stages.map((stage, place) => (place === at ? { ...stage, ...changes } : stage)),
  });
  // The place serves as key and as label, so after removing the first of three levels the
  // remaining two are Lv1 and Lv2. `toSpliced` returns a copy, which leaves the list in the draft
  // untouched until `set` replaces it.
  return (
    <>
      <ol class="stages">
        {stages.map(({ name, target }, at) => (
          // A level has no id: it is its place.
          <li key={at}>
            <span class="hint">Lv{at + 1}</span>
            <Input
              field="stage-name"
              aria-label={`Lv${at + 1} · ${tr('Tên')}`}
              maxLength={SOLO_STAGE_NAME}
              {...settings.typed(name, (text) => changed(at, { name: text }))}
            />
            <Input
              field="stage-target"
              aria-label={`Lv${at + 1} · ${tr('Điểm mục tiêu')}`}
              min={1}
              {...settings.typedNumber(target, (points) => changed(at, { target: points }))}
            />
            <Button
              class="danger quiet only-icon"
              action="stage-remove"
              title={tr('Xóa')}
              disabled={settings.held || stages.length <= fewest}
              onClick={() => settings.set({ stages: stages.toSpliced(at, 1) })}
            >
              ✕
            </Button>
          </li>
        ))}
      </ol>
      <Button
        action="stage-add"
        disabled={settings.held || stages.length >= most}
        onClick={() => settings.set({ stages: withNextStage(stages) })}
      >
        {tr('+ Thêm mức')}
      </Button>
    </>
  );
}
