/*
 * Turns the untyped `frames` list of a manifest into checked frames, or refuses at the first fault
 * with a message that names the frame. The list's length and the ids are settled first, then each
 * frame goes through its own check, which hands the name box, the plates and the tags to helpers.
 * Results are built anew from known keys, so whatever else a frame carries is dropped. Picture
 * names are looked up in the head's `sha256` table, so the head must have been checked before.
 */
import { UPLOAD_LIMITS } from '../../../common/live/packs/limits.ts';
import {
  type ManifestHead,
  PLATE_SIDES,
  type Plates,
  type SkinFrame,
  type SkinPlate,
} from '../../../common/live/packs/manifest.ts';
import { UPLOAD_PACK, validKey } from '../../../common/live/packs/names.ts';
import { isRecord, isWithin } from '../../../common/record-checks.ts';
import { flag, isText, refuse } from '../checks.ts';
import { boxInside, isAbsent, isColor, listedFile, numbers, pair, shown } from './manifest-values.ts';

export function checkFrames(frames: unknown, head: ManifestHead): SkinFrame[] {
  // The pack of uploads may be empty, while another pack needs at least one frame.
  const [least, most] = head.id === UPLOAD_PACK ? [0, UPLOAD_LIMITS.frames] : [1, 200];
  if (!Array.isArray(frames) || !isWithin(frames.length, least, most)) {
    refuse(`frames cần từ ${least} đến ${most} khung.`);
  }
  const ids = new Set<string>();
  return frames.map((frame: unknown, index) => {
    if (!isRecord(frame) || !validKey(frame.id)) {
      refuse(`Khung thứ ${index + 1}: id chỉ gồm chữ thường, số, dấu gạch ngang (1–40 ký tự).`);
    }
    // The set outlives the single frame: of two frames called `khung-2`, the second is refused.
    if (ids.has(frame.id)) refuse(`Mã khung bị trùng: ${frame.id}.`);
    ids.add(frame.id);
    return checkFrame(frame, frame.id, head);
  });
}

function checkFrame(frame: Record<string, unknown>, id: string, head: ManifestHead): SkinFrame {
  const place = `Khung ${id}`;
  const file = listedFile(frame.file, head.sha256);
  const size = pair(frame.size, 16, 2048) ?? refuse(`${place}: size phải là [rộng, cao] từ 16 đến 2048.`);
  // Anything but three numbers in range comes back as an empty list, so the diameter falls to 0
  // and is refused below. The bound here is the longer side, hence the separate look at x and y:
  // in a frame of 160 × 100, y = 101 passes here and fails there.
  const [x = 0, y = 0, diameter = 0] = numbers(frame.avatar, 3, 0, Math.max(...size));
  if (x > size[0] || y > size[1] || diameter === 0) {
    refuse(`${place}: avatar phải là [tâm x, tâm y, đường kính] nằm trong khung.`);
  }
  const color = frame.color ?? null;
  if (color !== null && !isColor(color)) refuse(`${place}: màu chữ không hợp lệ (${shown(color)}).`);
  return {
    id,
    file,
    size,
    avatar: [x, y, diameter],
    color,
    nameBox: checkNameBox(frame.nameBox ?? {}, place),
    plate: checkPlates(frame.plate ?? {}, place, head),
    default: flag(frame.default ?? false, `${place}: default phải là true hoặc false.`),
    tags: checkTags(frame.tags ?? [], place),
  };
}

function checkNameBox(box: unknown, place: string): SkinFrame['nameBox'] {
  if (!isRecord(box)) refuse(`${place}: nameBox không hợp lệ.`);
  // A missing colour and a null one both come out as null.
  const color = (part: string) => {
    const value = box[part] ?? null;
    return value === null || isColor(value)
      ? value
      : refuse(`${place}: màu nameBox.${part} không hợp lệ (${shown(value)}).`);
  };
  return { bg: color('bg'), border: color('border') };
}

function checkPlates(given: unknown, place: string, { sha256 }: ManifestHead): Plates<SkinPlate> | null {
  if (!isRecord(given)) refuse(`${place}: plate không hợp lệ.`);
  const plates: Plates<SkinPlate> = {};
  for (const side of PLATE_SIDES) {
    const plate = given[side];
    // A side given as null is skipped like a missing one, not refused.
    if (isAbsent(plate)) continue;
    if (!isRecord(plate)) refuse(`${place}: plate.${side} không hợp lệ.`);
    const file = listedFile(plate.file, sha256);
    const size =
      pair(plate.size, 16, 2048) ?? refuse(`${place}: plate.${side}.size phải là [rộng, cao] từ 16 đến 2048.`);
    // On a plate of 20 × 20, the box [1, 1, 20, 5] reaches x = 21 and is refused.
    const text =
      boxInside(plate.text, size) ??
      refuse(`${place}: plate.${side}.text phải là [x, y, rộng, cao] nằm trong tấm chữ.`);
    plates[side] = { file, size, text };
  }
  // With neither side given the answer is null, so an empty `plate` and a missing one look the
  // same to readers.
  return plates.h || plates.v ? plates : null;
}

function checkTags(tags: unknown, place: string): string[] {
  // A tag of blanks is refused, as trimming would leave nothing of it.
  const isTag = (tag: unknown): tag is string => isText(tag, 40) && tag.trim() !== '';
  if (!Array.isArray(tags) || tags.length > 20 || !tags.every(isTag)) {
    refuse(`${place}: tags là danh sách chữ (tối đa 20 nhãn, mỗi nhãn ≤ 40 ký tự).`);
  }
  return tags.map((tag) => tag.trim());
}
