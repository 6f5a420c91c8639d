import { hash } from 'node:crypto';
import { createReadStream, existsSync, readdirSync, rmSync, statSync, utimesSync } from 'node:fs';
import { mkdir, stat } from 'node:fs/promises';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { dirname, join } from 'node:path';
import { buffer } from 'node:stream/consumers';
import { pipeline } from 'node:stream/promises';
import { Chain } from '../../common/chain.ts';
import { fail, HttpError } from '../../common/http-error.ts';
import { imageType } from '../../common/live/image-info.ts';
import { PICTURE_KINDS, type PictureKind, RELAY_PICTURE, readPictureKey } from '../../common/live/widget-push.ts';
import { replaceFile } from '../../common/node/replace-file.ts';
import { HEADERS, KEEP_FOR_GOOD, refuse } from '../../common/node/widgets/widget-files.ts';
import { quietly } from '../../common/quietly.ts';
import { readBody } from '../http.ts';

/** A picture arrives before the first state that names it, so one that isn't named stays for a while. */
const KEEP_MS = 10 * 60_000;

/** How many pictures a room may keep here. */
const CARD_SHELF = {
  kinds: ['frame', 'avatar'],
  /** For 24 cards with frame, plate and picture, and the faces of 24 Dancers. */
  places: 24 * 3 + 24,
  full: (places: number) =>
    `Máy chủ widget đã giữ ${places} ảnh cho phòng này; bớt khung hoặc ảnh trên các thẻ rồi thử lại.`,
} as const;
const SOLO_SHELF = {
  kinds: ['skin'],
  places: 80,
  full: (places: number) =>
    `Máy chủ widget đã giữ ${places} ảnh bộ hình Solo cho phòng này; ảnh của các bộ không còn dùng sẽ được dọn sau 10 phút, hãy thử lại sau.`,
} as const;

export interface RoomPicturesOptions {
  folder: string;
  /** Pictures that are neither taken nor served. */
  referenceHashes: ReadonlySet<string>;
  /** The keys of the pictures that a room's state names now. */
  usedBy(roomId: string): ReadonlySet<string>;
}

/** The pictures that the PCs send, a folder a room. Each is named by its content, so a file never changes. */
export class RoomPictures {
  readonly #options: RoomPicturesOptions;
  /** Nothing comes between counting a room's pictures and adding one. */
  readonly #writes = new Chain();
  /** By room, the pictures that a state has named since they were last sent: without one that names them they may go. */
  readonly #known = new Map<string, Set<string>>();

  constructor(options: RoomPicturesOptions) {
    this.#options = options;
  }

  /** Keeps the body of a request, if it is the picture that `key` says. */
  async put(roomId: string, key: string, request: IncomingMessage) {
    const { kind, name, sha256, extension } =
      readPictureKey(key) ?? fail(400, 'Tên ảnh không hợp lệ (frame|avatar|skin/<sha256>.png|gif|webp).');
    if (this.#options.referenceHashes.has(sha256)) fail(403, 'Ảnh tham khảo không được đưa lên máy chủ.');
    const bytes = await readPicture(request, RELAY_PICTURE[kind]);
    if (hash('sha256', bytes) !== sha256) fail(400, 'Nội dung ảnh không khớp mã băm trong tên.');
    if (imageType(bytes) !== extension) fail(415, `Ảnh không phải ${extension.toUpperCase()} như đuôi tệp.`);

    const path = this.#path(roomId, key);
    await this.#writes.run(async () => {
      this.#known.get(roomId)?.delete(key);
      if (existsSync(path)) return renew(path);
      this.#makeRoom(roomId, kind);
      await mkdir(dirname(path), { recursive: true });
      await replaceFile(path, bytes);
    });
    return { ok: true, kind, name, bytes: bytes.length };
  }

  /** Clears away what a room no longer uses, and answers the keys that a PC's state names in vain. */
  takeStock(roomId: string, named: ReadonlySet<string>): string[] {
    const used = this.#options.usedBy(roomId);
    // Of a PC that is kept back while another is on air: else it would send them again and again.
    for (const key of named) if (!used.has(key)) quietly(() => renew(this.#path(roomId, key)));
    const held = new Set(this.#sweep(roomId, PICTURE_KINDS));
    const known = [...(this.#known.get(roomId) ?? []), ...named];
    this.#known.set(roomId, new Set(known.filter((key) => held.has(key))));
    return [...named].filter((key) => !held.has(key));
  }

  async send(roomId: string, key: string, response: ServerResponse): Promise<void> {
    const picture = readPictureKey(key);
    if (!picture || this.#options.referenceHashes.has(picture.sha256)) return refuse(response, 404);
    const path = this.#path(roomId, key);
    const file = await stat(path).catch(() => null);
    if (!file?.isFile()) return refuse(response, 404);
    response.writeHead(200, {
      ...HEADERS,
      ...KEEP_FOR_GOOD,
      'Content-Type': picture.type,
      'Content-Length': file.size,
    });
    await pipeline(createReadStream(path), response);
  }

  #makeRoom(roomId: string, kind: PictureKind): void {
    const { kinds, places, full } = kind === 'skin' ? SOLO_SHELF : CARD_SHELF;
    const isFull = (keys: string[]) => keys.filter(readPictureKey).length >= places;
    if (isFull(this.#list(roomId, kinds)) && isFull(this.#sweep(roomId, kinds, this.#known.get(roomId)))) {
      fail(409, full(places));
    }
  }

  /** Removes what the room's state doesn't name, if it is `outdated` or old. Answers the keys that stay. */
  #sweep(roomId: string, kinds: readonly PictureKind[], outdated?: ReadonlySet<string>): string[] {
    const used = this.#options.usedBy(roomId);
    const removeIfOld = (key: string) => {
      const path = this.#path(roomId, key);
      const isOld = outdated?.has(key) || Date.now() - statSync(path).mtimeMs > KEEP_MS;
      if (isOld) rmSync(path);
      return isOld;
    };
    return this.#list(roomId, kinds).filter((key) => {
      if (used.has(key) || !(readPictureKey(key) || key.endsWith('.tmp'))) return true;
      return !quietly(() => removeIfOld(key));
    });
  }

  #list(roomId: string, kinds: readonly PictureKind[]): string[] {
    return kinds.flatMap((kind) => {
      const folder = this.#path(roomId, kind);
      const names = existsSync(folder) ? quietly(() => readdirSync(folder)) : null;
      return names?.map((name) => `${kind}/${name}`) ?? [];
    });
  }

  #path(roomId: string, key: string): string {
    return join(this.#options.folder, roomId, key);
  }
}

/** Lets a picture stay for another while. */
function renew(path: string): void {
  utimesSync(path, new Date(), new Date());
}

/** The rest of a refused picture is dropped so that the refusal gets through; four times the limit is cut off. */
async function readPicture(request: IncomingMessage, limit: number): Promise<Buffer> {
  let received = 0;
  request.on('data', (chunk: Buffer) => {
    received += chunk.length;
    if (received > 4 * limit) request.destroy();
  });
  try {
    return await buffer(readBody(request, limit, `Ảnh quá lớn (tối đa ${sizeText(limit)}).`));
  } catch (error) {
    throw error instanceof HttpError ? error : new HttpError(400, 'Tải ảnh lên bị gián đoạn.');
  }
}

function sizeText(bytes: number): string {
  return bytes >= 1024 * 1024 ? `${bytes / 1024 / 1024} MiB` : `${bytes / 1024} KiB`;
}
