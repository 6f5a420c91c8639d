import { errorMessage } from '../common/error-message.ts';
import type { RunningServer } from './start-server.ts';

/**
 * Ends the process once the server has closed, when it is asked to stop: Ctrl+C, a container's stop, a closed console.
 * A second Ctrl+C ends it at once.
 */
export function stopOnSignal(server: RunningServer, announce: () => void = () => undefined): void {
  let stopping = false;
  const stop = async () => {
    if (stopping) return;
    stopping = true;
    announce();
    try {
      await server.close();
      process.exit(0);
    } catch (error) {
      console.error(errorMessage(error));
      process.exit(1);
    }
  };
  process.once('SIGINT', stop);
  // These two come twice when they are sent to a whole group: once more from the process that started this one.
  process.on('SIGTERM', stop);
  process.on('SIGHUP', stop);
}
