import { PICTURE_EXTENSIONS } from '../../../../common/live/packs/limits.ts';
import { quietly } from '../../../../common/quietly.ts';
import { tr } from '../../../../common/texts/i18n.ts';
import { naturalOrder } from './frame-files.ts';

/** A whole drive may be dropped by mistake: no folder is opened after this many entries, nor at this depth. */
const SCAN_MAX = 20_000;
const DEPTH_MAX = 12;

const PICTURE_NAME = new RegExp(`\\.(${PICTURE_EXTENSIONS.join('|')})$`, 'i');

/** A dropped file, or the path of a picked one. */
export type PictureSource = File | string;

/** What the MC dropped or picked, and what of it was left out. */
export interface GivenPictures {
  sources: PictureSource[];
  /** Files that aren't named as pictures. */
  ignored: number;
  unreadable: number;
  /** There were more pictures than are taken at a time. */
  truncated: boolean;
}

export function pickedPictures(paths: readonly string[], limit: number): GivenPictures {
  return { sources: paths.slice(0, limit), ignored: 0, unreadable: 0, truncated: paths.length > limit };
}

/** The pictures among dropped files and folders. Call it in the drop's handler: afterwards a drop tells nothing. */
export async function collectDropped(drop: DataTransfer, limit: number): Promise<GivenPictures> {
  const { entries, files } = readDrop(drop);
  const given: GivenPictures = { sources: [], ignored: 0, unreadable: 0, truncated: false };
  let listed = 0;

  function fitting<Named extends { name: string }>(all: readonly Named[]): Named[] {
    const pictures = all.filter(({ name }) => PICTURE_NAME.test(name));
    const room = limit - given.sources.length;
    given.ignored += all.length - pictures.length;
    given.truncated ||= pictures.length > room;
    return pictures.slice(0, room);
  }

  async function walk(level: FileSystemEntry[], depth: number): Promise<void> {
    level.sort((a, b) => naturalOrder(a.name, b.name));
    listed += level.length;
    for (const file of await Promise.all(fitting(level.filter(isFile)).map(readFile))) {
      if (file) given.sources.push(file);
      else given.unreadable += 1;
    }
    for (const folder of level.filter(isFolder)) {
      if (given.truncated || listed > SCAN_MAX || depth >= DEPTH_MAX) return;
      await walk(await listFolder(folder), depth + 1);
    }
  }

  given.sources.push(...fitting(files));
  await walk(entries, 0);
  return given;
}

/** What the MC is told of the files that were left out. */
export function leftOutLines({ ignored, unreadable, truncated }: GivenPictures, limit: number): string[] {
  return [
    ignored > 0 && tr('{0} tệp không phải ảnh PNG, APNG, GIF, WebP.', [ignored]),
    unreadable > 0 && tr('{0} tệp không đọc được (đã bị xóa, đổi tên hoặc đang mở ở app khác).', [unreadable]),
    truncated && tr('Chỉ lấy {0} ảnh mỗi lần; thả phần còn lại ở lần sau.', [limit]),
  ].filter((line) => line !== false);
}

function readDrop(drop: DataTransfer): { entries: FileSystemEntry[]; files: File[] } {
  const entries: FileSystemEntry[] = [];
  const files: File[] = [];
  for (const item of drop.items) {
    if (item.kind !== 'file') continue;
    const entry = quietly(() => item.webkitGetAsEntry());
    const file = entry ? null : item.getAsFile();
    if (entry) entries.push(entry);
    if (file) files.push(file);
  }
  return { entries, files: entries.length + files.length > 0 ? files : [...drop.files] };
}

function isFile(entry: FileSystemEntry): entry is FileSystemFileEntry {
  return entry.isFile;
}

function isFolder(entry: FileSystemEntry): entry is FileSystemDirectoryEntry {
  return entry.isDirectory;
}

function readFile(entry: FileSystemFileEntry): Promise<File | null> {
  return new Promise((resolve) => entry.file(resolve, () => resolve(null)));
}

/** A folder tells its entries a hundred at a time. */
async function listFolder(folder: FileSystemDirectoryEntry): Promise<FileSystemEntry[]> {
  const reader = folder.createReader();
  const entries: FileSystemEntry[] = [];
  while (entries.length <= SCAN_MAX) {
    const batch = await new Promise<FileSystemEntry[]>((resolve) => reader.readEntries(resolve, () => resolve([])));
    if (batch.length === 0) break;
    entries.push(...batch);
  }
  return entries;
}
