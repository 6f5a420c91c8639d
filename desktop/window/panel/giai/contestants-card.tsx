/*
 * Edits the list of contestants. Handlers read `draft.value` when they run, build a new list from
 * it and give that to `draft.set`, along with a notice where one is due; a paste instead goes to
 * the live side by way of `editor.handOver`. Before anyone is dropped by removing, clearing or a
 * replacing paste, `mayLeave` finds out who has a part in a running tournament and lets the user
 * decide. Rows are memoised, so typing in one doesn't redraw the others.
 */
import { useLayoutEffect, useMemo, useRef, useState } from 'preact/hooks';
import { GIAI_LIMITS, type GiaiContestant } from '../../../../common/live/game-settings.ts';
import { tr } from '../../../../common/texts/i18n.ts';
import { Button, Input, Select } from '../../kit/control-views.tsx';
import type { Options } from '../../kit/controls.ts';
import { confirmDialog } from '../../kit/dialog.ts';
import { Avatar, Card, Empty, ownColor } from '../../kit/views.tsx';
import { pasteDialog } from './setup-dialogs.tsx';
import type { SetupEditor } from './setup-editor.ts';
import { contestantsOf, newContestant, withChange } from './setup-edits.ts';

/** How many a question names. */
const MOST_NAMES = 12;

export function ContestantsCard({ editor }: { editor: SetupEditor }) {
  const { ctx, draft } = editor;
  const { contestants } = draft.value;
  // Names are trimmed before they are counted, and contestants without a team add nothing: `A`,
  // the same with a space behind it, and a blank make one team.
  const teams = new Set(contestants.flatMap(({ team }) => team.trim() || []));
  const dancers = ctx.dancers();
  // Kept as one array because each row's memo depends on it: a new one at every draw would redraw
  // all rows. It lasts as long as `ctx.dancers()` returns the same list.
  const dancerOptions = useMemo<Options<string>>(
    () => [['', tr('— Không —')], ...dancers.map(({ id, name }) => [id, name] as const)],
    [dancers],
  );

  // A new row may lie far below what the table shows.
  const table = useRef<HTMLDivElement>(null);
  const [addedId, setAddedId] = useState('');
  // Waits for the draw that contains the new row, then puts the cursor in its first input, the
  // name, with the text selected for overwriting. It runs only for a new id, so later edits don't
  // pull the focus back.
  useLayoutEffect(() => {
    const name = table.current?.querySelector<HTMLInputElement>(`[data-contestant="${addedId}"] input`);
    name?.focus();
    name?.select();
  }, [addedId]);
  const add = () => {
    const added = newContestant(draft.value);
    draft.set({ contestants: [...draft.value.contestants, added] });
    setAddedId(added.id);
  };

  const actions = (
    <>
      <Button action="giai-paste" onClick={() => paste(editor)}>
        {tr('Dán từ Excel…')}
      </Button>
      <Button action="giai-from-room" onClick={() => addDancers(editor)}>
        {tr('Lấy Dancer của phòng')}
      </Button>
      <Button class="danger" action="giai-clear" onClick={() => clear(editor)}>
        {tr('Xóa hết')}
      </Button>
    </>
  );
  return (
    <Card title={tr('Thí sinh · {0} người · {1} đội', [contestants.length, teams.size])} actions={actions}>
      <div class="contestants" ref={table}>
        <div class="contestant-head">
          <span class="place">#</span>
          <span>{tr('Tên')}</span>
          <span>{tr('Mã')}</span>
          <span>{tr('Đội')}</span>
          <span>{tr('Điểm đầu vào')}</span>
          <span>{tr('Dancer của phòng')}</span>
          <span>{tr('Picture')}</span>
        </div>
        <ol>
          {contestants.map((contestant, index) => (
            <ContestantRow key={contestant.id} {...{ editor, contestant, dancerOptions }} place={index + 1} />
          ))}
        </ol>
      </div>
      <p class="hint">
        {tr(
          'Ảnh: bấm ô ảnh để tải ảnh lên (cắt vuông). Không tải thì widget lấy ảnh của Dancer gắn với thí sinh, không có Dancer thì hiện chữ cái đầu.',
        )}
      </p>
      {contestants.length === 0 && (
        <Empty icon="👤">
          {tr('Chưa có thí sinh. Bấm Dán từ Excel… (cột Tên | Mã | Đội | Điểm đầu vào) hoặc Lấy Dancer của phòng.')}
        </Empty>
      )}
      <div class="line">
        <Button action="giai-add-contestant" onClick={add}>
          {tr('+ Thêm thí sinh')}
        </Button>
      </div>
    </Card>
  );
}

