import { errorMessage } from '../../../common/error-message.ts';
import { errorText } from '../../../common/texts/i18n.ts';
import { el, icon } from './elements.ts';

/** Shows a message to the MC. The message of a failure is translated here, any other comes translated. */
export type Toast = (message: string, error?: boolean) => void;

/** Shows an error that is translated already, such as one that names files. */
export type Warn = (message: string) => void;

/** Runs what may fail; a failure becomes a notice and the answer is undefined. */
export type Act = <Result>(job: () => Result | Promise<Result>) => Promise<Result | undefined>;

const SHOWN_MS = 4000;
const ERROR_SHOWN_MS = 7000;

/** The page's one notice line: a new notice takes the place of the one shown. */
export function createNotices(line: HTMLElement): { toast: Toast; warn: Warn; act: Act } {
  let timer: ReturnType<typeof setTimeout> | undefined;

  const show = (text: string, error: boolean) => {
    clearTimeout(timer);
    showNotice(line, text, error);
    timer = setTimeout(() => line.hidePopover(), error ? ERROR_SHOWN_MS : SHOWN_MS);
  };
  const toast: Toast = (message, error = false) => show(error ? errorText(message) : message, error);
  const warn: Warn = (message) => show(message, true);
  const act: Act = async (job) => {
    try {
      return await job();
    } catch (error) {
      toast(errorMessage(error), true);
      return undefined;
    }
  };
  return { toast, warn, act };
}

/** Shows a notice until something else is shown. */
export function showNotice(line: HTMLElement, text: string, error: boolean): void {
  line.classList.toggle('error', error);
  line.replaceChildren(icon(error ? 'warn' : 'check'), el('span', '', text));
  // Shown anew each time: a dialog opened since would cover it.
  line.hidePopover();
  line.showPopover();
}
