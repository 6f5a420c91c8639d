import { randomBytes } from 'node:crypto';
import { ownGifts, type RoomLiveConfig } from '../../../common/live/live-config.ts';
import type {
  DancerScore,
  ExtrasView,
  GameplayGiftView,
  OverlayState,
  StickerState,
  StickerTile,
  TeamScore,
} from '../../../common/live/overlay-state.ts';
import {
  type GameplayGift,
  isInGrid,
  TEAM_MAX_COLUMNS,
  type Team,
  type TeamSheet,
} from '../../../common/live/sticker-board.ts';
import type { LiveCore } from '../config/live-core.ts';
import type { RoomConfigs } from '../config/room-configs.ts';
import { currentSession } from '../config/room-sessions.ts';
import { entryOf } from '../entry-of.ts';
import type { AutoHide } from '../games/auto-hide.ts';
import type { Extras } from '../games/extras/extras.ts';
import type { Formats } from '../games/formats/formats.ts';
import { aText, listOf, mapOf, recordOf } from '../games/formats/shapes.ts';
import { StickerScores, stickerCells } from '../games/sticker-scores.ts';
import { tidy } from '../ledger/boards.ts';
import { ALWAYS } from '../ledger/period.ts';
import { ownValue } from '../ledger/rules.ts';
import { type LedgerRound, type LedgerSession, roundPeriod } from '../ledger/sessions.ts';
import type { Capture } from '../session/capture.ts';
import { toRoundView } from '../session/rounds.ts';
import { type ProfileCardParts, profileCards } from './profile-cards.ts';

interface WidgetParts extends ProfileCardParts {
  rooms: RoomConfigs;
  capture: Capture;
  formats: Formats;
  extras: Extras;
  autoHide: AutoHide;
}

type Scores = ReturnType<StickerScores['read']>;

const isTeamSheet = recordOf<TeamSheet>({
  list: listOf(recordOf<Team>({ id: aText, name: aText, color: aText })),
  assign: mapOf(aText),
});

/** What the widget pages of a room draw. Nothing of it is stored: each call answers from the settings and the ledger. */
export class Widgets {
  readonly #core: LiveCore;
  readonly #parts: WidgetParts;
  /** By session. */
  readonly #scores = new Map<string, StickerScores>();

  constructor(core: LiveCore, parts: WidgetParts) {
    this.#core = core;
    this.#parts = parts;
  }

  /** The secret part of the PC's widget links: made once, so that a link in OBS works for good. */
  overlayToken(): string {
    const { config } = this.#core;
    const stored = config.get('overlayToken');
    if (typeof stored === 'string' && stored) return stored;
    const token = randomBytes(18).toString('base64url');
    config.set('overlayToken', token);
    return token;
  }

