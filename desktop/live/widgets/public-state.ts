import { statSync } from 'node:fs';
import type { OverlayState } from '../../../common/live/overlay-state.ts';
import type { Avatars } from '../pictures/avatars.ts';

/** A picture that a widget server elsewhere must have before a state may name it. */
export interface PictureUpload {
  /** What the state calls it, without `asset/`. */
  key: string;
  path: string;
  bytes: number;
  sha256: string;
}

const MAX_AVATAR_BYTES = 300 * 1024;

/**
 * The widget state as it may leave this PC: its pictures are named by their content and listed, so that they can be sent
 * first. Pictures on the reference list are left out, and all of them when there is no such list.
 */
export function publicOverlayState(
  state: OverlayState,
  avatars: Pick<Avatars, 'avatarInfo'>,
  referenceHashes: ReadonlySet<string>,
): { state: OverlayState; assets: PictureUpload[] } {
  const assets = new Map<string, PictureUpload>();
  const relay = (url: string): string | null => {
    const [, kind = '', ref = ''] = /^avatar\/([a-z])\/([0-9a-f]+)/.exec(url) ?? [];
    const info = avatars.avatarInfo(kind, ref);
    if (!info || referenceHashes.size === 0 || referenceHashes.has(info.sha256)) return null;
    const bytes = statSync(info.path, { throwIfNoEntry: false })?.size ?? Number.POSITIVE_INFINITY;
    if (bytes > MAX_AVATAR_BYTES) return null;
    const key = `avatar/${info.sha256}.png`;
    assets.set(key, { key, ...info, bytes });
    return `asset/${key}`;
  };
  return { state: withPictures(state, relay), assets: [...assets.values()] };
}

/** A public state that names only the pictures which its server has. */
export function onlyPictures(state: OverlayState, sent: ReadonlySet<string>): OverlayState {
  return withPictures(state, (url) => (sent.has(url.replace('asset/', '')) ? url : null));
}

function withPictures(state: OverlayState, replace: (url: string) => string | null): OverlayState {
  const dancers = state.dancers.map(({ avatar: url, ...dancer }) => {
    const avatar = url === undefined ? null : replace(url);
    return avatar ? { ...dancer, avatar } : dancer;
  });
  return { ...state, dancers };
}
