/*
 * Draws the editor for a tournament's chain of stages: a box for each stage of the draft, and a
 * button that appends another. The controls show the draft's values, while the stored copy of a
 * stage decides which fields exist and which are open. An edit never changes a stage in place: a
 * new stages array is built and handed to the draft, so adding, moving, removing and typing all
 * take the same path. Edits and removals find their stage by id, moves by its place in the list.
 */
import { useMemo } from 'preact/hooks';
import { GAME_RANGES, GIAI_LIMITS, type GiaiStage } from '../../../../common/live/game-settings.ts';
import { tr } from '../../../../common/texts/i18n.ts';
import { Button, Field, Input, Select, Toggle } from '../../kit/control-views.tsx';
import { bounds } from '../../kit/controls.ts';
import { confirmDialog } from '../../kit/dialog.ts';
import { Card, Empty } from '../../kit/views.tsx';
import type { SetupEditor } from './setup-editor.ts';
import { newStage, withChange } from './setup-edits.ts';
import { ADVANCE, ENTRANTS, KINDS, ORDERS, REACH, RETAKES, STARTS, TIES } from './vocabulary.ts';

export function StagesCard({ editor }: { editor: SetupEditor }) {
  const { ctx, draft, isRunning, begunStages } = editor;
  const { stages } = draft.value;
  // A stage that was just added isn't among the stored ones yet. Its box then gets the draft's own
  // stage as the stored one, so its fields open and close at once.
  const stored = ctx.snap().config.giai.stages;
  // The boxes are built again only when one of the listed values changes; Preact skips an element
  // it is handed unchanged. The callback doesn't mention isRunning, but StageBox reads it from the
  // editor, so without it in the list the buttons could keep an old disabled state. With
  // begunStages at 2, the boxes at index 0 and 1 count as begun, which locks their kind and
  // nothing else.
  const boxes = useMemo(
    () =>
      stages.map((stage, index) => (
        <StageBox
          key={stage.id}
          {...{ editor, stage, index }}
          stored={stored.find(({ id }) => id === stage.id) ?? stage}
          hasBegun={index < begunStages}
        />
      )),
    [editor, stages, stored, isRunning, begunStages],
  );
  return (
    <Card title={tr('Chuỗi chặng · {0}', [stages.length])}>
      {boxes}
      {stages.length === 0 && (
        <Empty icon="🏁">{tr('Chưa có chặng. Chọn một mẫu rồi bấm Dùng mẫu, hoặc + Thêm chặng.')}</Empty>
      )}
      <div class="line">
        <Button
          class="primary"
          action="giai-add-stage"
          disabled={isRunning}
          onClick={() => draft.set({ stages: [...stages, newStage(draft.value)] })}
        >
          {tr('+ Thêm chặng')}
        </Button>
      </div>
      <p class="hint">
        {tr(
          'Mỗi chặng chọn: kiểu lượt, ai lên sân, thứ tự, đếm ngược và điểm mục tiêu, điểm đầu chặng, ai đi tiếp. Mọi quà đến trong lượt tính cho thí sinh đang trên sân, cộng điểm ± của MC.',
        )}
      </p>
    </Card>
  );
}

interface BoxProps {
  editor: SetupEditor;
  stage: GiaiStage;
  /** It decides which fields are there and open, so that one with a refused value can't be shut away. */
  stored: GiaiStage;
}

/**
 * The list of kinds shows the draft, but the part below it follows the stored kind. After a change
 * from 'tung' to 'nghi' the scoring fields stay until the new kind is stored. The widget text is
 * there for both kinds, with the stored name in capitals as its placeholder.
 */
function StageBox({ editor, stage, stored, index, hasBegun }: BoxProps & { index: number; hasBegun: boolean }) {
  const { draft, isRunning } = editor;
  const { stages } = draft.value;
  const { text, choice } = stageFields(editor, stage);
  // The place is counted in the list from which the stage has already been taken. In [A, B, C],
  // moving A down removes index 0 and inserts at 1 of [B, C], giving [B, A, C]. Moving the first
  // stage up would ask for -1, which toSpliced counts from the end, so the buttons are disabled at
  // both ends.
  const moveTo = (place: number) => draft.set({ stages: stages.toSpliced(index, 1).toSpliced(place, 0, stage) });
  const remove = async () => {
    const title = tr('Bỏ chặng {0}?', [stage.name]);
    if (!(await confirmDialog(title, tr('Chặng này bị bỏ khỏi chuỗi.'), tr('Bỏ chặng'), true))) return;
    // The chain is read again after the dialog is answered, since the list from the time of
    // drawing may be out of date by then. Filtering by id also leaves the others alone if this
    // stage has moved or is already gone.
    draft.set({ stages: draft.value.stages.filter(({ id }) => id !== stage.id) });
  };
  return (
    <section class="stage-box" data-stage={stage.id} data-kind={stored.kind}>
      <header>
        <span class="place">{index + 1}</span>
        <Input {...text('name')} aria-label={tr('Tên chặng')} />
        <Select {...choice('kind')} disabled={hasBegun} aria-label={tr('Kiểu lượt')} options={KINDS} />
        <Button
          class="only-icon"
          action="stage-up"
          title={tr('Lên trước')}
          disabled={isRunning || index === 0}
          onClick={() => moveTo(index - 1)}
        >
          ▲
        </Button>
        <Button
          class="only-icon"
          action="stage-down"
          title={tr('Xuống sau')}
          disabled={isRunning || index === stages.length - 1}
          onClick={() => moveTo(index + 1)}
        >
          ▼
        </Button>
        <Button
          class="danger only-icon"
          action="stage-remove"
          title={tr('Bỏ chặng')}
          disabled={isRunning}
          onClick={remove}
        >
          ✕
        </Button>
      </header>
      {stored.kind === 'tung' ? (
        <Scoring {...{ editor, stage, stored }} />
      ) : (
        <p class="hint">
          {tr('Tiết mục không tính điểm (mở màn, khách mời…): MC bấm Xong để sang chặng sau; mọi thí sinh đi tiếp.')}
        </p>
      )}
      <Field label={tr('Chữ trên widget')}>
        <Input {...text('title')} placeholder={stored.name.toUpperCase()} />
      </Field>
    </section>
  );
}

