import { clamp } from '../../../common/clamp.ts';
import type { Box, Circle, Size, SkinFrame, SkinManifest } from '../../../common/live/packs/manifest.ts';
import { OPEN_HOLE_TAG, UPLOAD_PACK } from '../../../common/live/packs/names.ts';
import { isRecord } from '../../../common/record-checks.ts';
import { hundredths, mapValues } from './manifest-values.ts';

/** A picture that takes the place of a pack's file. Sizes and the circle are in pixels. */
export interface NewPicture {
  file: string;
  sha256: string;
  oldSize: Size | null;
  newSize: Size;
  avatar: Circle | null;
  hole: boolean | null;
}

/**
 * The next version of a manifest, with every use of a replaced file scaled to its new picture. It is laid over `given`,
 * the file's own JSON, so that keys which the format doesn't know stay. `pictures`: by the file they replace.
 */
export function rewriteManifest(
  given: Record<string, unknown>,
  manifest: SkinManifest,
  pictures: ReadonlyMap<string, NewPicture>,
): Record<string, unknown> {
  const sha256 = Object.entries(manifest.sha256).map(([name, hash]) => {
    const picture = pictures.get(name);
    return picture ? [picture.file, picture.sha256] : [name, hash];
  });
  const next = { ...given, version: manifest.version + 1, sha256: Object.fromEntries(sha256) };
  if (manifest.kind === 'frame') {
    const written: unknown[] = Array.isArray(given.frames) ? given.frames : [];
    const frames = manifest.frames.map((frame, index) =>
      rewriteFrame(fieldsOf(written[index]), frame, pictures, manifest.id === UPLOAD_PACK),
    );
    return { ...next, frames };
  }
  const layers = mapValues(manifest.layers, (layer, key) => {
    const written = fieldsOf(fieldsOf(given.layers)[key]);
    const picture = pictures.get(layer.file);
    if (!picture) return written;
    const { size, scaleBox } = rescale(layer.size, picture);
    return { ...written, file: picture.file, size, ...(Boolean(written.box) && { box: scaleBox(layer.box) }) };
  });
  return { ...next, layers };
}

function rewriteFrame(
  written: Record<string, unknown>,
  frame: SkinFrame,
  pictures: ReadonlyMap<string, NewPicture>,
  isUploaded: boolean,
): Record<string, unknown> {
  const next = { ...written };
  const picture = pictures.get(frame.file);
  if (picture) {
    const { size, factors } = rescale(frame.size, picture);
    const avatar = picture.avatar
      ? scaleCircle(picture.avatar, ratio(size, picture.newSize), size)
      : scaleCircle(frame.avatar, factors, size);
    Object.assign(next, { file: picture.file, size, avatar });
    if (isUploaded && picture.hole !== null) {
      next.tags = [...frame.tags.filter((tag) => tag !== OPEN_HOLE_TAG), ...(picture.hole ? [] : [OPEN_HOLE_TAG])];
    }
  }
  for (const [side, plate] of Object.entries(frame.plate ?? {})) {
    const platePicture = pictures.get(plate.file);
    if (!platePicture) continue;
    const { size, scaleBox } = rescale(plate.size, platePicture);
    const plates = fieldsOf(next.plate);
    const scaled = { file: platePicture.file, size, text: scaleBox(plate.text) };
    next.plate = { ...plates, [side]: { ...fieldsOf(plates[side]), ...scaled } };
  }
  return next;
}

/** A size that is declared apart from the pixels, as for art drawn at twice its size, keeps its scale. */
function rescale(declared: Size, { oldSize, newSize }: NewPicture) {
  const factors = ratio(newSize, oldSize ?? declared);
  const [byX, byY] = factors;
  const size: Size = [hundredths(declared[0] * byX), hundredths(declared[1] * byY)];
  const scaleBox = ([x, y, width, height]: Box): Box => {
    const [left, across] = spanIn(x * byX, width * byX, size[0]);
    const [top, down] = spanIn(y * byY, height * byY, size[1]);
    return [left, top, across, down];
  };
  return { size, factors, scaleBox };
}

function spanIn(position: number, length: number, size: number): [position: number, length: number] {
  const start = within(position, 0, size - 0.01);
  let span = within(length, 0.01, size - start);
  // The sum of two rounded numbers may pass the size by a hair, which the manifest's check would refuse.
  while (span > 0.01 && start + span > size) span = hundredths(span - 0.01);
  return [start, span];
}

function scaleCircle([x, y, diameter]: Circle, [byX, byY]: Size, [width, height]: Size): Circle {
  return [
    within(x * byX, 0, width),
    within(y * byY, 0, height),
    within(diameter * Math.min(byX, byY), 0.01, Math.max(width, height)),
  ];
}

function ratio(size: Size, to: Size): Size {
  return [size[0] / to[0], size[1] / to[1]];
}

function within(value: number, least: number, most: number): number {
  return hundredths(clamp(value, least, most));
}

function fieldsOf(value: unknown): Record<string, unknown> {
  return isRecord(value) ? value : {};
}
