/*
 * Builds the game formats of the app once and gathers what they have in common: judging again
 * after a change, and the views of a room. The formats share one core and one set of parts, and
 * each keeps its own match. Views for widgets come from the full views, with the parts not meant
 * for the audience taken out.
 */
import type { FormatViews, WidgetFormatViews } from '../../../../common/live/format-views.ts';
import { GAME_FORMATS } from '../../../../common/live/game-settings.ts';
import type { RoomLiveConfig } from '../../../../common/live/live-config.ts';
import type { LiveCore } from '../../config/live-core.ts';
import type { RoundFormat } from '../../session/rounds.ts';
import { Duel } from './duel/duel.ts';
import type { FormatParts } from './format-parts.ts';
import { Giai } from './giai/giai.ts';
import { GiaiSetups } from './giai/giai-setups.ts';
import { Multipk, multipkPublic } from './multipk.ts';
import { Solo } from './solo/solo.ts';
import { Tudo } from './tudo/tudo.ts';

const NO_MATCHES: FormatViews = { duel: null, solo: null, multipk: null, tudo: null, giai: null };

/** The game formats of this PC's rooms. */
export class Formats {
  readonly duel: Duel;
  readonly solo: Solo;
  readonly multipk: Multipk;
  readonly tudo: Tudo;
  readonly giai: Giai;
  readonly giaiSetups: GiaiSetups;

  constructor(core: LiveCore, parts: FormatParts) {
    this.duel = new Duel(core, parts);
    this.solo = new Solo(core, parts);
    this.multipk = new Multipk(core, parts);
    this.tudo = new Tudo(core, parts);
    this.giai = new Giai(core, parts);
    // Has to come after giai, which it asks whether a tournament is running.
    this.giaiSetups = new GiaiSetups(core, parts.rooms, this.giai);
  }

  /** For the matches that stand at a result, after any change of the books or of the room's settings. */
  judgeAgain(roomId: string): void {
    // The names in GAME_FORMATS double as the field names here. A format without judgeAgain is
    // passed over.
    for (const format of GAME_FORMATS.map((name): RoundFormat => this[name])) format.judgeAgain?.(roomId);
  }

  /** The Dancers are called as in `config`. */
  views(roomId: string, sessionId: string, config: RoomLiveConfig): FormatViews {
    return {
      duel: this.duel.duelView(roomId, sessionId, config),
      solo: this.solo.soloView(roomId, sessionId, config),
      multipk: this.multipk.multipkView(roomId, sessionId, config),
      tudo: this.tudo.tudoView(roomId, sessionId, config),
      giai: this.giai.giaiView(roomId, sessionId, config),
    };
  }

  /** Without what the fog hides, and without the MC's log. */
  widgetViews(roomId: string, sessionId: string | null, config: RoomLiveConfig): WidgetFormatViews {
    // Only these two have something to hide. The others go out as they are, and so would a new
    // format unless it is picked out here. Without a session they are all null.
    const { multipk, giai, ...others } = sessionId === null ? NO_MATCHES : this.views(roomId, sessionId, config);
    return { ...others, multipk: multipk && multipkPublic(multipk), giai: giai && withoutLog(giai) };
  }
}

/**
 * Makes a copy without the log, so the full view stays intact.
 */
function withoutLog<View extends { log: unknown }>({ log: _, ...view }: View): Omit<View, 'log'> {
  return view;
}
