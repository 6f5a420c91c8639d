/*
 * Shows the room's records as one table and keeps every edit in drafts until the form is
 * submitted. Row controls write straight into their draft, while moves and deletions replace the
 * list of rows and draw again. Saving applies the list to the room in one step, then silences the
 * tracks of deleted records, then saves the gifts, which are stored apart from the room. The
 * version noted at opening guards the save: if the room has changed since, the whole draft is
 * refused.
 */
import { errorMessage } from '../../../common/error-message.ts';
import { DANCER_ICONS, DANCER_LIMITS } from '../../../common/room/dancers.ts';
import type { Dancer, DancerIcon } from '../../../common/room/room.ts';
import { errorText, tr } from '../../../common/texts/i18n.ts';
import type { Desk } from '../desk.ts';
import { input, select, toggle } from '../kit/controls.ts';
import { confirmDialog, type Dialog, errorLine, formDialog } from '../kit/dialog.ts';
import { drawList } from '../kit/draw-list.ts';
import { btn, el, empty, icon, setName } from '../kit/elements.ts';
import { trackCount, tracksOf } from '../model/dancer-tracks.ts';
import { hexColor } from '../model/pad-colors.ts';
import type { Transport } from '../playback/transport.ts';
import { DancerGifts, type LiveGifts } from './dancer-gifts.ts';
import { applyDancerLayout, type DancerLayout, withMoved } from './dancer-layout.ts';

/**
 * Typed as a full record, so a new icon without a label fails to compile.
 */
const ICON_LABELS: Readonly<Record<DancerIcon, string>> = {
  letter: 'Chữ cái',
  star: '★ Ngôi sao',
  music: '♫ Âm nhạc',
  heart: '♥ Trái tim',
  bolt: 'ϟ Tia chớp',
  flower: '✿ Bông hoa',
};

const HELP =
  'Ghim đưa dancer lên đầu bảng. Dancer nghỉ: bỏ “Hiện” để ẩn cột 15s, tab riêng, nút ngẫu nhiên và phím phát. Đánh dấu lại khi đi làm; nhạc và vị trí vẫn được giữ. Các thay đổi chỉ áp dụng khi bấm Lưu.';

export interface DancerManagerLinks {
  transport: Transport;
  liveGifts: LiveGifts | undefined;
  /** Opens the editor for a new Dancer. */
  onAdd(): void;
}

/**
 * The stored record stays as it was at opening and serves for counts and the letter; only the
 * draft changes.
 */
interface Row {
  id: string;
  dancer: Dancer;
  /** What the MC has made of her. */
  draft: DancerLayout;
}

