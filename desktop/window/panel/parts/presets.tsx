/*
 * Lets the MC use, add, rename, copy, order and delete the room's phần chơi. The strip on a mode's
 * page switches between those of that mode and opens the two dialogs; the managing dialog can hand
 * over to the adding one. The list comes from `ctx.snap()`, and each change goes out as a
 * `ctx.live.presets` call inside `ctx.run`, whose answer tells whether it went through. Nothing
 * here edits the list itself: a change shows once a newer snapshot is drawn.
 */
import { useState } from 'preact/hooks';
import { MAX_PRESET_NAME, PRESET_MODES, type PresetMode, type PresetView } from '../../../../common/live/presets.ts';
import { tr } from '../../../../common/texts/i18n.ts';
import { Button, Field, Input, Select } from '../../kit/control-views.tsx';
import { confirmDialog } from '../../kit/dialog.ts';
import { Dialog } from '../../kit/dialog-view.tsx';
import type { LivePageContext } from '../context.ts';
import { modeLabel, moveTo, presetName } from './preset-names.ts';

/** On a mode's page: which of its phần chơi is being edited, and the way to another. */
export function PresetStrip({
  ctx,
  mode,
  before,
  locked = ctx.snap().presets.locked.includes(mode),
  lockText = tr('🔒 Đang chạy vòng: thiết lập của phần chơi (phần mờ) khóa tới khi vòng kết thúc'),
}: {
  ctx: LivePageContext;
  mode: PresetMode;
  /** Sees to what isn't saved; false stops the switch. Not asked while locked: the switch is refused then. */
  before?(): Promise<boolean>;
  /**
   * Left out, it follows the snapshot's list of locked modes; a page may decide for itself by
   * passing it.
   */
  locked?: boolean;
  lockText?: string;
}) {
  const presets = ctx.snap().presets.list.filter((preset) => preset.mode === mode);
  const use = async (id: string) => {
    // Read before the wait on `before`, so the switch goes to the room in which the button was
    // pressed, even if another room is on show by the time the MC has answered.
    const roomId = ctx.getRoomId();
    if (!locked && before && !(await before())) return;
    await ctx.run(() => ctx.live.presets(roomId, 'apply', { id }));
  };
  // The lock text goes before the note on an empty list. When neither applies this is false, and
  // no hint is drawn.
  const note =
    (locked && lockText) ||
    (presets.length === 0 && tr('Chưa có phần chơi nào của chế độ này; thiết lập dưới đây vẫn dùng được.'));
  return (
    <div class="line" data-role="presets">
      <strong>{tr('Phần chơi')}</strong>
      {presets.map((preset) => (
        <Button
          key={preset.id}
          data-preset={preset.id}
          aria-pressed={preset.active}
          title={
            preset.active
              ? tr('Đang dùng: sửa thiết lập bên dưới là sửa phần chơi này')
              : tr('Dùng phần chơi này (thiết lập của nó thay cho thiết lập đang dùng)')
          }
          onClick={() => preset.active || use(preset.id)}
        >
          {presetName(preset)}
        </Button>
      ))}
      <Button class="quiet" action="preset-add" onClick={() => addPresetDialog(ctx, mode)}>
        {tr('+ Thêm phần chơi')}
      </Button>
      <Button class="quiet" action="preset-manage" onClick={() => managePresetsDialog(ctx, mode)}>
        {tr('Quản lý…')}
      </Button>
      {note && <span class="hint">{note}</span>}
    </div>
  );
}

/** Answers the id of the new phần chơi. With `fixedMode` the MC can't choose another mode. */
export function addPresetDialog(ctx: LivePageContext, fixedMode?: PresetMode): Promise<string | null> {
  // Closing without an id, as Cancel does, gives null, so a caller can tell it from an added phần
  // chơi.
  return ctx.dialog<string>((close) => <AddPreset ctx={ctx} fixedMode={fixedMode} close={close} />);
}

