import { tr } from '../../../common/texts/i18n.ts';
import { field, input } from '../kit/controls.ts';
import { btn, el, icon, setIcon, setName } from '../kit/elements.ts';

/** A field that must be filled in; what it holds is hidden until the eye beside it is pressed. */
export function secretField(
  label: string,
  attributes: Parameters<typeof input>[2],
  hint?: string,
): { node: HTMLElement; input: HTMLInputElement } {
  const secret = input('password', '', { required: '', spellcheck: false, ...attributes });
  const eye = btn('', 'quiet only-icon', () => {
    show(secret.type === 'password');
    secret.focus();
  });
  eye.append(icon('eye'));
  const show = (shown: boolean) => {
    secret.type = shown ? 'text' : 'password';
    eye.ariaPressed = String(shown);
    setIcon(eye, shown ? 'eye-off' : 'eye');
    setName(eye, tr(shown ? 'Ẩn nội dung' : 'Hiện nội dung'));
  };
  show(false);

  const box = el('div', 'secret');
  box.append(secret, eye);
  return { node: field(label, box, hint), input: secret };
}
