import { errorMessage } from '../../common/error-message.ts';

/** The app between its start and its end: what was started, and how to end it. */
export class Running {
  readonly #closes: (() => Promise<void>)[] = [];
  readonly #started = Promise.withResolvers<void>();
  #isEnding = false;

  get isEnding(): boolean {
    return this.#isEnding;
  }

  /** Waits for a step of the start. None follows it once the user has closed the app. */
  async step<Result>(work: Promise<Result>): Promise<Result> {
    const result = await work;
    if (this.#isEnding) throw new Error('The app was closed while it started.');
    return result;
  }

  /** The latest is closed first. A failure is reported under this name, and hinders nothing. */
  closeAtEnd(name: string, close: () => Promise<void>): void {
    this.#closes.unshift(() =>
      close().catch((error: unknown) => {
        console.error(`${name}:`, errorMessage(error));
      }),
    );
  }

  /** No step follows any more, whether the start has succeeded or not. */
  startEnded(): void {
    this.#started.resolve();
  }

  /** Begins every close in order, and settles when all have ended. */
  async end(): Promise<void> {
    this.#isEnding = true;
    await this.#started.promise;
    await Promise.all(this.#closes.map((close) => close()));
  }
}
