import {
  GIAI_LIMITS,
  type GiaiContestant,
  type GiaiSetup,
  type GiaiStage,
  STAGE_DEFAULTS,
} from '../../../../common/live/game-settings.ts';
import type { Dancer } from '../../../../common/room/room.ts';
import { tr } from '../../../../common/texts/i18n.ts';

// New contestants and stages get their ids here and not from the live side: a row is then the same one, on the page and in
// every save, from the moment it is added.

/** Her colour is left to the live side. */
export function newContestant({ contestants }: GiaiSetup): GiaiContestant {
  return contestant({ name: tr('Thí sinh {0}', [contestants.length + 1]), color: '', dancerId: null });
}

/** The Dancers who are not yet among the contestants, as contestants. */
export function contestantsOf(
  dancers: readonly Pick<Dancer, 'id' | 'name' | 'color'>[],
  { contestants }: GiaiSetup,
): GiaiContestant[] {
  const linked = new Set(contestants.map(({ dancerId }) => dancerId));
  return dancers
    .filter(({ id }) => !linked.has(id))
    .map(({ id, name, color }) => contestant({ name: name.trim().slice(0, GIAI_LIMITS.name), color, dancerId: id }));
}

export function newStage({ stages }: GiaiSetup): GiaiStage {
  const scored = stages.filter(({ kind }) => kind === 'tung');
  return { ...STAGE_DEFAULTS, id: crypto.randomUUID(), name: tr('Vòng {0}', [scored.length + 1]) };
}

/** The list in which one entry has these fields. All others are the objects they were. */
export function withChange<Entry extends { id: string }>(
  list: readonly Entry[],
  id: string,
  change: Partial<Entry>,
): Entry[] {
  return list.map((entry) => (entry.id === id ? { ...entry, ...change } : entry));
}

/** What is sent. A contestant keeps the colour that her first save gave her, also while her row is still being edited. */
export function readSetup(edited: GiaiSetup, stored: GiaiSetup): GiaiSetup {
  const colors = new Map(stored.contestants.map(({ id, color }) => [id, color]));
  return {
    ...edited,
    contestants: edited.contestants.map((row) => ({ ...row, color: colors.get(row.id) ?? row.color })),
  };
}

function contestant(fields: Pick<GiaiContestant, 'name' | 'color' | 'dancerId'>): GiaiContestant {
  return { id: crypto.randomUUID(), code: '', team: '', seed: 0, photo: null, ...fields };
}
