import type { ShownRoom } from '../../../common/bridge.ts';
import { byId } from '../../../common/page/by-id.ts';
import { tr } from '../../../common/texts/i18n.ts';
import type { Area, Desk } from '../desk.ts';
import { type Dialog, isDialogOpen } from '../kit/dialog.ts';
import { setText } from '../kit/elements.ts';
import { createLockScreen } from './lock-screen.ts';
import { openPasswordDialog } from './password-dialog.ts';
import { openUnlockDialog } from './unlock-dialog.ts';

export interface RoomAccessLinks {
  lockRoom(): Promise<void>;
  /** Asks for the library as it is now, and shows it. */
  refresh(): Promise<void>;
  showPads(): void;
}

export interface AccessArea extends Area {
  /** Offers to set, change or remove the password of the open room. */
  managePassword(): Promise<void>;
}

/** The password of the open room: asking for it, changing it, and locking the room by hand. */
export function createRoomAccess(desk: Desk, { lockRoom, refresh, showPads }: RoomAccessLinks): AccessArea {
  const { studio, state, act } = desk;
  const roomsDialog = byId('rooms-dialog', HTMLDialogElement);
  const status = byId('password-state');
  const passwordButton = byId('room-password', HTMLButtonElement);
  const lockButton = byId('lock-room-now', HTMLButtonElement);
  const drawLockScreen = createLockScreen(state, askPassword);
  /** The open dialog, and the room that it is about. */
  let opened: { dialog: Dialog; roomId: string; locked: boolean } | undefined;

  function askPassword(): void {
    const room = state.room();
    if (!room?.locked || isDialogOpen()) return;
    const dialog = openUnlockDialog(desk, room, async () => {
      await update();
      if (state.openRoom()) showPads();
    });
    opened = { dialog, roomId: room.id, locked: true };
  }

  async function managePassword(): Promise<void> {
    const room = state.openRoom();
    if (!room) return;
    await act(async () => {
      const access = await studio.roomAccess(room.id);
      if (state.openRoom()?.id !== room.id || opened?.dialog.node.open) return;
      if (!access.unlocked) throw new Error('Hãy mở khóa phòng trước.');
      opened = { dialog: openPasswordDialog(desk, room, access, update), roomId: room.id, locked: false };
    });
  }

  /** What else was being asked of the library is answered from before the change. */
  async function update(): Promise<void> {
    state.epoch += 1;
    await refresh();
  }

  function drawSecurity(room: ShownRoom | undefined): void {
    const isProtected = room?.access.protected ?? false;
    setText(status, tr(room?.locked ? 'Đang khóa' : isProtected ? 'Đã mở · có mật khẩu' : 'Chưa đặt mật khẩu'));
    passwordButton.disabled = !room || room.locked;
    lockButton.hidden = !isProtected;
    lockButton.disabled = room?.locked ?? true;
  }

  passwordButton.addEventListener('click', () => {
    roomsDialog.close();
    void managePassword();
  });
  lockButton.addEventListener('click', () => {
    roomsDialog.close();
    void act(lockRoom);
  });

  return {
    askPassword,
    managePassword,
    leave: drawLockScreen,
    draw: () => {
      const room = state.room();
      // The dialog is about a room that has been left, locked or opened meanwhile.
      if (opened && (opened.roomId !== room?.id || opened.locked !== room.locked)) opened.dialog.close();
      drawLockScreen();
      drawSecurity(room);
    },
  };
}