function AddPreset({
  ctx,
  fixedMode,
  close,
}: {
  ctx: LivePageContext;
  fixedMode?: PresetMode;
  close(id?: string): void;
}) {
  const [name, setName] = useState('');
  // Only the first draw uses this start value: a later change of the room's mode doesn't move a
  // choice already made in the dialog.
  const [mode, setMode] = useState(fixedMode ?? ctx.mode());
  // The id of the phần chơi to copy. The first option, the settings now in use, has no id and is
  // sent as null.
  const [copyOf, setCopyOf] = useState('');
  // A copy can be taken only from the chosen mode, so this list changes along with the mode field.
  const copies = ctx.snap().presets.list.filter((preset) => preset.mode === mode);
  const add = async () => {
    // `ctx.run` answers only whether the call went through, so `send` leaves the new id here for
    // `close`. After a refusal the dialog stays open with what was typed, and the id is never
    // handed on.
    let id = '';
    const send = async (roomId: string) => {
      // The name is sent as typed; the trimming below is for the notice alone.
      id = await ctx.live.presets(roomId, 'add', { name, mode, copyOf: copyOf || null });
    };
    if (await ctx.run(send, tr('Đã thêm phần chơi {0}.', [name.trim()]))) close(id);
  };
  const footer = (
    <>
      <Button onClick={() => close()}>{tr('Hủy')}</Button>
      <Button type="submit" class="primary" action="preset-add-save" onClick={add}>
        {tr('Thêm')}
      </Button>
    </>
  );
  return (
    <Dialog title={tr('Thêm phần chơi')} footer={footer}>
      <Field label={tr('Tên phần chơi')}>
        <Input
          field="preset-name"
          autofocus
          maxLength={MAX_PRESET_NAME}
          placeholder={tr('Ví dụ: Mở màn, PK đội, Solo cuối giờ')}
          value={name}
          onInput={setName}
        />
      </Field>
      <Field label={tr('Chế độ')}>
        <Select
          field="preset-mode"
          disabled={fixedMode !== undefined}
          options={PRESET_MODES.map((option) => [option, modeLabel(option)])}
          value={mode}
          onChange={(chosen) => {
            setMode(chosen);
            // The phần chơi picked for copying belongs to the former mode and is missing from the
            // new options. Kept, its id would still be sent with the new mode.
            setCopyOf('');
          }}
        />
      </Field>
      <Field label={tr('Thiết lập ban đầu')}>
        <Select
          field="preset-from"
          options={[
            ['', tr('Thiết lập đang dùng của {0}', [modeLabel(mode)])],
            ...copies.map((preset) => [preset.id, tr('Chép từ phần chơi {0}', [presetName(preset)])] as const),
          ]}
          value={copyOf}
          onChange={setCopyOf}
        />
      </Field>
      <p class="hint">
        {tr(
          'Mỗi phần chơi giữ một bộ thiết lập của chế độ, đặt tên theo giai đoạn của buổi live. Chọn nó ở hàng thẻ trên Vận hành hoặc ở trang chế độ; sửa thiết lập lúc đang dùng phần chơi nào thì lưu vào phần chơi đó.',
        )}
      </p>
    </Dialog>
  );
}

/** Names, order, copies and removal of all the room's phần chơi. `mode` is that of a new one. */
export async function managePresetsDialog(ctx: LivePageContext, mode?: PresetMode): Promise<void> {
  // The add button closes this dialog with 'add' and the other opens after it, so the two never
  // lie on top of each other. Done closes with nothing, and the function ends there.
  const next = await ctx.dialog<'add'>((close) => {
    // Read inside the function that draws the dialog, so that each drawing takes the order and
    // names of that moment.
    const { list } = ctx.snap().presets;
    const footer = (
      <>
        <Button class="first" action="preset-add" onClick={() => close('add')}>
          {tr('+ Thêm phần chơi')}
        </Button>
        <Button class="primary" autofocus onClick={() => close()}>
          {tr('Xong')}
        </Button>
      </>
    );
    return (
      <Dialog title={tr('Quản lý phần chơi')} class="wide" footer={footer}>
        <ol class="preset-rows">
          {list.map((preset, place) => (
            <PresetRow key={preset.id} ctx={ctx} preset={preset} place={place} list={list} />
          ))}
        </ol>
        <p class="hint">
          {tr(
            'Kéo thẻ phần chơi trên Vận hành cũng đổi được thứ tự. Không còn dùng chế độ nào thì xóa phần chơi của chế độ đó cho gọn hàng thẻ (trang chế độ vẫn còn ở mục Phần chơi).',
          )}
        </p>
      </Dialog>
    );
  });
  if (next) await addPresetDialog(ctx, mode);
}

