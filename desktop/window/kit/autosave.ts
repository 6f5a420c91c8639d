import { errorMessage } from '../../../common/error-message.ts';
import type { Toast } from './notices.ts';

/**
 * Answers a trigger: many edits in a row become one save, `delayMs` after the last. A save may start while an earlier
 * one is still under way.
 */
export function autosave(save: () => unknown, toast: Toast, delayMs = 600): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  return () => {
    clearTimeout(timer);
    timer = setTimeout(async () => {
      try {
        await save();
      } catch (error) {
        toast(errorMessage(error), true);
      }
    }, delayMs);
  };
}
