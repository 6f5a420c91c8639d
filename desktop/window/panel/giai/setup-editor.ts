import type { GiaiSetup } from '../../../../common/live/game-settings.ts';
import type { GiaiView } from '../../../../common/live/giai.ts';
import { tr } from '../../../../common/texts/i18n.ts';
import type { LivePageContext, Notice } from '../context.ts';
import type { Draft, Drafts } from '../drafts/drafts.ts';
import { readSetup } from './setup-edits.ts';

/** The tournament's settings while the MC works on them. */
export class SetupEditor {
  readonly ctx: LivePageContext;
  readonly draft: Draft<GiaiSetup>;
  readonly #drafts: Drafts;
  #isHandedOver = false;

  constructor(ctx: LivePageContext) {
    this.ctx = ctx;
    this.#drafts = ctx.drafts({ delay: 0 });
    this.draft = this.#drafts.part('giai', {
      stored: ({ config }) => config.giai,
      patch: (setup, { config }) => ({ giai: readSetup(setup, config.giai) }),
      saved: tr('Đã lưu giải.'),
      preset: 'giai',
      // A name is mended and a later stage changed while the tournament runs.
      isHeld: () => false,
    });
  }

  get isRunning(): boolean {
    return this.#running !== null;
  }

  /** How many stages of the running tournament have begun. */
  get begunStages(): number {
    return (this.#running?.stages.findIndex(({ now }) => now) ?? -1) + 1;
  }

  /** The live side works on the settings: an edit made now would put back what it replaces. */
  get isHandedOver(): boolean {
    return this.#isHandedOver;
  }

  get #running(): GiaiView | null {
    const snapshot = this.ctx.snap();
    return snapshot.session && snapshot.giai;
  }

  /** Answers whether all edits are saved. */
  flush(): Promise<boolean> {
    return this.#drafts.flush();
  }

  /** Lets the live side read or change the settings, once it has all the edits. */
  async handOver<Result>(job: (roomId: string) => Promise<Result>, notice?: Notice<Result>): Promise<void> {
    const roomId = this.ctx.getRoomId();
    this.#isHandedOver = true;
    if (await this.flush()) await this.ctx.run(() => job(roomId), notice);
    this.#isHandedOver = false;
    this.ctx.redraw();
  }
}
