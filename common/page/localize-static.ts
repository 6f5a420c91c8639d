import { getLocale, tr } from '../texts/i18n.ts';

const UNTRANSLATED = 'script, style, [data-no-i18n], #app-language, #admin-language';
const ATTRIBUTES = ['title', 'placeholder', 'aria-label', 'aria-valuetext'];

/**
 * Translates what stands in a page's file, once, and gives its forms messages in the user's language. What the page
 * draws later goes through `tr`.
 */
export function localizeStatic(page: Document): void {
  const root = page.documentElement;
  root.lang = getLocale();
  const texts = page.createTreeWalker(root, NodeFilter.SHOW_TEXT);
  while (texts.nextNode()) {
    const node = texts.currentNode;
    if (node.nodeValue && !node.parentElement?.closest(UNTRANSLATED)) node.nodeValue = tr(node.nodeValue);
  }
  for (const element of root.querySelectorAll(ATTRIBUTES.map((name) => `[${name}]`).join())) {
    if (element.closest(UNTRANSLATED)) continue;
    for (const name of ATTRIBUTES) {
      const value = element.getAttribute(name);
      if (value) element.setAttribute(name, tr(value));
    }
  }
  page.addEventListener('invalid', ({ target }) => isControl(target) && explainFailure(target), true);
  // A message of our own counts as a failure until it is taken back.
  page.addEventListener('input', ({ target }) => isControl(target) && target.setCustomValidity(''), true);
}

type Control = HTMLInputElement | HTMLSelectElement | HTMLTextAreaElement;

function isControl(target: EventTarget | null): target is Control {
  return (
    target instanceof HTMLInputElement || target instanceof HTMLSelectElement || target instanceof HTMLTextAreaElement
  );
}

function explainFailure(control: Control): void {
  control.setCustomValidity('');
  const { valueMissing, typeMismatch, tooShort, rangeUnderflow, rangeOverflow } = control.validity;
  if (valueMissing) control.setCustomValidity(tr('Vui lòng điền trường này.'));
  else if (typeMismatch) control.setCustomValidity(tr('Vui lòng nhập đúng định dạng.'));
  else if (tooShort) control.setCustomValidity(tr('Nội dung quá ngắn.'));
  else if (rangeUnderflow || rangeOverflow) control.setCustomValidity(tr('Giá trị nằm ngoài giới hạn cho phép.'));
}
