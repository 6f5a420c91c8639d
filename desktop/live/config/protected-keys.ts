import { refuse } from '../checks.ts';

/** The system's store of secrets: what it encrypts, only this user on this PC can read. */
export interface Protect {
  available(): boolean;
  encrypt(text: string): Uint8Array;
  decrypt(bytes: Uint8Array): string;
}

/** A key as the live configuration may hold it. */
export function protectKey(protect: Protect, key: string): string {
  if (!protect.available()) refuse('Windows chưa cho phép mã hóa dữ liệu; chưa lưu được khóa.');
  return Buffer.from(protect.encrypt(key)).toString('base64');
}

/** Null when there is none, or one of another user or PC. */
export function readProtectedKey(protect: Protect, stored: unknown): string | null {
  try {
    return typeof stored === 'string' ? protect.decrypt(Buffer.from(stored, 'base64')) : null;
  } catch {
    return null;
  }
}
