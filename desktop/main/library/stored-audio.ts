import { join } from 'node:path';
import { HttpError } from '../../../common/http-error.ts';
import type { Asset } from '../../../common/room/library.ts';
import { type Bytes, sha256Of } from '../bytes.ts';
import { clashInCase } from './ids.ts';
import type { AssetRecord, DescribedAsset } from './library-record.ts';
import { VerifiedFiles } from './verified-files.ts';

export interface StoredAudioOptions {
  rootDir: string;
  /** A folder of an older version, which only gives files. */
  legacyDir: string | null;
  fetchAsset: ((asset: Asset) => Promise<Bytes>) | undefined;
}

/** The server is there, and has lost the file of a sound that it lists. */
export class LostSound extends Error {}

type FileRecord = Pick<AssetRecord, 'id' | 'size' | 'sha256'>;
/** A file of which nobody has told the digest yet is known by its size alone. */
type DescribedFile = Pick<AssetRecord, 'id' | 'size'> & { sha256?: string };
type Index = ReadonlyMap<string, AssetRecord>;

/** The audio files of a library on this PC. Which of them count is for the library's index to say. */
export class StoredAudio {
  readonly #options: StoredAudioOptions;
  readonly #files = new VerifiedFiles();
  readonly #downloads = new Map<string, Promise<AssetRecord>>();

  constructor(options: StoredAudioOptions) {
    this.#options = options;
  }

  async isIntact({ id, size, sha256 }: DescribedFile): Promise<boolean> {
    const digest = await this.#files.digest(this.#path(id), size);
    return digest !== null && isExpected(digest, sha256);
  }

  /** Null when the file is missing or damaged. */
  async read({ id, size, sha256 }: FileRecord): Promise<Bytes | null> {
    const file = await this.#files.read(this.#path(id), size);
    return file?.sha256 === sha256 ? file.bytes : null;
  }

  /** The files that are here, null in the place of each other. `index` tells which content is known. */
  async find(assets: readonly DescribedAsset[], index: Index): Promise<(AssetRecord | null)[]> {
    const added = assets.flatMap(({ id }) => (index.has(id) ? [] : id));
    if (added.length > 0 && clashInCase(added, index.keys())) {
      throw new Error('Mã âm thanh xung đột chữ hoa/chữ thường trên Windows.');
    }
    return Promise.all(assets.map((asset) => this.#find(asset, index.get(asset.id))));
  }

  /** Makes files present, the missing ones one after the other. */
  async obtain(assets: readonly DescribedAsset[], index: Index): Promise<AssetRecord[]> {
    const stored = await this.find(assets, index);
    const records: AssetRecord[] = [];
    for (const [place, asset] of assets.entries()) {
      records.push(stored[place] ?? (await this.#fetchOnce(asset, index.get(asset.id))));
    }
    return records;
  }

  /** What an older version left of a file in `folder`, put in place; null when that isn't the file described. */
  async takeOver(asset: DescribedAsset, folder: string): Promise<AssetRecord | null> {
    return (await this.#find(asset)) ?? (await this.#findIn(folder, asset, asset.sha256));
  }

  #path(id: string): string {
    return join(this.#options.rootDir, 'assets', `${id}.audio`);
  }

  async #find(asset: DescribedAsset, known?: AssetRecord): Promise<AssetRecord | null> {
    if (known) assertSameContent(asset, known);
    const { id, size } = asset;
    const sha256 = await this.#files.digest(this.#path(id), size);
    const isWhole = sha256 !== null && isExpected(sha256, known?.sha256 ?? asset.sha256);
    return isWhole ? { id, size, sha256, metadata: asset } : null;
  }

  async #findIn(folder: string, asset: Asset, expected: string | undefined): Promise<AssetRecord | null> {
    const file = await this.#files.read(join(folder, `${asset.id}.audio`), asset.size);
    return file && isExpected(file.sha256, expected) ? this.keep(asset, file) : null;
  }

  /** Downloads a file at most once, however many ask for it. */
  async #fetchOnce(asset: DescribedAsset, known?: AssetRecord): Promise<AssetRecord> {
    const download = this.#downloads.get(asset.id) ?? this.#fetch(asset, known?.sha256 ?? asset.sha256);
    this.#downloads.set(asset.id, download);
    try {
      const record = await download;
      assertSameContent(asset, record);
      return record;
    } finally {
      this.#downloads.delete(asset.id);
    }
  }

  async #fetch(asset: DescribedAsset, expected: string | undefined): Promise<AssetRecord> {
    const { fetchAsset, legacyDir } = this.#options;
    const legacy = legacyDir && (await this.#findIn(legacyDir, asset, expected));
    if (legacy) return legacy;
    if (!fetchAsset) throw new Error('Âm thanh chưa có trên máy và chưa có kết nối để tải.');
    const bytes = await fetchAsset(asset).catch((cause: unknown) => {
      if (!(cause instanceof HttpError && [404, 500].includes(cause.status))) throw cause;
      throw new LostSound(`Chưa lưu được phòng về PC: máy chủ thiếu tệp của âm thanh “${asset.name}”.`, { cause });
    });
    const { id, size } = asset;
    if (bytes.length !== size) {
      throw new Error(`Tải chưa đủ dữ liệu cho ${id}: cần ${size} byte, nhận ${bytes.length} byte.`);
    }
    const sha256 = await sha256Of(bytes);
    if (!isExpected(sha256, expected)) throw new Error(`Mã kiểm tra âm thanh ${id} không khớp.`);
    return this.keep(asset, { bytes, sha256 });
  }

  async keep(asset: Asset, { bytes, sha256 }: { bytes: Bytes; sha256: string }): Promise<AssetRecord> {
    const { id, size } = asset;
    await this.#files.write(this.#path(id), bytes, sha256);
    return { id, size, sha256, metadata: asset };
  }
}

function isExpected(sha256: string, expected: string | undefined): boolean {
  return expected === undefined || expected.toLowerCase() === sha256;
}

/** An id stands for the same bytes for ever; the copy on this PC is worth more than a server that forgot that. */
function assertSameContent(asset: DescribedAsset, known: AssetRecord): void {
  if (asset.size === known.size && isExpected(known.sha256, asset.sha256)) return;
  throw new Error('Nội dung âm thanh đã thay đổi dưới cùng mã. Hãy tải lên với mã mới; bản đã lưu được giữ nguyên.');
}
