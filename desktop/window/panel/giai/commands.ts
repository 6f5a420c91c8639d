/*
 * Turns the state of the room's tournament into the buttons the MC can press next, and carries out
 * what they do. `steps` picks the controls by stage and phase, while the other public methods
 * serve single contestants, scenes and closing. Most controls are built by `#step`, which wraps
 * one live request in `ctx.run`, and `asking` puts a question before some of them. The phase is
 * never changed here: a request goes to the live side, and the next view decides which buttons
 * follow.
 */
import type { GiaiScene, GiaiStageView, GiaiView } from '../../../../common/live/giai.ts';
import { tr } from '../../../../common/texts/i18n.ts';
import { confirmDialog } from '../../kit/dialog.ts';
import type { LivePageContext } from '../context.ts';
import type { Control } from '../parts/next-action.ts';
import { adjustDialog } from './adjust-dialog.tsx';
import { isComplete, Review, upNext } from './run-rules.ts';
import { STOPS_HERE } from './vocabulary.ts';

/** What the MC can do with the room's tournament. */
export class Commands {
  /**
   * Holds the MC's ticks between drawings: `tick` changes them, and the publish button in `steps`
   * reads them.
   */
  readonly review = new Review();
  readonly #ctx: LivePageContext;
  #isLeavingAct = false;

  constructor(ctx: LivePageContext) {
    this.#ctx = ctx;
  }