interface RowProps {
  editor: SetupEditor;
  contestant: GiaiContestant;
  dancerOptions: Options<string>;
}

/** Of two hundred rows only the one that is typed in is drawn again. */
function ContestantRow({ editor, contestant, dancerOptions, place }: RowProps & { place: number }) {
  // Not used here directly, but `Cells` builds the address of an uploaded picture from it. As a
  // dependency it makes the rows draw again when the base changes.
  const widgetBase = editor.ctx.overlayUrl();
  // Preact skips a subtree whose element is the very same object, which is what the memo returns.
  // `place` stays outside, so removing the first row renumbers the rest without drawing their
  // inputs.
  const [style, cells] = useMemo(
    () => [ownColor(contestant.color), <Cells key="cells" {...{ editor, contestant, dancerOptions }} />],
    [editor, contestant, dancerOptions, widgetBase],
  );
  return (
    <li data-contestant={contestant.id} style={style}>
      <span class="place">{place}</span>
      {cells}
    </li>
  );
}

function Cells({ editor, contestant, dancerOptions }: RowProps) {
  const { ctx, draft } = editor;
  const { id, name, dancerId, photo } = contestant;
  // The list as it is at the key or the press: other rows have changed since this one was drawn.
  const changed = (change: Partial<GiaiContestant>) => ({
    contestants: withChange(draft.value.contestants, id, change),
  });
  const text = (key: 'name' | 'code' | 'team', label: string) => (
    <Input
      field={`contestant-${key}`}
      aria-label={label}
      spellcheck={false}
      maxLength={GIAI_LIMITS[key]}
      {...draft.typed(contestant[key], (typed) => changed({ [key]: typed }))}
    />
  );
  // The draft's `key` is taken before the wait and compared after it. `changed` runs only then, so
  // edits made to the list during the upload are kept; without a picture nothing is set.
  const upload = async () => {
    const { key } = draft;
    const picture = await ctx.act(() => ctx.live.uploadAvatar('giai'));
    // Another room or phần chơi may have a contestant of this id.
    if (picture && draft.key === key) draft.set(changed({ photo: picture.ref }), tr('Đã đặt ảnh cho {0}.', [name]));
  };
  // The question may stay open for long, so the key is compared again afterwards and the list is
  // filtered as it is by then. The second click of a double click never gets here, as the button
  // lets only a `detail` below 2 through.
  const remove = async () => {
    const { key } = draft;
    if (!(await mayLeave(editor, { id })) || draft.key !== key) return;
    draft.set({ contestants: draft.value.contestants.filter((other) => other.id !== id) }, tr('Đã bỏ {0}.', [name]));
  };
  const avatar = photo ? ctx.overlayUrl(`avatar/u/${photo}`) : ctx.dancerById(dancerId)?.avatar;
  return (
    <>
      {text('name', tr('Tên'))}
      {text('code', tr('Mã'))}
      {text('team', tr('Đội'))}
      <Input
        field="contestant-seed"
        type="number"
        aria-label={tr('Điểm đầu vào')}
        min={0}
        step="any"
        {...draft.typed(contestant.seed, (typed) => changed({ seed: Number(typed) || 0 }))}
      />
      <Select
        ofPeople
        field="contestant-dancer"
        aria-label={tr('Dancer của phòng')}
        options={dancerOptions}
        value={ctx.dancerById(dancerId)?.id ?? ''}
        onChange={(chosen) => draft.set(changed({ dancerId: chosen || null }))}
      />
      <span class="photo">
        <Button class="quiet only-icon" action="giai-photo" title={tr('Tải ảnh lên cho {0}', [name])} onClick={upload}>
          <Avatar person={{ ...contestant, avatar: avatar ?? undefined }} />
        </Button>
        {photo && (
          <Button
            class="quiet only-icon"
            action="giai-photo-drop"
            title={tr('Bỏ ảnh tải lên')}
            onClick={() => draft.set(changed({ photo: null }), tr('Đã bỏ ảnh tải lên của {0}.', [name]))}
          >
            ✕
          </Button>
        )}
      </span>
      <Button
        class="danger quiet only-icon"
        action="giai-remove"
        title={tr('Bỏ thí sinh này')}
        // The next row moves under the pointer, and mostly nothing asks.
        onClick={({ detail }) => detail < 2 && remove()}
      >
        ✕
      </Button>
    </>
  );
}

