/** Who listens to what. */
export class Listeners<Name, Value = void> {
  readonly #all = new Map<Name, Set<(value: Value) => void>>();

  /** Answers the end of the subscription. */
  on(name: Name, listener: (value: Value) => void): () => void {
    const listeners = this.#all.get(name) ?? new Set();
    this.#all.set(name, listeners.add(listener));
    return () => listeners.delete(listener);
  }

  emit(name: Name, value: Value): void {
    for (const listener of [...(this.#all.get(name) ?? [])]) listener(value);
  }
}
