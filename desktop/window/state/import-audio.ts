import type { ImportResult, Studio } from '../../../common/bridge.ts';
import type { AssetCategory } from '../../../common/room/library.ts';
import { errorText, nextSentence, tr } from '../../../common/texts/i18n.ts';
import type { Toast, Warn } from '../kit/notices.ts';
import type { WindowState } from './window-state.ts';

/**
 * Imports the files that were dropped, or those that the MC picks, and lists them in the library. What couldn't be
 * imported is told.
 */
export type ImportAudio = (
  category: AssetCategory,
  from?: { files?: readonly File[]; folder?: boolean },
) => Promise<ImportResult>;

/** What is copied sooner has its end told at once: a notice before that would only flash past. */
const QUICK_MS = 500;

export function createImporter({
  studio,
  state,
  toast,
  warn,
  render,
}: {
  studio: Pick<Studio, 'importFiles' | 'pickFiles'>;
  state: WindowState;
  toast: Toast;
  warn: Warn;
  render: () => void;
}): ImportAudio {
  return async (category, { files, folder = false } = {}) => {
    state.requireRoom();
    const importing = files ? studio.importFiles(files, category) : studio.pickFiles(category, folder);
    // Whoever sees nothing come of a slow stick drops its songs again, and has each of them twice.
    const slow =
      files && setTimeout(() => toast(tr('Đang nhập {0} tệp. Chờ đến khi app báo đã thêm.', [files.length])), QUICK_MS);
    const result = await importing.finally(() => clearTimeout(slow));
    state.addAssets(result.assets);
    render();
    if (result.errors.length > 0) {
      warn(result.errors.map(({ name, error }) => `${name}: ${errorText(error)}`).join(' · '));
    }
    return result;
  };
}

/** The end of a notice about an import, naming the files that failed; empty when none did. */
export function failedFiles({ errors }: ImportResult): string {
  if (errors.length === 0) return '';
  const files = errors.map(({ name, error }) => `${name} (${errorText(error)})`).join('; ');
  return nextSentence(tr('Không nhập được: {0}', [files]));
}

/** Tells what became of an import; in red when some of its files failed. */
export function tellImport(
  { toast, warn }: { toast: Toast; warn: Warn },
  { errors }: ImportResult,
  text: string,
): void {
  if (errors.length > 0) warn(text);
  else toast(text);
}
