import type { ConnectionSummary } from '../../../common/bridge.ts';
import type { ConnectionContext } from './connection-context.ts';
import { type ConnectionFile, isLocal } from './connection-file.ts';

/** The server that the app works with now. Only connecting to another one replaces it. */
export class Connections {
  #current: ConnectionContext;
  readonly #file: ConnectionFile;
  readonly #listeners = new Set<() => void>();

  constructor(first: ConnectionContext, file: ConnectionFile) {
    this.#current = first;
    this.#file = file;
  }

  get current(): ConnectionContext {
    return this.#current;
  }

  /** The file of the settings, while they couldn't be read: this PC may belong to a company. */
  get unreadFile(): string | undefined {
    return this.#file.unread;
  }

  /** Hears when another server has become the current one. Answers how to stop that. */
  onReplaced(listener: () => void): () => void {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  }

  /** Stops work that was begun with another server, before it lands on this one. */
  assertCurrent(context: ConnectionContext): void {
    if (context === this.#current) return;
    throw new Error('Máy chủ đã thay đổi trong lúc xử lý. Dữ liệu của máy chủ trước vẫn được giữ trên PC.');
  }

  /** Writes the settings in force, with the selected room. */
  async save(): Promise<void> {
    const { config, token, roomId } = this.#current;
    await this.#file.save({ ...config, ...(roomId && { roomId }) }, token);
  }

  /** Makes another server the current one, unless its settings can't be saved. */
  async replace(context: ConnectionContext): Promise<void> {
    const previous = this.#current;
    this.#current = context;
    try {
      await this.#file.save({ ...context.config, roomId: context.roomId }, context.token, { isNew: true });
    } catch (error) {
      this.#current = previous;
      throw error;
    }
    for (const listener of this.#listeners) listener();
  }

  summary(): ConnectionSummary {
    const { config, token, roomId, directory } = this.#current;
    const mode = isLocal(config) ? 'local' : 'company';
    return { mode, serverUrl: config.serverUrl ?? '', hasToken: token !== '', roomId, libraryPath: directory };
  }
}
