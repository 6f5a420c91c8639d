/*
 * Lays out what the mode pages have in common: the strip of presets, the side cards, the workbench
 * and links, and a box that shows and controls saving. All of it works on the `ModeEdits` of the
 * page, whose drafts hold the unsaved changes. The auto-save switch is shared by all mode pages,
 * so each frame lets its saver resume when it is mounted.
 */
import type { ComponentChildren } from 'preact';
import { useEffect } from 'preact/hooks';
import { errorText, tr } from '../../../../common/texts/i18n.ts';
import { Button, Toggle } from '../../kit/control-views.tsx';
import { Badge, Card } from '../../kit/views.tsx';
import { PageFrame } from '../parts/page-frame.tsx';
import { PresetStrip } from '../parts/presets.tsx';
import { autoSave, type ModeEdits } from './mode-edits.ts';

/** What the pages of all modes share. Its children are the workbench. */
export function ModeFrame<Settings extends object>({
  edits,
  icon,
  title,
  side,
  links,
  children,
}: {
  edits: ModeEdits<Settings>;
  icon: string;
  title: string;
  /** The cards at the left. */
  side: ComponentChildren;
  links: ComponentChildren;
  children: ComponentChildren;
}) {
  // Auto-save may have been turned on at another mode's page.
  useEffect(() => edits.drafts.saver.resume(), [edits]);
  // The strip calls `beforeSwitch`, which waits for the last change and settles the unsaved ones;
  // it answers false if the MC declines or the room is no longer open. The key on the workbench
  // makes Preact build the card anew when it changes, so nothing typed into the old inputs stays
  // behind.
  return (
    <PageFrame class="mode-page" icon={icon} title={title} tools={<SaveBox edits={edits} />}>
      <PresetStrip ctx={edits.ctx} mode={edits.mode} before={() => edits.beforeSwitch()} />
      <div class="mode-columns">
        <div class="stack">{side}</div>
        <div class="stack">
          <Card key={edits.settings.key} class="workbench" title={tr('Bàn làm việc')}>
            {children}
          </Card>
          {links}
        </div>
      </div>
    </PageFrame>
  );
}

function SaveBox<Settings extends object>({ edits }: { edits: ModeEdits<Settings> }) {
  const { ctx, drafts } = edits;
  const isAuto = autoSave.get();
  // Saving is asked first, because a draft may be dirty while a save is under way. Both buttons
  // need `dirty`, so they are disabled during a save as well as when there is nothing to save.
  const state = drafts.saver.busy() ? 'saving' : drafts.saver.dirty() ? 'dirty' : 'clean';
  const unsaved = isAuto ? tr('Chưa lưu: sẽ lưu khi bạn sửa xong ô') : tr('Có thay đổi chưa lưu');
  // Drops every draft of the page, not just the settings of the mode.
  const discard = () => {
    drafts.drop();
    ctx.toast(tr('Đã bỏ các thay đổi chưa lưu.'));
  };
  // The switch is stored before the saver is told, since the saver reads it through
  // `autoSave.get`; the other way round it would still find the old value.
  const setAuto = (on: boolean) => {
    autoSave.set(on);
    drafts.saver.autoChanged();
    ctx.toast(on ? tr('Đã bật tự lưu.') : tr('Đã tắt tự lưu: thay đổi chỉ được lưu khi bạn bấm Lưu.'));
  };
  // A refused save is explained in the tooltip of the state. Changes that wait for the end of the
  // round get their own badge whether auto-save is on or off, and the two buttons exist only while
  // it is off.
  return (
    <>
      <span data-role="save-state" data-state={state} title={drafts.refusal ? errorText(drafts.refusal) : undefined}>
        {state === 'saving' && <Badge tone="busy">{tr('Đang lưu…')}</Badge>}
        {state === 'dirty' && (
          <Badge tone="warn">{edits.awaitsRoundEnd ? tr('Thay đổi của phần chơi chờ hết vòng') : unsaved}</Badge>
        )}
        {state === 'clean' &&
          (isAuto ? <Badge tone="on">{tr('Đã lưu')}</Badge> : <Badge>{tr('Tự lưu đang tắt')}</Badge>)}
      </span>
      {!isAuto && (
        <>
          <Button action="discard" disabled={state !== 'dirty'} onClick={discard}>
            {tr('Bỏ thay đổi')}
          </Button>
          <Button class="primary" action="save" disabled={state !== 'dirty'} onClick={() => drafts.flush()}>
            {tr('Lưu')}
          </Button>
        </>
      )}
      <Toggle
        field="auto-save"
        title={tr('Bật: thay đổi được lưu ngay khi bạn sửa xong một ô. Tắt: thay đổi chờ tới khi bạn bấm Lưu.')}
        value={isAuto}
        onChange={setAuto}
      >
        {tr('Tự lưu')}
      </Toggle>
    </>
  );
}
