import { randomBytes } from 'node:crypto';
import { readFileSync, renameSync } from 'node:fs';
import { isMissing } from '../../common/node/missing-file.ts';
import { replaceFileSync } from '../../common/node/replace-file.ts';
import { same } from '../../common/node/same-secret.ts';
import { isRecord } from '../../common/record-checks.ts';

type Tokens = ReadonlyMap<string, string>;

const TOKEN = /^[A-Za-z0-9_-]{16,64}$/;

/** The secret part of each room's link. It is kept for good: links are pasted into many sources. */
export class WidgetTokens {
  readonly #path: string;
  /** By room; null while the file can't be read. */
  #tokens: Tokens | null;

  constructor(path: string) {
    this.#path = path;
    this.#tokens = readTokens(path);
  }

  opens(token: string, roomId: string): boolean {
    const expected = this.#tokens?.get(roomId);
    return expected !== undefined && same(token, expected);
  }

  /** A room's first token counts only once it is written: a link must not die with the next restart. */
  tokenFor(roomId: string): string {
    // Another program may just have held the file at the start.
    this.#tokens ??= readTokens(this.#path) ?? this.#setAside();
    const known = this.#tokens.get(roomId);
    if (known) return known;
    const token = randomBytes(18).toString('base64url');
    const tokens = new Map(this.#tokens).set(roomId, token);
    replaceFileSync(this.#path, JSON.stringify(Object.fromEntries(tokens), null, 2));
    this.#tokens = tokens;
    return token;
  }

  /** What can't be read here may still be mended by hand, and holds every link that is in use. */
  #setAside(): Tokens {
    const aside = `${this.#path}.${Date.now()}.hong`;
    renameSync(this.#path, aside);
    console.error(`Máy chủ widget: không đọc được các liên kết widget, đã cất vào ${aside}`);
    return new Map();
  }
}

function readTokens(path: string): Tokens | null {
  try {
    const stored: unknown = JSON.parse(readFileSync(path, 'utf8'));
    if (!isRecord(stored)) return null;
    const isToken = (entry: [string, unknown]): entry is [string, string] =>
      typeof entry[1] === 'string' && TOKEN.test(entry[1]);
    return new Map(Object.entries(stored).filter(isToken));
  } catch (error) {
    return isMissing(error) ? new Map() : null;
  }
}
