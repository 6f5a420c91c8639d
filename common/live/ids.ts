/** Whether a room can go live under this id: with the suffix of its test team, it still fits into the ledger. */
export function isRoomId(id: unknown): id is string {
  return typeof id === 'string' && /^[A-Za-z0-9_-]{1,76}$/.test(id);
}

export function isGiftId(value: unknown): value is string {
  return typeof value === 'string' && /^[A-Za-z0-9_-]{1,40}$/.test(value);
}
