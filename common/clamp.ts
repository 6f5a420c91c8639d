/** The nearest number from `minimum` to `maximum`. Where the two cross, `maximum` holds. */
export function clamp(value: number, minimum: number, maximum: number): number {
  return Math.min(maximum, Math.max(minimum, value));
}
