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
/** What a refusal needs to be read, however fast other news come. */
const ERROR_LEAST_MS = 3000;

/**
 * The page's one notice line: a new notice takes the place of the one shown, unless that is an error which has only just
 * come. Of those that wait for it the newest error follows, and then the newest of what came after that.
 */
export function createNotices(line: HTMLElement): { toast: Toast; warn: Warn; act: Act } {
  let timer: ReturnType<typeof setTimeout> | undefined;
  /** The error that can't be replaced yet. */
  let held: string | null = null;
  let nextError: string | null = null;
  let nextNews: string | null = null;

  const show = (text: string, error: boolean) => {
    if (held !== null) {
      if (text === held) return showNotice(line, text, error);
      if (error) nextError = text;
      nextNews = error ? null : text;
      return;
    }
    clearTimeout(timer);
    showNotice(line, text, error);
    held = error ? text : null;
    timer = error ? setTimeout(letGo, ERROR_LEAST_MS) : setTimeout(() => line.hidePopover(), SHOWN_MS);
  };
  const letGo = () => {
    held = null;
    const [error, news] = [nextError, nextNews];
    nextError = null;
    if (error !== null) return show(error, true);
    nextNews = null;
    if (news !== null) return show(news, false);
    timer = setTimeout(() => line.hidePopover(), ERROR_SHOWN_MS - ERROR_LEAST_MS);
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
