/*
 * Edits the teams in the Sticker settings draft: how many there are, their names and colors, their
 * columns and each dancer's membership. It keeps no state of its own; values are read from the
 * draft and each control writes a changed copy back to it. Membership is a map from dancer id to
 * team id, so renaming or recoloring a team leaves its members in place.
 */
import { STICKER_RANGES, STICKER_TEXTS, TEAM_MAX_COLUMNS } from '../../../../common/live/sticker-board.ts';
import type { Dancer } from '../../../../common/room/room.ts';
import { tr } from '../../../../common/texts/i18n.ts';
import { Field, Input, Select, Toggle } from '../../kit/control-views.tsx';
import { ownColor } from '../../kit/views.tsx';
import type { Draft } from '../drafts/drafts.ts';
import { DancerRow } from '../parts/dancer-row.tsx';
import { type StickerForm, wholeNumbers, withTeamCount } from './forms.ts';

/** The teams of the Sticker board, and who is in which. */
export function Teams({ dancers, settings }: { dancers: readonly Dancer[]; settings: Draft<StickerForm> }) {
  const { teams, assign } = settings.value;
  // The limit depends on the number of teams, and 0 stands for automatic. A team count without an
  // entry in the table gives the range 0 to 0, which leaves automatic as the only choice.
  const columns = wholeNumbers([0, TEAM_MAX_COLUMNS[teams.length] ?? 0]);
  // The empty id means no team. A blank name is shown by position, so the unnamed team at index 1
  // appears as number 2.
  const choices = [
    ['', tr('— Chưa vào đội —')] as const,
    ...teams.map(({ id, name }, at) => [id, name.trim() || tr('Đội {0}', [at + 1])] as const),
  ];
  // Binds one text of one team; index 0 with the key "name" becomes the field "team-1-name". The
  // update maps over settings.value.teams as it is at that moment, not over the list captured at
  // render, and copies only the team at this place.
  const typed = (at: number, key: 'name' | 'color') => ({
    field: `team-${at + 1}-${key}`,
    ...settings.typed(teams[at]?.[key] ?? '', (text) => ({
      teams: settings.value.teams.map((team, place) => (place === at ? { ...team, [key]: text } : team)),
    })),
  });
  return (
    <div class="teams stack">
      <div class="field-row">
        <Field label={tr('Số lượng đội')}>
          <Select
            field="team-count"
            disabled={settings.held}
            options={wholeNumbers(STICKER_RANGES.teams).map((count) => [count, tr('{0} đội', [count])])}
            value={teams.length}
            onChange={(count) => settings.set(withTeamCount(settings.value, count))}
          />
        </Field>
        <Field label={tr('Số cột mỗi đội')}>
          <Select
            {...settings.choice('teamColumns')}
            options={columns.map((count) => [count, count === 0 ? tr('Tự động') : tr('{0} cột', [count])])}
          />
        </Field>
        <Toggle {...settings.choice('pkBar')}>{tr('Hiện thanh PK giữa các đội')}</Toggle>
      </div>
      <div class="team-boxes">
        {teams.map(({ id, color }, at) => (
          <div key={id} class="team" style={ownColor(color)}>
            <Input type="color" aria-label={tr('Đội {0}', [at + 1])} {...typed(at, 'color')} />
            <Input
              maxLength={STICKER_TEXTS.teamName}
              placeholder={tr('Tên đội {0}', [at + 1])}
              {...typed(at, 'name')}
            />
          </div>
        ))}
      </div>
      <ol class="dancer-rows">
        {dancers.map((dancer) => {
          // An assignment can name a team that is not in the list, or be missing altogether. Both
          // find nothing, so the select falls back to the empty choice and gets no team color.
          const team = teams.find(({ id }) => id === assign[dancer.id]);
          return (
            <DancerRow key={dancer.id} dancer={dancer} picture="sm">
              <Select
                field="team"
                aria-label={dancer.name}
                style={team && ownColor(team.color)}
                disabled={settings.held}
                options={choices}
                value={team?.id ?? ''}
                onChange={(teamId) => settings.set({ assign: { ...settings.value.assign, [dancer.id]: teamId } })}
              />
            </DancerRow>
          );
        })}
      </ol>
    </div>
  );
}
