import { type EventStream, stateEvent } from '../../../common/node/widgets/event-stream.ts';
import { OpenStreams } from '../../../common/node/widgets/open-streams.ts';
import type { LiveServiceEvents } from '../config/live-core.ts';
import type { WidgetContent } from './widget-content.ts';

/** Changes within this time reach the pages as one state. */
const PUSH_DELAY_MS = 120;

/** The open event streams of all rooms. They get a room's newest state whenever it changes. */
export class RoomStreams {
  readonly #content: WidgetContent;
  readonly #streams: OpenStreams;
  /** Those of pages outside the app: OBS, LIVE Studio or a browser. */
  readonly #sources = new WeakSet<EventStream>();
  readonly #pushes = new Map<string, NodeJS.Timeout>();

  constructor(content: WidgetContent, heartbeatMs?: number) {
    this.#content = content;
    content.on('changed', this.#onChanged);
    content.on('status', this.#onStatus);
    this.#streams = new OpenStreams(heartbeatMs);
  }

  /** Sends the room's state to a new stream, and every later one. Answers how to leave it out again. */
  add(roomId: string, { stream, isSource }: { stream: EventStream; isSource: boolean }): () => void {
    if (isSource) this.#sources.add(stream);
    this.#send(roomId, [stream]);
    return this.#streams.add(roomId, stream);
  }

  /** How many pages of a room are open outside the app. */
  sources(roomId: string): number {
    return this.#streams.of(roomId).filter((stream) => this.#sources.has(stream)).length;
  }

  close(): void {
    this.#content.off('changed', this.#onChanged);
    this.#content.off('status', this.#onStatus);
    for (const push of this.#pushes.values()) clearTimeout(push);
    this.#streams.close();
  }

  readonly #onChanged = ({ roomId }: LiveServiceEvents['changed'][0]): void => this.#schedule(roomId);

  readonly #onStatus = (): void => {
    for (const roomId of this.#streams.roomIds()) this.#schedule(roomId);
  };

  #schedule(roomId: string): void {
    if (this.#pushes.has(roomId) || this.#streams.of(roomId).length === 0) return;
    const push = () => {
      this.#pushes.delete(roomId);
      this.#send(roomId, this.#streams.of(roomId));
    };
    this.#pushes.set(roomId, setTimeout(push, PUSH_DELAY_MS).unref());
  }

  /** When the state can't be made now, the pages keep what they show. */
  #send(roomId: string, streams: readonly EventStream[]): void {
    if (streams.length === 0) return;
    try {
      const event = stateEvent(JSON.stringify(this.#content.widgets.overlayState(roomId)));
      for (const stream of streams) stream.sendState(event);
    } catch (error) {
      console.error('Widget OBS:', error);
    }
  }
}
