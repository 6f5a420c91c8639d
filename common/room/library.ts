import type { Room } from './room.ts';

export type AssetCategory = 'effect' | 'music';

/** One audio file of the library. */
export interface Asset {
  id: string;
  name: string;
  mime: string;
  /** Bytes. */
  size: number;
  category: AssetCategory;
  /** ISO 8601, UTC. */
  createdAt: string;
  /** Only on files imported on this PC and not shared yet. */
  local?: true;
}

/** A room's password epoch: `version` rises with every change of its password. */
export interface RoomAccess {
  protected: boolean;
  version: number;
}

/** A room as the server answers it. A locked one is an empty placeholder. */
export interface PublicRoom extends Room {
  access: RoomAccess;
  locked: boolean;
}

export interface Capabilities {
  roomPasswords?: number;
  musicBoards?: number;
  roomAppearance?: number;
}

export interface LibrarySnapshot {
  rooms: PublicRoom[];
  assets: Asset[];
  revision: number;
  capabilities: Capabilities;
}

/** What a PC needs to check a room's password without the server. */
export interface OfflineVerifier {
  salt: string;
  hash: string;
  version: number;
  recovery: { salt: string; hash: string } | null;
}

/** The server's answer to an unlock, a recovery or a change of password. */
export interface UnlockResult {
  token: string | null;
  offlineVerifier: OfflineVerifier | null;
  access: RoomAccess;
  room: PublicRoom;
  /** Only after a change of password. */
  recoveryCode?: string | null;
  /** Only after a recovery. */
  recoveryUsed?: true;
}