function Scoring({ editor, stage, stored }: BoxProps) {
  // For these fields the second argument is the least value, and a third replaces it as the
  // fallback: an emptied N becomes 1, an emptied percentage 50, and an emptied turn length stays
  // at 0, no limit. Attributes written after the spread win, so the turn length is called
  // stage-turn and not stage-turnSec.
  const { choice, number } = stageFields(editor, stage);
  return (
    <>
      <div class="stage-fields">
        <Field label={tr('Ai lên sân')}>
          <Select {...choice('entrants')} options={ENTRANTS} />
        </Field>
        <Field label={tr('Thứ tự lên sân')}>
          <Select {...choice('order')} options={ORDERS} />
        </Field>
        <Field label={tr('Countdown per turn (seconds, 0 = no limit)')}>
          <Input {...number('turnSec', 0)} field="stage-turn" {...bounds(GAME_RANGES.countdownSec)} />
        </Field>
        <Toggle {...choice('targetOn')}>{tr('Điểm mục tiêu')}</Toggle>
        <Field label={tr('Điểm')}>
          <Input {...number('target', 1)} disabled={!stored.targetOn} />
        </Field>
        <Field label={tr('Khi đạt mục tiêu')}>
          <Select {...choice('onReach')} options={REACH} disabled={!stored.targetOn} />
        </Field>
        <Field label={tr('Điểm đầu chặng')}>
          <Select {...choice('start')} options={STARTS} />
        </Field>
        <Field label={tr('Phần trăm mang theo')}>
          <Input {...number('part', 1, 50)} max={100} disabled={stored.start !== 'part'} />
        </Field>
        <Field label={tr('Khi thi lại')}>
          <Select {...choice('retake')} options={RETAKES} />
        </Field>
      </div>
      <div class="stage-fields advance">
        <Field label={tr('Ai đi tiếp')}>
          <Select {...choice('advance')} options={ADVANCE} />
        </Field>
        <Field label={tr('Số người (N)')}>
          <Input {...number('n', 1)} disabled={stored.advance !== 'top' && stored.advance !== 'top-team'} />
        </Field>
        <Field label={tr('Mức điểm')}>
          <Input {...number('min', 0)} disabled={stored.advance !== 'min'} />
        </Field>
        <Field label={tr('Bằng điểm ở vạch')}>
          <Select {...choice('tie')} options={TIES} />
        </Field>
      </div>
    </>
  );
}

/** What the controls of one stage are given. */
function stageFields({ draft }: SetupEditor, stage: GiaiStage) {
  // Takes the stages from the draft at the moment of the edit and not at the time of drawing, so
  // an edit made before the next drawing doesn't undo the one before it.
  const changed = (change: Partial<GiaiStage>) => ({ stages: withChange(draft.value.stages, stage.id, change) });
  return {
    // The type parameter ties the value and the handler to the same property, so a list of orders
    // can't write into the tie rule. A choice is set in the draft directly, whereas text and
    // numbers go through the draft's helpers for typed input.
    choice: <Key extends keyof GiaiStage>(key: Key) => ({
      field: `stage-${key}`,
      value: stage[key],
      onChange: (value: GiaiStage[Key]) => draft.set(changed({ [key]: value })),
    }),
    text: (key: 'name' | 'title') => ({
      field: `stage-${key}`,
      maxLength: GIAI_LIMITS[key],
      ...draft.typed(stage[key], (text) => changed({ [key]: text })),
    }),
    /** `unset` stands for 0 and for an empty field. */
    number: (key: 'turnSec' | 'target' | 'part' | 'n' | 'min', min: number, unset = min) => ({
      field: `stage-${key}`,
      min,
      ...draft.typedNumber(stage[key], (value) => changed({ [key]: value || unset })),
    }),
  };
}
