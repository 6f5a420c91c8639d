/*
 * Builds the form for one Dancer or shared board and saves it into the room it was opened for. The
 * fields hold the edits until submit, when they become one draft; moving and deleting a stored
 * record are saved at once, apart from the form. The room may change while the dialog is open, so
 * these actions first ask currentRoom, whose error ends up in the dialog's error line.
 */
import { DANCER_LIMITS } from '../../../common/room/dancers.ts';
import type { Dancer, Room } from '../../../common/room/room.ts';
import { tr } from '../../../common/texts/i18n.ts';
import type { Desk } from '../desk.ts';
import { field, input, toggle } from '../kit/controls.ts';
import { confirmDialog, type Dialog, errorLine, formDialog } from '../kit/dialog.ts';
import { btn, el } from '../kit/elements.ts';
import { type DancerDraft, updateDancerDetails } from '../model/dancer-model.ts';
import { trackCount, tracksOf } from '../model/dancer-tracks.ts';
import { hexColor } from '../model/pad-colors.ts';
import type { Transport } from '../playback/transport.ts';
import { withMoved } from './dancer-layout.ts';
import { letterField } from './letter-field.ts';
import { pictureField } from './picture-field.ts';

/** The colours of new records, in turn. */
const PALETTE = ['#e978a0', '#54a1ea', '#a285e8', '#56bda0', '#e7a252', '#cea944', '#59b9c9', '#d38ab8'] as const;

const TEXTS = {
  dancer: { add: 'Thêm dancer', edit: 'Chỉnh dancer', name: 'Tên dancer', save: 'Lưu dancer' },
  board: { add: 'Thêm bảng nhạc', edit: 'Chỉnh bảng nhạc', name: 'Tên bảng nhạc', save: 'Lưu bảng nhạc' },
};

export interface DancerEditorLinks {
  transport: Transport;
  /** A shared board has been saved. */
  onBoard(boardId: string): void;
}

/**
 * Edits a Dancer or a shared board, or adds one of the given kind. Answers nothing when there is none to edit, or no place
 * for another.
 */
export function openDancerEditor(
  desk: Desk,
  links: DancerEditorLinks,
  which: { id: string } | { kind: 'dancer' | 'board' },
): Dialog | undefined {
  const { dancers } = desk.state.requireRoom();
  if ('id' in which) {
    const stored = dancers.find(({ id }) => id === which.id);
    // A stored record without a kind counts as a Dancer.
    return stored && showEditor(desk, links, stored.kind ?? 'dancer', stored);
  }
  // Shared boards stand in the same array, so they count towards the limit too.
  if (dancers.length < DANCER_LIMITS.dancers) return showEditor(desk, links, which.kind);
  desk.toast('Tối đa 24 dancer trong một phòng.', true);
  return undefined;
}

