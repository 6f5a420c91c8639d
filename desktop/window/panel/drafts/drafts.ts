import { errorMessage } from '../../../../common/error-message.ts';
import type { PresetMode } from '../../../../common/live/presets.ts';
import type { Dancer } from '../../../../common/room/room.ts';
import { tr } from '../../../../common/texts/i18n.ts';
import { wholeOf } from '../../kit/controls.ts';
import type { Toast } from '../../kit/notices.ts';
import type { Timers } from '../../playback/heard-time.ts';
import type { LiveChange, LiveFeed, ShownLive, Snapshot } from '../live-feed.ts';
import { createSaver, type Mark, type Saver, type SaverOptions } from './saver.ts';

/** What drafts need of the panel. */
export interface DraftHost {
  feed: Pick<LiveFeed, 'shown' | 'refresh' | 'whenFresh'>;
  setRoom(roomId: string, change: LiveChange): Promise<unknown>;
  toast: Toast;
  redraw(): void;
  /** What has the focus. */
  focused(): unknown;
  timers: Timers;
}

export interface DraftsOptions extends Pick<SaverOptions, 'isAuto' | 'delay'> {
  /** The MC closes the window: asks her about changes that would be lost, and answers whether to go on. */
  mayClose?(): Promise<boolean>;
}

export interface DraftOptions<Value> {
  /** The saved settings, as the page edits them. A change replaces one whole field of this record. */
  stored(snapshot: Snapshot): Value;
  /** What is sent for them; raises the sentence for the MC when they can't be saved. The room may be gone by now. */
  patch(value: Value, snapshot: Snapshot, dancers: readonly Dancer[]): LiveChange;
  /** The notice after a save, translated. */
  saved?: string;
  /** They belong to the phần chơi in use of this mode: a save names it, and waits while a round of the mode runs. */
  preset?: PresetMode;
  /** In place of that round. */
  isHeld?(snapshot: Snapshot): boolean;
}

export const DROPPED_WITH_ROOM = 'Đã bỏ thay đổi chưa lưu của phòng vừa rời.';
const HELD = 'Đang chạy vòng: thay đổi thiết lập của phần chơi được lưu khi vòng kết thúc.';

/** The unsaved changes of one page, part by part, and when they are saved. */
export class Drafts {
  /** For a page that lets the MC see and decide when to save. */
  readonly saver: Saver;
  /** For the panel: the MC closes the window. */
  readonly mayClose: () => Promise<boolean>;
  readonly #host: DraftHost;
  readonly #isAuto: () => boolean;
  readonly #parts = new Map<string, Pick<Draft<object>, 'follow' | 'drop'>>();
  /** The field that is being typed in. */
  #typed: unknown = null;
  #isHoldTold = false;
  #refusal: string | null = null;
  /** The changes that wait behind a save. */
  #following: Promise<unknown> = Promise.resolve();

  constructor(host: DraftHost, { isAuto = () => true, delay, mayClose = async () => true }: DraftsOptions = {}) {
    this.mayClose = mayClose;
    this.#host = host;
    this.#isAuto = isAuto;
    this.saver = createSaver({
      isAuto,
      delay,
      timers: host.timers,
      hold: () => this.#typed !== null && this.#typed === host.focused(),
      onState: ({ dirty }) => {
        if (!dirty) this.#refusal = null;
        host.redraw();
      },
      onSaved: () => host.feed.refresh(),
      onError: (error) => {
        const message = errorMessage(error);
        if (message !== HELD) {
          this.#refusal = message;
          return host.toast(message, true);
        }
        if (!this.#isHoldTold) host.toast(tr(HELD));
        this.#isHoldTold = true;
      },
    });
  }

  /** Why the unsaved changes could not be saved, as long as they wait. */
  get refusal(): string | null {
    return this.#refusal;
  }

  /** Settings that are saved together. */
  part<Value extends object>(name: string, options: DraftOptions<Value>): Draft<Value> {
    const draft: Draft<Value> = new Draft(this.#host, options, {
      mark: this.saver.part(name, () => draft.read()),
      isMarked: () => this.saver.pending().includes(name),
      unmark: () => this.saver.forget(name),
      setTyping: (isTyping) => {
        this.#typed = isTyping ? this.#host.focused() : null;
      },
      onRelease: () => {
        this.#isHoldTold = false;
        this.saver.resume();
      },
    });
    this.#parts.set(name, draft);
    return draft;
  }

