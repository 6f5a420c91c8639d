import { perRecord } from '../common/per-record.ts';
import { hasOnly, isRecord } from '../common/record-checks.ts';
import { roomAssetIds } from '../common/room/dancers.ts';
import type { OfflineVerifier, PublicRoom, RoomAccess } from '../common/room/library.ts';
import type { Room } from '../common/room/room.ts';
import { makeRoom } from '../common/room/room-rules.ts';
import { isVerifier, type RoomAuth } from './passwords.ts';

/** A room as the state file holds it. */
export interface StoredRoom extends Room {
  auth?: RoomAuth;
}

/** Every audio file that a room uses. */
export const assetIdsOf = perRecord<StoredRoom, readonly string[]>(roomAssetIds);

const UNPROTECTED: Readonly<RoomAuth> = { version: 1, salt: null, hash: null, recovery: null };

export function roomAuth(room: StoredRoom): Readonly<RoomAuth> {
  return room.auth ?? UNPROTECTED;
}

/** Reads a stored password record; an absent one is that of an unprotected room. */
export function validateAuth(value: unknown): RoomAuth {
  if (value === undefined) return { ...UNPROTECTED };
  if (!isRecord(value) || !hasOnly(value, ['version', 'salt', 'hash', 'recovery'])) throw new Error(BAD_METADATA);
  const { version, salt, hash, recovery } = value;
  if (typeof version !== 'number' || !Number.isSafeInteger(version) || version < 1) throw new Error(BAD_METADATA);
  if (salt === null && hash === null && recovery === null) return { version, salt, hash, recovery };

  const verifier = { salt, hash };
  if (!isVerifier(verifier) || (recovery !== null && !isVerifier(recovery))) {
    throw new Error('Invalid private room password verifier.');
  }
  return { version, ...verifier, recovery: recovery && { salt: recovery.salt, hash: recovery.hash } };
}

const BAD_METADATA = 'Invalid private room access metadata.';

export function roomAccess(room: StoredRoom): RoomAccess {
  const { hash, version } = roomAuth(room);
  return { protected: hash !== null, version };
}

export function offlineVerifier(room: StoredRoom): OfflineVerifier | null {
  const { salt, hash, version, recovery } = roomAuth(room);
  return salt === null || hash === null ? null : { salt, hash, version, recovery };
}

/** The room as it is sent to a client; as good as new when it is protected and the client has not opened it. */
export function publicRoom(room: StoredRoom, allowed = true): PublicRoom {
  const access = roomAccess(room);
  const locked = access.protected && !allowed;
  const { id, name, version } = room;
  const shown: Room = locked ? makeRoom(name) : room;
  const { appearance, categories, pads, playlist, trackSettings, dancers, dancerOptions, settings } = shown;
  return {
    id,
    name,
    version,
    access,
    locked,
    ...(appearance && { appearance }),
    categories,
    pads,
    playlist,
    trackSettings,
    dancers,
    dancerOptions,
    settings,
  };
}
