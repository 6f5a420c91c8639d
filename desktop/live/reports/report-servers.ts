import type { StoredCopy } from '../../../common/live/session-export.ts';
import { quietly } from '../../../common/quietly.ts';
import { isRecord } from '../../../common/record-checks.ts';
import type { LiveConfigFile } from '../config/config-file.ts';

/** The reports of one server. */
export interface ReportServer {
  /** The ids of its rooms; none before this PC has seen its library. */
  rooms(): Promise<readonly string[]>;
  /** Fails with the sentence to show. Answers when the server took the session; an older one doesn't say. */
  upload(sessionId: string, json: Uint8Array): Promise<number | undefined>;
  /** Its copies of these sessions, as far as it has any; null from an older one, which can't tell. */
  copies(sessionIds: readonly string[]): Promise<readonly StoredCopy[] | null>;
}

/**
 * Knows whose lives are whose: those of a room go to the server that has the room, whichever one the PC works with by
 * now. Two servers never have a room of the same id, so one that has moved is known by its rooms.
 */
export class ReportServers {
  readonly #config: LiveConfigFile;
  /** All that the PC has worked with since its start, the present one first. */
  readonly #servers: ReportServer[] = [];

  constructor(config: LiveConfigFile) {
    this.#config = config;
  }

  add(server: ReportServer): void {
    this.#servers.unshift(server);
  }

  /** The servers by the ids of their rooms, the present one first; empty before the first sync of the library. */
  async owners(): Promise<ReadonlyMap<string, ReportServer>> {
    const owners = new Map<string, ReportServer>();
    for (const server of [...this.#servers]) {
      const rooms = this.#everyRoom(await server.rooms());
      for (const roomId of rooms) if (!owners.has(roomId)) owners.set(roomId, server);
    }
    return owners;
  }

  /** With those that the server had earlier: a room that was deleted there, or lost with a disk, has left its lives. */
  #everyRoom(rooms: readonly string[]): readonly string[] {
    const stored = this.#config.get('roomServers');
    // Each room with the one by which its server goes here: the first that this PC has seen of it.
    const known = new Map(Object.entries(isRecord(stored) ? stored : {}));
    const name = known.get(rooms.find((roomId) => known.has(roomId)) ?? '') ?? rooms[0];
    // A room that was put back when no other told any longer whose it is went by another one.
    const others = rooms.filter((roomId) => known.get(roomId) !== name);
    for (const roomId of others) known.set(roomId, name);
    // Where that can't be written, the lives go out all the same.
    if (others.length > 0) quietly(() => this.#config.set('roomServers', Object.fromEntries(known)));
    return [...known.keys()].filter((roomId) => known.get(roomId) === name);
  }
}
