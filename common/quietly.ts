/** Runs a job that may fail and isn't worth a word: a page storage out of order only costs the memory of a choice. */
export function quietly<Result>(job: () => Result): Result | null {
  try {
    return job();
  } catch {
    return null;
  }
}
