import { randomBytes, scrypt, timingSafeEqual } from 'node:crypto';
import { fail } from '../common/http-error.ts';
import { isPlainText, isRecord } from '../common/record-checks.ts';

/** What is kept of a secret: hexadecimal texts of 16 and 32 bytes. */
export interface Verifier {
  salt: string;
  hash: string;
}

/** A room's password record. It never leaves the server. Without a password everything but `version` is null. */
export interface RoomAuth {
  /** The access version: raised by every change of the password, apart from the room's own version. */
  version: number;
  salt: string | null;
  hash: string | null;
  /** Of the recovery code; null once the code was used. */
  recovery: Verifier | null;
}

/** Takes 32 MiB for each derivation. */
export const SCRYPT = { N: 32_768, r: 8, p: 1, maxmem: 64 * 1024 * 1024 } as const;
const KEY_BYTES = 32;

const MAX_RUNNING = 4;
const MAX_WAITING = 16;
const waiting: (() => void)[] = [];
let running = 0;

async function deriveKey(secret: string, salt: string): Promise<Buffer> {
  if (running < MAX_RUNNING) {
    running += 1;
  } else {
    if (waiting.length >= MAX_WAITING) fail(429, 'Too many password operations. Try again shortly.');
    await new Promise<void>((start) => waiting.push(start));
  }
  try {
    return await new Promise((resolve, reject) => {
      scrypt(secret, Buffer.from(salt, 'hex'), KEY_BYTES, SCRYPT, (error, key) =>
        error ? reject(error) : resolve(key),
      );
    });
  } finally {
    const next = waiting.shift();
    if (next) next();
    else running -= 1;
  }
}

async function makeVerifier(secret: string): Promise<Verifier> {
  const salt = randomBytes(16).toString('hex');
  return { salt, hash: (await deriveKey(secret, salt)).toString('hex') };
}

export function isVerifier(value: unknown): value is Verifier {
  return isRecord(value) && Object.keys(value).length === 2 && isHex(value.salt, 16) && isHex(value.hash, KEY_BYTES);
}

function isHex(value: unknown, bytes: number): boolean {
  return typeof value === 'string' && value.length === 2 * bytes && /^[0-9a-f]*$/.test(value);
}

export async function verifySecret(secret: string, { salt, hash }: { salt: unknown; hash: unknown }): Promise<boolean> {
  const verifier = { salt, hash };
  if (!isVerifier(verifier)) return false;
  return timingSafeEqual(await deriveKey(secret, verifier.salt), Buffer.from(verifier.hash, 'hex'));
}

/** `setting`: the password is to be set, so an empty one removes it and a short one is refused. */
export function validatePassword(password: unknown, setting = false): string {
  const isShort = typeof password === 'string' && password.length > 0 && password.length < 8;
  if (!isPlainText(password, 128) || (setting && isShort)) {
    fail(400, 'Password must be empty to remove it, or contain 8–128 characters without control characters.');
  }
  return password;
}

export const WRONG_RECOVERY_CODE = 'Recovery code is incorrect or has already been used.';

/** The 32 digits of a recovery code, however it was typed. */
export function normalizeRecoveryCode(code: unknown): string {
  if (typeof code !== 'string' || code.length > 128) fail(403, WRONG_RECOVERY_CODE);
  const digits = code.replace(/[\s-]/g, '').toUpperCase();
  if (!/^[0-9A-F]{32}$/.test(digits)) fail(403, WRONG_RECOVERY_CODE);
  return digits;
}

/** A new password record, and the recovery code to show once. The empty password removes the protection. */
export async function passwordAuth(
  password: unknown,
  version: number,
): Promise<{ auth: RoomAuth; recoveryCode: string | null }> {
  const secret = validatePassword(password, true);
  if (!Number.isSafeInteger(version) || version < 1) fail(400, 'Invalid room access version.');
  if (!secret) return { auth: { version, salt: null, hash: null, recovery: null }, recoveryCode: null };

  const digits = randomBytes(16).toString('hex').toUpperCase();
  const { salt, hash } = await makeVerifier(secret);
  const recovery = await makeVerifier(digits);
  return { auth: { version, salt, hash, recovery }, recoveryCode: digits.match(/.{4}/g)?.join('-') ?? null };
}
