import type { ImageType } from './image-info.ts';

// What travels between a PC and a widget server elsewhere.

export interface WidgetPushPayload {
  state: object;
  /** Gift id → the address of its picture on TikTok. The server copies them itself. */
  iconUrls: Record<string, string>;
  /** Names this PC, also after a restart. */
  pc: string;
  /** A session of the room is open here, and no test. */
  hasSession: boolean;
}

export interface WidgetPushReply {
  /** The room's link. */
  widgetUrl: string;
  /** Widget pages that watch. */
  viewers: number;
  /** The keys of the pictures which the state names and the server lacks. */
  missing: string[];
  kinds: readonly PictureKind[];
}

/** Frames of cards with their plates, people, and the layers of a Solo pack. */
export const PICTURE_KINDS = ['frame', 'avatar', 'skin'] as const;
export type PictureKind = (typeof PICTURE_KINDS)[number];

/** The largest picture of each kind, in bytes. */
export const RELAY_PICTURE: Readonly<Record<PictureKind, number>> = {
  frame: 8 * 1024 * 1024,
  avatar: 300 * 1024,
  skin: 12 * 1024 * 1024,
};

/** A picture named by its content. Its key is `KIND/NAME`, and a state calls it `asset/KIND/NAME`. */
export interface PictureName {
  kind: PictureKind;
  /** `SHA256.EXTENSION` */
  name: string;
  sha256: string;
  extension: ImageType;
  /** Media type. */
  type: string;
}

/** A picture on its way: the very bytes that were checked. */
export interface WidgetPicture extends Pick<PictureName, 'kind' | 'name' | 'type'> {
  data: Uint8Array;
}

const KEY = `(${PICTURE_KINDS.join('|')})/(([0-9a-f]{64})\\.(png|gif|webp))`;
const ASSET_KEY = new RegExp(`^${KEY}$`);
const ASSET_REF = new RegExp(`"asset/(${KEY})(?:\\?[^"]*)?"`, 'g');

/** Null for anything but the key of a picture. */
export function readPictureKey(key: string): PictureName | null {
  const match = ASSET_KEY.exec(key) as [string, PictureKind, string, string, ImageType] | null;
  if (!match) return null;
  const [, kind, name, sha256, extension] = match;
  return { kind, name, sha256, extension, type: `image/${extension}` };
}

/** The keys of the pictures that the JSON text of a state names, in whichever field. */
export function namedPictures(stateText: string): Set<string> {
  return new Set(Array.from(stateText.matchAll(ASSET_REF), ([, key = '']) => key));
}

/** How long the upload of a picture may take: enough for a line of about 1 Mbit/s. */
export function pictureTimeoutMs({ data }: WidgetPicture): number {
  return Math.max(30_000, 15_000 + Math.ceil(data.length / 128));
}
