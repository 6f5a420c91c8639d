/*
 * Decides which file of a pack each new picture would replace, and gives the reason when it can't;
 * it writes nothing. The constructor indexes the manifest's files by simplified name, by upload
 * name and by use. `add` then finds a target, reads the old picture's size, and tests limits and
 * name clashes. A row that passes claims its target and new name for the life of the plan, so one
 * plan serves one request and the order of the calls matters.
 */
import { join } from 'node:path';
import type { PictureInfo, ReplacementPlanRow } from '../../../common/live/packs/actions.ts';
import { MIB, type ReplaceLimits } from '../../../common/live/packs/limits.ts';
import type { Size, SkinManifest } from '../../../common/live/packs/manifest.ts';
import { foldName, stemOf } from '../../../common/live/packs/names.ts';
import { isWithin } from '../../../common/record-checks.ts';
import { entryOf } from '../entry-of.ts';
import { isAbsent, shown } from './manifest-values.ts';
import { megabytes, pixelsOf } from './picture-files.ts';

/**
 * The keys also pick the limit: `plate` leads to `plateBytes`.
 */
const ROLE_LABEL = { plate: 'tấm chữ', frame: 'khung', layer: 'lớp Solo' };

interface ReplacementPlanParts {
  manifest: SkinManifest;
  folder: string;
  limits: ReplaceLimits;
  referenceHashes: ReadonlySet<string>;
  /** By file, the name of the picture that was uploaded as it. */
  originals: ReadonlyMap<string, string>;
}

type Match = { target: string; error: null } | { target: null; error: string };

/** Which file of a pack each picture replaces. Pictures are planned one after the other: the first claims its target. */
export class ReplacementPlan {
  readonly #manifest: SkinManifest;
  readonly #folder: string;
  readonly #limits: ReplaceLimits;
  readonly #referenceHashes: ReadonlySet<string>;
  readonly #roles: Map<string, string[]>;
  readonly #filesByKey = new Map<string, string[]>();
  /** By the names under which they came: the pack of uploads gives its files other ones. */
  readonly #filesByOriginal = new Map<string, string[]>();
  /**
   * Holds promises, so that several pictures aimed at one file share a single read of its header.
   */
  readonly #oldSizes = new Map<string, Promise<Size | null>>();
  /** By target, the name of the picture that replaces it. */
  readonly #claimed = new Map<string, string>();
  readonly #newNames = new Set<string>();