/** One table of all Dancers and shared boards. Nothing of it applies before it is saved, and then all of it at once. */
export function openDancerManager(desk: Desk, { transport, liveGifts, onAdd }: DancerManagerLinks): Dialog {
  // Version and records are taken together, so the drafts and the version they are checked against
  // belong to the same state of the room.
  const { id: roomId, version, dancers, dancerOptions } = desk.state.requireRoom();
  let rows = dancers.map((dancer): Row => ({ id: dancer.id, dancer, draft: draftOf(dancer) }));
  const gifts = new DancerGifts(liveGifts);
  const problem = errorLine();
  const tell = problem.telling('Chưa lưu được thay đổi.');
  const frame = formDialog(tr('Quản lý dancer'), tr('Lưu thay đổi'), tell, save);
  const showIcons = toggle(dancerOptions.showIcons, undefined, tr('Hiện biểu tượng / ảnh'));
  const addButton = btn(tr('+ Thêm dancer'), '', () => frame.run(add));
  const body = el('tbody');
  // Taken after the drafts and the switch exist, as both go into the text. Colours are already
  // converted by then, so the conversion does not count as a change.
  const untouched = asText();

  // The rows are written in their order, so a move alone counts as a change, and moving back
  // undoes it.
  function asText(): string {
    return JSON.stringify([rows.map(({ draft }) => draft), showIcons.input.checked]);
  }

  function draw(): void {
    addButton.disabled = rows.length >= DANCER_LIMITS.dancers;
    drawList(
      body,
      rows.length === 0
        ? [{ key: '', from: [], make: emptyRow }]
        : rows.map((row) => ({ key: row.id, from: [], make: () => tableRow(row, { move, remove }) })),
    );
    // Place and gifts can change while the row itself stays the same, so they are set on every
    // draw and not when a row is made. This relies on the table rows standing in the order of the
    // list. With no rows the loop leaves the empty notice alone.
    for (const [place, { draft }] of rows.entries()) {
      const row = body.rows[place];
      const pick = () => void frame.run(() => pickGifts(draft));
      row?.querySelector('.gift-cell')?.replaceChildren(gifts.cell(draft, pick));
      const [earlier, later] = row?.querySelectorAll<HTMLButtonElement>('.order button') ?? [];
      if (earlier) earlier.disabled = place === 0;
      if (later) later.disabled = place === rows.length - 1;
    }
  }

  function move({ id }: Row, direction: 1 | -1): void {
    rows = withMoved(rows, id, direction);
    draw();
  }

  // The question uses the name as typed so far, but the track count of the stored record. The row
  // leaves the table only; the room still has the record until the save.
  async function remove({ id, dancer, draft }: Row): Promise<void> {
    const question =
      'Xóa dancer “{0}” và {1} mục trong các danh sách? Tệp âm thanh trên PC vẫn được giữ. Thay đổi áp dụng khi bấm Lưu.';
    const text = tr(question, [draft.name, trackCount(dancer)]);
    if (!(await confirmDialog(tr('Xóa dancer'), text, tr('Xóa dancer'), true))) return;
    rows = rows.filter((row) => row.id !== id);
    draw();
  }

  // The drafts are passed on so that owners of other gifts appear under their newly typed names,
  // and deleted ones no longer appear by name.
  async function pickGifts(draft: DancerLayout): Promise<void> {
    await gifts.pick(
      draft,
      rows.map((row) => row.draft),
    );
    draw();
  }

  async function add(): Promise<void> {
    const question = tr('Bỏ các thay đổi chưa lưu trong bảng này để thêm dancer mới?');
    if (asText() !== untouched && !(await confirmDialog(tr('Thêm dancer'), question, tr('Thêm dancer')))) return;
    // Closed before the editor is asked for, because the board opens no dialog while another is
    // open.
    frame.close();
    onAdd();
  }

  async function save(): Promise<void> {
    if (desk.state.openRoom()?.id !== roomId) {
      throw new Error('Phòng đã thay đổi hoặc bị khóa. Hãy mở lại bảng quản lý.');
    }
    const drafts = rows.map(({ draft }) => draft);
    // Checked here because a resting Dancer or a shared board needs a name too, and one of spaces
    // alone would be trimmed to nothing.
    if (drafts.some(({ name }) => !name.trim())) throw new Error('Mỗi dancer cần có tên.');
    const layout = { version, dancers: drafts, showIcons: showIcons.input.checked };
    // Raises when the version differs, so nothing after this line runs and the drafts stay in the
    // table for the user to see.
    await desk.saveRoom((room) => applyDancerLayout(room, layout), roomId);
    // Compared with the records at opening, which still hold the tracks that the saved room has
    // lost.
    const deleted = dancers.filter((dancer) => !drafts.some(({ id }) => id === dancer.id));
    transport.silence(deleted.flatMap(tracksOf));
    // A dialog closed during the save ends here, and its gift picks are dropped.
    if (!frame.node.open) return;
    // The records are already saved at this point. An error passed on would read as if nothing had
    // been, so a failure of the gifts becomes a warning of its own.
    try {
      await gifts.save(roomId, drafts);
    } catch (error) {
      const reason = errorText(errorMessage(error));
      desk.warn(tr('Đã lưu dancer, nhưng chưa lưu được quà 15s: {0}', [reason]));
    }
  }

  const tools = el('div', 'manager-tools');
  tools.append(showIcons, addButton);
  const table = el('table', 'manager');
  table.append(tableHead(), body);
  frame.node.classList.add('wide');
  frame.body.append(tools, el('p', 'hint', tr(HELP)), table, problem.node);
  // The first draw shows the gift cells as loading, and the table is usable meanwhile. Once the
  // gifts have loaded a second draw fills the cells, or puts a dash there when the live panel gave
  // no answer.
  draw();
  frame.open();
  showIcons.input.focus();
  void gifts.load().then(draw);
  return frame;
}