  /** Sends what waits; answers whether all of it is saved, and in the snapshot. */
  flush(): Promise<boolean> {
    return this.saver.flush();
  }

  /** Sends what waits and then this change, also when the room is left meanwhile. False: what waited could not be saved. */
  sendAfter(roomId: string, change: LiveChange): Promise<boolean> {
    const sent = this.flush().then(async (isSaved) => {
      if (isSaved) await this.#host.setRoom(roomId, change);
      return isSaved;
    });
    this.#following = Promise.allSettled([this.#following, sent]).then(() => {});
    return sent;
  }

  /** Forgets all that is not saved. */
  drop(): void {
    for (const part of this.#parts.values()) part.drop();
  }

  /** For the panel: a new snapshot is there. */
  follow(): void {
    for (const part of this.#parts.values()) part.follow();
    // A field that leaves the page doesn't tell that its typing has ended.
    if (this.#typed === null || this.#typed === this.#host.focused()) return;
    this.#typed = null;
    this.saver.resume();
  }

  /** For the panel: the room is about to be left or locked, or the window closed. Reads at once what it sends. */
  leave(): Promise<unknown> {
    return Promise.all([this.#isAuto() ? this.saver.flush() : this.saver.idle(), this.#following]);
  }

  /** For the panel: another room is open. */
  reset(): void {
    if (this.saver.dirty()) this.#host.toast(DROPPED_WITH_ROOM, true);
    this.drop();
  }
}

interface PartLinks {
  mark: Mark;
  isMarked(): boolean;
  unmark(): void;
  setTyping(isTyping: boolean): void;
  /** Its save need not wait any longer. */
  onRelease(): void;
}

type KeysOf<Value, Field> = { [Key in keyof Value]: Value[Key] extends Field ? Key : never }[keyof Value];

/** The MC's changes over the stored settings of the room they were made in, until a snapshot holds them. */
export class Draft<Value extends object> {
  readonly #host: DraftHost;
  readonly #options: DraftOptions<Value>;
  readonly #links: PartLinks;
  /** By field. An entry is replaced whole, so a save knows which of them it has sent. */
  readonly #changes = new Map<string, Partial<Value>>();
  /** The room as it was last seen with these changes. */
  #base: ShownLive | null = null;
  #presetId: string | null = null;
  #saved: string | undefined;
  #wasHeld = false;
  #drops = 0;

  constructor(host: DraftHost, options: DraftOptions<Value>, links: PartLinks) {
    this.#host = host;
    this.#options = options;
    this.#links = links;
    this.follow();
  }

  /** What the page shows. */
  get value(): Value {
    if (!this.#base) throw new Error('Hãy mở khóa phòng trước.');
    const stored = this.#options.stored(this.#base.snapshot);
    return this.#changes.size === 0 ? stored : Object.assign({ ...stored }, ...this.#changes.values());
  }

  /** Its controls are disabled, and what was changed before waits. */
  get held(): boolean {
    const { preset, isHeld } = this.#options;
    if (!this.#base) return false;
    const { snapshot } = this.#base;
    return isHeld?.(snapshot) ?? (preset !== undefined && snapshot.presets.locked.includes(preset));
  }

  /** The key of the view that holds its fields: what is being typed must not outlive the settings it was meant for. */
  get key(): number {
    return this.#drops;
  }

  /** A change by a switch, a list or a button. `saved` is told after its save, in place of the usual notice. */
  set(changes: Partial<Value>, saved?: string): void {
    if (!this.#take(changes)) return;
    this.#saved = saved;
    this.#links.mark();
  }

  /** A field is being typed in: no part of the page is sent meanwhile. */
  type(changes: Partial<Value>): void {
    if (!this.#take(changes)) return;
    this.#links.setTyping(true);
    this.#links.mark.touch();
  }

  /** The typing has ended. */
  commit(changes: Partial<Value>): void {
    this.#links.setTyping(false);
    if (this.#take(changes)) this.#links.mark.now();
  }

  /** For a `Select`, `Toggle`, `Checkbox` or `Segmented` that edits one field. */
  choice<Key extends keyof Value & string>(key: Key) {
    const onChange = (value: Value[Key]) => this.set(changeOf(key, value));
    return { field: key, value: this.value[key], disabled: this.held, onChange };
  }

  /** For an `Input` that edits one text. */
  text(key: KeysOf<Value, string> & string) {
    return { field: key, ...this.typed(String(this.value[key]), (text) => changeOf(key, text)) };
  }

  /** For an `Input` that edits one whole number. An empty field is 0. */
  number(key: KeysOf<Value, number> & string) {
    return { field: key, ...this.typedNumber(Number(this.value[key]), (value) => changeOf(key, value)) };
  }

  /** `typed` for a whole number. */
  typedNumber(value: number, changesOf: (value: number) => Partial<Value>) {
    return { type: 'number' as const, ...this.typed(value, (text) => changesOf(wholeOf(text))) };
  }

  /** For an `Input` that edits anything else, such as one entry of a list. */
  typed(value: string | number, changesOf: (text: string) => Partial<Value>) {
    return {
      value,
      disabled: this.held,
      onInput: (text: string) => this.type(changesOf(text)),
      onCommit: (text: string) => this.commit(changesOf(text)),
    };
  }

  /** The change, meant for the phần chơi that is in use now and for no other. */
  forPreset(change: LiveChange): LiveChange {
    const { preset } = this.#options;
    if (!preset) return change;
    const presetFor = { mode: preset, id: this.#presetId };
    return typeof change === 'function' ? (...room) => ({ ...change(...room), presetFor }) : { ...change, presetFor };
  }

  /** Forgets what is not saved. */
  drop(): void {
    this.#changes.clear();
    this.#drops += 1;
    this.#links.unmark();
  }

  /** For its `Drafts`: a new snapshot is there. */
  follow(): void {
    const { shown } = this.#host.feed;
    if (!shown) return;
    const isSameRoom = shown.room.id === this.#base?.room.id;
    this.#base = shown;
    const inUse = shown.snapshot.presets.list.find(({ mode, active }) => active && mode === this.#options.preset);
    const presetId = inUse?.id ?? null;
    // A mode's first phần chơi, or the loss of its last, leaves the settings as they are.
    if (isSameRoom && presetId && this.#presetId && presetId !== this.#presetId) {
      if (this.#links.isMarked()) {
        this.#host.toast('Phần chơi đang dùng đã đổi: đã bỏ thay đổi chưa lưu của phần chơi trước.', true);
      }
      this.drop();
    }
    this.#presetId = presetId;
    if (this.#wasHeld && !this.held) this.#links.onRelease();
    this.#wasHeld = this.held;
  }

  /** For its saver. */
  read(): () => Promise<void> {
    const { patch } = this.#options;
    const saved = this.#saved ?? this.#options.saved;
    this.#saved = undefined;
    if (!this.#base || this.#changes.size === 0) return async () => {};
    if (this.held) throw new Error(HELD);
    const { room, snapshot, dancers } = this.#base;
    const sent = [...this.#changes];
    const whole = this.forPreset(patch(this.value, snapshot, dancers));
    return async () => {
      await this.#host.setRoom(room.id, whole);
      this.#host.feed.whenFresh(() => {
        for (const [key, change] of sent) if (this.#changes.get(key) === change) this.#changes.delete(key);
      });
      if (saved) this.#host.toast(saved);
    };
  }

  /** A late answer of a dialog or a field belongs to no room once its own is left. */
  #take(changes: Partial<Value>): boolean {
    if (!this.#host.feed.shown) return false;
    for (const [key, value] of Object.entries(changes)) this.#changes.set(key, changeOf(key, value));
    return true;
  }
}

function changeOf<Value>(key: string, value: unknown): Partial<Value> {
  return { [key]: value } as Partial<Value>;
}
