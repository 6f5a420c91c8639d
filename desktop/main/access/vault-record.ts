/*
 * Checks that an unknown value is a well-formed vault state before the rest of the program treats
 * it as one. Control runs from the outside in: isVaultState checks the list of rooms and hands
 * each to isVaultRoom, which asks isVerifier and isAttempts about its parts. The first part that
 * doesn't fit makes the answer false for the whole state, and nothing is repaired or dropped.
 */
import { hasOnly, isId, isRecord, isWhole } from '../../../common/record-checks.ts';
import type { OfflineVerifier } from '../../../common/room/library.ts';
import { isVerifier as isSecretVerifier } from '../../../server/passwords.ts';
import { isAccessVersion } from '../library/library-record.ts';

export const MAX_ROOMS = 2000;
export const MAX_USED_CODES = 1024;
export const MAX_FAILURES = 1000;

export type SecretKind = 'password' | 'recovery';

export interface Attempts {
  /** Wrong answers since the last right one. */
  failures: number;
  /** Milliseconds since the epoch; 0 when never blocked. */
  blockedUntil: number;
}

export interface VaultRoom {
  id: string;
  /**
   * Takes recovery out and puts it back as optional, so the other fields stay as strict as they
   * are in OfflineVerifier.
   */
  verifier: Omit<OfflineVerifier, 'recovery'> & Partial<Pick<OfflineVerifier, 'recovery'>>;
  /** Of every recovery code used on this PC: it must not work here again. */
  usedRecoveryHashes: string[];
  attempts: Record<SecretKind, Attempts>;
}

export interface VaultState {
  formatVersion: 1;
  rooms: VaultRoom[];
}

export function isVerifier(value: unknown): value is VaultRoom['verifier'] {
  if (!isRecord(value) || !hasOnly(value, ['salt', 'hash', 'version', 'recovery'])) return false;
  // The default lets a missing recovery pass just like null.
  const { salt, hash, version, recovery = null } = value;
  return (
    isSecretVerifier({ salt, hash }) && isAccessVersion(version) && (recovery === null || isSecretVerifier(recovery))
  );
}

export function isVaultState(value: unknown): value is VaultState {
  if (!isRecord(value) || !hasOnly(value, ['formatVersion', 'rooms']) || value.formatVersion !== 1) return false;
  const { rooms } = value;
  if (!Array.isArray(rooms) || rooms.length > MAX_ROOMS || !rooms.every(isVaultRoom)) return false;
  // Ids are unique: two rooms with one id give a set of 1 against a length of 2.
  return new Set(rooms.map(({ id }) => id)).size === rooms.length;
}

function isVaultRoom(value: unknown): value is VaultRoom {
  if (!isRecord(value) || !hasOnly(value, ['id', 'verifier', 'usedRecoveryHashes', 'attempts'])) return false;
  const { id, verifier, usedRecoveryHashes: used, attempts } = value;
  // The order matters: the length is read after the array check, and the cap comes before the walk
  // through the hashes.
  return (
    isId(id) &&
    isVerifier(verifier) &&
    Array.isArray(used) &&
    used.length <= MAX_USED_CODES &&
    used.every((hash) => /^[0-9a-f]{64}$/.test(String(hash))) &&
    new Set(used).size === used.length &&
    isRecord(attempts) &&
    hasOnly(attempts, ['password', 'recovery']) &&
    isAttempts(attempts.password) &&
    isAttempts(attempts.recovery)
  );
}

function isAttempts(value: unknown): value is Attempts {
  if (!isRecord(value) || !hasOnly(value, ['failures', 'blockedUntil'])) return false;
  const { failures, blockedUntil } = value;
  return isWhole(failures, 0, MAX_FAILURES) && isWhole(blockedUntil, 0, Number.MAX_SAFE_INTEGER);
}
