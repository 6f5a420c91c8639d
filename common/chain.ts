/** Runs operations one after the other. A failed one goes to its own caller and never stops the chain. */
export class Chain {
  #last: Promise<unknown> = Promise.resolve();

  run<Result>(operation: () => Promise<Result>): Promise<Result> {
    const result = this.#last.then(operation);
    this.#last = result.catch(() => {});
    return result;
  }
}
