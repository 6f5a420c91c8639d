/*
 * Works out what an import of the given pictures would do, without changing the pack. planFrames
 * has the files inspected, pairs frames with plates, looks for the avatar hole in each frame that
 * passed, and then fills the room left in the pack. Files turned down at any step go into one
 * shared Skipped collector, so its rows follow the order of the checks and not that of the files.
 */
import type { StudioLive } from '../../../../common/bridge.ts';
import { errorMessage } from '../../../../common/error-message.ts';
import type { PictureInfo, SkippedPicture } from '../../../../common/live/packs/actions.ts';
import { MIB, UPLOAD_LIMITS } from '../../../../common/live/packs/limits.ts';
import type { Size } from '../../../../common/live/packs/manifest.ts';
import { UPLOAD_NAME } from '../../../../common/live/packs/names.ts';
import type { SkinPackSummary } from '../../../../common/live/packs/views.ts';
import { errorText, tr } from '../../../../common/texts/i18n.ts';
import { num } from '../../kit/format.ts';
import type { AvatarHole } from './avatar-hole.ts';
import { groupFrameFiles } from './frame-files.ts';
import type { PictureSource } from './given-pictures.ts';
import { shownName } from './packs.ts';
import { type InspectedPicture, NO_PATH, NOT_CHECKED, type Preparation } from './preparation.ts';

/** So many frames are shown before they are imported. */
export const PREVIEW_MAX = 24;

type Inspected = InspectedPicture<PictureInfo>;

/**
 * A plate is null when none was found for the frame, or when the one found was turned down.
 */
interface FrameWithPlates extends Inspected {
  plateH: Inspected | null;
  plateV: Inspected | null;
}

export interface PlannedFrame extends FrameWithPlates, AvatarHole {
  size: Size;
  thumb: ImageBitmap | null;
}

/** What an import would do. It only proposes: the main process checks every file again. */
export interface FramePlan {
  frames: PlannedFrame[];
  /** With translated reasons. */
  skipped: SkippedPicture[];
  /** How many plates go in, and how many reference pictures. */
  plates: number;
  reference: number;
  /** How many of the skipped ones this PC has already. */
  dup: number;
  /**
   * False when everything that goes in is reference art, and also when nothing goes in.
   */
  needRights: boolean;
}

/** `pack` is the upload pack, once there is one. */
export async function planFrames(
  live: Pick<StudioLive, 'frames'>,
  work: Preparation,
  sources: readonly PictureSource[],
  pack: SkinPackSummary | undefined,
): Promise<FramePlan> {
  const skipped = new Skipped();
  const files = await work.inspect(sources, (paths) => live.frames('inspect', paths));
  // Files without a path leave before the pairing, which works on paths, as does the import
  // itself.
  for (const file of files) if (!file.path) skipped.add(file, tr(NO_PATH));
  const onPc = files.filter(({ path }) => path);
  // Before the first upload the pack's default name stands in, so that duplicates are compared
  // with a name in either case.
  const kept = checkFrames(onPc, pack?.name ?? UPLOAD_NAME, skipped);

  // The hole is sought in each kept frame, but only the first 24 are asked for a thumbnail, which
  // keeps few bitmaps open however long the list is.
  const analysed = await work.each(
    [...kept.entries()],
    (done, total) => tr('Đang tìm lỗ avatar {0}/{1}…', [done, total]),
    async ([place, frame]) => {
      const size = sizeOf(frame.info);
      try {
        const { found, thumb } = await work.look(frame.source, size, { hole: true, thumb: place < PREVIEW_MAX });
        return { ...frame, ...found!, size, thumb };
      } catch (error) {
        // Caught per frame, so one picture that can't be read costs only itself. The failure key
        // is also what tells these results from good ones in the loop below.
        return { ...frame, failure: tr('Không đọc được ảnh ({0}).', [errorText(errorMessage(error))]) };
      }
    },
  );

  const frames: PlannedFrame[] = [];
  // Compared with the frames accepted so far, so failed ones take up no room. If the pack is full,
  // room is 0 and each readable frame is skipped with its plates.
  const room = UPLOAD_LIMITS.frames - (pack?.frames?.length ?? 0);
  for (const frame of analysed) {
    if ('failure' in frame) skipped.addFrame(frame, frame.failure);
    else if (frames.length < room) frames.push(frame);
    else skipped.addFrame(frame, tr('Bộ Khung tải lên đã đủ {0} khung.', [UPLOAD_LIMITS.frames]));
  }
  const plates = frames.flatMap(platesOf);
  const reference = [...frames, ...plates].filter(({ info }) => info?.reference).length;
  // One reference frame alone gives 1 < 1, so no rights are needed; with an ordinary plate beside
  // it, 1 < 2 asks for them.
  const needRights = reference < frames.length + plates.length;
  return { frames, skipped: skipped.rows, plates: plates.length, reference, dup: skipped.dup, needRights };
}

