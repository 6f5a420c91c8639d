import { quietly } from '../../../common/quietly.ts';

/** In the order of the menu. The first one holds until the MC chooses. Each has its colours in the style sheet. */
export const THEMES = [
  { id: 'studio', name: 'Studio tối', accent: '#4f8cff', background: '#0b1020' },
  { id: 'blue', name: 'Xanh nhạt', accent: '#278de0', background: '#eef5fb' },
  { id: 'light', name: 'Sáng trắng', accent: '#526579', background: '#f6f7f9' },
  { id: 'warm', name: 'Tông ấm', accent: '#a45f39', background: '#f7f1e8' },
  { id: 'dark', name: 'Tối', accent: '#6db8ff', background: '#182331' },
] as const;

type ThemeId = (typeof THEMES)[number]['id'];

const THEME_KEY = 'appearance-theme';

/** Shows the theme that was chosen on this PC. */
export function showStoredTheme(): void {
  const stored = quietly(() => localStorage.getItem(THEME_KEY));
  const { id } = THEMES.find((theme) => theme.id === stored) ?? THEMES[0];
  document.documentElement.dataset.theme = id;
}

export function chooseTheme(id: ThemeId): void {
  document.documentElement.dataset.theme = id;
  quietly(() => localStorage.setItem(THEME_KEY, id));
}

export function shownTheme(): string {
  return document.documentElement.dataset.theme ?? '';
}
