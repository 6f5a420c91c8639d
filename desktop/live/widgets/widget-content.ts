import type { EventEmitter } from 'node:events';
import type { LiveServiceEvents } from '../config/live-core.ts';

/** A picture on this PC, for widget pages. */
export interface StoredPicture {
  path: string;
  sha256: string;
}

export interface PackPicture extends StoredPicture {
  /** Media type. */
  type: string;
}

/** What the widget pages show, as the live service holds it. */
export interface WidgetContent extends PictureStores, Pick<EventEmitter<LiveServiceEvents>, 'on' | 'off'> {
  readonly widgets: { overlayState(roomId: string): object };
  readonly icons: { iconFile(giftId: string): string | null };
}

export interface PictureStores {
  readonly avatars: { avatarInfo(kind: string, ref: string): StoredPicture | null };
  /** The files of the installed picture packs. */
  readonly skins: { file(pack: string, name: string): PackPicture | null };
}

/** The picture that a widget state calls `skin/PACK/FILE` or `avatar/KIND/REF`. */
export function findPicture(stores: PictureStores, store: string, folder = '', name = ''): PackPicture | null {
  if (store === 'skin') return stores.skins.file(folder, name);
  const picture = store === 'avatar' ? stores.avatars.avatarInfo(folder, name) : null;
  return picture && { ...picture, type: 'image/png' };
}