/** Why an inspected file can't be imported, translated. `shared` is the upload pack's name. */
export function problem(info: PictureInfo | undefined, isPlate: boolean, shared: string): string | null {
  // The first test that fails gives the answer, so the later ones can count on an inspected file
  // of a known type. Null means that nothing speaks against the file.
  if (!info) return tr(NOT_CHECKED);
  if (info.error) return errorText(info.error);
  if (!info.type) return tr('Không phải ảnh PNG, APNG, GIF hoặc WebP.');
  const { plateBytes, frameBytes, minSide, maxSide } = UPLOAD_LIMITS;
  const mostBytes = isPlate ? plateBytes : frameBytes;
  if (info.bytes > mostBytes) return tr('Tệp lớn hơn {0} MB (giới hạn thử).', [num(mostBytes / MIB)]);
  // Sides equal to a limit pass. A side that isn't known is tested as 0, but shown as a question
  // mark.
  if (sizeOf(info).some((side) => side < minSide || side > maxSide)) {
    const sides = [minSide, maxSide, info.width ?? '?', info.height ?? '?'];
    return tr('Cạnh ảnh phải từ {0} đến {1} px (ảnh này {2} × {3}).', sides);
  }
  // The upload pack keeps a plate once, for all the frames that use it.
  return info.duplicateOf && !(isPlate && info.duplicateOf === shared) ? duplicateText(info) : null;
}

/** Pairs frames and plates, and answers those against which nothing is known yet. */
function checkFrames(files: readonly Inspected[], shared: string, skipped: Skipped): FrameWithPlates[] {
  const { frames, unused } = groupFrameFiles(files.map(({ path }) => path));
  // Groups refer to files by index, so the list must keep its order. The test is for null because
  // 0 is a valid index.
  const fileAt = (index: number | null) => (index === null ? null : files[index]!);
  // A refused plate is recorded and becomes null; its frame still goes in without it.
  const checkPlate = (plate: Inspected | null) => {
    const reason = plate && problem(plate.info, true, shared);
    if (reason) skipped.add(plate, reason);
    return reason ? null : plate;
  };
  const kept: FrameWithPlates[] = [];
  for (const { index, plateH, plateV } of frames) {
    const frame = { ...files[index]!, plateH: fileAt(plateH), plateV: fileAt(plateV) };
    // Looks only among the frames kept so far: of two identical pictures the first goes in and the
    // second is refused.
    const twin = kept.find(({ info }) => info?.sha256 === frame.info?.sha256);
    const reason =
      problem(frame.info, false, shared) ?? (twin && tr('Trùng ảnh với {0} trong lần nhập này.', [twin.name]));
    // Plates of a refused frame get the frame's fate as their reason and aren't checked
    // themselves.
    if (reason) skipped.addFrame(frame, reason);
    else kept.push({ ...frame, plateH: checkPlate(frame.plateH), plateV: checkPlate(frame.plateV) });
  }
  for (const index of unused) skipped.add(files[index]!, tr('Tấm chữ không có khung cùng tên.'));
  return kept;
}

class Skipped {
  readonly rows: SkippedPicture[] = [];
  dup = 0;

  add({ name, info }: Inspected, reason: string): void {
    this.rows.push({ name, reason });
    // Duplicates are recognised by their text, so problem and this test must both build it with
    // duplicateText. A plate dropped along with its frame has another reason and isn't counted.
    if (info && reason === duplicateText(info)) this.dup += 1;
  }

  /**
   * A frame with two plates adds three rows, so the number skipped counts files and not frames.
   */
  addFrame(frame: FrameWithPlates, reason: string): void {
    this.add(frame, reason);
    for (const plate of platesOf(frame)) {
      this.add(plate, tr('Khung {0} bị bỏ qua nên tấm chữ này không dùng.', [frame.name]));
    }
  }
}

function duplicateText({ duplicateOf }: PictureInfo): string {
  return tr('Đã có trong bộ {0}.', [shownName(duplicateOf ?? '')]);
}

function platesOf({ plateH, plateV }: FrameWithPlates): Inspected[] {
  return [plateH, plateV].filter((plate) => plate !== null);
}

function sizeOf(info: PictureInfo | undefined): Size {
  return [info?.width ?? 0, info?.height ?? 0];
}
