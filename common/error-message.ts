/** The sentence of a failure, whatever was thrown. */
export function errorMessage(error: unknown): string {
  if (!(error instanceof Error)) return String(error);
  return isFullDisk(error) ? 'Ổ đĩa đã đầy.' : error.message;
}

/** Of the file system or of SQLite: they name the call that failed, and not what the user can do. */
function isFullDisk(error: Error): boolean {
  return ('code' in error && error.code === 'ENOSPC') || ('errcode' in error && error.errcode === SQLITE_FULL);
}

const SQLITE_FULL = 13;