/**
 * Takes only the fields that the table edits. The draft is later spread over the stored record, so
 * any field added here would overwrite what the room holds. A colour input needs the hex form.
 */
function draftOf({ id, name, color, icon, hidden, pinned }: Dancer): DancerLayout {
  return { id, name, color: hexColor(color), icon, hidden, pinned };
}

function tableHead(): HTMLElement {
  const head = el('thead');
  const row = head.insertRow();
  // Eight titles, to match the eight cells of a row and the span of the empty notice; a new column
  // has to be added in all three.
  const titles = ['Tên dancer', 'Quà 15s', 'Biểu tượng', 'Màu', 'Ghim', 'Hiện', 'Thứ tự', ''];
  row.append(...titles.map((title) => el('th', '', tr(title))));
  return head;
}

function emptyRow(): HTMLElement {
  const row = el('tr');
  const cell = row.insertCell();
  cell.colSpan = 8;
  cell.append(empty(tr('Chưa có dancer. Bấm “Thêm dancer” để bắt đầu.'), icon('sound')));
  return row;
}

/** A row whose controls write into its draft at once. */
function tableRow(
  row: Row,
  { move, remove }: { move(row: Row, direction: 1 | -1): void; remove(row: Row): Promise<void> },
): HTMLElement {
  const { dancer, draft } = row;
  const line = el('tr', draft.hidden ? 'rests' : '');
  const name = input('text', draft.name, { required: '', maxlength: 40, autocomplete: 'off' });
  name.ariaLabel = tr('Tên dancer');
  name.addEventListener('input', () => {
    draft.name = name.value;
  });
  const about = el('small', 'hint', tr('{0} · {1} bài', [dancer.prefix || '—', trackCount(dancer)]));

  const sign = select(
    DANCER_ICONS.map((id) => [id, tr(ICON_LABELS[id])] as const),
    draft.icon,
  );
  sign.ariaLabel = tr('Biểu tượng {0}', [draft.name]);
  sign.addEventListener('change', () => {
    // The value of a select is plain text, so it is looked up among the known icons, with the
    // letter for anything else.
    draft.icon = DANCER_ICONS.find((id) => id === sign.value) ?? 'letter';
  });
  const color = input('color', draft.color);
  color.ariaLabel = tr('Màu {0}', [draft.name]);
  color.addEventListener('input', () => {
    draft.color = color.value;
  });

  const pinned = toggle(draft.pinned, (checked) => {
    draft.pinned = checked;
  });
  pinned.input.ariaLabel = `Ghim ${draft.name}`;
  // The switch says “shown” while the draft stores “hidden”, hence the reversal both ways.
  const visible = toggle(!draft.hidden, (checked) => {
    draft.hidden = !checked;
    line.classList.toggle('rests', draft.hidden);
  });
  visible.input.ariaLabel = tr('Hiện {0}', [draft.name]);

  const order = el('div', 'order');
  const remover = smallButton('', tr('Xóa {0}', [draft.name]), 'delete-dancer', () => remove(row));
  remover.append(icon('close'));
  order.append(
    smallButton('↑', tr('Đưa {0} lên trước', [draft.name]), 'dancer-earlier', () => move(row, -1)),
    smallButton('↓', tr('Đưa {0} ra sau', [draft.name]), 'dancer-later', () => move(row, 1)),
  );
  // The empty entry keeps the second column free for the gifts, and the class set below is how
  // draw finds that cell.
  for (const content of [[name, about], [], [sign], [color], [pinned], [visible], [order], [remover]]) {
    line.insertCell().append(...content);
  }
  line.cells[1]?.classList.add('gift-cell');
  return line;
}

/**
 * The visible text is only a sign or nothing, so the name tells what the button does and to whom.
 */
function smallButton(text: string, name: string, action: string, run: () => void): HTMLButtonElement {
  const button = btn(text, 'quiet only-icon', run);
  setName(button, name);
  button.dataset.action = action;
  return button;
}
