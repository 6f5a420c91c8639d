import type { LivePage, LivePageContext } from './context.ts';
import { createAutoHidePage } from './on-air/on-air-page.tsx';

/** The live pages, by the `data-live-page` of their tabs. */
export const PAGES: Readonly<Record<string, (ctx: LivePageContext) => LivePage>> = {
  'auto-hide': createAutoHidePage,
};
