import { isIPv4 } from 'node:net';
import type { WidgetRelayView } from '../../../../common/live/widget-server.ts';
import { isRecord } from '../../../../common/record-checks.ts';
import { INVALID_WIDGET_SERVER, WIDGET_SERVER_HINT } from '../../../../common/texts/long-texts.ts';
import { refuse } from '../../checks.ts';
import type { LiveConfigFile } from '../../config/config-file.ts';
import { type Protect, protectKey, readProtectedKey } from '../../config/protected-keys.ts';
import { THIS_PC } from '../../outside-addresses.ts';

/** A widget server of the user's own choice. */
export interface WidgetServer {
  url: string;
  key: string;
}

/** Which server elsewhere shows this PC's widgets, and what was learnt of it. All of it outlives a restart. */
export class WidgetServerChoice {
  readonly #config: LiveConfigFile;
  readonly #protect: Protect;

  constructor(config: LiveConfigFile, protect: Protect) {
    this.#config = config;
    this.#protect = protect;
  }

  /** Stores a `WidgetRelaySetting`, or refuses it. */
  choose(setting: unknown): void {
    this.#config.set('widgetRelay', setting === null ? undefined : this.#toStored(setting));
  }

  widgetRelay(): WidgetRelayView {
    if (this.widgetCloud()) return { mode: 'cloud' };
    const url = this.#ownUrl();
    return url === null ? null : { url, hasKey: this.#ownKey() !== null };
  }

  widgetCloud(): boolean {
    return this.#record('widgetRelay').mode === 'cloud';
  }

  /** Null unless a server of the user's own is chosen. Fails when its key can't be read any more. */
  widgetRelayTarget(): WidgetServer | null {
    const url = this.#ownUrl();
    if (url === null) return null;
    const key = this.#ownKey() ?? refuse('Không đọc được khóa đã lưu của máy chủ widget. Hãy nhập lại khóa.');
    return { url, key };
  }

  /** Names the server that pushes go to; empty: the company's. */
  origin(): string {
    return this.widgetCloud() ? 'cloud' : (this.#ownUrl() ?? '');
  }

  /** A room's link, as its server last told it. */
  widgetUrl(roomId: string): string | null {
    const url = this.#record('widgetUrls')[roomId];
    return typeof url === 'string' ? url : null;
  }

  keepWidgetUrl(roomId: string, url: string): void {
    this.#keep('widgetUrls', roomId, url);
  }

  forgetWidgetUrls(): void {
    this.#config.set('widgetUrls', undefined);
  }

  /** Whether a server took pictures when it last answered; undefined for one that never did. */
  takesPictures(origin: string): boolean | undefined {
    const takes = this.#record('widgetServers')[origin];
    return typeof takes === 'boolean' ? takes : undefined;
  }

  keepTakesPictures(origin: string, takes: boolean): void {
    if (takes !== this.takesPictures(origin)) this.#keep('widgetServers', origin, takes);
  }

  #toStored(setting: unknown): object {
    if (!isRecord(setting)) refuse('Cấu hình máy chủ widget không hợp lệ.');
    if (setting.mode === 'cloud') return { mode: 'cloud' };
    const url = readAddress(setting.url);
    const key = typeof setting.key === 'string' ? setting.key.trim() : '';
    if (!key && this.#ownKey() !== null) return { url, protectedKey: this.#record('widgetRelay').protectedKey };
    if (!/^\S{24,256}$/.test(key)) refuse('Khóa kết nối có ít nhất 24 ký tự, không có khoảng trắng.');
    return { url, protectedKey: protectKey(this.#protect, key) };
  }

  #ownUrl(): string | null {
    const { url } = this.#record('widgetRelay');
    return typeof url === 'string' ? url : null;
  }

  /** Null also for the key of another user or PC. */
  #ownKey(): string | null {
    return readProtectedKey(this.#protect, this.#record('widgetRelay').protectedKey);
  }

  #record(name: string): Record<string, unknown> {
    const stored = this.#config.get(name);
    return isRecord(stored) ? stored : {};
  }

  #keep(name: string, key: string, value: unknown): void {
    this.#config.set(name, { ...this.#record(name), [key]: value });
  }
}

/** The key travels with every push, so it goes unencrypted within the local network only. */
function readAddress(text: unknown): string {
  const url = (typeof text === 'string' && URL.parse(text.trim())) || refuse(INVALID_WIDGET_SERVER);
  const isSafe = url.protocol === 'https:' || (url.protocol === 'http:' && isNearby(url.hostname));
  if (!isSafe || url.username || url.password || url.search || url.hash) refuse(WIDGET_SERVER_HINT);
  return url.origin + url.pathname.replace(/\/+$/, '');
}

function isNearby(host: string): boolean {
  return THIS_PC.includes(host) || (isIPv4(host) && /^(10|192\.168|172\.(1[6-9]|2\d|3[01]))\./.test(host));
}
