import { once } from 'node:events';
import { createServer, type RequestListener, type Server } from 'node:http';
import type { AddressInfo, Socket } from 'node:net';
import { errorMessage } from '../common/error-message.ts';

/** How long a stopping server lets a request go on. Its container is killed after 130 s. */
const LAST_REQUESTS_MS = 100_000;

export interface Listener {
  readonly server: Server;
  /** The server's address, with the port it got. */
  readonly url: string;
  /** Takes no more connections and ends when the open requests have; those that take too long are cut. */
  stop(): Promise<void>;
}

export async function listen(handler: RequestListener, host: string, port: number): Promise<Listener> {
  const server = createServer(
    {
      maxHeaderSize: 16_384,
      requestTimeout: 120_000,
      headersTimeout: 15_000,
      keepAliveTimeout: 5000,
      // Node looks whether a time limit has passed only every 30 s unless told otherwise.
      connectionsCheckingInterval: 1000,
    },
    handler,
  );
  server.maxRequestsPerSocket = 100;
  const openRequests = countRequests(server);

  server.listen(port, host);
  await once(server, 'listening');
  // From now on it is a connection that could not be taken, as when too many files are open.
  server.on('error', (error) => console.error(`Kestrune server error: ${errorMessage(error)}`));

  const { port: boundPort } = server.address() as AddressInfo;
  return {
    server,
    url: `http://${host.includes(':') ? `[${host}]` : host}:${boundPort}`,
    async stop() {
      const closed = new Promise<void>((resolve, reject) => {
        server.close((error) => (error ? reject(error) : resolve()));
      });
      // Node would wait for ever for a connection that was opened and never used.
      for (const [socket, requests] of openRequests) if (requests === 0) socket.destroy();
      const cut = setTimeout(() => server.closeAllConnections(), LAST_REQUESTS_MS);
      await closed.finally(() => clearTimeout(cut));
    },
  };
}

/** The open connections and how many requests each is carrying. Once the server stops, none outlives its last request. */
function countRequests(server: Server): ReadonlyMap<Socket, number> {
  const requests = new Map<Socket, number>();
  server.on('connection', (socket: Socket) => {
    requests.set(socket, 0);
    socket.once('close', () => requests.delete(socket));
  });
  server.on('request', ({ socket }, response) => {
    requests.set(socket, (requests.get(socket) ?? 0) + 1);
    response.once('close', () => {
      const left = (requests.get(socket) ?? 1) - 1;
      if (requests.has(socket)) requests.set(socket, left);
      if (left === 0 && !server.listening) socket.destroySoon();
    });
  });
  return requests;
}
