import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { DevTools, Session } from './devtools.ts';
import type { FromSide } from './wire.ts';

const WORLD = 'side';
const BINDING = '__side';

/** The adapter's own script in every frame of a page (`page-side.entry.ts`), in a script world of its own. */
export class SideScript {
  readonly #devtools: DevTools;
  readonly #page: Session;
  readonly #topFrame: string;
  readonly #report: (message: FromSide) => void;
  readonly #source = readFileSync(join(import.meta.dirname, 'page-side.js'), 'utf8');
  /** That world of each frame, with the session that reaches it: frames of other sites have one of their own. */
  readonly #worlds = new Map<string, { session: Session; contextId: number }>();
  #keys = '[]';

  constructor(devtools: DevTools, page: Session, topFrame: string, report: (message: FromSide) => void) {
    this.#devtools = devtools;
    this.#page = page;
    this.#topFrame = topFrame;
    this.#report = report;
  }

  async install(session = this.#page): Promise<void> {
    session.on('Runtime.executionContextCreated', ({ context }) => {
      if (context.name !== WORLD) return;
      const frame = String(context.auxData?.frameId);
      this.#worlds.set(frame, { session, contextId: context.id });
      this.#tellKeys(frame);
    });
    session.on('Runtime.bindingCalled', ({ name, payload }) => {
      if (name === BINDING) this.#report(JSON.parse(payload));
    });
    session.on('Target.attachedToTarget', ({ sessionId }) => {
      this.install(this.#devtools.session(sessionId)).catch(() => {}); // the frame has gone
    });
    session.on('Target.detachedFromTarget', ({ sessionId }) => this.#devtools.endSession(sessionId));
    session.on('Page.frameDetached', ({ frameId }) => {
      // A frame that goes to another site is detached here after its new session has told of it.
      if (this.#worlds.get(frameId)?.session === session) this.#worlds.delete(frameId);
    });
    await Promise.all([
      session.send('Page.enable'),
      session.send('Runtime.enable'),
      session.send('Runtime.addBinding', { name: BINDING, executionContextName: WORLD }),
      session.send('Page.addScriptToEvaluateOnNewDocument', {
        source: this.#source,
        worldName: WORLD,
        runImmediately: true,
      }),
      // Waiting for the debugger would keep workers and audio worklets from ever starting.
      session.send('Target.setAutoAttach', {
        autoAttach: true,
        waitForDebuggerOnStart: false,
        flatten: true,
        filter: [{ type: 'iframe' }],
      }),
    ]);
  }

  /** Keys that the page must not see but report, as `WindowKeys` writes them. */
  setKeys(hotkeys: readonly string[]): void {
    this.#keys = JSON.stringify(hotkeys);
    for (const frame of this.#worlds.keys()) this.#tellKeys(frame);
  }

  /** Runs an expression over the script's `side` in the top frame, as if the user had just clicked there. */
  async run(expression: string) {
    const contextId = this.#worlds.get(this.#topFrame)?.contextId;
    const answer = await this.#page.send('Runtime.evaluate', {
      expression,
      contextId,
      userGesture: true,
      awaitPromise: true,
    });
    if (answer.exceptionDetails) throw new Error(answer.exceptionDetails.exception?.description);
    return answer.result;
  }

  #tellKeys(frame: string): void {
    const world = this.#worlds.get(frame);
    world?.session
      .send('Runtime.evaluate', { expression: `side.setKeys(${this.#keys})`, contextId: world.contextId })
      .catch(() => {}); // the frame has gone
  }
}
