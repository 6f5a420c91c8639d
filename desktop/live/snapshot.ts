/*
 * Gathers the state of one room into a single object for display. The room's own part is built
 * first and goes out alone when there is no current session; otherwise the session's boards,
 * rounds and gifts are laid over it. The order matters: the view of the idols is taken before the
 * config and the boards, which it may change, and the gameplay view before the parts that are
 * derived from it.
 */
import type { LiveSnapshot } from '../../common/live/live.ts';
import { configuredGiftIds } from './config/gift-bindings.ts';
import type { RoomConfigs } from './config/room-configs.ts';
import { currentSession } from './config/room-sessions.ts';
import type { AutoHide } from './games/auto-hide.ts';
import type { Formats } from './games/formats/formats.ts';
import type { Presets } from './games/presets.ts';
import type { GiftLedger } from './ledger/gift-ledger.ts';
import { contestantsAmong } from './reports/round-leaders.ts';
import type { Capture } from './session/capture.ts';
import type { Idols } from './session/idols.ts';
import { type Rounds, toRoundView } from './session/rounds.ts';
import type { TestRuns } from './session/test-runs.ts';
import type { SkinStore } from './skins/skin-store.ts';
import type { GiftTypes } from './sources/gift-types.ts';
import type { Timers } from './timers.ts';
import type { WidgetPush } from './widgets/push/widget-push.ts';
import { gridCells, type Widgets } from './widgets/widget-state.ts';

interface SnapshotParts {
  timers: Timers;
  ledger: GiftLedger;
  rooms: RoomConfigs;
  giftTypes: GiftTypes;
  skins: SkinStore;
  rounds: Rounds;
  capture: Capture;
  testRuns: TestRuns;
  idols: Idols;
  formats: Formats;
  presets: Presets;
  autoHide: AutoHide;
  widgets: Widgets;
  push: WidgetPush;
}

/** All that the live pages show of a room. */
export function roomSnapshot(live: SnapshotParts, roomId: string): LiveSnapshot {
  const session = currentSession(live.ledger, roomId);
  // Before all else: what is found out of an idol may pair her, and move her gifts.
  const idols = live.idols.idolsView(roomId, session?.id ?? null);
  const config = live.rooms.roomConfig(roomId);
  // Worked out once and handed to the extras, the auto-hide status and the sticker, so that these
  // parts of a snapshot rest on the same view.
  const gameplay = live.widgets.gameplayView(config, session);
  // The extras get the config as the idols adapt it, while the snapshot itself carries the room's
  // plain one.
  const extras = live.widgets.extrasView(roomId, live.idols.widgetConfig(config), session, gameplay);
  // Needs no session. The relay cards are taken from the extras, which therefore have to exist
  // already.
  const room = {
    faults: live.rooms.faults(roomId),
    clockAheadMs: live.timers.aheadMs(),
    status: live.capture.status(),
    config,
    catalog: live.giftTypes.knownGifts(configuredGiftIds(config)),
    giftList: live.giftTypes.giftListState(),
    testRun: live.testRuns.testStatus(),
    autoHide: live.autoHide.autoHideStatus(roomId, gameplay),
    gameplay,
    stickerCells: gridCells(config),
    extras,
    idols,
    presets: live.presets.presetsView(roomId),
    giaiTemplates: live.formats.giaiSetups.giaiTemplates(),
    skins: live.skins.list(),
    relayCards: live.push.relayCards(roomId, extras.profileBorder.cards),
    relaySolo: live.push.relaySolo(roomId, live.skins.soloSkin(config.solo.skin)),
  };
  // The fields below are then absent, not empty, so a reader must look at `session` first.
  if (!session) return { ...room, session };

  const { ledger } = live;
  const { id, simulated, tiktokAccount: account, startedAt } = session;
  // Without a round, the fields guarded by `round &&` carry its empty value and their boards
  // aren't asked for.
  const round = ledger.sessions.lastRound(id);
  // Read once, so the contestants are picked from the very board that is shown.
  const scoreboard = ledger.boards.scoreboard(id);
  // Later spreads win: a format view with the name of a field above would replace it.
  return {
    ...room,
    session: {
      id,
      simulated,
      account,
      startedAt,
      lastSignAt: ledger.records.lastSignAt(id),
      liveSince: live.capture.liveSince(id),
    },
    received: ledger.boards.received(id),
    uncounted: ledger.boards.uncounted(id),
    scoreboard,
    contestants: contestantsAmong(scoreboard, ledger.sessions.rounds(id)),
    round: round && toRoundView(round),
    underWay: live.rounds.underWay(roomId, id),
    openResult: live.rounds.openResult(roomId, id)?.game ?? null,
    outsideRound: live.rounds.outsideRound(id),
    outsideBoard: round && ledger.boards.scoreboardOutside(id),
    roundBoard: round && ledger.boards.scoreboard(id, { roundId: round.id }),
    adjustments: ledger.records.adjustments(id, { limit: 8 }),
    viewers: ledger.boards.viewerRanking(id, { limit: 20 }),
    receivers: ledger.audience.receivers(id),
    recent: ledger.boards.recentGifts(id, 60),
    sticker: live.widgets.stickerState(config, session, round, gameplay),
    ...live.formats.views(roomId, id, config),
  };
}
