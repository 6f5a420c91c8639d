/*
 * Carries calls from the page to the adapter and brings back replies, events and requests for
 * files. Outgoing messages are JSON text given to shell.send; incoming ones enter through the
 * global __toPage. Calls and path requests draw ids from one counter, and each waits in a map
 * until the reply with its id arrives. Byte arrays travel apart, over HTTP, and the message names
 * only their key and lengths.
 */
import { Listeners } from '../listeners.ts';
import type { PagePort, Reply, Value } from '../shell.ts';
import { type Attachment, type FromPage, putBytes, splitParts, type ToPage, takeBytes } from './wire.ts';

/** Given by the adapter to the bridge script alone: the way out of the page, and the address of the byte server. */
declare const shell: { send(text: string): void; bytes: string };

const waiting = new Map<number, (reply: Reply) => void>();
const files = new Map<number, readonly File[]>();
const listeners = new Listeners<string, Value>();
let lastId = 0;

async function upload(parts: Uint8Array[]): Promise<Attachment> {
  const key = crypto.randomUUID();
  const body = new Blob(parts.map((part) => part.slice()));
  await fetch(`${shell.bytes}/${key}`, { method: 'POST', body });
  // Parts of 3 and 5 bytes go up as one body of 8; the lengths [3, 5] tell where to split it.
  return { key, lengths: parts.map((part) => part.length) };
}

async function download({ key, lengths }: Attachment): Promise<Uint8Array[]> {
  const response = await fetch(`${shell.bytes}/${key}`);
  return splitParts(new Uint8Array(await response.arrayBuffer()), lengths);
}

async function withBytes(reply: Reply, bytes: Attachment): Promise<Reply> {
  if (!reply.ok || reply.value === undefined) return reply;
  return { ok: true, value: putBytes(reply.value, await download(bytes)) };
}

function send(message: FromPage): Promise<Reply> {
  return new Promise((resolve) => {
    waiting.set(message.id, resolve);
    shell.send(JSON.stringify(message));
  });
}

function receive(text: string): readonly File[] | undefined {
  const message: ToPage = JSON.parse(text);
  // The return value matters here: whoever evaluates the call can reach the File objects
  // themselves, which JSON could not carry.
  if ('filesOf' in message) return files.get(message.filesOf);
  if ('event' in message) {
    listeners.emit(message.event, message.value);
    return;
  }
  const resolve = waiting.get(message.id);
  waiting.delete(message.id);
  if (!message.bytes) resolve?.(message.reply);
  else {
    withBytes(message.reply, message.bytes).then(resolve, (error) => resolve?.({ ok: false, error: String(error) }));
  }
  return;
}
Object.defineProperty(globalThis, '__toPage', { value: receive });

export const port: PagePort = {
  async call(name, args) {
    const parts: Uint8Array[] = [];
    // Trailing undefined arguments are dropped: (1, undefined, 3, undefined) keeps the first
    // three, and a list of nothing but undefined becomes empty.
    const given = args.slice(0, args.findLastIndex((arg) => arg !== undefined) + 1);
    const plain = given.map((arg) => takeBytes(arg, parts));
    // An upload delays the send, so a later call may overtake this one; replies are matched by id,
    // not by order.
    return send({ id: ++lastId, name, args: plain, bytes: parts.length > 0 ? await upload(parts) : undefined });
  },
  on: (event, listener) => listeners.on(event, listener),
  async pathsOf(chosen) {
    const id = ++lastId;
    // Stored before the request goes out, because the adapter asks for the files by this id before
    // it replies.
    files.set(id, chosen);
    const reply = await send({ id });
    files.delete(id);
    return reply.ok && Array.isArray(reply.value) ? reply.value.map(String) : [];
  },
};

/** Gives the page the bridge's objects under their names. */
export function expose(globals: Record<string, object>): void {
  for (const [name, value] of Object.entries(globals)) Object.defineProperty(globalThis, name, { value });
}
