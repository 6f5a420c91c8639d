import { GIAI_SCENES, type GiaiPhase, type GiaiScene, type GiaiView } from '../../../../../common/live/giai.ts';
import type { MatchKind } from '../saved-match.ts';
import { aNumber, anyOf, aText, listOf, mapOf, orAbsent, orNull, recordOf } from '../shapes.ts';

/** A tournament under way: who is where, and who went on. Its scores are the ledger's. */
export interface GiaiState {
  sessionId: string;
  startedAt: number;
  /** The session's last round when it began, or 0; older runs have none, and go by the time. */
  lastRoundBefore?: number | undefined;
  /** Its place in the settings' chain. */
  stage: number;
  phase: GiaiPhase;
  /** As the stage's entrants were when it began, unless the MC changed it since. */
  queue: string[];
  /** Who is on stage or was last, and that turn's round. */
  current: string | null;
  roundId: number | null;
  /** The rounds of turns that were undone. */
  voids: number[];
  /** By stage id. */
  results: Record<string, { advanced: string[]; at: number }>;
  scene: GiaiScene;
  /** For drawing lots. */
  seed: number;
  log: GiaiView['log'];
}

export const GIAI: MatchKind<GiaiState> = {
  key: 'giaiState',
  shape: recordOf<GiaiState>({
    sessionId: aText,
    startedAt: aNumber,
    lastRoundBefore: orAbsent(aNumber),
    stage: aNumber,
    phase: anyOf('ready', 'turn', 'between', 'review', 'published', 'done'),
    queue: listOf(aText),
    current: orNull(aText),
    roundId: orNull(aNumber),
    voids: listOf(aNumber),
    results: mapOf(recordOf({ advanced: listOf(aText), at: aNumber })),
    scene: anyOf(...GIAI_SCENES),
    seed: aNumber,
    log: listOf(recordOf({ at: aNumber, text: aText })),
  }),
  roundOf: ({ roundId }) => roundId,
  inRound: ({ phase }) => phase === 'turn',
};
