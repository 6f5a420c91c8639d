import type { Studio } from '../../../common/bridge.ts';
import { tr } from '../../../common/texts/i18n.ts';
import type { Toast } from './notices.ts';

declare const studio: Studio | undefined;

/** Copies a widget's address and tells the MC; answers whether it worked. */
export async function copyText(value: unknown, toast: Toast): Promise<boolean> {
  const text = String(value);
  try {
    // Inside the app a page has no right to the clipboard.
    await (typeof studio === 'undefined' ? navigator.clipboard.writeText(text) : studio.copyText(text));
  } catch {
    toast('Không sao chép được. Chọn địa chỉ rồi nhấn Ctrl+C.', true);
    return false;
  }
  toast(tr('Đã sao chép liên kết widget.'));
  return true;
}
