import type { ShownRoom } from '../../../common/bridge.ts';
import { errorMessage } from '../../../common/error-message.ts';
import type { Desk } from '../desk.ts';
import { errorLine, type FormDialog, formDialog } from '../kit/dialog.ts';
import { el } from '../kit/elements.ts';
import type { Act } from '../kit/notices.ts';

export interface AccessDialog extends FormDialog {
  /** Tells what the MC should know first; an empty text takes it back. */
  note(text: string): void;
  /** Runs what may fail while the dialog can be used, and tells it in there. */
  tell: Act;
}

/**
 * A dialog about the password of one room. Nothing that is typed in it is kept: it leaves the page with the dialog. What
 * goes wrong after it has closed becomes a notice.
 */
export function accessDialog(
  { toast }: Pick<Desk, 'toast'>,
  {
    room,
    title,
    submit,
    cancel,
    fallback,
    fields,
  }: {
    room: ShownRoom;
    title: string;
    submit: string;
    cancel?: string;
    /** Stands for a failure without words. */
    fallback: string;
    fields: readonly HTMLElement[];
  },
  save: () => unknown,
): AccessDialog {
  const problem = errorLine();
  const tell = problem.telling(fallback);
  const tellAnyway: Act = (job) =>
    tell(async () => {
      try {
        return await job();
      } catch (error) {
        if (!frame.node.open) toast(errorMessage(error), true);
        throw error;
      }
    });
  const frame = formDialog(title, submit, tellAnyway, save, cancel);

  const hint = el('p', 'hint');
  const note = (text: string) => {
    hint.textContent = text;
    hint.hidden = !text;
  };
  note('');
  frame.body.append(roomName(room), hint, ...fields, problem.node);
  return { ...frame, note, tell };
}

export function roomName({ name }: ShownRoom): HTMLElement {
  const line = el('p', 'cut', name);
  line.title = name;
  return line;
}
