/*
 * Runs the owner's page: log in with the owner key, choose a room, reset its password and show the
 * recovery code once. Buttons and forms start their actions through `run`, which blocks the
 * controls, shows failures and puts the focus back. Logging in means that the room list could be
 * loaded with the key; there is no session, and the key goes along with each request. `logOut`
 * empties everything that this state and the fields hold.
 */
import { errorMessage } from '../../common/error-message.ts';
import { byId } from '../../common/page/by-id.ts';
import type { RoomAccess } from '../../common/room/library.ts';
import { errorText, tr } from '../../common/texts/i18n.ts';

/**
 * `access.version` is sent back with a reset, so that the server can refuse one that rests on an
 * outdated list.
 */
interface RoomEntry {
  id: string;
  name: string;
  access: RoomAccess;
}

interface ResetAnswer {
  name: string;
  recoveryCode: string | null;
}

/** Runs the owner's page. Key, rooms and recovery code live in its memory alone and go when the page does. */
export function startAdmin(): void {
  const login = byId('login');
  const rooms = byId('rooms');
  const recovery = byId('recovery');
  const logoutButton = byId('logout');
  const ownerKey = byId('owner-key', HTMLInputElement);
  const roomChooser = byId('room', HTMLSelectElement);
  const roomStatus = byId('room-status');
  const password = byId('password', HTMLInputElement);
  const passwordAgain = byId('password-again', HTMLInputElement);
  const recoveryRoom = byId('recovery-room');
  const recoveryCode = byId('recovery-code');
  const message = byId('message');
  const secrets = [ownerKey, password, passwordAgain].map(secretField);

  // Empty while nobody is logged in.
  let key = '';
  let roomList: readonly RoomEntry[] = [];
  let isBusy = false;
  /** Where the keyboard goes on after an action; where it was, unless the action says otherwise. */
  let next: Element | null = null;

  /** One action at a time: while it runs nothing can be pressed or typed. Its failure is shown, never thrown. */
  async function run(action: () => Promise<void>): Promise<void> {
    if (isBusy) return;
    isBusy = true;
    say('');
    // Read before the controls are disabled, because a disabled control can lose the focus.
    next = document.activeElement;
    // Covers header and main only. The confirmation dialog has to stand outside them, or its
    // buttons would be dead while `resetPassword` waits for an answer.
    const controls = [...document.querySelectorAll<HTMLButtonElement>(':is(header, main) :is(button, input, select)')];
    for (const control of controls) control.disabled = true;
    try {
      await action();
    } catch (error) {
      say(errorText(errorMessage(error)), true);
    } finally {
      // The controls come back before the focus is set, as a disabled one cannot take it.
      for (const control of controls) control.disabled = false;
      isBusy = false;
      if (next instanceof HTMLElement) next.focus();
    }
  }

  function say(text: string, isFailure = false): void {
    message.textContent = text;
    message.classList.toggle('error', isFailure);
  }

  async function loadRooms(): Promise<void> {
    const answer = await request<{ rooms: RoomEntry[] }>(key, 'GET', '/api/admin/rooms');
    // Remembers the choice before the options are replaced. If that room is gone, the browser
    // falls back to the first option, and showStatus reads whatever is chosen then.
    const chosen = roomChooser.value;
    roomList = answer.rooms;
    roomChooser.replaceChildren(...roomList.map(({ id, name }) => new Option(name, id, false, id === chosen)));
    showStatus();
  }

  function chosenRoom(): RoomEntry | undefined {
    return roomList.find(({ id }) => id === roomChooser.value);
  }

  function showStatus(): void {
    const room = chosenRoom();
    const isProtected = room?.access.protected ?? false;
    roomStatus.textContent = tr(room ? (isProtected ? 'Đã có mật khẩu' : 'Chưa có mật khẩu') : 'Chưa có phòng.');
    roomStatus.classList.toggle('protected', isProtected);
  }

  function emptyFields(): void {
    for (const secret of secrets) secret.clear();
  }

  function hideRecovery(): void {
    recovery.hidden = true;
    recoveryRoom.textContent = '';
    recoveryCode.textContent = '';
  }

  function showPanels(isLoggedIn: boolean): void {
    login.hidden = isLoggedIn;
    rooms.hidden = !isLoggedIn;
    logoutButton.hidden = !isLoggedIn;
  }

  async function logIn(): Promise<void> {
    // Set before loading, since loadRooms sends this variable. If the server refuses it, it is
    // emptied again and the login form stays, with the typed key still in its field.
    key = ownerKey.value.trim();
    try {
      await loadRooms();
    } catch (error) {
      key = '';
      throw error;
    }
    emptyFields();
    showPanels(true);
    next = roomChooser;
  }

  async function resetPassword(): Promise<void> {
    // The code of an earlier reset goes first, so it cannot be taken for the code of the room that
    // is chosen now.
    hideRecovery();
    const room = chosenRoom();
    if (!room) throw new Error('Chọn phòng cần cấp lại.');
    if (password.value !== passwordAgain.value) throw new Error('Hai mật khẩu chưa trùng nhau.');
    const question = 'Cấp lại mật khẩu cho “{0}”? Quyền mở và mã khôi phục cũ sẽ bị thay thế trên máy chủ.';
    // A no leaves the typed passwords in place, and `run` returns the focus to where it was.
    if (!(await confirmed(tr(question, [room.name])))) return;

    // The version is the one from the last loading of the list. If the password has changed since,
    // the server answers 409 and the owner has to reload.
    const change = { password: password.value, version: room.access.version };
    const answer = await request<ResetAnswer>(key, 'PUT', `/api/admin/rooms/${room.id}/password`, change);
    // Only after success: when the request fails, the owner can try again without typing the
    // password anew.
    emptyFields();
    recoveryRoom.textContent = answer.name;
    // Null when the password was removed, which leaves the element empty.
    recoveryCode.textContent = answer.recoveryCode;
    recovery.hidden = false;
    next = byId('recovery-title');
    // Fetches the raised version, without which a second reset of the same room would be refused.
    // It comes last, so the code is already on the screen if loading fails.
    await loadRooms();
  }

  async function copyCode(): Promise<void> {
    await copy(recoveryCode);
    say(tr('Đã sao chép mã khôi phục.'));
  }

  // Works without the server, as there is no session to end there. The texts are removed as well
  // as hidden, so nothing can be read from the document afterwards.
  function logOut(): void {
    key = '';
    roomList = [];
    roomChooser.replaceChildren();
    roomStatus.textContent = '';
    emptyFields();
    hideRecovery();
    say('');
    showPanels(false);
  }

  onSubmit('login-form', () => run(logIn));
  onSubmit('reset-form', () => run(resetPassword));
  byId('reload').addEventListener('click', () => run(loadRooms));
  byId('copy-code').addEventListener('click', () => run(copyCode));
  byId('code-saved').addEventListener('click', hideRecovery);
  roomChooser.addEventListener('change', showStatus);
  logoutButton.addEventListener('click', () => {
    logOut();
    ownerKey.focus();
  });
  // A browser may keep a page that was left and bring it back unchanged with the back button;
  // emptying it here means that it returns logged out.
  addEventListener('pagehide', logOut);
  ownerKey.focus();
}