/** Puts a phần chơi just before another, or just after it. */
export function movePreset(ctx: LivePageContext, from: string, to: string, after: boolean): Promise<boolean> {
  // The whole new order is sent, not the single move. With a, b, c, moving c just after a takes c
  // out, finds a at 0 and puts c at 1: a, c, b. If `to` has gone from the list meanwhile, the
  // moved one goes to the end.
  const ids = ctx.snap().presets.list.map(({ id }) => id);
  return ctx.run((roomId) => ctx.live.presets(roomId, 'reorder', { ids: moveTo(ids, from, to, after) }));
}

/**
 * One line of the managing dialog. Its arrows swap it with a neighbour: up puts it before the
 * previous one, down puts it after the next.
 */
function PresetRow({
  ctx,
  preset,
  place,
  list,
}: {
  ctx: LivePageContext;
  preset: PresetView;
  place: number;
  list: readonly PresetView[];
}) {
  const { id, mode, active } = preset;
  // The name as shown, which for one still called after its mode is the translated label. The
  // field commits against this text, so leaving it unchanged sends no rename and the label keeps
  // following the app's language.
  const name = presetName(preset);
  // Undefined in the first row, as `next` is in the last; that turns the matching arrow off.
  const previous = list[place - 1];
  const next = list[place + 1];
  const isOnly = list.length === 1;
  // Only the source's id is sent, without a mode. The name is cut after ` (2)` is added, so it
  // can't pass the limit: with a limit of 40, a name of 37 letters ends in ` (2` and one of 40 is
  // copied unchanged.
  const copy = () =>
    ctx.run((roomId) => ctx.live.presets(roomId, 'add', { name: `${name} (2)`.slice(0, MAX_PRESET_NAME), copyOf: id }));
  // Asks first, since the stored settings go with the phần chơi. The button is off for the last
  // one left, because a room needs at least one.
  const remove = async () => {
    const message = tr('Bộ thiết lập lưu trong phần chơi này mất theo; thiết lập của các phần chơi khác giữ nguyên.');
    if (!(await confirmDialog(tr('Xóa phần chơi {0}?', [name]), message, tr('Xóa'), true))) return;
    await ctx.run((roomId) => ctx.live.presets(roomId, 'delete', { id }));
  };
  return (
    <li data-preset={id}>
      <span class="hint">{place + 1}</span>
      <Input
        aria-label={tr('Tên phần chơi')}
        maxLength={MAX_PRESET_NAME}
        value={name}
        onCommit={(text) =>
          text === name || ctx.run((roomId) => ctx.live.presets(roomId, 'rename', { id, name: text }))
        }
      />
      <span class="hint cut">{active ? `${modeLabel(mode)} · ${tr('đang dùng')}` : modeLabel(mode)}</span>
      <Button
        class="only-icon"
        action="preset-up"
        title={tr('Lên trước')}
        disabled={!previous}
        onClick={() => previous && movePreset(ctx, id, previous.id, false)}
      >
        ▲
      </Button>
      <Button
        class="only-icon"
        action="preset-down"
        title={tr('Xuống sau')}
        disabled={!next}
        onClick={() => next && movePreset(ctx, id, next.id, true)}
      >
        ▼
      </Button>
      <Button action="preset-copy" onClick={copy}>
        {tr('Nhân bản')}
      </Button>
      <Button
        class="danger only-icon"
        action="preset-delete"
        title={isOnly ? tr('Phòng cần ít nhất một phần chơi') : tr('Xóa phần chơi')}
        disabled={isOnly}
        onClick={remove}
      >
        ✕
      </Button>
    </li>
  );
}
