/*
 * Answers the requests around a room's protection: reading its state, unlocking, ending a session,
 * changing the password and using a recovery code. A slow secret check works on a copy of the
 * access data, which is compared with the store again before anything is granted or saved. Each
 * password change raises the access version by one, and this number tells a caller that knows an
 * old state. Unlocking, changing and recovering all end in `unlockedResult`, which issues the
 * session.
 */
import { fail } from '../common/http-error.ts';
import { checkObject, isWhole } from '../common/record-checks.ts';
import type { UnlockResult } from '../common/room/library.ts';
import { body, json } from './http.ts';
import { findRoom, type Library, type LibraryCall, replaceRoom, route } from './library.ts';
import {
  normalizeRecoveryCode,
  passwordAuth,
  validatePassword,
  verifySecret,
  WRONG_RECOVERY_CODE,
} from './passwords.ts';
import { offlineVerifier, publicRoom, roomAccess, roomAuth, type StoredRoom } from './room-access.ts';
import type { RoomSessions } from './room-sessions.ts';

export const accessRoutes = [
  route('GET', '/api/rooms/:id/access', sendAccess),
  route('DELETE', '/api/rooms/:id/session', endSession),
  route('POST', '/api/rooms/:id/unlock', unlock),
  route('PUT', '/api/rooms/:id/password', changePassword),
  route('POST', '/api/rooms/:id/recover', recover),
];

function sendAccess({ response, id }: LibraryCall, { store }: Library): void {
  json(response, 200, roomAccess(findRoom(store.current.rooms, id)));
}

/**
 * Looks the room up first, so an unknown id is refused instead of being answered with ok. Only the
 * caller's own token for this room is revoked; sessions of others go on.
 */
function endSession({ response, id, tokens }: LibraryCall, { store, sessions }: Library): void {
  findRoom(store.current.rooms, id);
  sessions.revoke(id, tokens.get(id));
  json(response, 200, { ok: true });
}

// Checking a secret takes a while, in which the room can change: each procedure looks at it again afterwards.

async function unlock({ request, response, id }: LibraryCall, { store, sessions }: Library): Promise<void> {
  const { password } = checkObject(await body(request), ['password']);
  const auth = roomAuth(findRoom(store.current.rooms, id));
  // A room without a password opens for everybody: what was sent as password is not looked at and
  // no attempt is made.
  if (auth.hash !== null) {
    const secret = validatePassword(password);
    await sessions.attempt(id, addressOf(request), 'password', async () => {
      if (!(await verifySecret(secret, auth))) fail(403, 'Password is incorrect.');
      const now = roomAuth(findRoom(store.current.rooms, id));
      // If the password is changed from version 2 to 3 while the old one is being verified, the
      // old one proves right against stale data. This comparison turns it into a 409 instead of a
      // session.
      if (now.version !== auth.version || now.hash !== auth.hash) fail(409, 'Room access changed. Try again.');
    });
  }
  json(response, 200, unlockedResult(findRoom(store.current.rooms, id), sessions));
}

async function changePassword({ request, response, id, tokens }: LibraryCall, library: Library): Promise<void> {
  const { password, version } = checkObject(await body(request), ['password', 'version']);
  validatePassword(password, true);
  findRoom(library.store.current.rooms, id);
  if (!isAccessVersion(version)) fail(400, 'A valid room access version is required.');
  // The check covers both the version and the caller's session. Version comes first, so a caller
  // with an old state is told to reload.
  const { room, recoveryCode } = await replacePassword(library, id, { password, version }, (current) => {
    if (roomAccess(current).version !== version) fail(409, 'Room access changed. Reload and try again.');
    library.sessions.require(current, tokens);
  });
  // replacePassword has just ended every session of the room, the caller's too. Issuing a new one
  // here lets the caller go on while all others must unlock again.
  json(response, 200, { ...unlockedResult(room, library.sessions), recoveryCode });
}

/**
 * Gives a room a new password and ends its sessions. `check` refuses a caller without the right to it, or one that knows
 * an older access version than `version`; it runs again on the room that is changed.
 */
export async function replacePassword(
  { store, sessions }: Library,
  id: string,
  { password, version }: { password: unknown; version: number },
  check: (room: StoredRoom) => void,
): Promise<{ room: StoredRoom; recoveryCode: string | null }> {
  // Refuses early, before the work of deriving a new secret is spent on a caller that has no right
  // to it.
  check(findRoom(store.current.rooms, id));
  const { auth, recoveryCode } = await passwordAuth(password, version + 1);
  // Two changes that both know version 2 can both pass the first check. The one stored first makes
  // it 3, so the second fails in here, where the check and the change happen on the same state.
  const room = await store.mutate((state) => {
    const current = findRoom(state.rooms, id);
    check(current);
    const changed = { ...current, auth };
    state.rooms = replaceRoom(state.rooms, changed);
    return changed;
  });
  // Comes after the store has accepted the change: a refused or failed change leaves the sessions
  // as they were.
  sessions.revokeRoom(id);
  return { room, recoveryCode };
}

/**
 * A recovery code opens the room once. Password and access version stay as they are, and only the
 * code is removed.
 */
async function recover({ request, response, id }: LibraryCall, { store, sessions }: Library): Promise<void> {
  const { code } = checkObject(await body(request), ['code']);
  const { version, recovery } = roomAuth(findRoom(store.current.rooms, id));
  const recovered = await sessions.attempt(id, addressOf(request), 'recovery', async () => {
    const digits = normalizeRecoveryCode(code);
    // A room without a recovery code gives the same answer as a wrong code.
    if (!recovery || !(await verifySecret(digits, recovery))) fail(403, WRONG_RECOVERY_CODE);
    return store.mutate((state) => {
      const room = findRoom(state.rooms, id);
      const auth = roomAuth(room);
      // Of two requests with the same right code, the second finds `recovery` already null here
      // and is refused. A password change in the meantime shows in the version.
      if (auth.version !== version || auth.recovery?.hash !== recovery.hash) fail(403, WRONG_RECOVERY_CODE);
      const changed = { ...room, auth: { ...auth, recovery: null } };
      state.rooms = replaceRoom(state.rooms, changed);
      return changed;
    });
  });
  json(response, 200, { ...unlockedResult(recovered, sessions), recoveryUsed: true });
}

/** Whether a value is an access version that can still be raised. */
export function isAccessVersion(value: unknown): value is number {
  // The upper bound is one below the largest exact integer, because replacePassword stores version
  // + 1.
  return isWhole(value, 1, Number.MAX_SAFE_INTEGER - 1);
}

/**
 * Node gives no remote address once the client has disconnected; the attempt then still gets a
 * string.
 */
function addressOf({ socket }: LibraryCall['request']): string {
  return socket.remoteAddress ?? '';
}

/** What a client gets that has just proved its right to a room; a protected room opens a new session for it. */
function unlockedResult(room: StoredRoom, sessions: RoomSessions): UnlockResult {
  return {
    token: sessions.issue(room),
    offlineVerifier: offlineVerifier(room),
    access: roomAccess(room),
    room: publicRoom(room),
  };
}
