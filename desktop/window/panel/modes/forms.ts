import { clamp } from '../../../../common/clamp.ts';
import { type DuelSettings, NO_REVIVE, type SoloSettings } from '../../../../common/live/game-settings.ts';
import type { RoomLiveConfig, RoomLivePatch } from '../../../../common/live/live-config.ts';
import {
  defaultTeams,
  type GameplayGift,
  STICKER_RANGES,
  TEAM_MAX_COLUMNS,
} from '../../../../common/live/sticker-board.ts';
import { isWhole } from '../../../../common/record-checks.ts';
import { tr } from '../../../../common/texts/i18n.ts';

// Settings as the mode pages edit them, and the way back. A number that switches something off is edited as a switch
// and a field. Ranges are the live side's to check.

type Dancers = readonly { id: string }[];
type Labels = Readonly<Record<string, string>>;

const FIRST_STREAK = 3;
const FIRST_DECAY_SEC = 30;
const STAGE_STEP = 1000;

export function wholeNumbers([min, max]: readonly [min: number, max: number]): number[] {
  return Array.from({ length: max - min + 1 }, (_, index) => min + index);
}

/** The settings without those of the line-up who have left the room. */
export function inRoom<Settings extends { order: string[] }>(settings: Settings, dancers: Dancers): Settings {
  return { ...settings, order: settings.order.filter((id) => dancers.some((dancer) => dancer.id === id)) };
}

type DuelForm = DuelSettings & { reviveOn: boolean };

export function duelForm(duel: DuelSettings): DuelForm {
  const reviveOn = duel.reviveStreak < NO_REVIVE;
  return { ...duel, reviveOn, reviveStreak: reviveOn ? duel.reviveStreak : FIRST_STREAK };
}

export function duelPatch({ reviveOn, ...duel }: DuelForm, dancers: Dancers): RoomLivePatch {
  return { duel: { ...inRoom(duel, dancers), reviveStreak: reviveOn ? duel.reviveStreak : NO_REVIVE } };
}

export function soloPatch(solo: SoloSettings): RoomLivePatch {
  const stages = solo.stages.map(({ name, target }) => ({ name: name.trim(), target }));
  if (stages.some(({ name }) => !name)) throw new Error('Đặt tên cho từng mức Solo.');
  return { solo: { ...solo, stages } };
}

export function withNextStage(stages: SoloSettings['stages']): SoloSettings['stages'] {
  const names = new Set(stages.map(({ name }) => name.trim()));
  let level = stages.length + 1;
  while (names.has(`Lv${level}`)) level++;
  return [...stages, { name: `Lv${level}`, target: (stages.at(-1)?.target ?? 0) + STAGE_STEP }];
}

export type StickerForm = ReturnType<typeof stickerForm>;

/** Without the layout: a move is saved at once. */
export function stickerForm({ sticker, teams }: Pick<RoomLiveConfig, 'sticker' | 'teams'>) {
  return {
    columns: sticker.columns,
    scoreDisplay: sticker.scoreDisplay,
    decayOn: sticker.decaySec > 0,
    decaySec: sticker.decaySec || FIRST_DECAY_SEC,
    /** Only those typed on this page: a newer one from the anchor page may be on its way. */
    typedLabels: {} as Labels,
    teamsOn: teams.enabled,
    teams: teams.list,
    teamColumns: teams.columns,
    assign: teams.assign,
    pkBar: teams.pkBar,
  };
}

/** Refuses at once; the patch is made in its turn, from the labels as the saves before it have left them. */
export function stickerPatch(
  form: StickerForm,
  dancers: readonly { id: string; hidden?: boolean }[],
): (config: { sticker: { labels: Labels } }) => RoomLivePatch {
  const { columns, scoreDisplay, pkBar } = form;
  const decaySec = form.decayOn ? form.decaySec : 0;
  if (!isWhole(decaySec, ...STICKER_RANGES.decaySec)) throw new Error('Thời gian suy giảm phải từ 0 đến 3600 giây.');
  const list = form.teams.map((team) => ({ ...team, name: team.name.trim() }));
  if (form.teamsOn && list.some(({ name }) => !name)) throw new Error('Đặt tên cho từng đội.');
  const assign = entriesOf(
    dancers.filter(({ hidden }) => !hidden),
    (id) => form.assign[id],
  );
  return ({ sticker }) => ({
    sticker: { columns, scoreDisplay, decaySec, labels: labelsOf({ ...sticker.labels, ...form.typedLabels }, dancers) },
    teams: { enabled: form.teamsOn, pkBar, columns: form.teamColumns, list, assign },
  });
}

/** Labels of Dancers who have left would use up the 24 that a room may have. */
export function labelsOf(labels: Labels, dancers: Dancers): Record<string, string> {
  return entriesOf(dancers, (id) => labels[id]?.trim());
}

function entriesOf(dancers: Dancers, textOf: (dancerId: string) => string | undefined): Record<string, string> {
  return Object.fromEntries(dancers.map(({ id }) => [id, textOf(id) ?? '']).filter(([, text]) => text));
}

/** The members of a team that goes are in none, and a choice of columns that no longer fits becomes automatic. */
export function withTeamCount(form: StickerForm, count: number): Partial<StickerForm> {
  const teams = defaultTeams(count).map((team, at) => form.teams[at] ?? { ...team, name: tr('Đội {0}', [at + 1]) });
  const members = Object.entries(form.assign).filter(([, teamId]) => teams.some(({ id }) => id === teamId));
  return {
    teams,
    assign: Object.fromEntries(members),
    teamColumns: form.teamColumns <= (TEAM_MAX_COLUMNS[count] ?? 0) ? form.teamColumns : 0,
  };
}

/** The special gifts by their ids. */
export type PlaysForm = Record<string, GameplayGift>;

export function playsForm(gifts: readonly GameplayGift[]): PlaysForm {
  return Object.fromEntries(gifts.map((gift) => [gift.giftId, gift]));
}

/** The saved list says which gifts there are: a row never brings one back, or drops one. */
export function playsPatch(rows: PlaysForm, saved: readonly GameplayGift[]): RoomLivePatch {
  const gameplayGifts = saved.map((gift) => {
    const row = rows[gift.giftId] ?? gift;
    return { ...row, name: row.name.trim(), durationSec: clamp(row.durationSec, ...STICKER_RANGES.durationSec) };
  });
  return { gameplayGifts };
}
