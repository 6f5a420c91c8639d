import { HttpError } from '../../../common/http-error.ts';
import { isRecord } from '../../../common/record-checks.ts';
import type { OfflineVerifier, RoomAccess } from '../../../common/room/library.ts';
import type { ConnectionContext, RoomSession } from '../connection/connection-context.ts';
import type { Connections } from '../connection/connections.ts';
import { isUnreachable } from '../connection/server-client.ts';
import { isRoomAccess } from '../library/library-record.ts';
import { isVerifier } from './vault-record.ts';

/** Time for a server to answer before this PC decides by itself. */
const UNLOCK_TIMEOUT_MS = 3500;

/** Opens and locks the rooms of this PC. A lock wins over everything that was asked for before it. */
export class OpenRooms {
  readonly #connections: Connections;

  constructor(connections: Connections) {
    this.#connections = connections;
  }

  assertNotLocked(context: ConnectionContext, generation: number): void {
    this.#connections.assertCurrent(context);
    if (context.accessGeneration !== generation) throw new HttpError(409, 'Yêu cầu mở phòng đã được hủy.');
  }

  /** Asks the server to open a room. It takes a recovery code only once, so the answer to that is waited for. */
  ask({ server }: ConnectionContext, roomId: string, credential: string, recovery: boolean): Promise<unknown> {
    if (recovery) return server.request('POST', `/api/rooms/${roomId}/recover`, { code: credential });
    const options = { timeoutMs: UNLOCK_TIMEOUT_MS };
    return server.request('POST', `/api/rooms/${roomId}/unlock`, { password: credential }, options);
  }

  /** Takes over what the server answered to an unlock, a recovery or a new password. The session is stored last. */
  async remember(context: ConnectionContext, roomId: string, answer: unknown, generation: number): Promise<void> {
    this.assertNotLocked(context, generation);
    const { access, token, offlineVerifier } = readUnlockResult(answer);
    const assertNewest = () => {
      this.assertNotLocked(context, generation);
      if ((context.accessCatalog.get(roomId)?.version ?? 0) <= access.version) return;
      throw new HttpError(409, 'Mật khẩu phòng đã đổi trong lúc xác thực. Hãy mở lại phòng.');
    };
    assertNewest();
    context.accessCatalog.set(roomId, access);
    await context.library.setRoomAccess(roomId, access);
    assertNewest();
    if (offlineVerifier && token) {
      await context.roomVault.remember(roomId, offlineVerifier);
      assertNewest();
      context.roomSessions.set(roomId, { token, version: access.version });
    } else {
      context.roomSessions.delete(roomId);
      await context.roomVault.forget(roomId);
      assertNewest();
    }
  }

  /** Shows the server the secrets with which rooms were opened while it was away. */
  async resume(context: ConnectionContext): Promise<void> {
    for (const [roomId, session] of [...context.roomSessions]) {
      if (session.token !== null) continue;
      const generation = context.accessGeneration;
      const isStill = (): boolean =>
        context.roomSessions.get(roomId) === session &&
        context.accessGeneration === generation &&
        this.#connections.current === context;
      try {
        const answer = await this.ask(context, roomId, session.credential, session.recovery);
        if (isStill()) await this.remember(context, roomId, answer, generation);
      } catch (error) {
        if (isGone(error)) continue;
        // A server that is too busy to look at the secret has not refused it.
        if (isUnreachable(error) || (error instanceof HttpError && error.status === 429)) throw error;
        if (context.roomSessions.get(roomId) === session) context.roomSessions.delete(roomId);
      }
    }
  }

  /** Locks a room at once. It can't fail: the server ends a session that it isn't told of by itself. */
  lock(context: ConnectionContext, roomId: string): void {
    context.accessGeneration++;
    const session: RoomSession | undefined = context.roomSessions.get(roomId);
    context.roomSessions.delete(roomId);
    if (!session?.token) return;
    const headers = { 'X-Room-Tokens': JSON.stringify({ [roomId]: session.token }) };
    context.server
      .request('DELETE', `/api/rooms/${roomId}/session`, undefined, { timeoutMs: 1500, headers })
      .catch(() => {});
  }
}

/** The server has no such room: it was deleted there, or the server was put back to a copy from before the room. */
export function isGone(error: unknown): boolean {
  return error instanceof HttpError && error.status === 404;
}

function readUnlockResult(answer: unknown): {
  access: RoomAccess;
  token: string | null;
  offlineVerifier: OfflineVerifier | null;
} {
  const { access, token, offlineVerifier } = isRecord(answer) ? answer : {};
  if (!isRoomAccess(access)) {
    throw new Error('Máy chủ chưa hỗ trợ mật khẩu phòng. Hãy cập nhật máy chủ công ty.');
  }
  const { protected: isProtected, version } = access;
  const epoch = { protected: isProtected, version };
  if (!isProtected) return { access: epoch, token: null, offlineVerifier: null };
  if (!isVerifier(offlineVerifier) || offlineVerifier.version !== version || typeof token !== 'string' || !token) {
    throw new Error('Máy chủ trả thông tin xác thực phòng không hợp lệ.');
  }
  return { access: epoch, token, offlineVerifier: { ...offlineVerifier, recovery: offlineVerifier.recovery ?? null } };
}
