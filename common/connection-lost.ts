/** For the `catch` of a request, or of the reading of its answer: what the platform says there is no sentence of ours. */
export function connectionLost(cause: unknown): never {
  throw new Error('Mất kết nối.', { cause });
}