  overlayState(roomId: string): OverlayState {
    const { ledger, timers } = this.#core;
    const config = this.#parts.idols.widgetConfig(this.#parts.rooms.roomConfig(roomId));
    const session = currentSession(ledger, roomId);
    const round = session && ledger.sessions.lastRound(session.id);
    const gameplay = this.gameplayView(config, session);
    const scope = { roundId: round?.id ?? null };
    const viewers = session ? ledger.boards.viewerRanking(session.id, { ...scope, limit: 10 }) : [];
    const clockAheadMs = timers.aheadMs();
    return {
      ...(clockAheadMs !== 0 && { clockAheadMs }),
      dancers: this.#dancerScores(config, session, round),
      viewers: viewers.map(({ nickname, uniqueId, userId, diamonds }) => ({
        name: nickname || uniqueId || userId,
        diamonds,
      })),
      round: round && toRoundView(round),
      simulated: session?.simulated ?? false,
      collecting: this.#parts.capture.status().roomId === roomId,
      sticker: this.stickerState(config, session, round, gameplay),
      ...this.#parts.formats.widgetViews(roomId, session?.id ?? null, config),
      extras: this.extrasView(roomId, config, session, gameplay),
      hide: this.#parts.autoHide.view(roomId, gameplay),
      skins: { solo: this.#parts.skins.soloSkin(config.solo.skin) },
    };
  }

  /** `config` has the Dancers under the names that the widgets show. */
  extrasView(
    roomId: string,
    config: RoomLiveConfig,
    session: LedgerSession | null,
    gameplay: readonly GameplayGiftView[],
  ): ExtrasView {
    return {
      ...this.#parts.extras.toolsView(roomId, session?.id ?? null),
      profileBorder: { cards: profileCards(this.#core, this.#parts, roomId, config) },
      groupGifts: gameplay.filter(({ show }) => show !== 'grid'),
      special: config.special,
    };
  }

  /** The gifts that order a performance, with what the session has received of them. */
  gameplayView({ gameplayGifts }: RoomLiveConfig, session: LedgerSession | null): GameplayGiftView[] {
    const { giftTypes, icons } = this.#parts;
    const counts = session && this.#core.ledger.boards.giftCounts(session.id);
    return gameplayGifts.map((gift) => {
      const { giftId, durationSec } = gift;
      const known = giftTypes.giftInfo(giftId);
      const { units: count = 0, lastAt = null } = counts?.get(giftId) ?? {};
      return {
        ...gift,
        name: gift.name || known?.name || `#${giftId}`,
        giftName: known?.name ?? null,
        diamonds: known?.diamonds ?? null,
        icon: icons.iconUrl(giftId),
        count,
        lastAt,
        endsAt: lastAt !== null && durationSec > 0 ? lastAt + durationSec * 1000 : null,
      };
    });
  }

  /** The Sticker board, with the scores of the last round, or of the session before its first one. */
  stickerState(
    config: RoomLiveConfig,
    session: LedgerSession | null,
    round: LedgerRound | null,
    gameplay: readonly GameplayGiftView[],
  ): StickerState {
    const { sticker, teams } = config;
    const scores = session && this.#stickerScores(config, session, round);
    const sheet = teamSheetOf(config, round);
    const tiles = this.#stickerTiles(config, scores, sheet);
    const cells = gridCells(config);
    return {
      columns: sticker.columns,
      scoreDisplay: sticker.scoreDisplay,
      decaySec: sticker.decaySec,
      tiles,
      plays: gameplay.filter(isInGrid),
      ...(cells && { cells: cells.map((cell) => cell || null) }),
      ...(sheet && {
        teams: {
          pkBar: teams.pkBar,
          // An ended round may have had more teams than those that they were chosen for.
          columns: Math.min(teams.columns || 2, TEAM_MAX_COLUMNS[sheet.list.length] ?? 2),
          list: teamScores(sheet, scores, tiles),
        },
      }),
    };
  }

  #dancerScores(config: RoomLiveConfig, session: LedgerSession | null, round: LedgerRound | null): DancerScore[] {
    const board = session ? this.#core.ledger.boards.scoreboard(session.id, { roundId: round?.id }) : [];
    const totals = new Map(board.map(({ dancerId, total }) => [dancerId, total]));
    // Whoever rests stays on the board of a round in which she has scored, behind those who are there. One who has left the
    // room doesn't: a gift of a viewer who still follows her would bring her back on air.
    const away = config.formerDancers.filter(
      ({ id }) => round && config.onBreak.includes(id) && (totals.get(id) ?? 0) > 0,
    );
    return [...config.roster, ...away].map(({ id, name, color }) => {
      const avatar = this.#parts.idols.dancerAvatar(config, id);
      return { id, name, color, total: totals.get(id) ?? 0, ...(avatar && { avatar }) };
    });
  }

  #stickerTiles(config: RoomLiveConfig, scores: Scores | null, sheet: TeamSheet | null): StickerTile[] {
    const { roster, sticker } = config;
    const { giftTypes, icons } = this.#parts;
    return roster.map(({ id, name, color }) => {
      const [giftId = null] = ownGifts(config, id);
      const { score = 0, lastAt = null } = scores?.get(id) ?? {};
      return {
        id,
        name,
        color,
        label: ownValue(sticker.labels, id) ?? name,
        giftId,
        giftName: giftId === null ? null : (giftTypes.giftInfo(giftId)?.name ?? null),
        icon: giftId === null ? null : icons.iconUrl(giftId),
        score,
        lastAt,
        ...(sheet && { teamId: ownValue(sheet.assign, id) ?? null }),
      };
    });
  }

  #stickerScores({ sticker, giftMusic }: RoomLiveConfig, session: LedgerSession, round: LedgerRound | null) {
    const scores = entryOf(this.#scores, session.id, () => new StickerScores());
    const events = this.#core.ledger.boards.timeline(session.id, { roundId: round?.id });
    const { scoreDisplay, decaySec } = sticker;
    const [, until] = round ? roundPeriod(round) : ALWAYS;
    const at = round?.endedAt ?? Math.min(until, this.#core.timers.now());
    return scores.read(events, { scoreDisplay, decaySec, bigMin: giftMusic.bigMin }, at);
  }
}

/** The arranged grid of a room; null: the Dancers as they come. */
export function gridCells({ sticker, roster, gameplayGifts }: RoomLiveConfig) {
  const ids = (gifts: readonly GameplayGift[]) => gifts.map(({ giftId }) => giftId);
  return stickerCells(sticker, {
    dancerIds: roster.map(({ id }) => id),
    giftIds: ids(gameplayGifts.filter(isInGrid)),
    hiddenGiftIds: ids(gameplayGifts.filter((gift) => !isInGrid(gift))),
  });
}

/** A round that was played in teams keeps them when it has ended: those of the settings may be the next one's. */
function teamSheetOf({ teams }: RoomLiveConfig, round: LedgerRound | null): TeamSheet | null {
  const kept = round?.endedAt ? round.config.teams : null;
  if (isTeamSheet(kept)) return kept;
  return teams.enabled ? teams : null;
}

/** Whoever is on break scores for her team too, but has no tile. */
function teamScores({ list, assign }: TeamSheet, scores: Scores | null, tiles: readonly StickerTile[]): TeamScore[] {
  return list.map((team) => {
    const players = Object.keys(assign).filter((id) => assign[id] === team.id);
    const score = tidy(players.reduce((sum, id) => sum + (scores?.get(id)?.score ?? 0), 0));
    return { ...team, members: tiles.filter(({ teamId }) => teamId === team.id).map(({ id }) => id), score };
  });
}
