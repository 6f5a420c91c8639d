/** Whether a room can go live under this id: with the suffix of its test team, it still fits into the ledger. */
export function isRoomId(id: unknown): id is string {
  return typeof id === 'string' && /^[A-Za-z0-9_-]{1,76}$/.test(id);
}

/** The name of an uploaded picture: the SHA-256 of its file. */
export function isUploadRef(value: unknown): value is string {
  return typeof value === 'string' && /^[0-9a-f]{64}$/.test(value);
}

export function isGiftId(value: unknown): value is string {
  return typeof value === 'string' && /^[A-Za-z0-9_-]{1,40}$/.test(value);
}
