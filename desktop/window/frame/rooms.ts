/*
 * Wires the dialogs for choosing and adding a room and the buttons that share the open room or
 * store its sounds, and draws the list of rooms. Work started by a button runs inside `busyWhile`
 * and `act`, so the functions here simply throw to give up. Settings are flushed before a room is
 * shared or another is made and opened. The list itself is redrawn from `state` by the `draw` that
 * is returned.
 */
import type { ShownRoom } from '../../../common/bridge.ts';
import { errorMessage } from '../../../common/error-message.ts';
import { byId } from '../../../common/page/by-id.ts';
import type { Room } from '../../../common/room/room.ts';
import { tr } from '../../../common/texts/i18n.ts';
import { SERVER_ROOM_CHANGED, SERVER_ROOM_DELETED } from '../../../common/texts/long-texts.ts';
import type { Area, Desk } from '../desk.ts';
import { busyWhile } from '../kit/controls.ts';
import { confirmDialog } from '../kit/dialog.ts';
import { drawList } from '../kit/draw-list.ts';
import { badge, btn, el } from '../kit/elements.ts';

export interface RoomsLinks {
  flushSettings(): Promise<void>;
  /** Opens the room, or asks for the password of the one that is open and locked. */
  openRoom(id: string): Promise<void>;
  refresh(): Promise<void>;
}

/** What the MC is asked when the server refuses her changes, and the button that drops them. */
const WAYS_OUT = new Map([
  [
    SERVER_ROOM_CHANGED,
    [
      'Phòng đã được sửa trên máy chủ. Lấy phòng từ máy chủ và bỏ những thay đổi chỉ có trên PC này?',
      'Lấy phòng từ máy chủ',
    ],
  ],
  [SERVER_ROOM_DELETED, ['Phòng đã bị xóa trên máy chủ. Bỏ cả bản lưu của phòng trên PC này?', 'Bỏ phòng']],
]);

/** The rooms that the MC can open, adding one, and sharing the open one. */
export function createRooms({ studio, state, toast, act }: Desk, links: RoomsLinks): Area {
  const roomsDialog = byId('rooms-dialog', HTMLDialogElement);
  const list = byId('rooms');
  const addDialog = byId('room-dialog', HTMLDialogElement);
  const form = byId('room-form', HTMLFormElement);
  const newName = byId('room-new-name', HTMLInputElement);
  const profileButton = byId('room-profile-open', HTMLButtonElement);

  for (const id of ['rooms-trigger', 'choose-room']) {
    byId(id).addEventListener('click', () => roomsDialog.showModal());
  }
  // One listener on the list serves all its buttons, so redrawing them needs no new wiring. A
  // click between the buttons finds no `data-room` and does nothing.
  list.addEventListener('click', ({ target }) => {
    const id = target instanceof Element ? target.closest<HTMLElement>('[data-room]')?.dataset.room : undefined;
    if (!id) return;
    // Closed first, because opening a room may bring up a question for its password.
    roomsDialog.close();
    void act(() => links.openRoom(id));
  });
  byId('add-room').addEventListener('click', () => {
    if (state.data.offline) {
      toast('Cần kết nối để tạo phòng.', true);
      return;
    }
    form.reset();
    addDialog.showModal();
  });
  form.addEventListener('submit', (event) => {
    event.preventDefault();
    const { submitter } = event;
    // `submitter` is the button that sent the form, also when Enter was pressed. It is the one
    // kept busy, which stops a second press from making a second room.
    if (submitter) void busyWhile(submitter, () => act(() => addRoom(newName.value.trim())));
  });
  onPress('publish-room', async () => {
    // The id is taken before the first wait, so the whole run stays with the room that was open at
    // the press.
    const { id } = state.requireRoom();
    await links.flushSettings();
    const isShared = await shareRoom(id);
    // Runs after a share and after dropped changes alike, since both can alter what the window
    // should show. Only a real share goes on to the message.
    await links.refresh();
    if (!isShared) return;
    if (state.config?.mode !== 'local') toast(tr('Đã chia sẻ cấu hình phòng lên máy chủ.'));
    else toast('Phòng chỉ có trên PC này. Muốn chia sẻ, hãy kết nối máy chủ công ty trước, rồi dựng phòng ở đó.', true);
  });
  onPress('cache-room', async () => {
    const count = await studio.cacheRoom(state.requireRoom().id);
    toast(tr('Đã lưu {0} âm thanh của phòng trên máy này.', [count]));
  });

  /** Answers false when the MC dropped her changes instead: those of a room that is another now, or gone, can't be shared. */
  async function shareRoom(id: string): Promise<boolean> {
    try {
      await studio.publishRoom(id);
      return true;
    } catch (error) {
      // The refusal's text is the key. Any other error finds no question and is thrown on as it
      // came; so is a refusal whose question the MC declines, which is how she still gets to see
      // it.
      const [question, accept] = WAYS_OUT.get(errorMessage(error)) ?? [];
      const title = tr('Chia sẻ cấu hình phòng');
      if (!question || !accept || !(await confirmDialog(title, tr(question), tr(accept), true))) throw error;
      await studio.discardRoomChanges(id);
      return false;
    }
  }

  async function addRoom(name: string): Promise<void> {
    state.online();
    await links.flushSettings();
    const room = await studio.api<Room>('POST', '/api/rooms', { name });
    // Reached only once the server has answered: after a failure both dialogs stay open and the
    // typed name is kept.
    addDialog.close();
    roomsDialog.close();
    await links.openRoom(room.id);
    toast(tr('Đã tạo phòng.'));
  }

  function onPress(id: string, work: () => Promise<void>): void {
    const button = byId(id);
    button.addEventListener('click', () => busyWhile(button, () => act(work)));
  }

  return {
    draw: () => {
      profileButton.disabled = state.roomLocked();
      drawList(
        list,
        state.data.rooms.map((room) => {
          const isOpen = room.id === state.selectedRoomId;
          const mark = roomMark(room);
          // `from` lists the values the button shows, next to the id as its key. Something new in
          // `roomButton` that can change belongs in it too.
          return { key: room.id, from: [room.name, mark, isOpen], make: () => roomButton(room, mark, isOpen) };
        }),
      );
    },
  };
}

/**
 * A room that is locked now gets that mark alone, even though it may have a password as well; an
 * open room without one gets an empty text and so no badge.
 */
function roomMark(room: ShownRoom): string {
  if (room.locked) return tr('Khóa');
  return room.access.protected ? tr('Có mật khẩu') : '';
}

function roomButton(room: ShownRoom, mark: string, isOpen: boolean): HTMLElement {
  const button = btn('', isOpen ? 'room-choice active' : 'room-choice');
  button.dataset.room = room.id;
  // Null takes the attribute away, so only the open room carries `aria-current`.
  button.ariaCurrent = isOpen ? 'true' : null;
  button.autofocus = isOpen;
  button.append(el('span', 'cut', room.name));
  if (mark) button.append(badge(mark));
  return button;
}
