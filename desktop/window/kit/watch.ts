/** Answers a function that tells whether any of its values is another than at its last call; at the first call, yes. */
export function createWatch(): (...values: readonly unknown[]) => boolean {
  let last: readonly unknown[] | undefined;
  return (...values) => {
    const isSame = isSameList(last, values);
    last = values;
    return !isSame;
  };
}

export function isSameList(before: readonly unknown[] | undefined, next: readonly unknown[]): boolean {
  return before?.length === next.length && next.every((value, index) => value === before[index]);
}
