import { mkdir } from 'node:fs/promises';
import { dirname, resolve } from 'node:path';
import { Chain } from '../../../common/chain.ts';
import { replaceFile } from '../../../common/node/replace-file.ts';
import { quietly } from '../../../common/quietly.ts';
import { isId, isPlainText } from '../../../common/record-checks.ts';
import type { OfflineVerifier } from '../../../common/room/library.ts';
import { normalizeRecoveryCode, verifySecret } from '../../../server/passwords.ts';
import { setAside } from '../../live/set-aside.ts';
import { readJsonFile, UnusableFile } from '../json-file.ts';
import { isAccessVersion } from '../library/library-record.ts';
import {
  type Attempts,
  isVaultState,
  isVerifier,
  MAX_FAILURES,
  MAX_ROOMS,
  MAX_USED_CODES,
  type SecretKind,
  type VaultRoom,
  type VaultState,
} from './vault-record.ts';

const MAX_FILE_BYTES = 2 * 1024 * 1024;
const FREE_FAILURES = 5;
const FIRST_BLOCK_MS = 30_000;
const LONGEST_BLOCK_MS = 15 * 60_000;

export type VaultErrorCode =
  | 'ROOM_ACCESS_INPUT'
  | 'ROOM_ACCESS_CORRUPT'
  | 'ROOM_ACCESS_CAPACITY'
  | 'ROOM_ACCESS_VERSION'
  | 'ROOM_ACCESS_RATE_LIMIT';

class VaultError extends Error {
  readonly code: VaultErrorCode;
  readonly status: number | undefined;
  readonly retryAfterMs: number | undefined;

  constructor(
    code: VaultErrorCode,
    message: string,
    { status, retryAfterMs }: { status?: number; retryAfterMs?: number } = {},
  ) {
    super(message);
    this.code = code;
    this.status = status;
    this.retryAfterMs = retryAfterMs;
  }
}

const noAttempts = (): Attempts => ({ failures: 0, blockedUntil: 0 });

/** Operations of one file run one after the other, whichever instance asks. */
const queues = new Map<string, Chain>();

/**
 * What opens this PC's rooms while their server can't be reached: for each room the verifier that the server gave, the
 * wrong answers so far and the recovery codes used here. It never holds a password or a recovery code. A damaged file is
 * set aside: without it no room opens offline, and each that the server opens is known here again.
 */
export class RoomVault {
  readonly #filename: string;
  readonly #queue: Chain;
  readonly #now: () => number;
  #setAside: string | undefined;

