import type { Call } from './http.ts';

/** Passes the widgets of the PCs on to the pages that show them. */
export interface WidgetRelay {
  /** Answers a request of the relay. False: the request is not for it, and its answer is untouched. */
  handle(call: Call, token: string): Promise<boolean>;
  /** Ends every stream to a widget page. */
  close(): void;
}

export interface WidgetRelayOptions {
  dataDir: string;
  /** The address that widget links begin with, where the server is reached from outside. */
  publicUrl: string | undefined;
}

export async function createWidgetRelay(_options: WidgetRelayOptions): Promise<WidgetRelay> {
  return { handle: async () => false, close() {} };
}
