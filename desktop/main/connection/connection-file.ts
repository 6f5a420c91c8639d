import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { Chain } from '../../../common/chain.ts';
import { isMissing } from '../../../common/node/missing-file.ts';
import { patiently, replaceFile } from '../../../common/node/replace-file.ts';
import { isRecord } from '../../../common/record-checks.ts';
import type { Secrets } from '../../shell/shell.ts';

/** The connection settings. Members of other versions are kept. */
export interface ConnectionConfig {
  /** "local" or missing: this PC works alone. */
  mode?: string;
  serverUrl?: string;
  /** The room last selected. */
  roomId?: string;
  [other: string]: unknown;
}

export const isLocal = ({ mode }: ConnectionConfig): boolean => !mode || mode === 'local';

/** `connection.json` of the profile. The token in it is encrypted for the current user. */
export class ConnectionFile {
  readonly #path: string;
  readonly #secrets: Secrets;
  readonly #writes = new Chain();
  /** Settings that couldn't be read may be those of a company: only new ones may take their place. */
  #isUnread = false;

  constructor(profileDir: string, secrets: Secrets) {
    this.#path = join(profileDir, 'connection.json');
    this.#secrets = secrets;
  }

  /** Its path, while it holds settings that couldn't be read. */
  get unread(): string | undefined {
    return this.#isUnread ? this.#path : undefined;
  }

  /** A file that can't be read, or is damaged, reads as none; so does a token that can't be decrypted. */
  async read(): Promise<{ config: ConnectionConfig; token: string }> {
    let stored: unknown;
    try {
      stored = JSON.parse(await patiently(() => readFile(this.#path, 'utf8')));
      this.#isUnread = !isRecord(stored);
    } catch (error) {
      this.#isUnread = !isMissing(error);
    }
    if (!isRecord(stored)) return { config: {}, token: '' };
    const textOf = (value: unknown) => (typeof value === 'string' ? value : undefined);
    const config = {
      ...stored,
      mode: textOf(stored.mode),
      serverUrl: textOf(stored.serverUrl),
      roomId: textOf(stored.roomId),
    };
    return { config, token: this.#decrypt(stored.protectedToken) };
  }

  /** `isNew`: the user chose another server, so whatever the file holds is out of date. */
  async save(config: ConnectionConfig, token: string, { isNew = false } = {}): Promise<void> {
    if (this.#isUnread && !isNew) return;
    const isProtected = token !== '' && this.#secrets.available();
    const protectedToken = isProtected
      ? Buffer.from(this.#secrets.encrypt(token)).toString('base64')
      : config.protectedToken;
    const text = JSON.stringify({ ...config, protectedToken }, null, 2);
    await this.#writes.run(() => replaceFile(this.#path, text, 0o600));
    this.#isUnread = false;
  }

  #decrypt(protectedToken: unknown): string {
    if (typeof protectedToken !== 'string') return '';
    try {
      return this.#secrets.decrypt(Buffer.from(protectedToken, 'base64'));
    } catch {
      return '';
    }
  }
}
