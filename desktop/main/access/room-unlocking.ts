import type { AccessInfo } from '../../../common/bridge.ts';
import { isRecord } from '../../../common/record-checks.ts';
import type { RoomAccess } from '../../../common/room/library.ts';
import type { ConnectionContext } from '../connection/connection-context.ts';
import type { Connections } from '../connection/connections.ts';
import { isUnreachable, neverArrived } from '../connection/server-client.ts';
import { validId } from '../library/ids.ts';
import { isRoomAccess } from '../library/library-record.ts';
import type { LibrarySync } from '../rooms/library-sync.ts';
import { accessOf, assertNamedRoomOpen, findRoom, isRoomOpen } from '../rooms/library-view.ts';
import { isGone, type OpenRooms } from './open-rooms.ts';

/** What the main window does with room passwords. The server decides; while it is away, this PC's vault does. */
export class RoomUnlocking {
  readonly #connections: Connections;
  readonly #openRooms: OpenRooms;
  readonly #sync: LibrarySync;

  constructor(connections: Connections, openRooms: OpenRooms, sync: LibrarySync) {
    this.#connections = connections;
    this.#openRooms = openRooms;
    this.#sync = sync;
  }

  async info(id: unknown, context = this.#connections.current): Promise<AccessInfo> {
    const room = await findRoom(context, id);
    const access = accessOf(context, room);
    return {
      ...access,
      unlocked: isRoomOpen(context, room),
      offline: context.network !== 'online',
      hasOfflineVerifier: access.protected && (await context.roomVault.has(room.id, access.version)),
    };
  }

  /** Opens a room with its password, or with its recovery code. */
  async open(
    id: unknown,
    credential: unknown,
    { recovery }: { recovery: boolean },
  ): Promise<AccessInfo & { recoveryUsed: boolean }> {
    const context = this.#connections.current;
    const roomId = validId(id);
    if (typeof credential !== 'string' || credential.length > 128) {
      throw new Error('Mật khẩu hoặc mã khôi phục không hợp lệ.');
    }
    const { accessGeneration } = context;
    return context.unlocks.run(async () => {
      const assertNotLocked = () => this.#openRooms.assertNotLocked(context, accessGeneration);
      assertNotLocked();
      const room = await findRoom(context, roomId);
      const access = accessOf(context, room);
      // The server takes a code only once: its answer must not be lost here.
      if (recovery) await context.roomVault.assertUsable();
      assertNotLocked();

      // Opened before, while its content could not be fetched: a recovery code would be refused the second time.
      const isProven = room.locked && context.roomSessions.get(roomId)?.version === access.version;
      const asked = isProven
        ? null
        : await this.#openRooms.ask(context, roomId, credential, recovery).then(
            (answer) => ({ answer }),
            (error: unknown) => ({ error }),
          );
      if (!asked) {
        await this.#sync.syncRoom(context, roomId);
      } else if ('answer' in asked) {
        // The new verifier has no recovery code any more, so the vault must learn first that this one was used.
        if (recovery) await context.roomVault.recover(roomId, credential, access.version).catch(() => {});
        // An older epoch is that of a server that was put back: the sync takes it over, in all places that know the newer one.
        if ((accessIn(asked.answer)?.version ?? access.version) < access.version) {
          await this.#sync.syncRoom(context, roomId);
        }
        await this.#openRooms.remember(context, roomId, asked.answer, accessGeneration);
        context.network = 'online';
        await this.#sync.syncRoom(context, roomId).catch(async (error) => {
          // Nobody may work with a room of which only the name is known.
          if ((await findRoom(context, roomId)).locked) throw error;
        });
      } else if (access.protected && !room.locked && isForVault(asked.error, recovery)) {
        assertNotLocked();
        await assertKnown(context, roomId, credential, { recovery, version: access.version });
        assertNotLocked();
        if (accessOf(context, await findRoom(context, roomId)).version !== access.version) {
          throw new Error('Mật khẩu phòng đã đổi. Hãy mở lại phòng.');
        }
        assertNotLocked();
        context.roomSessions.set(roomId, { token: null, version: access.version, credential, recovery });
        if (!isGone(asked.error)) context.network = 'offline';
      } else {
        throw asked.error;
      }
      assertNotLocked();
      await this.#sync.notify(context);
      return { ...(await this.info(roomId, context)), recoveryUsed: recovery };
    });
  }

  async lock(id: unknown): Promise<AccessInfo> {
    const context = this.#connections.current;
    const roomId = validId(id);
    this.#openRooms.lock(context, roomId);
    await this.#sync.notify(context);
    return this.info(roomId, context);
  }

  /** Sets, changes or removes a room's password on the server. No edit of a room runs beside it. */
  async setPassword(id: unknown, change: unknown): Promise<{ access: AccessInfo; recoveryCode: string | null }> {
    const context = this.#connections.current;
    const roomId = validId(id);
    const { password, version } = isRecord(change) ? change : {};
    const isValid =
      typeof password === 'string' &&
      password.length <= 128 &&
      (password === '' || password.length >= 8) &&
      Number.isInteger(version);
    if (!isValid) throw new Error('Mật khẩu cần từ 8 đến 128 ký tự.');

    const { accessGeneration } = context;
    const assertNotLocked = () => this.#openRooms.assertNotLocked(context, accessGeneration);
    const apply = async () => {
      assertNotLocked();
      await assertNamedRoomOpen(context, roomId);
      // The server tells the new recovery code only once.
      await context.roomVault.assertUsable();
      await this.#openRooms.resume(context);
      assertNotLocked();
      const answer = await context.server.request('PUT', `/api/rooms/${roomId}/password`, { password, version });
      this.#connections.assertCurrent(context);
      if (context.accessGeneration !== accessGeneration) await keepEpoch(context, roomId, answer);
      await this.#openRooms.remember(context, roomId, answer, accessGeneration);
      await this.#sync.syncRoom(context, roomId).catch(() => {});
      assertNotLocked();
      await this.#sync.notify(context);
      const recoveryCode = isRecord(answer) && typeof answer.recoveryCode === 'string' ? answer.recoveryCode : null;
      return { access: await this.info(roomId, context), recoveryCode };
    };
    return context.unlocks.run(() => context.edits.run(apply));
  }
}

/** Whether this PC decides in place of the server. Not about a code that the server may have taken: it would be spent. */
function isForVault(error: unknown, recovery: boolean): boolean {
  return isGone(error) || (recovery ? neverArrived(error) : isUnreachable(error));
}

async function assertKnown(
  context: ConnectionContext,
  roomId: string,
  credential: string,
  { recovery, version }: { recovery: boolean; version: number },
): Promise<void> {
  const { roomVault } = context;
  if (recovery) {
    if (await roomVault.recover(roomId, credential, version)) return;
    throw new Error('Mã khôi phục không đúng, đã dùng hoặc chưa được lưu trên PC này.');
  }
  if (await roomVault.verify(roomId, credential, version)) return;
  throw new Error('Mật khẩu không đúng hoặc phòng chưa được mở và tải về PC này trước đó.');
}

function accessIn(answer: unknown): RoomAccess | null {
  const access = isRecord(answer) ? answer.access : null;
  return isRoomAccess(access) ? access : null;
}

/** The room was locked while the server changed its password: the change stands, and so does the lock. */
async function keepEpoch(context: ConnectionContext, roomId: string, answer: unknown): Promise<void> {
  const access = accessIn(answer);
  const known = context.accessCatalog.get(roomId);
  if (!access || access.version < (known?.version ?? 0)) return;
  context.accessCatalog.set(roomId, access);
  await context.library.setRoomAccess(roomId, access);
}
