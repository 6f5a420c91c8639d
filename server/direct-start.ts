// Starts the company server from its environment alone, as a container does.
import { errorMessage } from '../common/error-message.ts';
import { startServer } from './start-server.ts';
import { stopOnSignal } from './stop-on-signal.ts';

const { HOST, PORT, DATA_DIR, KESTRUNE_TOKEN = '', TOLVRIN_ADMIN_TOKEN } = process.env;

try {
  // With || a variable that is set but empty takes its default too: an empty PORT gives 4317, not
  // 0.
  const server = await startServer({
    host: HOST || '127.0.0.1',
    port: Number(PORT || 4317),
    dataDir: DATA_DIR || 'kestrune-data',
    token: KESTRUNE_TOKEN,
    adminToken: TOLVRIN_ADMIN_TOKEN,
  });
  stopOnSignal(server);
  console.log(`Kestrune Studio API listening at ${server.url}`);
} catch (error) {
  console.error(errorMessage(error));
  // Sets the code without ending the process by force, so the message can still be written out.
  process.exitCode = 1;
}
