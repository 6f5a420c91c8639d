/*
 * Puts new pictures into an installed pack by building its next version in a folder of its own.
 * `inspect` only shows the plan; `replace` runs the same plan for real. There the new pictures are
 * written first, because the copy of the remaining files, the manifest and the log all depend on
 * which ones were accepted. One `Outcome` carries that from step to step and into the answer. A
 * bad picture is only skipped, while trouble with the pack itself refuses the whole request.
 */
import { cp, readdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { atOnce } from '../../../common/at-once.ts';
import { errorMessage } from '../../../common/error-message.ts';
import type {
  Consent,
  ReplacedFile,
  ReplacementPlanRow,
  ReplaceResult,
  SkippedPicture,
} from '../../../common/live/packs/actions.ts';
import type { ReplaceLimits } from '../../../common/live/packs/limits.ts';
import type { SkinManifest } from '../../../common/live/packs/manifest.ts';
import { unhurried } from '../../../common/node/unhurried.ts';
import { refuse } from '../checks.ts';
import { type InstalledPacks, PACK_INFO, readPackInfo } from './installed-packs.ts';
import { avatarIn, isItem, labelOf } from './items.ts';
import { MANIFEST, parseManifest, validateInstalled, validateManifest } from './manifest.ts';
import { isAbsent } from './manifest-values.ts';
import { checkPackSize, plainFileSize } from './pack-import.ts';
import { appendLog, consentRefusal, pretty, uploadedNames } from './pack-log.ts';
import { referenceCount } from './pack-views.ts';
import { hashingCopier, type ReadPicture, readImage } from './picture-files.ts';
import { hasRole, ReplacementPlan } from './replacement-plan.ts';
import { type NewPicture, rewriteManifest } from './rewrite-manifest.ts';

/** What a request's pictures came to. */
interface Outcome {
  replaced: ReplacedFile[];
  skipped: SkippedPicture[];
  /** By the file they replace. */
  pictures: Map<string, NewPicture>;
  bytes: number;
}

/** New pictures in the place of a pack's files: the next version is built whole beside the installed one. */
export class Replacements {
  readonly #packs: InstalledPacks;
  readonly #limits: ReplaceLimits;
  readonly #maxPackBytes: number;

  constructor(packs: InstalledPacks, limits: ReplaceLimits, maxPackBytes: number) {
    this.#packs = packs;
    this.#limits = limits;
    this.#maxPackBytes = maxPackBytes;
  }

  read(path: string): Promise<ReadPicture> {
    const { frameBytes, plateBytes, layerBytes, minSide, maxSide } = this.#limits;
    // The target isn't known yet, so the largest limit applies here; the plan later applies the
    // one for the picture's use.
    const most = Math.max(frameBytes, plateBytes, layerBytes);
    return readImage(path, { most, minSide, maxSide }, this.#packs.referenceHashes);
  }

  async inspect(id: string, paths: readonly string[]): Promise<ReplacementPlanRow[]> {
    if (paths.length > this.#limits.batch) refuse(`Chọn tối đa ${this.#limits.batch} ảnh mỗi lần.`);
    const plan = await this.#plan(this.#replaceable(id));
    // Keeps only `info`, so that the data of a whole batch isn't held in memory.
    const pictures = await atOnce(4, paths, async (path) => (await this.read(path)).info);
    const rows = [];
    for await (const picture of unhurried(pictures)) rows.push(await plan.add(picture));
    return rows;
  }

  async replace(id: string, items: unknown, consent: Consent): Promise<ReplaceResult> {
    const { batch } = this.#limits;
    if (!Array.isArray(items) || items.length > batch) refuse(`Mỗi lần thay tối đa ${batch} ảnh.`);
    // Called for its refusal alone: the manifest is read again below, so that its raw JSON and its
    // checked form come from the same bytes.
    this.#replaceable(id);
    const installed = this.#packs.folders.folder(id);
    const given = parseManifest(await readFile(join(installed, MANIFEST)));
    const manifest = validateInstalled(given, id);

    const outcome: Outcome = { replaced: [], skipped: [], pictures: new Map(), bytes: 0 };
    await this.#packs.folders.build(id, async (folder) => {
      await this.#writePictures(folder, await this.#plan(manifest), items, consent, outcome);
      if (outcome.replaced.length === 0) return false;
      const keptBytes = await copyTheRest(installed, folder, manifest, outcome.pictures);

      // A buffer, because its length counts bytes: an accented letter takes more than one.
      const written = Buffer.from(pretty(rewriteManifest(given, manifest, outcome.pictures)));
      const next = checkRewritten(written);
      // Logs and loose files that are copied along don't count. With a manifest of 4,000 bytes,
      // 900,000 kept and 100,000 new, the pack weighs 1,004,000.
      const bytes = written.length + keptBytes + outcome.bytes;
      checkPackSize(bytes, this.#maxPackBytes);
      await writeFile(join(folder, MANIFEST), written);
      // `copyTheRest` leaves this file out, so it is carried over here with new figures; a pack
      // without one gets none.
      const info = readPackInfo(installed);
      if (info) {
        const reference = referenceCount(next, this.#packs.referenceHashes);
        await writeFile(join(folder, PACK_INFO), pretty({ ...info, bytes, reference, replacedAt: Date.now() }));
      }
      // `undefined` drops out of the JSON, so the log gives `file` only where the name changed, as
      // from `a.png` to `a.gif`.
      const logged = outcome.replaced.map((entry) => ({
        ...entry,
        file: entry.file === entry.target ? undefined : entry.file,
      }));
      // Must follow `copyTheRest`, which brings the earlier log. If a fresh log were written
      // first, the copy would pass over the old one and its entries would be lost.
      await appendLog(folder, 'changes', consent, logged);
      return true;
    });
    return { replaced: outcome.replaced, skipped: outcome.skipped, summary: this.#packs.summary(id) };
  }

  /** Each picture is read once, planned, and written under its new name: the bytes tested are the bytes stored. */
  async #writePictures(
    folder: string,
    plan: ReplacementPlan,
    items: readonly unknown[],
    consent: Consent,
    outcome: Outcome,
  ): Promise<void> {
    for (const item of items) {
      if (!isItem(item)) {
        outcome.skipped.push({ name: labelOf(item), reason: 'Mục thay ảnh không hợp lệ.' });
        continue;
      }
      const { info, data } = await this.read(item.path);
      const avatar = data && avatarIn(info, item.avatar);
      // A bad avatar matters only if the target is used as a frame, which is known once the plan
      // has found it. Refusing inside the plan also leaves the target free for a later picture.
      const row = await plan.add(info, item.target, ({ roles }) => {
        const isMisplaced = !isAbsent(item.avatar) && !avatar && hasRole(roles, 'frame');
        return consentRefusal(info, consent) ?? (isMisplaced ? 'Vị trí avatar không hợp lệ.' : null);
      });
      const { target, newName: file, oldSize, error } = row;
      // No error but no new name either means that the bytes are the same.
      if (error || !data || !target || !file) {
        outcome.skipped.push({ name: info.name, reason: error ?? 'Ảnh giống hệt tệp đang có trong bộ.' });
        continue;
      }
      // `wx` fails rather than overwrite; the plan has already kept two pictures from sharing a
      // name.
      await writeFile(join(folder, file), data, { flag: 'wx' });
      const { name: from, sha256, reference, width, height } = info;
      // Null means that nothing was said, and the frame's tags then stay as they are.
      const hole = typeof item.hole === 'boolean' ? item.hole : null;
      outcome.replaced.push({ target, file, from, sha256, reference });
      outcome.pictures.set(target, { file, sha256, oldSize, newSize: [width, height], avatar, hole });
      outcome.bytes += data.length;
    }
  }

  #replaceable(id: string): SkinManifest {
    const { manifest, summary } = this.#packs.load(id) ?? refuse('Không tìm thấy bộ hình này trên PC.');
    return manifest ?? refuse(`Bộ ${summary.name} đang lỗi: ${summary.error} Nhập lại bộ từ thư mục gốc.`);
  }

  async #plan(manifest: SkinManifest): Promise<ReplacementPlan> {
    const { folders, referenceHashes } = this.#packs;
    // The installed folder, even during a build: the old sizes and upload names are read there.
    const folder = folders.folder(manifest.id);
    const originals = await uploadedNames(folder);
    return new ReplacementPlan({ manifest, folder, limits: this.#limits, referenceHashes, originals });
  }
}

/** Copies the pictures that stay, and the logs and whatever else lies in the pack. Answers the pictures' size. */
async function copyTheRest(
  from: string,
  to: string,
  { sha256 }: SkinManifest,
  replaced: ReadonlyMap<string, NewPicture>,
): Promise<number> {
  const copyHashed = hashingCopier();
  let bytes = 0;
  for (const [name, listed] of Object.entries(sha256)) {
    if (replaced.has(name)) continue;
    if ((await plainFileSize(join(from, name))) === null) refuse(`Bộ thiếu tệp ${name}; nhập lại bộ từ thư mục gốc.`);
    const { sha, size } = await copyHashed(join(from, name), join(to, name));
    // The hash is of the bytes just copied, so a file that was damaged on disk stops the build.
    if (sha !== listed) refuse(`Tệp ${name} của bộ không khớp mã băm; nhập lại bộ từ thư mục gốc.`);
    bytes += size;
  }
  for (const entry of await readdir(from, { withFileTypes: true })) {
    const { name } = entry;
    // Replaced files are left out too, since `sha256` still lists their old names. Links count as
    // neither file nor directory here and stay behind.
    const isLeftOut = Object.hasOwn(sha256, name) || name === MANIFEST || name === PACK_INFO || name.endsWith('.tmp');
    if (isLeftOut || !(entry.isFile() || entry.isDirectory())) continue;
    // `force: false` keeps what is already there: a loose `a.gif` in the old folder doesn't
    // overwrite a new picture of that name.
    await cp(join(from, name), join(to, name), { recursive: true, force: false });
  }
  return bytes;
}

/** As the next read will find it: written out with indents, a manifest may have grown too large. */
function checkRewritten(written: Uint8Array): SkinManifest {
  try {
    return validateManifest(parseManifest(written));
  } catch (error) {
    return refuse(`Bộ sau khi thay ảnh không hợp lệ: ${errorMessage(error)}`);
  }
}
