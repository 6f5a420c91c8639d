import { Chain } from '../../../common/chain.ts';
import type {
  Consent,
  FrameUploadResult,
  PictureInfo,
  ReplacementPlanRow,
  ReplaceResult,
} from '../../../common/live/packs/actions.ts';
import {
  MIB,
  REPLACE_LIMITS,
  type ReplaceLimits,
  UPLOAD_LIMITS,
  type UploadLimits,
} from '../../../common/live/packs/limits.ts';
import type { SkinManifest } from '../../../common/live/packs/manifest.ts';
import { readFrameRef } from '../../../common/live/packs/names.ts';
import type { CardFrameView, SkinPackSummary, SoloSkinView } from '../../../common/live/packs/views.ts';
import { readReferenceHashes } from '../../../common/node/reference-pictures.ts';
import { refuse } from '../checks.ts';
import { InstalledPacks, type PackFile } from './installed-packs.ts';
import { importPack } from './pack-import.ts';
import { errorCode } from './picture-files.ts';
import { Replacements } from './replacements.ts';
import { UploadedFrames } from './uploaded-frames.ts';

export interface SkinStoreOptions {
  /** The packs' folder; made when it is missing. */
  dir: string;
  referenceFile?: string;
  maxPackBytes?: number;
  uploadLimits?: Partial<UploadLimits>;
  replaceLimits?: Partial<ReplaceLimits>;
}

/**
 * The picture packs of this PC, a folder each. Reads never fail, and see a pack's old version or its new one, whole.
 * What they answer is shared: change none of it.
 */
export class SkinStore {
  /** Of the pictures that must not be published. Empty when their list can't be read. */
  readonly referenceHashes: ReadonlySet<string>;
  readonly #maxPackBytes: number;
  readonly #packs: InstalledPacks;
  readonly #uploads: UploadedFrames;
  readonly #replacements: Replacements;
  readonly #changes = new Chain();

  constructor({ dir, referenceFile, maxPackBytes = 300 * MIB, uploadLimits, replaceLimits }: SkinStoreOptions) {
    this.referenceHashes = readReferenceHashes(referenceFile);
    this.#maxPackBytes = maxPackBytes;
    this.#packs = new InstalledPacks(dir, this.referenceHashes);
    this.#uploads = new UploadedFrames(this.#packs, { ...UPLOAD_LIMITS, ...uploadLimits });
    this.#replacements = new Replacements(this.#packs, { ...REPLACE_LIMITS, ...replaceLimits }, maxPackBytes);
  }

  /** Broken packs too, by name. */
  list(): SkinPackSummary[] {
    return this.#packs.all().map(({ summary }) => summary);
  }

  /** Null for a pack that is missing or broken. */
  get(id: string): SkinManifest | null {
    return this.#packs.load(id)?.manifest ?? null;
  }

  /** A pack's manifest, or a picture that it lists. Nothing else is ever served. */
  file(id: string, name: string): PackFile | null {
    return this.#packs.file(id, name);
  }

  soloSkin(id: string | null): SoloSkinView | null {
    return this.#packs.load(id ?? '')?.solo ?? null;
  }

  /** `ref` is `PACK/FRAME`. A frame without a plate for the layout has none, whatever it has for the other. */
  frame(ref: string | null, layout = 'ngang'): CardFrameView | null {
    const named = readFrameRef(ref);
    const views = named && this.#packs.load(named.pack)?.frames?.get(named.frame);
    return views?.[layout === 'doc' ? 'v' : 'h'] ?? null;
  }

  importFolder(source: string): Promise<SkinPackSummary> {
    return this.#serial(
      () => importPack(this.#packs, source, this.#maxPackBytes),
      (code) => `Không nhập được bộ hình (${code}).`,
    );
  }

  /** At once, whatever change is waiting. False when there was no such pack. */
  remove(id: string): boolean {
    return this.#packs.folders.remove(id);
  }

  inspectFiles(paths: readonly string[]): Promise<PictureInfo[]> {
    return this.#uploads.inspect(paths);
  }

  /** `items`: as the window sent them. */
  addUploadedFrames(items: unknown, consent: Consent): Promise<FrameUploadResult> {
    return this.#serial(
      () => this.#uploads.add(items, consent),
      (code) => `Không nhập được khung (${code}).`,
    );
  }

  removeUploadedFrame(frameId: string): Promise<SkinPackSummary | false> {
    return this.#serial(
      () => this.#uploads.remove(frameId),
      (code) => `Không xóa được khung (${code}).`,
    );
  }

  inspectReplacement(id: string, paths: readonly string[]): Promise<ReplacementPlanRow[]> {
    return this.#replacements.inspect(id, paths);
  }

  /** `items`: as the window sent them. */
  replaceFiles(id: string, items: unknown, consent: Consent): Promise<ReplaceResult> {
    return this.#serial(
      () => this.#replacements.replace(id, items, consent),
      (code) => `Không thay được ảnh trong bộ (${code}).`,
    );
  }

  /** The bytes of a picture for its preview; refused like the picture itself for that use. */
  async readPicture(path: string, use: 'upload' | 'replacement'): Promise<Uint8Array<ArrayBuffer>> {
    const picture = await (use === 'upload' ? this.#uploads : this.#replacements).read(path);
    return picture.data ? picture.data : refuse(picture.info.error);
  }

  /** One change after the other. `diskFailure` words what the file system refuses. */
  #serial<Result>(change: () => Promise<Result>, diskFailure: (code: string) => string): Promise<Result> {
    return this.#changes.run(change).catch((error: unknown) => {
      const code = errorCode(error);
      throw code ? new Error(diskFailure(code), { cause: error }) : error;
    });
  }
}
