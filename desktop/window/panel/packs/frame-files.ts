import type { PlateSide } from '../../../../common/live/packs/manifest.ts';
import { foldName, stemOf } from '../../../../common/live/packs/names.ts';

/** Positions in the list of names. */
interface FrameFiles {
  frames: { index: number; plateH: number | null; plateV: number | null }[];
  /** The plates that found no frame. */
  unused: number[];
}

interface NamedFile {
  index: number;
  name: string;
  folder: string;
  /** What a frame and its plates have in common. */
  key: string;
  /** Null for a frame. */
  side: PlateSide | null;
}

const PLATE_NAMES = [
  /^chu[-_ ]?(?<side>ngang|doc)[-_ ]+(?<base>.+)$/,
  /^(?<base>.+?)[-_ ]+text[-_ ]?(?<side>[hv])(?:[-_ ]?\d+)?$/,
  /^(?<base>.+?)[-_ ]+chu[-_ ]?(?<side>ngang|doc)$/,
];

type Match = (frame: NamedFile, plate: NamedFile) => boolean;

const sameKey: Match = (frame, plate) => frame.key === plate.key;
const sameNumber: Match = ({ key: a }, { key: b }) => /^\d+$/.test(a) && /^\d+$/.test(b) && BigInt(a) === BigInt(b);
const inOneFolder =
  (match: Match): Match =>
  (frame, plate) =>
    frame.folder === plate.folder && match(frame, plate);

/** The best kind of match first. */
const MATCHES = [inOneFolder(sameKey), sameKey, inOneFolder(sameNumber), sameNumber];

/** 2 comes before 10; capitals and accents don't count. */
export const naturalOrder = new Intl.Collator('en', { numeric: true, sensitivity: 'base' }).compare;

/** Tells text plates from frames by their names or paths, and gives each frame at most one plate a direction. */
export function groupFrameFiles(paths: readonly string[]): FrameFiles {
  const files = paths.map(readName).sort(inOrder);
  const frames = files.filter(({ side }) => !side).map((file) => ({ file, plates: new Map<unknown, number>() }));
  const unused = new Set(files.filter(({ side }) => side));
  for (const matches of MATCHES) {
    for (const plate of unused) {
      const frame = frames.find(({ file, plates }) => !plates.has(plate.side) && matches(file, plate));
      if (!frame) continue;
      frame.plates.set(plate.side, plate.index);
      unused.delete(plate);
    }
  }
  return {
    frames: frames.map(({ file, plates }) => ({
      index: file.index,
      plateH: plates.get('h') ?? null,
      plateV: plates.get('v') ?? null,
    })),
    unused: [...unused].map(({ index }) => index),
  };
}

export function fileName(path: string): string {
  return path.slice(Math.max(path.lastIndexOf('/'), path.lastIndexOf('\\')) + 1);
}

function readName(path: string, index: number): NamedFile {
  const name = fileName(path);
  const stem = foldName(stemOf(name));
  const plate = PLATE_NAMES.map((form) => form.exec(stem)?.groups).find(Boolean);
  const isHorizontal = plate?.side === 'h' || plate?.side === 'ngang';
  return {
    index,
    name,
    folder: foldName(path.slice(0, path.length - name.length)),
    key: (plate?.base ?? stem).replace(/^khung[-_ ]+/, ''),
    side: plate ? (isHorizontal ? 'h' : 'v') : null,
  };
}

function inOrder(a: NamedFile, b: NamedFile): number {
  return (
    naturalOrder(stemOf(a.name), stemOf(b.name)) || naturalOrder(a.name, b.name) || naturalOrder(a.folder, b.folder)
  );
}
