import { isDeepStrictEqual } from 'node:util';
import type { StateSnapshot } from '../../../common/bridge.ts';
import { errorMessage } from '../../../common/error-message.ts';
import type { Asset, LibrarySnapshot, PublicRoom } from '../../../common/room/library.ts';
import { ROOM_COMING, SERVER_EMPTIED } from '../../../common/texts/long-texts.ts';
import type { OpenRooms } from '../access/open-rooms.ts';
import type { ConnectionContext } from '../connection/connection-context.ts';
import { isLocal } from '../connection/connection-file.ts';
import type { Connections } from '../connection/connections.ts';
import { validId } from '../library/ids.ts';
import { latestRoomAccess, withAccess } from '../library/library-record.ts';
import { LostSound } from '../library/stored-audio.ts';
import {
  findIn,
  isRoomBehind,
  isRoomOpen,
  LEFT_MEANWHILE,
  type MergedLibrary,
  maskRooms,
  mergeLibrary,
  readLibrary,
  roomStatus,
} from './library-view.ts';

/** Time for a server to begin its answer. */
export const POLL_TIMEOUT_MS = 3500;
const ROOM_BEHIND =
  'Phòng đã được sửa trên máy chủ, còn PC này giữ những thay đổi chưa chia sẻ. Bấm “Chia sẻ cấu hình phòng” để chọn.';
/** The main window asks every 15 s; a sync that is younger than this serves it. */
const RESYNC_MS = 10_000;
/** How often the main window is told of sounds that arrive; those that take less are not worth a sentence. */
const PROGRESS_MS = 1000;

export interface LibrarySyncOptions {
  connections: Connections;
  openRooms: OpenRooms;
  /** Hands a state to the main window; false while there is none. */
  push: (state: StateSnapshot) => boolean;
  now?: () => number;
}

/** Keeps this PC's copy of the library in step with the server, and the main window with both. */
export class LibrarySync {
  readonly #connections: Connections;
  readonly #openRooms: OpenRooms;
  readonly #push: (state: StateSnapshot) => boolean;
  readonly #now: () => number;

  constructor({ connections, openRooms, push, now = Date.now }: LibrarySyncOptions) {
    this.#connections = connections;
    this.#openRooms = openRooms;
    this.#push = push;
    this.#now = now;
  }

