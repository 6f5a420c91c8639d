import { createHash } from 'node:crypto';
import { readFileSync, statSync } from 'node:fs';
import { readFile, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { imageType } from '../../../common/live/image-info.ts';
import { replaceFile } from '../../../common/node/replace-file.ts';
import { isRecord } from '../../../common/record-checks.ts';
import { isLedgerId, isText, refuse } from '../checks.ts';

/** Pictures of Dancers, uploaded ones, and those of guests of the live. */
export const AVATAR_KINDS = ['d', 'u', 'i'] as const;
type AvatarKind = (typeof AVATAR_KINDS)[number];

const AVATAR_REF: Readonly<Record<AvatarKind, RegExp>> = {
  d: /^[0-9a-f]{16}$/,
  u: /^[0-9a-f]{64}$/,
  i: /^[0-9a-f]{16}$/,
};

const PNG_ADDRESS = /^data:image\/png;base64,([A-Za-z0-9+/]+={0,2})$/;
const MAX_DANCER_BYTES = 100 * 1024;
const MAX_UPLOAD_BYTES = 300 * 1024;

/** The pictures of people that widgets show: one PNG file each, in a folder a kind. */
export class Avatars {
  readonly #folder: string;
  readonly #hashes = new Map<string, { modified: number; size: number; sha256: string }>();
  /** The lists of Dancers' pictures, one after the other, so that the latest holds. */
  #stored: Promise<unknown> = Promise.resolve();

  constructor(folder: string) {
    this.#folder = folder;
  }

  /** The file of a picture and its hash; null when there is no such picture. */
  avatarInfo(kind: string, ref: string): { path: string; sha256: string } | null {
    if (!isKind(kind) || !AVATAR_REF[kind].test(ref)) return null;
    const path = this.#path(kind, ref);
    try {
      const stat = statSync(path, { throwIfNoEntry: false });
      if (!stat?.isFile()) return null;
      const { mtimeMs: modified, size } = stat;
      let known = this.#hashes.get(path);
      if (known?.modified !== modified || known.size !== size) {
        known = { modified, size, sha256: sha256(readFileSync(path)) };
        this.#hashes.set(path, known);
      }
      return { path, sha256: known.sha256 };
    } catch {
      return null;
    }
  }

  /** Its address for widget pages, which changes with the picture. */
  avatarUrl(kind: AvatarKind, ref: string): string | null {
    const info = this.avatarInfo(kind, ref);
    return info && `avatar/${kind}/${ref}?v=${info.sha256.slice(0, 12)}`;
  }

  /** A Dancer's picture from the room's own board. */
  ownAvatar(dancerId: string): string | null {
    return this.avatarUrl('d', fileKey(dancerId));
  }

  idolAvatar(memberId: string): string | null {
    return this.avatarUrl('i', idolKey(memberId));
  }

  /**
   * Keeps the Dancers' pictures as the window sends them: PNG pictures as data addresses, null for none. A fault refuses
   * the whole list. Answers how many changed; `onChange` hears of it also when others couldn't be written.
   */
  async setDancerAvatars(list: unknown, onChange: () => void): Promise<number> {
    const pictures = readPictures(list);
    const storing = this.#stored.then(() =>
      Promise.allSettled(pictures.map(({ id, png }) => this.#keep('d', fileKey(id), png))),
    );
    this.#stored = storing;
    const results = await storing;
    const changed = results.filter((result) => result.status === 'fulfilled' && result.value).length;
    const failed = results.filter(({ status }) => status === 'rejected').length;
    if (changed > 0) onChange();
    if (failed > 0) refuse(`Chưa lưu được ${failed} ảnh Dancer (tệp đang bị chiếm), thử lại sau.`);
    return changed;
  }

  /** Keeps a picture that the MC chose, and answers the name to call it by. */
  async saveUploadedAvatar(png: Uint8Array): Promise<string> {
    if (!isSmallPng(png)) refuse('Ảnh tải lên phải là PNG tối đa 300 KiB.');
    const ref = sha256(png);
    if (!this.avatarInfo('u', ref)) await replaceFile(this.#path('u', ref), png);
    return ref;
  }

  /** Answers whether this changed anything: a picture that is too large isn't kept. */
  async saveIdolAvatar(memberId: string, png: Uint8Array): Promise<boolean> {
    return isSmallPng(png) && this.#keep('i', idolKey(memberId), png);
  }

  /** Whether this changed anything. */
  async #keep(kind: AvatarKind, ref: string, png: Uint8Array | null): Promise<boolean> {
    const path = this.#path(kind, ref);
    const stored = await readFile(path).catch((error: NodeJS.ErrnoException) => {
      if (error.code === 'ENOENT') return null;
      throw error;
    });
    if (png === null ? stored === null : stored?.equals(png)) return false;
    await (png ? replaceFile(path, png) : rm(path));
    // A picture of the same size may be written within one tick of the file system's clock.
    this.#hashes.delete(path);
    return true;
  }

  #path(kind: AvatarKind, ref: string): string {
    return join(this.#folder, kind, `${ref}.png`);
  }
}

function isKind(kind: string): kind is AvatarKind {
  return AVATAR_KINDS.some((known) => known === kind);
}

function readPictures(list: unknown): { id: string; png: Buffer | null }[] {
  const refusal = 'Danh sách ảnh Dancer không hợp lệ.';
  if (!Array.isArray(list) || list.length > 200) refuse(refusal);
  return list.map((entry: unknown) => {
    const { id, avatar } = isRecord(entry) ? entry : {};
    if (!isLedgerId(id)) refuse(refusal);
    return { id, png: avatar === null || avatar === undefined ? null : readPng(avatar) };
  });
}

function readPng(address: unknown): Buffer {
  const base64 = isText(address, 140_000) ? PNG_ADDRESS.exec(address)?.[1] : undefined;
  const png = Buffer.from(base64 ?? '', 'base64');
  return png.length <= MAX_DANCER_BYTES && isPng(png) ? png : refuse('Ảnh Dancer phải là PNG tối đa 100 KiB.');
}

function isSmallPng(bytes: Uint8Array): boolean {
  return bytes.length <= MAX_UPLOAD_BYTES && isPng(bytes);
}

function isPng(bytes: Uint8Array): boolean {
  return bytes.length > 8 && imageType(bytes) === 'png';
}

function idolKey(memberId: string): string {
  return fileKey(`idol:${memberId}`);
}

/** Ids may hold any character; names of files may not. */
function fileKey(id: string): string {
  return createHash('sha1').update(id).digest('hex').slice(0, 16);
}

function sha256(bytes: Uint8Array): string {
  return createHash('sha256').update(bytes).digest('hex');
}
