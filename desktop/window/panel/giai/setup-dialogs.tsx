/*
 * Two dialogs that ask the MC for text and answer with a promise. Each keeps what is typed in its
 * own state and closes with a value only if there is more than white space in it; otherwise a
 * notice appears and the dialog stays open with the text. The cancel button closes without a
 * value, which callers must treat as no answer.
 */
import { useState } from 'preact/hooks';
import { GIAI_LIMITS } from '../../../../common/live/game-settings.ts';
import { tr } from '../../../../common/texts/i18n.ts';
import { Button, Field, Input, TextArea } from '../../kit/control-views.tsx';
import { Dialog } from '../../kit/dialog-view.tsx';
import type { LivePageContext } from '../context.ts';

/** Asks for a name; the answer is trimmed, and never empty. */
export function askText(ctx: LivePageContext, title: string, label: string, value: string): Promise<string | null> {
  // The callback uses hooks, so it has to run as a component that is drawn again on each key.
  return ctx.dialog<string>((close) => {
    const [text, setText] = useState(value);
    const save = () => (text.trim() ? close(text.trim()) : ctx.toast('Nhập tên.', true));
    // The save button submits, so Enter in the field saves too.
    const footer = (
      <>
        <Button onClick={() => close()}>{tr('Hủy')}</Button>
        <Button type="submit" class="primary" action="giai-ask-save" onClick={save}>
          {tr('Lưu')}
        </Button>
      </>
    );
    return (
      <Dialog title={title} footer={footer}>
        <Field label={label}>
          <Input field="giai-ask" autofocus maxLength={GIAI_LIMITS.event} value={text} onInput={setText} />
        </Field>
      </Dialog>
    );
  });
}

/** Asks for rows of a spreadsheet, and whether they take the place of the list. */
export function pasteDialog(ctx: LivePageContext): Promise<{ text: string; replace: boolean } | null> {
  return ctx.dialog((close) => {
    const [text, setText] = useState('');
    // Only the check trims. The rows are handed on as they were pasted, since a tab at the very
    // start marks an empty first cell and would be lost.
    const paste = (replace: boolean) =>
      text.trim() ? close({ text, replace }) : ctx.toast('Dán danh sách trước.', true);
    const title = tr('Dán danh sách thí sinh từ Excel');
    const footer = (
      <>
        <Button onClick={() => close()}>{tr('Hủy')}</Button>
        <Button action="giai-paste-replace" onClick={() => paste(true)}>
          {tr('Thay cả danh sách')}
        </Button>
        <Button class="primary" action="giai-paste-add" onClick={() => paste(false)}>
          {tr('Thêm vào danh sách')}
        </Button>
      </>
    );
    return (
      <Dialog title={title} class="wide" footer={footer}>
        <TextArea
          field="giai-paste-text"
          autofocus
          rows={10}
          spellcheck={false}
          aria-label={title}
          placeholder={tr(
            'Chọn các ô trong Excel (Tên | Mã | Đội | Điểm đầu vào), Ctrl+C rồi dán vào đây. Dòng đầu là tên cột cũng được.',
          )}
          value={text}
          onInput={setText}
        />
        <p class="hint">{tr('Mã trùng với thí sinh đã có thì cập nhật người đó (tên, đội, điểm) thay vì thêm mới.')}</p>
      </Dialog>
    );
  });
}
