/** A text as searches compare it. Keyboards and file systems write Vietnamese letters in one piece or in several. */
export function searchable(text: string): string {
  return text.trim().normalize().toLocaleLowerCase('vi');
}
