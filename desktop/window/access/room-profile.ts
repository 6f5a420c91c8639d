/*
 * Edits the name and colour of the open room, trying the colour on the window before it is saved.
 * Opening first flushes waiting settings and then takes the room as it is after that; this room's
 * id and version are what saving compares against. Each change of colour goes to `preview`, and
 * closing the dialog by whatever way calls it without a colour, which brings the saved one back.
 * Drawing passes the current room to `follow`, which closes the dialog when it is no longer the
 * same.
 */
import type { ShownRoom } from '../../../common/bridge.ts';
import { byId } from '../../../common/page/by-id.ts';
import type { RoomAppearance } from '../../../common/room/room.ts';
import { tr } from '../../../common/texts/i18n.ts';
import type { Area, Desk } from '../desk.ts';
import { field, input, toggle } from '../kit/controls.ts';
import { errorLine, formDialog, isDialogOpen } from '../kit/dialog.ts';
import { btn, el, setText } from '../kit/elements.ts';
import { DEFAULT_COLOR } from '../model/pad-colors.ts';

export interface RoomProfileLinks {
  /** Shows a colour at once; without one, the saved colour again. */
  preview(appearance?: RoomAppearance): void;
  managePassword(): Promise<void>;
  flushSettings(): Promise<void>;
}

/** The dialog that names the open room, gives it a colour of its own, and leads to its password. */
export function createRoomProfile(desk: Desk, links: RoomProfileLinks): Area {
  const { state, act } = desk;
  const roomsDialog = byId('rooms-dialog', HTMLDialogElement);
  // Stays set after the dialog has closed, so `follow` may also be called for a dialog that is
  // gone.
  let opened: ReturnType<typeof openProfile> | undefined;

  byId('room-profile-open').addEventListener('click', () => {
    roomsDialog.close();
    void act(async () => {
      if (!state.openRoom()) throw new Error('Mở khóa phòng trước khi chỉnh tên, màu hoặc mật khẩu.');
      // A mixer change that is saved later would count as somebody else's edit.
      await links.flushSettings();
      // Read again because the room may have been left or locked during the flush, and another
      // dialog may have opened. In either case nothing opens.
      const room = state.openRoom();
      if (room && !isDialogOpen()) opened = openProfile(desk, links, room);
    });
  });
  return { draw: (room) => opened?.follow(room) };
}

function openProfile(
  { state, toast, saveRoom }: Desk,
  { preview, managePassword }: RoomProfileLinks,
  room: ShownRoom,
): { follow(room: ShownRoom | undefined): void } {
  const problem = errorLine();
  const frame = formDialog(tr('Quản lý phòng'), tr('Lưu tên và màu'), problem.telling('Chưa lưu được thay đổi.'), save);

  const name = input('text', room.name, { required: '', maxlength: 80, autocomplete: 'off' });
  // The default only gives the picker something to show. It is not saved unless the switch is on.
  const color = input('color', room.appearance?.color ?? DEFAULT_COLOR);
  color.ariaLabel = tr('Màu chủ đạo');
  const ownColor = toggle(Boolean(room.appearance?.color), showColor, tr('Màu nền riêng cho phòng'));
  const passwordState = el('span');
  color.addEventListener('input', showColor);

  // With the switch off the picker keeps its value but does not count: '#8b0000' then gives a
  // colour of null.
  function appearance(): RoomAppearance {
    return { color: ownColor.input.checked ? color.value : null };
  }
  function showColor(): void {
    color.disabled = !ownColor.input.checked;
    preview(appearance());
  }

  async function save(): Promise<void> {
    // Guards against saving the name and colour of one room into another that was opened
    // meanwhile.
    if (state.openRoom()?.id !== room.id) throw new Error('Phòng đã thay đổi hoặc đang khóa.');
    const text = name.value.trim();
    if (!text) {
      name.ariaInvalid = 'true';
      throw new Error('Nhập tên nhóm / phòng.');
    }
    await saveRoom(({ version }) => {
      // Compares with the version the dialog was opened on. Opened at version 3 and saved at
      // version 4, it refuses, as it would otherwise overwrite an edit that the MC has not seen.
      if (version !== room.version) {
        throw new Error('Cấu hình vừa thay đổi. Đóng và mở lại Quản lý phòng trước khi lưu.');
      }
      return { name: text, appearance: appearance() };
    }, room.id);
    toast(tr('Đã lưu tên và màu phòng.'));
  }

  function follow(current: ShownRoom | undefined): void {
    // No room at all counts as another room, so the dialog closes then too. For the same room only
    // the line about the password is renewed; typed text stays untouched.
    if (current?.id !== room.id) frame.close();
    else setText(passwordState, tr(current.access.protected ? 'Phòng đã có mật khẩu.' : 'Phòng chưa có mật khẩu.'));
  }

  const colorRow = el('div', 'choices');
  colorRow.append(ownColor, color, el('span', 'hint', tr('Nền dùng sắc nhạt của màu đã chọn.')));
  const passwordRow = el('div', 'choices');
  passwordRow.append(passwordState, btn(tr('Đặt / đổi mật khẩu'), '', managePassword));
  frame.body.append(
    field(tr('Tên nhóm / phòng'), name),
    colorRow,
    el('p', 'hint', tr('Bỏ chọn để dùng giao diện chung của PC. Màu ô nhạc và Dancer được giữ.')),
    el('h3', 'rule', tr('Mật khẩu phòng')),
    passwordRow,
    el(
      'p',
      'hint',
      tr(
        'Mật khẩu được lưu riêng trong cửa sổ tiếp theo. Khi quên, dùng mã khôi phục hoặc nhờ chủ quản trị cấp lại từ xa.',
      ),
    ),
    problem.node,
  );
  // Runs after a save as well as after Escape. After a save the saved colour is already the new
  // one, so nothing jumps back.
  frame.node.addEventListener('close', () => preview());
  // Sets the picker's disabled state to match the switch, which otherwise happens only when one of
  // them changes.
  showColor();
  follow(room);
  frame.open();
  name.select();
  return { follow };
}
