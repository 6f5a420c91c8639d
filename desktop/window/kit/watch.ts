/** Answers a function that tells whether any of its values is another than at its last call; at the first call, yes. */
export function createWatch(): (...values: readonly unknown[]) => boolean {
  let last: readonly unknown[] | undefined;
  return (...values) => {
    const changed = last?.length !== values.length || values.some((value, index) => value !== last?.[index]);
    last = values;
    return changed;
  };
}
