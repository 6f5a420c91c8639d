import { tr } from '../../../common/texts/i18n.ts';
import { field, input } from '../kit/controls.ts';

/** The letter that a Dancer's chords begin with. */
export interface LetterField {
  node: HTMLElement;
  /** Raises when it is no letter, or somebody else's. */
  value(): string;
  /** Proposes a letter for a name until the MC has chosen one. */
  propose(name: string): void;
}

/** `stored`: the letter of a Dancer that is edited. `taken` answers those of all others. */
export function letterField(stored: string | undefined, taken: () => readonly string[]): LetterField {
  const box = input('text', stored, {
    maxlength: 1,
    pattern: '[A-Z]',
    autocomplete: 'off',
    placeholder: tr('Không dùng'),
  });
  const hint =
    'Phím không bắt buộc. Để trống để dùng chuột; nếu dùng, chọn chữ A–Z riêng. Ví dụ: giữ A, gõ 12 rồi thả A.';
  let isChosen = stored !== undefined;
  box.classList.add('short-input');
  box.addEventListener('input', () => {
    isChosen = true;
    box.value = box.value.toUpperCase();
  });
  return {
    node: field(tr('Chữ phím tắt (tùy chọn)'), box, tr(hint)),
    value: () => {
      const letter = box.value.trim().toUpperCase();
      if (!/^[A-Z]?$/.test(letter)) throw new Error('Chọn một chữ từ A đến Z hoặc để trống.');
      if (letter && taken().includes(letter)) throw new Error('Chữ này đã được một dancer khác sử dụng.');
      return letter;
    },
    propose: (name) => {
      if (!isChosen) box.value = freeLetter(name, taken());
    },
  };
}

/** The first letter of a name that is free, else of the alphabet; empty for none. */
export function freeLetter(name: string, taken: readonly string[]): string {
  const plain = name
    .normalize('NFD')
    .replace(/[\u0300-\u036f]/g, '')
    .replace(/đ/gi, 'D')
    .toUpperCase();
  const alphabet = 'ABCDEFGHIJKLMNOPQRSTUVWXYZ';
  const used = new Set(taken.map((letter) => letter.toUpperCase()));
  return [...plain.replace(/[^A-Z]/g, ''), ...alphabet].find((letter) => !used.has(letter)) ?? '';
}
