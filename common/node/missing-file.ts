/** Whether the failure only says that there is no such file or folder. */
export function isMissing(error: unknown): boolean {
  return error instanceof Error && 'code' in error && (error.code === 'ENOENT' || error.code === 'ENOTDIR');
}

/** For `catch`: a file or folder that isn't there gives null, any other failure goes on. */
export function passOverMissing(error: unknown): null {
  if (isMissing(error)) return null;
  throw error;
}
