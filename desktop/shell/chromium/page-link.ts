import { replyOf } from '../reply.ts';
import type { Value } from '../shell.ts';
import type { ByteServer } from './byte-server.ts';
import type { Session } from './devtools.ts';
import { type FromPage, putBytes, type ToPage, takeBytes } from './wire.ts';

/** The browser gives it to every frame; the first script of each takes it away again. */
const BINDING = '__shell';

type OnCall = (address: string, name: string, args: Value[]) => Promise<Value | undefined>;

/** The adapter's end of one page's bridge. */
export class PageLink {
  readonly #page: Session;
  readonly #bytes: ByteServer;
  readonly #onCall: OnCall;
  /** The script context of the top document. Nobody else is heard, or told anything. */
  #context: number | undefined;
  #address = '';

  constructor(page: Session, topFrame: string, bytes: ByteServer, onCall: OnCall) {
    this.#page = page;
    this.#bytes = bytes;
    this.#onCall = onCall;
    page.on('Runtime.executionContextCreated', ({ context }) => {
      if (context.auxData?.isDefault && context.auxData.frameId === topFrame) this.#context = context.id;
    });
    page.on('Page.frameNavigated', ({ frame }) => {
      if (frame.id === topFrame) this.#address = frame.url + (frame.urlFragment ?? '');
    });
    page.on('Page.navigatedWithinDocument', ({ frameId, url }) => {
      if (frameId === topFrame) this.#address = url;
    });
    page.on('Runtime.bindingCalled', ({ name, payload, executionContextId }) => {
      if (name === BINDING && executionContextId === this.#context) void this.#receive(JSON.parse(payload));
    });
  }

  /** Puts the bridge into every document that the page will have, before the page's own scripts. */
  async install(bridge: string): Promise<void> {
    const own = `{ send, bytes: ${JSON.stringify(this.#bytes.address)} }`;
    const source = `{
      const send = globalThis.${BINDING};
      delete globalThis.${BINDING};
      if (window === top) ((shell) => {${bridge}\n})(${own});
    }`;
    await Promise.all([
      this.#page.send('Runtime.enable'),
      this.#page.send('Runtime.addBinding', { name: BINDING }),
      this.#page.send('Page.addScriptToEvaluateOnNewDocument', { source }),
    ]);
  }

  push(event: string, value: Value): void {
    this.#send({ event, value }).catch(() => {}); // the page has gone
  }

  async #receive(message: FromPage): Promise<void> {
    const context = this.#context;
    const parts: Uint8Array[] = [];
    const reply = await replyOf(async () => {
      const value = await this.#answer(message);
      return value === undefined ? undefined : takeBytes(value, parts);
    });
    const bytes = parts.length > 0 ? this.#bytes.hold(parts) : undefined;
    // The page may have been loaded anew: the answer belongs to the document that asked.
    this.#send({ id: message.id, reply, bytes }, context).catch(() => bytes && this.#bytes.drop(bytes.key));
  }

  async #answer(message: FromPage): Promise<Value | undefined> {
    if (message.name === undefined) return this.#pathsOf(message.id);
    const parts = message.bytes ? this.#bytes.take(message.bytes) : [];
    return this.#onCall(
      this.#address,
      message.name,
      message.args.map((arg) => putBytes(arg, parts)),
    );
  }

  async #pathsOf(id: number): Promise<string[]> {
    const { result } = await this.#send({ filesOf: id });
    return filePaths(this.#page, result.objectId);
  }

  #send(message: ToPage, contextId = this.#context) {
    // As text, so that no key of the data is taken for code.
    const expression = `__toPage(${JSON.stringify(JSON.stringify(message))})`;
    return this.#page.send('Runtime.evaluate', { expression, contextId });
  }
}

/** The path of each file of an array in the page, "" for one that was made there. */
export async function filePaths(page: Session, arrayId: string | undefined): Promise<string[]> {
  if (!arrayId) return [];
  const { result } = await page.send('Runtime.getProperties', { objectId: arrayId, ownProperties: true });
  return Promise.all(
    result
      .filter(({ name }) => /^\d+$/.test(name))
      .map(async ({ value }) => {
        if (!value?.objectId) return '';
        const file = await page.send('DOM.getFileInfo', { objectId: value.objectId }).catch(() => undefined);
        return file?.path ?? '';
      }),
  );
}