  constructor({ manifest, folder, limits, referenceHashes, originals }: ReplacementPlanParts) {
    this.#manifest = manifest;
    this.#folder = folder;
    this.#limits = limits;
    this.#referenceHashes = referenceHashes;
    this.#roles = rolesByFile(manifest);
    // A replacement may have changed a file's extension.
    const originalOf = new Map(Array.from(originals, ([file, original]) => [stemOf(file), original]));
    for (const file of Object.keys(manifest.sha256)) {
      entryOf(this.#filesByKey, baseKey(file), () => []).push(file);
      const original = originalOf.get(stemOf(file));
      if (original) entryOf(this.#filesByOriginal, baseKey(original), () => []).push(file);
    }
  }

  /** Without `named`, the picture's name finds the target. `check` has the last word on a row that could go ahead. */
  async add(
    picture: PictureInfo,
    named?: unknown,
    check?: (row: ReplacementPlanRow) => string | null,
  ): Promise<ReplacementPlanRow> {
    const { path, name, type, bytes, sha256, reference, width, height } = picture;
    // A name that was given but isn't in the pack is an error; it doesn't fall back to matching.
    const { target, error } = isAbsent(named) ? this.#match(picture) : this.#find(named);
    const oldHash = target && this.#manifest.sha256[target];
    const row: ReplacementPlanRow = {
      path,
      name,
      target,
      newName: null,
      roles: this.#roles.get(target ?? '') ?? [],
      oldSize: target ? await entryOf(this.#oldSizes, target, () => pixelsOf(join(this.#folder, target))) : null,
      newSize: width && height ? [width, height] : null,
      type,
      bytes,
      sha256,
      reference,
      oldReference: this.#referenceHashes.has(oldHash ?? ''),
      same: false,
      error: picture.error ?? error,
    };
    if (row.error || !target) return row;
    // The same bytes claim nothing and get no `newName`, so another picture may still take this
    // target.
    if (sha256 === oldHash) return { ...row, same: true };

    // The stem stays and the extension follows the new type: a `gif` over `a.png` becomes `a.gif`.
    const newName = `${stemOf(target)}.${type}`;
    row.newName = newName;
    // `check` is asked last and sees `newName`. From here to the claim nothing is awaited, so
    // overlapping calls can't both get one target.
    row.error = this.#overLimit(row) ?? this.#clash(target, newName) ?? check?.(row) ?? null;
    if (!row.error) {
      this.#claimed.set(target, name);
      this.#newNames.add(newName);
    }
    return row;
  }

  #find(named: unknown): Match {
    // Only the manifest's own keys count, so an inherited name such as `toString` finds no file.
    if (typeof named === 'string' && Object.hasOwn(this.#manifest.sha256, named)) return { target: named, error: null };
    return { target: null, error: `Bộ không có tệp ${shown(named)}.` };
  }

  /**
   * Upload names are looked up only when no file of the pack has the key. Each test then filters
   * the whole list anew, and the first to leave exactly one file wins. For `A B.png` against
   * `a-b.png` and `a_b.webp`, the first test leaves two, and the extension settles on `a-b.png` at
   * the latest.
   */
  #match({ name, type }: PictureInfo): Match {
    const key = baseKey(name);
    const candidates = this.#filesByKey.get(key) ?? this.#filesByOriginal.get(key) ?? [];
    if (candidates.length === 0) return { target: null, error: 'Bộ không có tệp cùng tên.' };
    const folded = foldName(name);
    const tests = [
      () => true,
      (file: string) => file === folded,
      (file: string) => stemOf(file) === stemOf(folded),
      (file: string) => file.endsWith(`.${type}`),
    ];
    for (const test of tests) {
      const [target, another] = candidates.filter(test);
      if (target && !another) return { target, error: null };
    }
    return { target: null, error: `Tên này khớp nhiều tệp của bộ (${candidates.join(', ')}); đặt đúng tên một tệp.` };
  }

  #overLimit({ roles, bytes, newSize }: ReplacementPlanRow): string | null {
    const limits = this.#limits;
    const isSolo = this.#manifest.kind === 'solo';
    // Of several uses the strictest counts.
    const kind = isSolo ? 'layer' : hasRole(roles, 'plate') ? 'plate' : 'frame';
    const [label, most] = [ROLE_LABEL[kind], limits[`${kind}Bytes`]];
    if (bytes > most) return `Ảnh nặng ${megabytes(bytes)} MB, vượt giới hạn ${most / MIB} MB cho ${label}.`;
    const [width, height] = newSize ?? [];
    const [least, largest] = [limits.minSide, isSolo ? limits.maxSide : limits.frameSide];
    if (isWithin(width, least, largest) && isWithin(height, least, largest)) return null;
    return `Ảnh ${width} × ${height} px; ${label} cần mỗi cạnh từ ${least} đến ${largest} px.`;
  }

  #clash(target: string, newName: string): string | null {
    const earlier = this.#claimed.get(target);
    if (earlier) return `Tệp ${target} đã được thay bằng ${earlier} trong lần này.`;
    // Old names stay taken even if their files are replaced too. When `gif` pictures replace both
    // `a.png` and `a.webp`, the second is refused, since both would become `a.gif`.
    const isTaken = Object.hasOwn(this.#manifest.sha256, newName) || this.#newNames.has(newName);
    return newName !== target && isTaken ? `Tên mới ${newName} trùng một tệp khác của bộ.` : null;
  }
}

export function hasRole(roles: readonly string[], kind: 'frame' | 'plate'): boolean {
  return roles.some((role) => role.startsWith(`${kind}:`));
}

/**
 * One file may have several uses, such as `frame:x` and `plate:x:h`, so they are kept in a list; a
 * file without a use has no entry.
 */
function rolesByFile(manifest: SkinManifest): Map<string, string[]> {
  const roles = new Map<string, string[]>();
  const note = (file: string, role: string) => entryOf(roles, file, () => []).push(role);
  if (manifest.kind === 'solo') {
    for (const [key, { file }] of Object.entries(manifest.layers)) note(file, `layer:${key}`);
    return roles;
  }
  for (const { id, file, plate } of manifest.frames) {
    note(file, `frame:${id}`);
    for (const [side, picture] of Object.entries(plate ?? {})) note(picture.file, `plate:${id}:${side}`);
  }
  return roles;
}

/** A name without accents, capitals, extension and the choice of separators. */
function baseKey(name: string): string {
  // Runs of separators shrink to one hyphen first, so one cut at each end is enough: `_Khung
  // -1.PNG` gives `khung-1`.
  return stemOf(foldName(name))
    .replace(/[\s_-]+/g, '-')
    .replace(/^-|-$/g, '');
}
