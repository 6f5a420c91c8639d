import { type EventStream, eventText } from '../../../common/node/widgets/event-stream.ts';
import type { LiveServiceEvents } from '../config/live-core.ts';
import type { WidgetContent } from './widget-content.ts';

/** Changes within this time reach the pages as one state. */
const PUSH_DELAY_MS = 120;

interface OpenStream {
  stream: EventStream;
  /** It belongs to a page outside the app: OBS, LIVE Studio or a browser. */
  isSource: boolean;
}

/** The open event streams of all rooms. They get a room's newest state whenever it changes. */
export class RoomStreams {
  readonly #content: WidgetContent;
  readonly #rooms = new Map<string, Set<OpenStream>>();
  readonly #pushes = new Map<string, NodeJS.Timeout>();
  readonly #heartbeat: NodeJS.Timeout;

  constructor(content: WidgetContent, heartbeatMs: number) {
    this.#content = content;
    content.on('changed', this.#onChanged);
    content.on('status', this.#onStatus);
    this.#heartbeat = setInterval(() => this.#ping(), heartbeatMs).unref();
  }

  /** Sends the room's state to a new stream, and every later one. Answers how to leave it out again. */
  add(roomId: string, open: OpenStream): () => void {
    const streams = this.#rooms.get(roomId) ?? new Set();
    this.#rooms.set(roomId, streams.add(open));
    const text = this.#stateText(roomId);
    if (text !== null) open.stream.sendState(text);
    return () => {
      streams.delete(open);
      if (streams.size === 0 && this.#rooms.get(roomId) === streams) this.#rooms.delete(roomId);
    };
  }

  /** How many pages of a room are open outside the app. */
  sources(roomId: string): number {
    return [...(this.#rooms.get(roomId) ?? [])].filter(({ isSource }) => isSource).length;
  }

  close(): void {
    this.#content.off('changed', this.#onChanged);
    this.#content.off('status', this.#onStatus);
    clearInterval(this.#heartbeat);
    for (const push of this.#pushes.values()) clearTimeout(push);
    for (const streams of this.#rooms.values()) for (const { stream } of streams) stream.end();
    this.#rooms.clear();
  }

  readonly #onChanged = ({ roomId }: LiveServiceEvents['changed'][0]): void => this.#schedule(roomId);

  readonly #onStatus = (): void => {
    for (const roomId of this.#rooms.keys()) this.#schedule(roomId);
  };

  #schedule(roomId: string): void {
    if (!this.#rooms.has(roomId) || this.#pushes.has(roomId)) return;
    const push = () => {
      this.#pushes.delete(roomId);
      const streams = this.#rooms.get(roomId);
      const text = streams && this.#stateText(roomId);
      if (text) for (const { stream } of streams) stream.sendState(text);
    };
    this.#pushes.set(roomId, setTimeout(push, PUSH_DELAY_MS).unref());
  }

  /** Null when the state can't be made now: the pages keep what they show. */
  #stateText(roomId: string): string | null {
    try {
      return eventText('state', JSON.stringify(this.#content.widgets.overlayState(roomId)));
    } catch (error) {
      console.error('Widget OBS:', error);
      return null;
    }
  }

  #ping(): void {
    for (const streams of this.#rooms.values()) for (const { stream } of streams) stream.ping();
  }
}
