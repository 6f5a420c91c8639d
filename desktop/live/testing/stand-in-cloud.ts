import { once } from 'node:events';
import { createServer, type IncomingMessage } from 'node:http';
import type { AddressInfo } from 'node:net';
import { text } from 'node:stream/consumers';
import { WebSocketServer } from 'ws';

/** A cloud widget service on this machine, which notes what it is told and behaves as a test says. */
export async function startCloud(t: { after(end: () => void): void }) {
  const note = ({ method, url, headers }: IncomingMessage) =>
    cloud.requests.push(`${method} ${url} ${headers.authorization} ${headers['x-lease-nonce']}`);

  const server = createServer(async (request, response) => {
    note(request);
    cloud.bodies.push(await text(request));
    const isRotation = request.url === '/v1/widget/rotate';
    if (isRotation && !cloud.answer) cloud.link += 'new/';
    const { status, body } = cloud.answer ?? {
      status: 200,
      body: isRotation ? { widgetUrl: cloud.link } : { ok: true },
    };
    response.writeHead(status).end(JSON.stringify(body));
  });
  const sockets = new WebSocketServer({ server }).on('connection', (socket, request) => {
    note(request);
    socket.on('message', (frame) => cloud.heard.push(JSON.parse(frame.toString())));
    socket.on('close', (code, reason) => cloud.closes.push(`${code} ${reason}`));
    if (!cloud.isSilent) socket.send(JSON.stringify({ t: 'ready', widgetUrl: cloud.link, have: cloud.have }));
  });
  await once(server.listen(0, '127.0.0.1'), 'listening');
  t.after(() => {
    for (const socket of sockets.clients) socket.terminate();
    server.close().closeAllConnections();
  });

  const cloud = {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    link: 'https://cloud.example/w/room/',
    have: [] as string[],
    /** It accepts sockets and never says that it is ready. */
    isSilent: false,
    /** Given to every request in place of the usual one. */
    answer: null as { status: number; body: object } | null,
    requests: [] as string[],
    bodies: [] as string[],
    heard: [] as unknown[],
    closes: [] as string[],
    open: () => sockets.clients.size,
    tell(message: string) {
      for (const socket of sockets.clients) socket.send(message);
    },
    /** It hangs: what is sent to it stays on its way. */
    stopReading() {
      for (const socket of sockets.clients) socket.pause();
    },
    closeSockets(code: number) {
      for (const socket of sockets.clients) socket.close(code);
    },
  };
  return cloud;
}
