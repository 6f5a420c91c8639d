import { tr } from '../../../common/texts/i18n.ts';
import { confirmDialog } from '../kit/dialog.ts';

/** Asks before another sound takes the place of a tile's own. */
export function confirmReplace(question: string): Promise<boolean> {
  return confirmDialog(tr('Thay âm trong ô'), question, tr('Thay âm'));
}
