/*
 * Draws the tournament's settings from a SetupEditor. The fields write to its draft, while the
 * templates and the widget links come from the snapshot. Using or saving a template goes through
 * the editor's handOver, which first saves all edits and runs the job only if that succeeded.
 * Deleting one leaves the settings alone and goes straight to the live side.
 */
import { useState } from 'preact/hooks';
import { GAME_RANGES, GIAI_LIMITS } from '../../../../common/live/game-settings.ts';
import { tr } from '../../../../common/texts/i18n.ts';
import { Button, Field, Input, Select, Toggle } from '../../kit/control-views.tsx';
import { bounds } from '../../kit/controls.ts';
import { confirmDialog } from '../../kit/dialog.ts';
import { dotted } from '../../kit/format.ts';
import { Card } from '../../kit/views.tsx';
import { ContestantsCard } from './contestants-card.tsx';
import { GiaiLinks } from './links-card.tsx';
import { askText } from './setup-dialogs.tsx';
import type { SetupEditor } from './setup-editor.ts';
import { StagesCard } from './stages-card.tsx';

/** Who takes part in the tournament, through which stages, and how its widget shows it. */
export function SetupScreen({ editor }: { editor: SetupEditor }) {
  const { ctx, draft } = editor;
  // A new draft key mounts everything below anew, so local state such as the chosen template
  // starts over. While the settings are handed over the whole screen is inert, and nothing can be
  // typed into a draft that is about to be replaced.
  return (
    <div key={draft.key} class="giai-setup stack" inert={editor.isHandedOver}>
      <div class="setup-top">
        <Field label={tr('Tên giải')}>
          <Input
            {...draft.text('name')}
            field="giai-name"
            maxLength={GIAI_LIMITS.event}
            placeholder={tr('Tên giải, ví dụ Thi công hội tháng 12')}
          />
        </Field>
        <Templates editor={editor} />
      </div>
      {editor.isRunning && (
        <p class="running-note">
          {tr(
            'Giải đang chạy: sửa thí sinh và chặng chưa chạy thì được; thêm, xóa hay đổi thứ tự chặng nên làm khi chưa bắt đầu.',
          )}
        </p>
      )}
      <div class="setup-lists">
        <ContestantsCard editor={editor} />
        <StagesCard editor={editor} />
      </div>
      <div class="setup-widget">
        <Card title={tr('Bảng xếp hạng trên widget')}>
          <Field label={tr('Số dòng')}>
            <Input {...draft.number('rows')} field="giai-rows" {...bounds(GAME_RANGES.rows)} />
          </Field>
          <Toggle {...draft.choice('showScores')}>{tr('Hiện điểm (tắt = chỉ thứ hạng)')}</Toggle>
          <Toggle {...draft.choice('cut')}>{tr('Hiện vạch đi tiếp')}</Toggle>
        </Card>
        <GiaiLinks ctx={ctx} />
      </div>
    </div>
  );
}

function Templates({ editor }: { editor: SetupEditor }) {
  const { ctx, draft } = editor;
  const templates = ctx.snap().giaiTemplates;
  const [chosenId, setChosenId] = useState('');
  // Looked up at each drawing: when the template is no longer in the snapshot, this is undefined
  // and the select falls back to its first entry.
  const chosen = templates.find(({ id }) => id === chosenId);

  const use = async () => {
    if (!chosen) return ctx.toast('Chọn một mẫu.', true);
    const message = tr('Chuỗi chặng và cách hiện bảng xếp hạng được thay bằng của mẫu. Danh sách thí sinh giữ nguyên.');
    // Asked before the handover, so that a "no" neither saves the draft nor locks the screen.
    if (!(await confirmDialog(tr('Dùng mẫu này?'), message, tr('Dùng mẫu')))) return;
    await editor.handOver((roomId) => ctx.live.giai(roomId, 'use-template', { id: chosen.id }));
  };
  const save = async () => {
    // The name proposed is the one in the draft, even if it is not saved yet. A cancelled dialog
    // gives null and nothing happens.
    const name = await askText(ctx, tr('Lưu thành mẫu'), tr('Tên mẫu'), draft.value.name);
    if (name) await editor.handOver((roomId) => ctx.live.giai(roomId, 'save-template', { name }));
  };
  const remove = async () => {
    // Built-in templates can be used but not deleted, so they get the same notice as no choice at
    // all.
    if (!chosen || chosen.builtIn) return ctx.toast('Chọn một mẫu bạn đã lưu (mẫu có sẵn không xóa được).', true);
    const title = tr('Xóa mẫu {0}?', [chosen.name]);
    if (!(await confirmDialog(title, tr('Giải đang dựng không bị ảnh hưởng.'), tr('Xóa'), true))) return;
    // Its id goes to the next template that is saved.
    if (await ctx.run((roomId) => ctx.live.giai(roomId, 'delete-template', { id: chosen.id }))) setChosenId('');
  };
  // Only the use of a template is barred while the tournament runs, as it would replace the chain
  // of stages. Names of built-in templates are translated; those the MC saved are shown as she
  // wrote them.
  return (
    <>
      <Field label={tr('Mẫu')}>
        <Select
          field="giai-template"
          options={[
            ['', tr('Dựng từ mẫu…')],
            ...templates.map(({ id, name, builtIn }) => [id, builtIn ? dotted(tr(name), tr('có sẵn')) : name] as const),
          ]}
          value={chosen?.id ?? ''}
          onChange={setChosenId}
        />
      </Field>
      <div class="line">
        <Button action="giai-use-template" disabled={editor.isRunning} onClick={use}>
          {tr('Dùng mẫu')}
        </Button>
        <Button action="giai-save-template" onClick={save}>
          {tr('Lưu thành mẫu…')}
        </Button>
        <Button class="danger" action="giai-delete-template" onClick={remove}>
          {tr('Xóa mẫu')}
        </Button>
      </div>
    </>
  );
}
