import type { LivePage, LivePageContext } from './context.ts';
import { createExtrasPage } from './extras/extras-page.tsx';
import { createGiaiPage } from './giai/giai-page.tsx';
import { createDuelPage } from './modes/duel-page.tsx';
import { createMultiPkPage } from './modes/multipk-page.tsx';
import { createSoloPage } from './modes/solo-page.tsx';
import { createStickerPage } from './modes/sticker-page.tsx';
import { createTudoPage } from './modes/tudo-page.tsx';
import { createAutoHidePage } from './on-air/on-air-page.tsx';
import { createOperationsPage } from './operations/operations-page.tsx';

/** The live pages, by the `data-live-page` of their tabs. */
export const PAGES: Readonly<Record<string, (ctx: LivePageContext) => LivePage>> = {
  operations: createOperationsPage,
  'mode:sticker': createStickerPage,
  'mode:duel': createDuelPage,
  'mode:solo': createSoloPage,
  'mode:multipk': createMultiPkPage,
  'mode:tudo': createTudoPage,
  giai: (ctx) => createGiaiPage(ctx, { part: 'setup' }),
  'auto-hide': createAutoHidePage,
  extras: createExtrasPage,
};