  constructor({ filename, now = Date.now }: { filename: string; now?: () => number }) {
    if (!filename.trim() || filename.includes('\0')) throw new TypeError('Cần đường dẫn kho xác minh mật khẩu.');
    this.#filename = resolve(filename);
    this.#now = now;
    this.#queue = queues.get(this.#filename) ?? new Chain();
    queues.set(this.#filename, this.#queue);
  }

  /** Where the file lies now, when it was damaged. */
  get setAside(): string | undefined {
    return this.#setAside;
  }

  /** Stores the verifier of a room that the server has just opened, never in place of a newer one. */
  async remember(id: string, verifier: OfflineVerifier): Promise<void> {
    checkId(id);
    if (!isVerifier(verifier)) {
      throw new VaultError('ROOM_ACCESS_INPUT', 'Bản xác minh mật khẩu phòng không hợp lệ.');
    }
    const { salt, hash, version, recovery = null } = verifier;
    return this.#run(async (state) => {
      const known = state.rooms.find((room) => room.id === id);
      if (known && known.verifier.version > version) {
        const message = 'Mật khẩu phòng đã đổi. Không thể thay bản xác minh mới bằng bản cũ.';
        throw new VaultError('ROOM_ACCESS_VERSION', message, { status: 409 });
      }
      if (!known && state.rooms.length >= MAX_ROOMS) {
        throw new VaultError('ROOM_ACCESS_CAPACITY', 'Đã đạt giới hạn số phòng lưu trên PC.');
      }
      state.rooms = state.rooms.filter((room) => room !== known);
      state.rooms.push({
        id,
        verifier: { salt, hash, version, recovery },
        usedRecoveryHashes: known?.usedRecoveryHashes ?? [],
        attempts: { password: noAttempts(), recovery: noAttempts() },
      });
      await this.#write(state);
    });
  }

  /** Fails as `remember` would, such as with a full disk. */
  assertUsable(): Promise<void> {
    return this.#run((state) => this.#write(state));
  }

  async has(id: string, version: number): Promise<boolean> {
    checkId(id);
    checkVersion(version);
    return this.#run(async (state) => findRoom(state, id, version) !== undefined);
  }

  /** Checks a password. Only the verifier of exactly this password epoch answers. */
  async verify(id: string, password: unknown, version: number): Promise<boolean> {
    checkId(id);
    checkVersion(version);
    return this.#run(async (state) => {
      const room = findRoom(state, id, version);
      if (!room) return false;
      this.#assertNotBlocked(room.attempts.password);
      const isRight = isPlainText(password, 128) && password !== '' && (await verifySecret(password, room.verifier));
      if (!isRight) return this.#countWrong(state, room, 'password');
      const { failures, blockedUntil } = room.attempts.password;
      if (failures > 0 || blockedUntil > 0) {
        room.attempts.password = noAttempts();
        await this.#write(state);
      }
      return true;
    });
  }

  /** Checks a recovery code; a right one is used up on this PC before the answer. */
  async recover(id: string, code: unknown, version: number): Promise<boolean> {
    checkId(id);
    checkVersion(version);
    return this.#run(async (state) => {
      const room = findRoom(state, id, version);
      if (!room) return false;
      this.#assertNotBlocked(room.attempts.recovery);
      const { recovery } = room.verifier;
      if (!recovery || room.usedRecoveryHashes.includes(recovery.hash)) return false;
      const digits = readRecoveryCode(code);
      const isRight = digits !== null && (await verifySecret(digits, recovery));
      if (!isRight) return this.#countWrong(state, room, 'recovery');
      if (room.usedRecoveryHashes.length >= MAX_USED_CODES) {
        throw new VaultError('ROOM_ACCESS_CAPACITY', 'Đã đạt giới hạn mã phục hồi từng dùng trên PC này.');
      }
      room.usedRecoveryHashes.push(recovery.hash);
      room.attempts.recovery = noAttempts();
      await this.#write(state);
      return true;
    });
  }

  /** False when nothing was stored for the room. */
  async forget(id: string): Promise<boolean> {
    checkId(id);
    return this.#run(async (state) => {
      const others = state.rooms.filter((room) => room.id !== id);
      if (others.length === state.rooms.length) return false;
      await this.#write({ ...state, rooms: others });
      return true;
    });
  }

  #run<Result>(operation: (state: VaultState) => Promise<Result>): Promise<Result> {
    return this.#queue.run(async () => operation(await this.#read()));
  }

  #assertNotBlocked({ blockedUntil }: Attempts): void {
    const retryAfterMs = blockedUntil - this.#now();
    // A block longer than any comes from a clock that was wrong, then or now.
    if (retryAfterMs <= 0 || retryAfterMs > LONGEST_BLOCK_MS) return;
    const message = 'Nhập sai nhiều lần. Hãy chờ một lúc rồi thử lại.';
    throw new VaultError('ROOM_ACCESS_RATE_LIMIT', message, { retryAfterMs });
  }

  /** Written before the answer, so that quitting the app doesn't win another try. */
  async #countWrong(state: VaultState, room: VaultRoom, kind: SecretKind): Promise<false> {
    const attempts = room.attempts[kind];
    attempts.failures = Math.min(attempts.failures + 1, MAX_FAILURES);
    const beyond = attempts.failures - FREE_FAILURES;
    if (beyond >= 0) {
      attempts.blockedUntil = this.#now() + Math.min(LONGEST_BLOCK_MS, FIRST_BLOCK_MS * 2 ** Math.min(beyond, 5));
    }
    await this.#write(state);
    return false;
  }

  async #read(): Promise<VaultState> {
    const unusable = 'Kho xác minh mật khẩu không phải tệp hợp lệ hoặc vượt giới hạn.';
    try {
      const stored = await readJsonFile(this.#filename, { maxBytes: MAX_FILE_BYTES, unusable });
      if (stored === undefined) return { formatVersion: 1, rooms: [] };
      assertValid(stored);
      return stored;
    } catch (error) {
      if (!(error instanceof UnusableFile || error instanceof SyntaxError || error instanceof VaultError)) throw error;
      const aside = quietly(() => setAside(this.#filename));
      if (aside === null) throw corrupt('Không đọc được kho xác minh mật khẩu trên PC. Dữ liệu cũ được giữ nguyên.');
      this.#setAside = aside;
      return { formatVersion: 1, rooms: [] };
    }
  }

  async #write(state: VaultState): Promise<void> {
    assertValid(state);
    const bytes = Buffer.from(JSON.stringify(state));
    if (bytes.length > MAX_FILE_BYTES) {
      throw new VaultError('ROOM_ACCESS_CAPACITY', 'Kho xác minh mật khẩu vượt giới hạn lưu trữ.');
    }
    await mkdir(dirname(this.#filename), { recursive: true, mode: 0o700 });
    await replaceFile(this.#filename, bytes, 0o600);
  }
}

function corrupt(message: string): VaultError {
  return new VaultError('ROOM_ACCESS_CORRUPT', message);
}

function assertValid(state: unknown): asserts state is VaultState {
  if (isVaultState(state)) return;
  throw corrupt('Kho xác minh mật khẩu trên PC bị lỗi. Cần xác thực lại với máy chủ; dữ liệu cũ được giữ nguyên.');
}

function checkId(id: unknown): void {
  if (!isId(id)) throw new VaultError('ROOM_ACCESS_INPUT', 'Mã phòng không hợp lệ.');
}

function checkVersion(version: unknown): void {
  if (!isAccessVersion(version)) {
    throw new VaultError('ROOM_ACCESS_INPUT', 'Phiên bản mật khẩu phòng không hợp lệ.');
  }
}

function findRoom(state: VaultState, id: string, version: number): VaultRoom | undefined {
  return state.rooms.find((room) => room.id === id && room.verifier.version === version);
}

/** Null for a text that is no recovery code. */
function readRecoveryCode(code: unknown): string | null {
  try {
    return normalizeRecoveryCode(code);
  } catch {
    return null;
  }
}
