/*
 * Ties each tab's key to the function that builds its page, so that whoever opens a tab needs no
 * knowledge of the page modules. Filling the table creates no page: an entry does so when it is
 * called with a `LivePageContext`.
 */
import type { PresetMode } from '../../../common/live/presets.ts';
import { createAnchorsPage } from './anchors/anchors-page.tsx';
import type { LivePage, LivePageContext } from './context.ts';
import { createExtrasPage } from './extras/extras-page.tsx';
import { createGiaiPage } from './giai/giai-page.tsx';
import { createGiftMusicPage } from './gift-music/gift-music-page.tsx';
import { createDuelPage } from './modes/duel-page.tsx';
import { createMultiPkPage } from './modes/multipk-page.tsx';
import { createSoloPage } from './modes/solo-page.tsx';
import { createStickerPage } from './modes/sticker-page.tsx';
import { createTudoPage } from './modes/tudo-page.tsx';
import { createAutoHidePage } from './on-air/on-air-page.tsx';
import { createOperationsPage } from './operations/operations-page.tsx';
import { createReportsPage } from './reports/reports-page.tsx';

/**
 * Most creators fit this shape as they are; one that needs more than the context is wrapped in the
 * table.
 */
type CreatePage = (ctx: LivePageContext) => LivePage;

/** Where the MC sets up a mode; the operations page leads there. */
type ModePage = `mode:${Exclude<PresetMode, 'giai' | 'free'>}`;

/** The live pages, by the `data-live-page` of their tabs. */
export const PAGES: Readonly<Record<string, CreatePage> & Record<ModePage, CreatePage>> = {
  operations: createOperationsPage,
  'mode:sticker': createStickerPage,
  'mode:duel': createDuelPage,
  'mode:solo': createSoloPage,
  'mode:multipk': createMultiPkPage,
  'mode:tudo': createTudoPage,
  // `createGiaiPage` takes a second argument, so a small function supplies the part. `ModePage`
  // leaves 'giai' out, hence the key without the `mode:` prefix.
  giai: (ctx) => createGiaiPage(ctx, { part: 'setup' }),
  anchors: createAnchorsPage,
  'auto-hide': createAutoHidePage,
  'gift-music': createGiftMusicPage,
  reports: createReportsPage,
  extras: createExtrasPage,
};