async function paste(editor: SetupEditor): Promise<void> {
  const { ctx } = editor;
  const pasted = await pasteDialog(ctx);
  // Only a paste that replaces can drop somebody; one that adds goes ahead unasked. Its text goes
  // along so that the live side can tell whom the new list lacks.
  if (!pasted || (pasted.replace && !(await mayLeave(editor, pasted)))) return;
  await editor.handOver(
    (roomId) => ctx.live.giai(roomId, 'paste', pasted),
    ({ contestants }) => tr('Danh sách có {0} thí sinh.', [contestants.length]),
  );
}

function addDancers({ ctx, draft }: SetupEditor): void {
  // The draft goes along so that Dancers already in it are left out; an empty result means all
  // were there, and nothing is set.
  const added = contestantsOf(ctx.present(), draft.value);
  if (added.length === 0) ctx.toast('Mọi Dancer đang hiện đã có trong danh sách.', true);
  else draft.set({ contestants: [...draft.value.contestants, ...added] }, tr('Đã thêm {0} Dancer.', [added.length]));
}

async function clear(editor: SetupEditor): Promise<void> {
  const { draft } = editor;
  if (draft.value.contestants.length === 0) return;
  // Passed as `otherwise`, so that one question is asked: the general one if nobody is involved,
  // the one with names if somebody is.
  const ask = () =>
    confirmDialog(tr('Xóa hết thí sinh?'), tr('Danh sách thí sinh của giải sẽ trống.'), tr('Xóa hết'), true);
  if (await mayLeave(editor, {}, ask)) draft.set({ contestants: [] }, tr('Đã xóa danh sách thí sinh.'));
}

/**
 * Asks before somebody leaves who has a part in the running tournament: the contestant of this id, those whom a new list
 * lacks, or all. `otherwise` answers when there is none.
 */
async function mayLeave(
  { ctx, draft, isRunning }: SetupEditor,
  { id, text }: { id?: string; text?: string },
  otherwise: () => boolean | Promise<boolean> = () => true,
): Promise<boolean> {
  // Without a running tournament nobody can lose points in it, so the live side isn't asked.
  if (!isRunning) return otherwise();
  const involved = await ctx.act(() => ctx.live.giai(ctx.getRoomId(), 'involved', { text }));
  // No answer counts as a no. An empty list is truthy and goes on, ending in `otherwise`.
  if (!involved) return false;
  // With an id only that row can match; without one `id ?? row.id` equals the row's own id, and
  // each involved row passes.
  const leaving = draft.value.contestants.filter((row) => involved.includes(row.id) && (id ?? row.id) === row.id);
  if (leaving.length === 0) return otherwise();
  // Fifteen people give twelve names and `+3`.
  const names = leaving.slice(0, MOST_NAMES).map(({ name }) => name);
  if (leaving.length > MOST_NAMES) names.push(`+${leaving.length - MOST_NAMES}`);
  const message = tr(
    'Đã có lượt thi, có chỗ trong thứ tự lên sân hoặc trong danh sách đi tiếp: {0}. Bỏ đi là mất điểm trong giải này, thêm lại cũng không lấy lại được.',
    [names.join(', ')],
  );
  return confirmDialog(tr('Bỏ khỏi giải đang chạy?'), message, tr('Bỏ khỏi giải'), true);
}
