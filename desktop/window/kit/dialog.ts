import { errorMessage } from '../../../common/error-message.ts';
import { errorText, tr } from '../../../common/texts/i18n.ts';
import { holdFocus } from './draw-list.ts';
import { btn, el, icon, joined, setName } from './elements.ts';
import type { Act } from './notices.ts';

export interface Dialog {
  node: HTMLDialogElement;
  body: HTMLElement;
  footer: HTMLElement;
  open(): void;
  close(): void;
  setTitle(title: string): void;
}

/** A modal dialog for one use: it leaves the page when it closes. With the class `wide` it is 900 px wide. */
export function dialog(title: string, className = ''): Dialog {
  const node = el('dialog', joined('st-dialog', className));
  const head = el('header', 'st-dialog-head');
  const heading = el('h2', '', title);
  const close = btn('', 'quiet only-icon st-dialog-close', () => node.close());
  const body = el('div', 'st-dialog-body');
  const footer = el('footer', 'st-dialog-foot');
  close.append(icon('close'));
  setName(close, tr('Đóng'));
  head.append(heading, close);
  node.append(head, body, footer);
  node.addEventListener('close', () => node.remove());
  document.body.append(node);
  return {
    node,
    body,
    footer,
    open: () => {
      if (!node.open) showModal(node);
    },
    close: () => node.close(),
    setTitle: (text) => {
      heading.textContent = text;
    },
  };
}

/** Opens a modal dialog. What it has changed is redrawn by the time it closes, and gets the focus back all the same. */
export function showModal(node: HTMLDialogElement): void {
  node.addEventListener('close', holdFocus(), { once: true });
  node.showModal();
}

export interface FormDialog extends Dialog {
  submit: HTMLButtonElement;
  /**
   * Runs a job of the dialog. Meanwhile nothing in it can be pressed or changed, and only the window itself closes it. A
   * failure is told by `tell`, unless given as the form's own; a field that the job has marked as invalid gets the focus.
   */
  run(job: () => unknown, tell?: Act): Promise<void>;
}

/**
 * A dialog around a form, which opens ready to be typed in. It closes when `save` has ended well; a failure is told by `act`
 * and leaves it open.
 */
export function formDialog(
  title: string,
  submitText: string,
  act: Act,
  save: () => unknown,
  cancelText = tr('Hủy'),
): FormDialog {
  const frame = dialog(title);
  const { node } = frame;
  const form = el('form');
  const controls = el('fieldset');
  const submit = btn(submitText, 'primary');
  submit.type = 'submit';
  controls.append(...node.children);
  form.append(controls);
  node.append(form);
  frame.footer.append(
    btn(cancelText, '', () => frame.close()),
    submit,
  );

  const run: FormDialog['run'] = async (job, tell = act) => {
    if (controls.disabled) return;
    const { activeElement } = document;
    controls.disabled = true;
    node.closedBy = 'none';
    await tell(job);
    controls.disabled = false;
    node.closedBy = 'closerequest';
    const next = node.querySelector('[aria-invalid="true"]') ?? activeElement;
    if (next instanceof HTMLElement) next.focus();
  };
  form.addEventListener('input', ({ target }) => {
    if (target instanceof HTMLInputElement) target.ariaInvalid = null;
  });
  form.addEventListener('submit', (event) => {
    event.preventDefault();
    submit.ariaBusy = 'true';
    void run(async () => {
      await save();
      frame.close();
    }).finally(() => {
      submit.ariaBusy = null;
    });
  });
  const open = () => {
    frame.open();
    frame.body.querySelector<HTMLElement>('input, select')?.focus();
  };
  return { ...frame, submit, run, open };
}

/** The place in a dialog that tells the failure of what was done last. */
export function errorLine(): {
  node: HTMLElement;
  /** Runs what may fail and tells it here; `fallback` stands for a failure without words. */
  telling(fallback: string): Act;
} {
  const node = el('p', 'st-field-hint error');
  node.role = 'alert';
  node.hidden = true;
  return {
    node,
    telling: (fallback) => async (job) => {
      node.hidden = true;
      try {
        return await job();
      } catch (error) {
        node.replaceChildren(icon('warn'), errorText(errorMessage(error)) || tr(fallback));
        node.hidden = false;
        return undefined;
      }
    },
  };
}

/** Asks the MC; every way out but the confirming button answers false. */
export function confirmDialog(title: string, message: string, confirmText: string, danger = false): Promise<boolean> {
  const question = dialog(title);
  question.node.dataset.question = '';
  question.body.append(el('p', '', message));
  const confirm = btn(confirmText, danger ? 'danger' : 'primary', () => question.node.close('yes'));
  const cancel = btn(tr('Hủy'), '', () => question.close());
  // An Enter too many must destroy nothing.
  (danger ? cancel : confirm).autofocus = true;
  question.footer.append(cancel, confirm);
  const answer = new Promise<boolean>((resolve) => {
    question.node.addEventListener('close', () => resolve(question.node.returnValue === 'yes'));
  });
  question.open();
  return answer;
}

/** Every dialog is a child of the page's body: each key asks this before it sounds, and can't wait for a search. */
export function isDialogOpen(): boolean {
  return [...document.body.children].some((child) => child instanceof HTMLDialogElement && child.open);
}

/** Answers every open question with no: what it asked about is gone. */
export function closeQuestions(): void {
  for (const question of document.querySelectorAll<HTMLDialogElement>('dialog[data-question]')) question.close();
}