  /** The buttons that take the tournament on from where it stands. */
  steps(view: GiaiView | null): Control[] {
    if (!view) return this.#start();
    const { stage, phase, turn } = view;
    if (!stage || phase === 'done') return [];
    // Checked before the phase, so a stage of this kind has this single button in every phase but
    // `done`.
    if (stage.kind === 'nghi') return [this.#leaveAct(view, stage)];
    const { giai } = this.#ctx.live;
    switch (phase) {
      case 'turn':
        return [
          this.#step('giai-end', tr('■ End turn'), (roomId) => giai(roomId, 'end'), 'danger'),
          this.#adjust(view),
          this.#undo(
            tr('Hoàn tác lượt này'),
            tr('Hoàn tác lượt của {0}?', [turn?.contestant.name ?? '']),
            tr('Lượt này không được tính; thí sinh được đề xuất lên sân lại.'),
          ),
        ];
      case 'ready':
      case 'between':
        return this.#betweenTurns(view);
      case 'review': {
        // The label and the request use the same list: a button that says 3 sends exactly those 3
        // ids. It is fixed when the button is built, which is why `tick` ends with a redraw.
        const ids = this.review.ticked(view);
        const label = tr('Công bố {0} người đi tiếp', [ids.length]);
        return [
          this.#step('giai-publish', label, (roomId) => giai(roomId, 'publish', { ids }), 'primary'),
          this.#step('giai-back', tr('Quay lại chặng'), (roomId) => giai(roomId, 'back')),
        ];
      }
      case 'published': {
        const label = isLast(stage) ? tr('Kết thúc giải') : tr('Sang chặng sau →');
        return [this.#step('giai-next', label, (roomId) => giai(roomId, 'next'), 'primary')];
      }
    }
  }

  pick(cid: string, isRetake: boolean): Control {
    const label = isRetake ? tr('Thi lại') : tr('Call up');
    // Names the contestant, unlike the main call-up button, which sends `turn` without an id.
    return this.#step('giai-pick', label, (roomId) => this.#ctx.live.giai(roomId, 'turn', { cid }));
  }

  upNext(cid: string): Control {
    // The `upNext` called here is the imported function, not this method. The order is worked out
    // from the queue at the press, and is empty if there is no view by then.
    const reorder = (roomId: string) =>
      this.#ctx.live.giai(roomId, 'reorder', { ids: upNext(this.#view()?.queue ?? [], cid) });
    return { ...this.#step('giai-up-next', tr('Lên kế tiếp'), reorder), title: tr('Lên sân ngay sau lượt đang chạy') };
  }

  skip(cid: string): Control {
    return this.#step('giai-skip', tr('Dời xuống cuối'), (roomId) => this.#ctx.live.giai(roomId, 'skip', { cid }));
  }

  tick(cid: string, goesOn: boolean): void {
    // Without a current view the tick is dropped, but the redraw still brings the row back in line
    // with what is held.
    const view = this.#view();
    if (view) this.review.tick(view, cid, goesOn);
    this.#ctx.redraw();
  }

  showScene(scene: GiaiScene): Promise<boolean> {
    return this.#ctx.run((roomId) => this.#ctx.live.giai(roomId, 'scene', { scene }));
  }

  async close(): Promise<void> {
    if (!(await confirmDialog(tr('Đóng giải?'), STOPS_HERE, tr('Đóng giải'), true))) return;
    await this.#ctx.run((roomId) => this.#ctx.live.giai(roomId, 'close'));
  }

  #start(): Control[] {
    const { live, show, snap } = this.#ctx;
    const start = this.#step('giai-start', tr('▶ Bắt đầu giải'), (roomId) => live.giai(roomId, 'start'), 'primary');
    // With an incomplete setup the start button stays visible but disabled, and the primary button
    // beside it leads to the setup.
    if (isComplete(snap().config.giai)) return [start];
    const run = () => show('giai');
    return [
      { ...start, disabled: true },
      { action: 'giai-open-setup', label: tr('Dựng giải →'), tone: 'primary', run },
    ];
  }

  #leaveAct({ phase }: GiaiView, stage: GiaiStageView): Control {
    const { live } = this.#ctx;
    const label = isLast(stage) ? tr('Xong tiết mục, kết thúc giải') : tr('Xong tiết mục, sang chặng sau →');
    const leave = async (roomId: string) => {
      // Publishing must come before moving on. If an earlier press got as far as publishing and
      // then failed, the phase is already `published`, and a new press goes straight to `next`.
      if (phase !== 'published') await live.giai(roomId, 'publish');
      await live.giai(roomId, 'next');
    };
    // The live side would take a second press for the next act, and no stage can be gone back to. The button is there
    // twice, on the console and on the state line.
    const run = async () => {
      if (this.#isLeavingAct) return;
      // Set before the first wait, so a second press finds it. It belongs to the instance and not
      // to the control, as a new control is built at each drawing and both buttons must see the
      // same flag.
      this.#isLeavingAct = true;
      await this.#ctx.run(leave);
      this.#isLeavingAct = false;
    };
    return { action: 'giai-show-done', target: stage.id, label, tone: 'primary', run };
  }

  #betweenTurns(view: GiaiView): Control[] {
    const { giai } = this.#ctx.live;
    const { next, queue } = view;
    const label = tr('Kết thúc chặng · xem người đi tiếp');
    // Ending the stage is the primary step only when nobody is left to call up. Otherwise it moves
    // to the end of the row and asks first.
    const review = this.#step('giai-review', label, (roomId) => giai(roomId, 'review'), next ? undefined : 'primary');
    const undo = this.#undo(
      tr('Hoàn tác lượt trước'),
      tr('Hoàn tác lượt trước?'),
      tr('Lượt gần nhất của chặng không được tính; thí sinh đó được đề xuất lên sân lại.'),
    );
    // Undoing needs a turn to take back, so it is disabled until someone in the queue is done.
    const corrections = [this.#adjust(view), { ...undo, disabled: !queue.some(({ done }) => done) }];
    if (!next) return [review, ...corrections];
    const callUp = tr('▶ Lên sân: {0}', [next.name]);
    return [
      { ...this.#step('giai-turn', callUp, (roomId) => giai(roomId, 'turn'), 'primary'), person: next.name },
      ...corrections,
      asking(
        review,
        tr('Kết thúc chặng khi còn người chưa thi?'),
        tr('Người chưa thi giữ điểm hiện có.'),
        tr('Kết thúc chặng'),
      ),
    ];
  }

  #adjust(view: GiaiView): Control {
    // Between turns there is no contestant to preselect, and the dialog falls back to the first it
    // offers.
    const run = () => adjustDialog(this.#ctx, view, view.turn?.contestant.id);
    return { action: 'giai-adjust', label: tr('± Điểm'), run };
  }

  #undo(label: string, title: string, message: string): Control {
    const undo = this.#step('giai-undo', label, (roomId) => this.#ctx.live.giai(roomId, 'undo'));
    return asking(undo, title, message, tr('Hoàn tác'));
  }

  /**
   * The common form of a control with one request. The room id is supplied by `ctx.run` at the
   * press, not when the button is built.
   */
  #step(action: string, label: string, job: (roomId: string) => Promise<unknown>, tone?: Control['tone']): Control {
    return { action, label, tone, run: () => this.#ctx.run(job) };
  }

  /** As it is at the press: a row is not drawn again for what happens to the others. */
  #view(): GiaiView | null {
    const snapshot = this.#ctx.snap();
    // Gives null without a session, even if the snapshot still holds a tournament.
    return snapshot.session && snapshot.giai;
  }
}

/**
 * Returns a copy, so the control passed in keeps running without a question. The original `run` is
 * called only after a yes.
 */
function asking(control: Control, title: string, message: string, confirmText: string): Control {
  return { ...control, run: async () => (await confirmDialog(title, message, confirmText)) && control.run() };
}

/**
 * `index` counts from 0: of 3 stages, the one with index 2 is the last.
 */
function isLast({ index, count }: GiaiStageView): boolean {
  return index + 1 >= count;
}
