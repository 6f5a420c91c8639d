import type { StudioLive } from '../../../common/bridge.ts';
import { errorMessage } from '../../../common/error-message.ts';
import type { Dancer } from '../../../common/room/room.ts';
import type { Toast } from '../kit/notices.ts';
import type { Timers } from '../playback/heard-time.ts';

const RETRY_MS = 15_000;

interface AvatarSyncOptions {
  live: Pick<StudioLive, 'setAvatars'>;
  toast: Toast;
  timers: Timers;
  /** The time to try this room again has come. */
  retry(roomId: string): void;
}

interface Attempt {
  list: { id: string; avatar: string | null }[];
  at: number;
  succeeded: boolean;
}

/** Hands the Dancers' pictures to the widgets. They are large: they cross the bridge only when one has changed. */
export class AvatarSync {
  readonly #options: AvatarSyncOptions;
  readonly #attempts = new Map<string, Attempt>();
  #retry: number | undefined;

  constructor(options: AvatarSyncOptions) {
    this.#options = options;
  }

  /** Tells a failure once for the same pictures, and never raises. */
  async send(roomId: string, dancers: readonly Dancer[]): Promise<void> {
    const { live, toast, timers, retry } = this.#options;
    const list = dancers.map(({ id, avatar }) => ({
      id,
      avatar: avatar?.startsWith('data:image/png;base64,') ? avatar : null,
    }));
    const last = this.#attempts.get(roomId);
    const isSame =
      last?.list.length === list.length &&
      last.list.every(({ id, avatar }, index) => id === list[index]?.id && avatar === list[index].avatar);
    if (isSame && (last.succeeded || timers.now() - last.at < RETRY_MS)) return;

    const attempt = { list, at: timers.now(), succeeded: false };
    this.#attempts.set(roomId, attempt);
    try {
      await live.setAvatars(roomId, list);
      attempt.succeeded = true;
    } catch (error) {
      if (!isSame) toast(errorMessage(error), true);
      timers.clearTimer(this.#retry);
      this.#retry = timers.setTimer(() => retry(roomId), RETRY_MS);
    }
  }
}
