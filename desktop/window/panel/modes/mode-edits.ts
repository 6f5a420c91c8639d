import type { PresetMode } from '../../../../common/live/presets.ts';
import { tr } from '../../../../common/texts/i18n.ts';
import { confirmDialog } from '../../kit/dialog.ts';
import type { LivePageContext } from '../context.ts';
import { DROPPED_WITH_ROOM, type Draft, type DraftOptions, type Drafts } from '../drafts/drafts.ts';
import type { LiveChange } from '../live-feed.ts';
import { storedSwitch } from '../stored-choices.ts';

/** One switch for all mode pages. */
export const autoSave = storedSwitch('live-config-autosave');

/** The part that a phần chơi holds. */
const SETTINGS = 'mode';

/** What the MC has changed on a mode's page, and how that gets on with the changes that are sent at once. */
export class ModeEdits<Settings extends object> {
  readonly ctx: LivePageContext;
  readonly mode: PresetMode;
  readonly drafts: Drafts;
  readonly settings: Draft<Settings>;
  #lastChange: Promise<unknown> = Promise.resolve();

  constructor(ctx: LivePageContext, mode: PresetMode, form: Pick<DraftOptions<Settings>, 'stored' | 'patch'>) {
    this.ctx = ctx;
    this.mode = mode;
    this.drafts = ctx.drafts({ isAuto: autoSave.get, mayClose: () => this.#mayClose() });
    this.settings = this.drafts.part(SETTINGS, { ...form, preset: mode, saved: tr('Đã lưu cấu hình.') });
  }

  /** All that is unsaved waits for the end of the round. */
  get awaitsRoundEnd(): boolean {
    const pending = this.drafts.saver.pending();
    return this.settings.held && pending.length === 1 && pending[0] === SETTINGS;
  }

  /** Sends a change after the unsaved ones; answers whether it was made. */
  change(change: LiveChange, notice?: string): Promise<boolean> {
    const made = this.#change(change, notice);
    this.#lastChange = made;
    return made;
  }

  /** Before another phần chơi is put in use: what is on its way to this one would be refused then. */
  async beforeSwitch(): Promise<boolean> {
    const roomId = this.ctx.getRoomId();
    await this.#lastChange;
    return this.ctx.isOpen(roomId) && (await this.#settle()) && this.ctx.isOpen(roomId);
  }

  /** With her consent the unsaved changes are on their way to be saved when this ends. */
  async #mayClose(): Promise<boolean> {
    if (autoSave.get() || !this.drafts.saver.dirty()) return true;
    this.ctx.show(`mode:${this.mode}`);
    if (this.awaitsRoundEnd) return askToDrop();
    if (!(await askToSave())) return false;
    void this.drafts.flush();
    return true;
  }

  async #change(change: LiveChange, notice?: string): Promise<boolean> {
    const { ctx, drafts } = this;
    const roomId = ctx.getRoomId();
    const mayAsk = drafts.saver.dirty() && (!autoSave.get() || this.settings.held);
    if (mayAsk && !(await this.#settle())) return false;
    if (!ctx.isOpen(roomId)) {
      ctx.toast(DROPPED_WITH_ROOM, true);
      return false;
    }
    if (!(await ctx.act(() => drafts.sendAfter(roomId, change)))) return false;
    if (notice) ctx.toast(notice);
    await ctx.refresh();
    return true;
  }

  /** Saves what is unsaved, or drops it with the MC's consent; answers whether to go on. */
  async #settle(): Promise<boolean> {
    const { saver } = this.drafts;
    if (saver.busy()) await saver.idle();
    if (!saver.dirty()) return true;
    if (!this.awaitsRoundEnd) {
      if (!autoSave.get() && !(await askToSave())) return false;
      if (await this.drafts.flush()) return true;
      if (!this.awaitsRoundEnd) return false;
    }
    if (!(await askToDrop())) return false;
    this.settings.drop();
    this.ctx.toast(tr('Đã bỏ thay đổi chưa lưu của phần chơi.'));
    return true;
  }
}

function askToSave(): Promise<boolean> {
  return confirmDialog(
    tr('Còn thay đổi chưa lưu'),
    tr('Trang này còn thay đổi chưa lưu. Lưu các thay đổi đó rồi làm tiếp?'),
    tr('Lưu rồi làm tiếp'),
  );
}

function askToDrop(): Promise<boolean> {
  return confirmDialog(
    tr('Thay đổi của phần chơi đang chờ hết vòng'),
    tr(
      'Trang này còn thay đổi thiết lập của phần chơi, chỉ lưu được khi vòng kết thúc. Bỏ các thay đổi đó để làm tiếp việc này?',
    ),
    tr('Bỏ rồi làm tiếp'),
    true,
  );
}
