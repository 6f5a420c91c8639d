import { createHash } from 'node:crypto';
import { realpathSync } from 'node:fs';
import { connect, createServer } from 'node:net';

/** A socket without a file, so that nothing stays behind when the app is killed. */
function socketOf(profileDir: string): string {
  const id = createHash('sha256').update(realpathSync(profileDir)).digest('hex');
  return process.platform === 'win32' ? `\\\\.\\pipe\\app-${id}` : `\0app-${id}`;
}

/**
 * Answers whether this process is the only one of its profile. If not, the one that runs has been told; if so, it is
 * told of every later launch.
 */
export function claimProfile(profileDir: string, onOtherLaunch: () => void): Promise<boolean> {
  const socket = socketOf(profileDir);
  return new Promise((resolve, reject) => {
    const server = createServer((other) => {
      other.end();
      onOtherLaunch();
    });
    server.on('error', (error: NodeJS.ErrnoException) => {
      if (error.code !== 'EADDRINUSE') return reject(error);
      // Connecting is the whole message.
      const other = connect(socket, () => other.end());
      other.on('close', () => resolve(false));
      // It has ended since.
      other.on('error', () => resolve(claimProfile(profileDir, onOtherLaunch)));
    });
    server.listen(socket, () => resolve(true));
    server.unref();
  });
}
