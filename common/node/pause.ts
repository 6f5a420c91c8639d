/** Holds up the whole thread: only for a moment, and only where nothing can go on without the answer. */
export function pause(milliseconds: number): void {
  Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, milliseconds);
}
