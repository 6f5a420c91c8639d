/*
 * Builds the page object from which a live is run. Each render settles which mode is in view,
 * works out the round controls for it, and lays out either that mode's own console or the shared
 * cards. What must outlast one render, such as the gift filter, the preview choice and the stage
 * with its entered values, lives in the factory's closure; the setters change it there and then
 * ask the context to redraw. reset clears the filter and the entered values and hands the reset on
 * to the consoles.
 */
import type { PresetMode } from '../../../../common/live/presets.ts';
import { liveNow } from '../../../../common/page/live-clock.ts';
import { confirmDialog } from '../../kit/dialog.ts';
import type { LivePage, LivePageContext } from '../context.ts';
import { createGiaiConsole } from '../giai/console.tsx';
import { useRedrawIn } from '../parts/clock.tsx';
import type { ControlArea } from '../parts/controls.tsx';
import { TestStrip } from '../test-run/test-strip.tsx';
import { createBoards } from './boards.tsx';
import { ControlsCard } from './controls-card.tsx';
import { GiftLog } from './gift-log.tsx';
import { ALL_GIFTS, type GiftFilter } from './gift-rules.ts';
import { useHand, useKeptHeight } from './hand.ts';
import { modeInView } from './live-state.ts';
import { PreviewCard } from './preview-card.tsx';
import { controlsOf, roundControls, type Stage } from './round-controls.ts';
import { Readiness, StateLine } from './state-line.tsx';
import { TopBar } from './top-bar.tsx';

/** The ways of playing that are run from a console of their own, in place of the cards. */
const CONSOLES: Partial<Record<PresetMode, (ctx: LivePageContext) => ControlArea>> = { giai: createGiaiConsole };

/** Where the MC runs a live: its connection, its rounds, its scores and its gifts. */
export function createOperationsPage(ctx: LivePageContext): LivePage {
  const boards = createBoards(ctx);
  // Made once for the page, not per render, so that a console can keep state of its own between
  // draws. A mode without an entry yields undefined in render, and the cards are drawn instead.
  const consoles = new Map(Object.entries(CONSOLES).map(([mode, create]) => [mode, create(ctx)]));
  const showMode = (mode: PresetMode) => {
    ctx.setMode(mode);
    ctx.redraw();
  };
  // Kept while the MC is at her sounds.
  let filter = ALL_GIFTS;
  // Null as long as nobody has opened or closed the preview here, which PreviewCard can tell from
  // a choice of true or false. reset leaves the choice alone.
  let isPreviewOpen: boolean | null = null;
  const setFilter = (chosen: GiftFilter) => {
    filter = chosen;
    ctx.redraw();
  };
  const setPreviewOpen = (isOpen: boolean) => {
    isPreviewOpen = isOpen;
    ctx.redraw();
  };
  const stage: Stage = {
    ...ctx,
    confirm: confirmDialog,
    entered: new Map(),
    showMode,
    onRoundStarted: boards.showRound,
  };

  return {
    render(snapshot) {
      const mode = modeInView(snapshot, ctx.mode());
      // The chosen mode may have lost its last preset. With duel chosen, no duel match and a list
      // that starts with solo, modeInView gives solo, which is written back so that ctx.mode()
      // agrees with what is drawn.
      if (mode !== ctx.mode()) ctx.setMode(mode);
      const block = roundControls(stage, snapshot, mode, liveNow());
      const own = consoles.get(mode)?.draw(snapshot);
      // The hooks stand before the choice between console and cards, since they must run in the
      // same order in each render. Null asks for no timed redraw.
      useRedrawIn(block.changesInMs ?? null);
      const hand = useHand();
      // What stands above the cards, or above the gifts, may come and go by itself.
      const top = useKeptHeight<HTMLDivElement>(hand.isAt());
      const above = useKeptHeight<HTMLDivElement>(hand.isAt());
      return (
        <div class="operations">
          <div class="above-cards" {...top}>
            {snapshot.testRun && <TestStrip ctx={ctx} run={snapshot.testRun} />}
          </div>
          <TopBar ctx={ctx} mode={mode} showMode={showMode} />
          <StateLine ctx={ctx} controls={own?.controls ?? controlsOf(block)} />
          <div class="above-cards" {...above}>
            <Readiness ctx={ctx} />
          </div>
          <div class="hand-area" {...hand.watch}>
            {own ? (
              own.view
            ) : (
              <div class="live-cards">
                {boards.draw(snapshot)}
                <div class="live-flow">
                  <PreviewCard ctx={ctx} mode={mode} chosen={isPreviewOpen} setOpen={setPreviewOpen} />
                  <ControlsCard block={block} isKept={hand.isAt('.gift-log')} showSession={boards.showSession} />
                  <GiftLog ctx={ctx} hand={hand} chosen={filter} setFilter={setFilter} />
                </div>
              </div>
            )}
          </div>
        </div>
      );
    },
    reset() {
      filter = ALL_GIFTS;
      // Emptied in place: the stage keeps this one map for as long as the page exists.
      stage.entered.clear();
      for (const area of consoles.values()) area.reset?.();
    },
  };
}