function showEditor(
  { studio, state, saveRoom }: Desk,
  { transport, onBoard }: DancerEditorLinks,
  kind: 'dancer' | 'board',
  stored?: Dancer,
): Dialog {
  const { id: roomId, dancers } = state.requireRoom();
  // Made once for the dialog, so a second try after a failed save carries the same id.
  const id = stored?.id ?? crypto.randomUUID();
  const texts = TEXTS[kind];
  const problem = errorLine();
  const tell = problem.telling('Chưa lưu được dancer.');
  const frame = formDialog(tr(stored ? texts.edit : texts.add), tr(texts.save), tell, save);

  const name = input('text', stored?.name, {
    required: '',
    maxlength: 40,
    autocomplete: 'off',
    placeholder: tr('Tên dancer'),
  });
  // Letters are read from the room as it is when asked for, not as it was at opening. The record's
  // own letter is left out, or it would count as taken.
  const letter = letterField(stored?.prefix, () =>
    currentRoom().dancers.flatMap((other) => (other.id === id ? [] : other.prefix)),
  );
  const color = input('color', stored ? hexColor(stored.color) : PALETTE[dancers.length % PALETTE.length]);
  const picture = pictureField(stored?.avatar, {
    pick: () => {
      // Called only for its error: no file picker opens for a room or record that is gone.
      currentRoom();
      return studio.pickAvatar();
    },
    tell,
    isOpen: () => frame.node.open,
  });
  const rests = toggle(stored?.hidden ?? false, undefined, tr('Dancer nghỉ — tạm ẩn'));

  /** The room as it is now; raises when it, or the record, is gone. */
  function currentRoom(): Room {
    const room = state.openRoom();
    if (room?.id !== roomId) throw new Error('Phòng đã thay đổi hoặc bị khóa. Hãy mở lại dancer.');
    // A new record is not in the room yet, so only the room itself is checked for it.
    if (stored && !room.dancers.some((dancer) => dancer.id === id)) throw new Error('Dancer này đã bị xóa.');
    return room;
  }

  async function save(): Promise<void> {
    currentRoom();
    // The required attribute accepts a name of spaces alone, so the trimmed text is tested here.
    if (!name.value.trim()) throw new Error('Nhập tên dancer.');
    const look = { name: name.value, color: color.value, avatar: picture.value() };
    // A shared board has no letter and names only its s15 list; letter and rest apply to Dancers.
    const draft: DancerDraft =
      kind === 'board'
        ? { id, kind, ...look, prefix: '', listNames: { s15: tr('Nhạc chung') } }
        : { id, kind, ...look, prefix: letter.value(), hidden: rests.input.checked };
    // The draft is applied to the room that saveRoom passes in, so changes made to it since
    // opening are kept. The room id ties the save to the room the dialog belongs to.
    await saveRoom((room) => ({ dancers: updateDancerDetails(room, draft) }), roomId);
    // The dialog can be closed while the save runs; the board then keeps the view it has.
    if (kind === 'board' && frame.node.open) onBoard(id);
  }

  // The record is read before the question, since its tracks are needed once it has left the room.
  // Silencing comes after the save, so a deletion that fails leaves the music playing.
  async function remove(): Promise<void> {
    const dancer = currentRoom().dancers.find((other) => other.id === id);
    const count = dancer ? trackCount(dancer) : 0;
    const question = 'Xóa dancer “{0}” và {1} mục âm thanh trong các danh sách? Tệp âm thanh trên PC vẫn được giữ.';
    if (!(await confirmDialog(tr('Xóa dancer'), tr(question, [dancer?.name, count]), tr('Xóa dancer'), true))) return;
    await saveRoom((room) => ({ dancers: room.dancers.filter((other) => other.id !== id) }), roomId);
    transport.silence(dancer ? tracksOf(dancer) : []);
    frame.close();
  }

  /** What can be done to a record that is there already. */
  function addTools(): void {
    const order = el('div', 'choices');
    const tool = (text: string, action: string, run: () => Promise<void>, fallback: string) => {
      const button = btn(tr(text), '', () => frame.run(run, problem.telling(fallback)));
      button.dataset.action = action;
      return button;
    };
    // Saves the new order straight away and leaves what is typed in the form unsaved. showPlace is
    // defined further down, which works because this runs only on a press.
    const move = (text: string, action: string, direction: 1 | -1) =>
      tool(
        text,
        action,
        async () => {
          currentRoom();
          await saveRoom((room) => ({ dancers: withMoved(room.dancers, id, direction) }), roomId);
          showPlace();
        },
        'Chưa lưu được dancer.',
      );
    const earlier = move('← Đưa lên trước', 'dancer-left', -1);
    const later = move('Đưa ra sau →', 'dancer-right', 1);
    // Read from the room after each move, so the first record cannot go earlier and the last
    // cannot go later.
    const showPlace = () => {
      const records = currentRoom().dancers;
      earlier.disabled = records[0]?.id === id;
      later.disabled = records.at(-1)?.id === id;
    };
    const deletion = tool('Xóa dancer', 'delete-dancer', remove, 'Chưa xóa được dancer.');
    deletion.classList.add('danger', 'first');
    order.append(earlier, later);
    frame.body.append(order);
    frame.footer.prepend(deletion);
    showPlace();
  }

  const followName = () => {
    letter.propose(name.value);
    picture.draw({ name: name.value.trim(), color: color.value });
  };
  name.addEventListener('input', followName);
  color.addEventListener('input', followName);
  // Runs once by hand so that the letter and picture match the stored values before anything is
  // typed.
  followName();

  frame.submit.dataset.action = 'save-dancer';
  frame.body.append(field(tr(texts.name), name));
  if (kind === 'dancer') frame.body.append(letter.node);
  frame.body.append(field(tr('Màu nhóm'), color), picture.node);
  if (stored) addTools();
  // A new Dancer gets no switch for resting, and her draft then takes its initial value, false.
  if (stored && kind === 'dancer') {
    const hint =
      'Ẩn cột 15s, tab riêng và nút ngẫu nhiên; tạm ngừng phím của Dancer. Nhạc được giữ nguyên. Bấm Đang ẩn → Hiện để đưa trở lại khi đi làm.';
    const rest = el('div', 'st-field');
    rest.append(rests, el('p', 'hint', tr(hint)));
    frame.body.append(rest);
  }
  frame.body.append(problem.node);
  frame.open();
  // Comes after opening, because a field in a closed dialog cannot take the focus.
  name.select();
  return frame;
}
