/** The letter to propose for a Dancer: the first of her name that is free, else of the alphabet; empty for none. */
export function proposeLetter(name: string, taken: readonly string[]): string {
  const plain = name
    .normalize('NFD')
    .replace(/[\u0300-\u036f]/g, '')
    .replace(/đ/gi, 'D')
    .toUpperCase();
  const alphabet = 'ABCDEFGHIJKLMNOPQRSTUVWXYZ';
  const used = new Set(taken.map((letter) => letter.toUpperCase()));
  return [...plain.replace(/[^A-Z]/g, ''), ...alphabet].find((letter) => !used.has(letter)) ?? '';
}