function onSubmit(formId: string, action: () => void): void {
  byId(formId).addEventListener('submit', (event) => {
    // Without this the browser would send the form itself and load a new page, losing the key and
    // the rooms.
    event.preventDefault();
    action();
  });
}

/** Joins a secret's field to the button that shows what was typed. */
function secretField(field: HTMLInputElement): { clear(): void } {
  const button = document.querySelector(`[aria-controls="${field.id}"]`);
  // The field's type is the only record of whether the text is shown; the button's label and
  // pressed state follow it. A field without a button still works.
  const show = (isShown: boolean) => {
    field.type = isShown ? 'text' : 'password';
    if (!button) return;
    button.textContent = tr(isShown ? 'Ẩn' : 'Hiện');
    button.ariaPressed = String(isShown);
  };
  button?.addEventListener('click', () => show(field.type === 'password'));
  return {
    clear() {
      field.value = '';
      show(false);
    },
  };
}

function confirmed(question: string): Promise<boolean> {
  const dialog = byId('confirm', HTMLDialogElement);
  byId('confirm-question').textContent = question;
  // A dialog keeps its return value from the last time. After one yes, closing it with Escape
  // would otherwise count as yes again.
  dialog.returnValue = '';
  dialog.showModal();
  return new Promise((resolve) => {
    dialog.addEventListener('close', () => resolve(dialog.returnValue === 'yes'), { once: true });
  });
}

/**
 * Sends the key in the header and never lets the answer be cached. Whatever goes wrong ends in an
 * Error whose text can be shown.
 */
async function request<Answer>(key: string, method: string, path: string, body?: unknown): Promise<Answer> {
  // A key with letters that no header can carry fails here, like a server out of reach.
  const response = await fetch(path, {
    method,
    headers: { Authorization: `Bearer ${key}`, ...(body !== undefined && { 'Content-Type': 'application/json' }) },
    body: body === undefined ? null : JSON.stringify(body),
    cache: 'no-store',
    credentials: 'omit',
  }).catch(() => undefined);
  // An answer that is not JSON, such as an error page of a proxy, becomes undefined and leads to
  // the general message below.
  const answer = await response?.json().catch(() => undefined);
  // The server's own words are preferred; the general message stands in when there are none.
  if (!response?.ok || !answer) throw new Error(answer?.error || 'Chưa thực hiện được yêu cầu.');
  return answer;
}

async function copy(element: HTMLElement): Promise<void> {
  try {
    await navigator.clipboard.writeText(element.textContent ?? '');
  } catch {
    // Over plain HTTP browsers give no clipboard, only the old command on a selection.
    getSelection()?.selectAllChildren(element);
    // The command reports failure by answering false. The code stays selected then, ready to be
    // copied by hand as the message asks.
    if (!document.execCommand('copy')) throw new Error('Chưa sao chép được. Hãy chọn mã và sao chép thủ công.');
  }
}
