/*
 * Takes single pictures into one frame pack, shows beforehand what is known of them, and removes
 * frames again. A request to add reads what the pack holds and the hashes of the loaded packs,
 * then hands both to an `Upload`, which works on its own copy of the content. That stores the
 * pictures of each accepted item, appends to the log and writes the manifest last, so a failure on
 * the way leaves the old manifest in force. Items that can't be used are reported as skipped and
 * don't stop the others.
 */
import { join } from 'node:path';
import { atOnce } from '../../../common/at-once.ts';
import type { Consent, FrameUploadResult, PictureInfo, SkippedPicture } from '../../../common/live/packs/actions.ts';
import { MIB, plateTextBox, type UploadLimits } from '../../../common/live/packs/limits.ts';
import { PLATE_SIDES, type PlateSide, type Plates, type SkinPlate } from '../../../common/live/packs/manifest.ts';
import { OPEN_HOLE_TAG, UPLOAD_NAME, UPLOAD_PACK, validKey } from '../../../common/live/packs/names.ts';
import type { SkinPackSummary } from '../../../common/live/packs/views.ts';
import { replaceFile } from '../../../common/node/replace-file.ts';
import { isRecord } from '../../../common/record-checks.ts';
import { refuse } from '../checks.ts';
import type { InstalledPacks } from './installed-packs.ts';
import { avatarIn, type Item, isItem, labelOf } from './items.ts';
import { MANIFEST } from './manifest.ts';
import { plainFileSize } from './pack-import.ts';
import { appendLog, consentRefusal } from './pack-log.ts';
import { megabytes, type Picture, type ReadPicture, readImage } from './picture-files.ts';
import {
  deleteFiles,
  freeFrameId,
  nextManifest,
  sweepUploads,
  type UploadContent,
  writeManifest,
} from './upload-pack.ts';

const UPLOAD_LOOK = { color: '#ffffff', nameBox: { bg: 'rgba(10,14,30,.6)', border: '#ffffff' } };
/**
 * The field of an item that gives the path of each side's plate.
 */
const PLATE_FIELD = { h: 'plateH', v: 'plateV' };
/**
 * Put after the frame's id: the `h` plate of `k-thu` is proposed as `k-thu-ngang.png`.
 */
const PLATE_SUFFIX = { h: '-ngang', v: '-doc' };

type Usable = Extract<ReadPicture, { info: Picture }>;

/**
 * The frames that the MC brings as single pictures. Their pack changes in place: new pictures are written before the
 * manifest that names them, old ones deleted after it. Only one change may run at a time.
 */
export class UploadedFrames {
  readonly #packs: InstalledPacks;
  readonly #limits: UploadLimits;

  constructor(packs: InstalledPacks, limits: UploadLimits) {
    this.#packs = packs;
    this.#limits = limits;
  }