  /** The library as the main window shows it; `state` only counts while this PC has no copy. */
  async snapshot(context: ConnectionContext, state: LibrarySnapshot): Promise<StateSnapshot> {
    const stored = (await context.library.readState()) ?? state;
    const library = await mergeLibrary(context, stored);
    const room = findIn(library, context.roomId) ?? library.rooms[0];
    const status = await roomStatus(context, room);
    const heldBack = room && context.sync.heldBack.get(room.id);
    const isBehind = room && (await isRoomBehind(context, room.id, stored));
    const coming = room && context.sync.fetching.get(room.id);
    // One that is here with all of its sounds lacks none but those of another.
    const isReplaced =
      coming &&
      Math.abs(this.#now() - coming.since) >= PROGRESS_MS &&
      (await context.library.roomStatus(room.id)).complete;
    return {
      ...maskRooms(context, library),
      offline: context.network !== 'online',
      localLibrary: {
        ...status,
        complete: status.complete && !heldBack && !coming,
        roomId: room?.id ?? '',
        directory: context.directory,
        importsDirectory: context.importsDirectory,
        syncing: context.sync.inFlight > 0 || context.sync.fetching.size > 0,
        error:
          context.sync.error ??
          (heldBack && errorMessage(heldBack)) ??
          (isBehind ? ROOM_BEHIND : isReplaced ? ROOM_COMING : null),
      },
    };
  }

  /** Tells the main window of a changed state. Its failures are nobody's: the window asks again by itself. */
  async notify(context: ConnectionContext): Promise<void> {
    const push = ++context.sync.pushes;
    const isWanted = () => push === context.sync.pushes && context === this.#connections.current;
    try {
      const state = await context.library.readState();
      if (!state || !isWanted()) return;
      const snapshot = await this.snapshot(context, state);
      if (!isWanted() || isDeepStrictEqual(snapshot, context.sync.shown)) return;
      if (this.#push(snapshot)) context.sync.shown = snapshot;
    } catch (error) {
      console.warn('Cập nhật thư viện:', errorMessage(error));
    }
  }

  /**
   * Takes over the server's library. The sounds that a room lacks on this PC follow behind. Syncs run one after the other;
   * whoever asks for one that still waits shares it.
   */
  syncRoom(context: ConnectionContext, roomId = context.roomId): Promise<LibrarySnapshot> {
    const { sync } = context;
    const waiting = sync.waiting.get(roomId);
    if (waiting) return waiting;
    sync.inFlight++;
    const result = sync.chain.run(async () => {
      sync.waiting.delete(roomId);
      sync.lastAttempt = this.#now();
      try {
        const state = await this.#sync(context, roomId);
        context.network = 'online';
        sync.error = null;
        sync.isChosen = false;
        return state;
      } catch (error) {
        context.network = 'offline';
        sync.error = errorMessage(error);
        throw error;
      } finally {
        sync.inFlight--;
        await this.notify(context);
      }
    });
    sync.waiting.set(roomId, result);
    return result;
  }

  /** `syncRoom` for whoever needs the very room that the server has, with all of its sounds. */
  async fetchRoom(context: ConnectionContext, roomId: string): Promise<LibrarySnapshot> {
    const { fetching, heldBack } = context.sync;
    let state = await this.syncRoom(context, roomId);
    // Sounds that were on their way before may be those of an older room: the sync after them tells.
    for (let coming = fetching.get(roomId); coming; coming = fetching.get(roomId)) {
      await coming.sounds;
      state = (await context.library.readState()) ?? state;
    }
    const reason = heldBack.get(roomId);
    if (reason && state.rooms.some(({ id }) => id === roomId)) throw reason;
    return state;
  }

  /** The state for the main window; an id selects that room. A room that is known here never waits for the server. */
  async state(wanted?: unknown): Promise<StateSnapshot> {
    const context = this.#connections.current;
    const roomId = wanted ? validId(wanted) : '';
    const library = await readLibrary(context);
    const isOther = this.#select(context, library, roomId || context.roomId || library?.rooms[0]?.id || '');

    const room = findIn(library, context.roomId);
    // Of a locked room that was never open here only the name is known.
    if (library && room && !room.locked) {
      const { complete } = await roomStatus(context, room);
      const snapshot = await this.#answer(context, library);
      const { inFlight, lastAttempt, fetching } = context.sync;
      // A clock that was set back must not put off the next one by as much.
      const isDue = Math.abs(this.#now() - lastAttempt) > RESYNC_MS;
      const lacksSounds = !complete && !fetching.has(context.roomId);
      // What is known of a room that wasn't open may be days old, and a change of that could never be shared.
      if (isOther || (inFlight === 0 && (isDue || lacksSounds))) this.syncRoom(context).catch(() => {});
      return snapshot;
    }
    try {
      const state = await this.syncRoom(context);
      if (context !== this.#connections.current) throw new Error('Máy chủ đã thay đổi.');
      return await this.#answer(context, state);
    } catch (error) {
      const stored = library && (await context.library.readState());
      if (!stored) throw error;
      return this.#answer(context, stored);
    }
  }

  /** How many of a room's sounds are on this PC, after fetching what the server can give. */
  async cacheRoom(id: unknown): Promise<number> {
    const context = this.#connections.current;
    const roomId = validId(id);
    const failure = await this.fetchRoom(context, roomId).then(
      () => null,
      (error: unknown) => ({ error }),
    );
    const { ready, complete } = await roomStatus(context, findIn(await readLibrary(context), roomId));
    if (failure && (!complete || context.network === 'online')) throw failure.error;
    return ready;
  }

  async #answer(context: ConnectionContext, state: LibrarySnapshot): Promise<StateSnapshot> {
    const snapshot = await this.snapshot(context, state);
    context.sync.shown = snapshot;
    return snapshot;
  }

  /** Answers whether this is another room than before. */
  #select(context: ConnectionContext, library: MergedLibrary | null, roomId: string): boolean {
    const exists = !library || findIn(library, roomId) !== undefined;
    if (!roomId || !exists || roomId === context.roomId) return false;
    if (context.roomId) this.#openRooms.lock(context, context.roomId);
    context.roomId = roomId;
    this.#connections.save().catch(() => {});
    return true;
  }

  async #sync(context: ConnectionContext, roomId: string): Promise<LibrarySnapshot> {
    await this.#openRooms.resume(context);
    const shown = new Map(context.roomSessions);
    const epochs = new Map(context.accessCatalog);
    const { answers, isChosen } = context.sync;
    const answer = await answers.read(
      await context.server.requestStream('/api/state', { timeoutMs: POLL_TIMEOUT_MS, knownTag: answers.tag }),
    );
    const isFirst = isChosen || isLocal(context.config) || (await context.library.readState()) === null;
    // To follow a server that has come back without its library would take the rooms off every PC, on air too.
    if (!isFirst && !(await context.library.knowsAnyOf(answer.rooms))) throw new Error(SERVER_EMPTIED);
    const rooms = [];
    for (const room of answer.rooms) {
      const reported = latestRoomAccess(room.access) ?? { protected: false, version: 1 };
      const known = latestRoomAccess(
        context.accessCatalog.get(room.id),
        await context.library.storedRoomAccess(room.id),
      );
      // Epochs only rise: an older one that wasn't overtaken by a new password here is that of a server that was put back.
      const isOvertaken = context.accessCatalog.get(room.id) !== epochs.get(room.id);
      const access = (isOvertaken && latestRoomAccess(known, reported)) || reported;
      // A vault that can't be used opens no room either.
      if (known && known.version > access.version) await context.roomVault.forget(room.id).catch(() => {});
      context.accessCatalog.set(room.id, access);

      // Only sessions that the server was shown: one made meanwhile is newer than this answer.
      const session = context.roomSessions.get(room.id);
      const isRefused = room.locked && session?.token && reported.version === access.version;
      if (session && session === shown.get(room.id) && (session.version !== access.version || isRefused)) {
        context.roomSessions.delete(room.id);
      }
      rooms.push(withAccess(room, access));
    }
    const room = rooms.find(({ id }) => id === roomId) ?? rooms[0];
    if (!room) throw new Error('Máy chủ chưa có phòng.');
    const { state, missing } = await context.library.syncState({ ...answer, rooms }, room.id);
    if (missing.length > 0) this.#fetchSounds(context, room, missing);
    else context.sync.heldBack.delete(room.id);
    context.roomId ||= room.id;
    return state;
  }

  /** Brings sounds to this PC while the MC works with the room, and then the room as it is with them. */
  #fetchSounds(context: ConnectionContext, room: PublicRoom, sounds: readonly Asset[]): void {
    const { id: roomId } = room;
    const { fetching, heldBack, downloads } = context.sync;
    if (fetching.has(roomId)) return;
    // What the server has lost it lacks also now; anything else may have passed.
    if (!(heldBack.get(roomId) instanceof LostSound)) heldBack.delete(roomId);
    const fetch = async () => {
      let toldAt = performance.now();
      let lost: LostSound | undefined;
      try {
        for (const sound of sounds) {
          await downloads
            .run(() => context.library.download([sound]))
            .catch((error) => {
              // Of a room that was locked meanwhile the server seems to have lost all.
              if (!(error instanceof LostSound && isRoomOpen(context, room))) throw error;
              lost ??= error;
            });
          if (performance.now() - toldAt < PROGRESS_MS) continue;
          toldAt = performance.now();
          void this.notify(context);
        }
        if (lost) throw lost;
        fetching.delete(roomId);
        await this.syncRoom(context, roomId);
      } catch (error) {
        fetching.delete(roomId);
        const isTold = error instanceof Error && isRoomOpen(context, room);
        heldBack.set(roomId, isTold ? error : new Error(LEFT_MEANWHILE));
        await this.notify(context);
      }
    };
    fetching.set(roomId, { sounds: fetch(), since: this.#now() });
  }
}
