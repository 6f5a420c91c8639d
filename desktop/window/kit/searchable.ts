import { foldName } from '../../../common/live/packs/names.ts';

/** A text as searches compare it. Keyboards and file systems write Vietnamese letters in one piece or in several. */
export function searchable(text: string): string {
  return text.trim().normalize().toLocaleLowerCase('vi');
}

/** Whether a text holds a search, as `searchable` writes it. On air the MC types without accents: then none are compared. */
export function holds(text: string, search: string): boolean {
  const written = foldName(search) === search ? foldName(text) : searchable(text);
  return written.includes(search);
}