  read(path: string): Promise<ReadPicture> {
    const { frameBytes, plateBytes, minSide, maxSide } = this.#limits;
    // Whether the picture will be a frame or a plate isn't known here, so the larger limit holds.
    // The limit of its role is checked in `#frameRefusal` and `#plateRefusal`.
    return readImage(path, { most: Math.max(frameBytes, plateBytes), minSide, maxSide }, this.#packs.referenceHashes);
  }

  async inspect(paths: readonly string[]): Promise<PictureInfo[]> {
    if (paths.length > this.#limits.batch) refuse(`Chọn tối đa ${this.#limits.batch} ảnh mỗi lần.`);
    // Gathered once for the batch and not added to, so two equal pictures chosen together aren't
    // shown as duplicates of each other; `add` finds those.
    const owners = this.#installedHashes();
    return atOnce(4, paths, async (path) => {
      const { info } = await this.read(path);
      return { ...info, duplicateOf: owners.get(info.sha256 ?? '') ?? null };
    });
  }

  async add(items: unknown, consent: Consent): Promise<FrameUploadResult> {
    if (!Array.isArray(items)) refuse('Danh sách khung không hợp lệ.');
    const limits = this.#limits;
    // Plates count as files too: 10 frames with two plates each make 30. The items are still
    // unchecked at this point, which is why `platePaths` takes anything.
    if (items.length + items.flatMap(platePaths).length > limits.batch) {
      refuse(`Mỗi lần nhập tối đa ${limits.batch} tệp (khung và tấm chữ).`);
    }
    const packs = this.#packs;
    // Comes before any write, because it refuses when the pack is there but can't be read.
    const content = await this.#content();
    const upload = new Upload(content, {
      limits,
      consent,
      owners: this.#installedHashes(),
      read: (path) => this.read(path),
    });
    try {
      if (packs.load(UPLOAD_PACK)) {
        const folder = packs.folders.folder(UPLOAD_PACK);
        // Must run before the upload writes: the sweep keeps what `content` lists, and the new
        // files aren't listed there.
        await sweepUploads(folder, content);
        await upload.into(folder, items);
      } else await packs.folders.build(UPLOAD_PACK, (folder) => upload.into(folder, items));
    } finally {
      // Must precede the load below, whose summary has to describe the pack after the change.
      packs.forget(UPLOAD_PACK);
    }
    return { added: upload.added, skipped: upload.skipped, summary: packs.load(UPLOAD_PACK)?.summary ?? null };
  }

  /**
   * Takes `pack/id` as well as the bare id. False means that there is no such frame, and nothing
   * was changed.
   */
  async remove(ref: string): Promise<SkinPackSummary | false> {
    const id = ref.startsWith(`${UPLOAD_PACK}/`) ? ref.slice(UPLOAD_PACK.length + 1) : ref;
    if (!validKey(id)) refuse('Mã khung không hợp lệ.');
    const manifest = this.#packs.load(UPLOAD_PACK)?.manifest;
    if (manifest?.kind !== 'frame' || !manifest.frames.some((frame) => frame.id === id)) return false;

    const frames = manifest.frames.filter((frame) => frame.id !== id);
    // Equal plates share one file, so a file may go only when no remaining frame names it. If two
    // frames use `k-thu-ngang.png`, removing one of them keeps it.
    const used = new Set(frames.flatMap(({ file, plate }) => [file, plate?.h?.file, plate?.v?.file]));
    const sha256 = Object.fromEntries(Object.entries(manifest.sha256).filter(([name]) => used.has(name)));
    const folder = this.#packs.folders.folder(UPLOAD_PACK);
    // Were the files deleted first, a failure here would leave a manifest that names missing
    // files.
    await writeManifest(folder, nextManifest({ version: manifest.version, sha256, frames }));
    this.#packs.forget(UPLOAD_PACK);
    const unused = Object.keys(manifest.sha256).filter((name) => !used.has(name));
    await deleteFiles(folder, unused);
    return this.#packs.summary(UPLOAD_PACK);
  }

  /** What the pack holds now. Without a manifest it begins anew. */
  async #content(): Promise<UploadContent> {
    const entry = this.#packs.load(UPLOAD_PACK);
    if (entry?.manifest?.kind === 'frame') return entry.manifest;
    // Version 0 becomes 1 in `nextManifest`. A manifest that exists but didn't load as a frame
    // pack is refused below instead, since beginning anew would overwrite it.
    if (!entry || (await plainFileSize(join(this.#packs.folders.folder(UPLOAD_PACK), MANIFEST))) === null) {
      return { version: 0, sha256: {}, frames: [] };
    }
    const reason = entry.summary.error ?? 'không phải bộ khung.';
    return refuse(`Bộ ${UPLOAD_NAME} đang lỗi: ${reason} Xóa bộ này trong Quản lý bộ hình rồi nhập lại.`);
  }

  /** By hash, the name of the first pack that holds those bytes; the upload pack comes first. */
  #installedHashes(): Map<string, string> {
    const owners = new Map<string, string>();
    for (const entry of [this.#packs.load(UPLOAD_PACK), ...this.#packs.all()]) {
      if (!entry?.manifest) continue;
      const { name, sha256 } = entry.manifest;
      // The first owner stays, so it does no harm if `all()` brings the upload pack a second time.
      for (const hash of Object.values(sha256)) if (!owners.has(hash)) owners.set(hash, name);
    }
    return owners;
  }
}

/**
 * `owners` is written to as well as read: `#store` enters each new file, which makes a repeated
 * frame picture within one request a duplicate.
 */
interface UploadTerms {
  limits: UploadLimits;
  consent: Consent;
  /** By hash, the name of the pack that holds those bytes. */
  owners: Map<string, string>;
  read(path: string): Promise<ReadPicture>;
}

/** One request's frames on their way into the pack. Nothing of a type, a size or a hash is taken from the window. */
class Upload {
  readonly added: string[] = [];
  readonly skipped: SkippedPicture[] = [];
  readonly #content: UploadContent;
  readonly #terms: UploadTerms;
  /** The pack's files by their hashes. */
  readonly #files: Map<string, string>;
  /**
   * Only files that this request itself wrote. The list goes into the log and is also what a
   * failure deletes, so a reused file must never get in.
   */
  readonly #written: { file: string; sha256: string; original: string; reference: boolean }[] = [];

  constructor({ version, sha256, frames }: UploadContent, terms: UploadTerms) {
    // Copies, so that a failed request doesn't alter the loaded manifest.
    this.#content = { version, sha256: { ...sha256 }, frames: [...frames] };
    this.#files = new Map(Object.entries(sha256).map(([name, hash]) => [hash, name]));
    this.#terms = terms;
  }

  /** False when every frame was skipped. After a failure nothing of the request is left in the folder. */
  async into(folder: string, items: readonly unknown[]): Promise<boolean> {
    let undoLog: (() => Promise<void>) | undefined;
    try {
      for (const item of items) {
        // One after another, since the free ids, the duplicates and the room left depend on the
        // frames accepted before.
        if (isItem(item)) await this.#addFrame(folder, item);
        else this.#skip(labelOf(item), 'Mục nhập không hợp lệ.');
      }
      // Nothing needs deleting here: `#addFrame` stores files only after its last reason to skip.
      if (this.added.length === 0) return false;
      // Built and checked before the log is touched, so an invalid manifest leaves no entry there.
      const manifest = nextManifest(this.#content);
      undoLog = await appendLog(folder, 'uploads', this.#terms.consent, this.#written);
      await writeManifest(folder, manifest);
      return true;
    } catch (error) {
      // A failing undo is swallowed so that the first error is the one thrown.
      await undoLog?.().catch(() => {});
      const files = this.#written.map(({ file }) => file);
      await deleteFiles(folder, files);
      throw error;
    }
  }

  async #addFrame(folder: string, item: Item): Promise<void> {
    const picture = await this.#terms.read(item.path);
    const name = picture.info.name || labelOf(item);
    if (!picture.data) return this.#skip(name, picture.info.error);
    const refusal = this.#frameRefusal(picture.info);
    if (refusal) return this.#skip(name, refusal);
    const { width, height, type } = picture.info;
    // Without a proposal the avatar sits in the middle, with 0.6 of the shorter side: 400 × 500
    // gives [200, 250, 240].
    const proposed = item.avatar ?? [width / 2, height / 2, 0.6 * Math.min(width, height)];
    const avatar = avatarIn(picture.info, proposed, Math.round);
    if (!avatar) return this.#skip(name, 'Vị trí avatar không hợp lệ.');

    // Read only once the frame itself is accepted, so a skipped frame brings no reports about its
    // plates.
    const plates = await this.#readPlates(item, name);
    const plateFile = (id: string, side: PlateSide, { info }: Usable) => `${id}${PLATE_SUFFIX[side]}.${info.type}`;
    const { frames, sha256 } = this.#content;
    // The file names must be free too, as a shared plate can outlive the frame it was named after.
    // If `k-thu` is gone but `k-thu-ngang.png` is still used, a new frame with such a plate
    // becomes `k-thu-2` instead of overwriting it.
    const id = freeFrameId(typeof item.name === 'string' && item.name.trim() ? item.name : name, (id) => {
      const files = [`${id}.${type}`, ...plates.map(([side, plate]) => plateFile(id, side, plate))];
      return !frames.some((frame) => frame.id === id) && !files.some((file) => Object.hasOwn(sha256, file));
    });

    const file = await this.#store(folder, `${id}.${type}`, picture);
    const plate: Plates<SkinPlate> = {};
    for (const [side, read] of plates) {
      const size = [read.info.width, read.info.height] as const;
      // The answer may differ from the proposed name: with the same picture on both sides, the
      // second plate points to the first one's file.
      const stored = await this.#store(folder, plateFile(id, side, read), read);
      plate[side] = { file: stored, size, text: plateTextBox(side, size) };
    }
    // Goes into the content that the next manifest is made of. Anything but an exact `true` in
    // `hole` adds the open-hole tag.
    frames.push({
      id,
      file,
      size: [width, height],
      avatar,
      ...UPLOAD_LOOK,
      plate: plates.length > 0 ? plate : null,
      default: false,
      tags: item.hole === true ? ['tai-len'] : ['tai-len', OPEN_HOLE_TAG],
    });
    this.added.push(id);
  }

  /** A plate that can't be used is skipped alone. */
  async #readPlates(item: Item, frameName: string): Promise<[PlateSide, Usable][]> {
    const plates: [PlateSide, Usable][] = [];
    for (const [side, path] of platePaths(item)) {
      const plate = await this.#terms.read(path);
      const refusal = plate.data ? this.#plateRefusal(plate.info) : plate.info.error;
      if (refusal) this.#skip(plate.info.name || frameName, refusal);
      else if (plate.data) plates.push([side, plate]);
    }
    return plates;
  }

  #frameRefusal(picture: Picture): string | null {
    const { frameBytes, frames } = this.#terms.limits;
    if (picture.bytes > frameBytes) {
      return `Ảnh khung nặng ${megabytes(picture.bytes)} MB, vượt giới hạn ${frameBytes / MIB} MB.`;
    }
    // Counts the frames accepted earlier in this request: with 49 of 50 taken, the first of two
    // gets in and the second is refused.
    const isFull = this.#content.frames.length >= frames;
    return this.#newcomerRefusal(picture) ?? (isFull ? `Bộ ${UPLOAD_NAME} đã đủ ${frames} khung.` : null);
  }

  #plateRefusal(picture: Picture): string | null {
    const { plateBytes } = this.#terms.limits;
    if (picture.bytes > plateBytes) {
      return `Tấm chữ nặng ${megabytes(picture.bytes)} MB, vượt giới hạn ${plateBytes / MIB} MB.`;
    }
    // Bytes that the pack already holds pass without the check of owner and consent, because
    // `#store` reuses their file. A frame with such bytes is refused as a duplicate.
    return this.#files.has(picture.sha256) ? null : this.#newcomerRefusal(picture);
  }

  #newcomerRefusal(picture: Picture): string | null {
    const owner = this.#terms.owners.get(picture.sha256);
    return owner ? `đã có trong bộ ${owner}` : consentRefusal(picture, this.#terms.consent);
  }

  /** Answers the file that holds the picture: bytes that the pack has already aren't stored twice. */
  async #store(folder: string, file: string, { info, data }: Usable): Promise<string> {
    const { sha256, name: original, reference } = info;
    const held = this.#files.get(sha256);
    if (held) return held;
    // Noted below only after the write has succeeded, so the notes never name a file that wasn't
    // written.
    await replaceFile(join(folder, file), data);
    this.#written.push({ file, sha256, original, reference });
    this.#content.sha256[file] = sha256;
    this.#files.set(sha256, file);
    this.#terms.owners.set(sha256, UPLOAD_NAME);
    return file;
  }

  #skip(name: string, reason: string): void {
    this.skipped.push({ name, reason });
  }
}

/** What is given and is no text counts as a path that leads nowhere. */
function platePaths(item: unknown): [PlateSide, string][] {
  return PLATE_SIDES.flatMap((side): [PlateSide, string][] => {
    const path = isRecord(item) && item[PLATE_FIELD[side]];
    return path ? [[side, typeof path === 'string' ? path : '']] : [];
  });
}
