// LIVE Studio refuses links to this PC, so a server elsewhere shows the widgets. Times are milliseconds since the epoch.

/** The MC's choice of that server; an empty key keeps the saved one. Null: the company's, when the PC works with one. */
export type WidgetRelaySetting = { mode: 'cloud' } | { url: string; key: string } | null;

/** The choice as pages may know it. */
export type WidgetRelayView = { mode: 'cloud' } | { url: string; hasKey: boolean } | null;

/** What became of a room's last push. */
export type WidgetSync =
  /**
   * The server takes `pictures`, and among them the layers of Solo packs (`skins`). `refused`: why it doesn't take all
   * that the room shows.
   */
  | { ok: true; at: number; pictures: boolean; skins: boolean; refused?: string }
  /** `pending`: a change waits for the end of the pause. */
  | { ok: false; failedAt: number; message: string; pending?: true };

/** A room's connection to the cloud widget service. */
export interface CloudWidgetStatus {
  connected: boolean;
  widgetUrl: string | null;
  /** Widget pages that watch. */
  viewers: number;
  /** Null while connected. */
  error: string | null;
  /** When a state was last sent. */
  sentAt: number | null;
}

/** The Solo pack that the link for LIVE Studio shows: how many different files its layers have, and their size. */
export interface RelaySolo {
  id: string;
  version: number;
  files: number;
  bytes: number;
}
