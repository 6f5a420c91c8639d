/** The pack that holds the frames uploaded on this PC. */
export const UPLOAD_PACK = 'khung-tai-len';
export const UPLOAD_NAME = 'Khung tải lên';
export const UPLOAD_OWNER = 'Drumel – tải lên trên PC này';

/** The tag of an uploaded frame in which no closed hole for the avatar was found. */
export const OPEN_HOLE_TAG = 'lo-ho';

/** With any extension, or none, Windows takes these for its devices. */
const WINDOWS_DEVICE = /^(con|prn|aux|nul|com\d|lpt\d)(\.|$)/;

/** The id is also the name of the pack's folder. */
export function validPackId(id: unknown): id is string {
  return typeof id === 'string' && /^[a-z0-9][a-z0-9-]{0,39}$/.test(id) && !isReservedPackId(id);
}

/** Well formed, and not to be had. */
export function isReservedPackId(id: string): boolean {
  return id === 'custom' || WINDOWS_DEVICE.test(id);
}

/** A layer's key or a frame's id. */
export function validKey(key: unknown): key is string {
  return typeof key === 'string' && /^[a-z0-9-]{1,40}$/.test(key);
}

/** How a card names its frame: `PACK/FRAME`. Null for any other text. */
export function readFrameRef(ref: unknown): { pack: string; frame: string } | null {
  const [pack, frame, ...more] = typeof ref === 'string' ? ref.split('/') : [];
  return validPackId(pack) && validKey(frame) && more.length === 0 ? { pack, frame } : null;
}

/** A picture's name in a pack: it leads nowhere else. */
export function validSkinFile(name: unknown): name is string {
  return (
    typeof name === 'string' &&
    /^[a-z0-9][a-z0-9._-]{0,79}\.(png|webp|gif)$/.test(name) &&
    !name.includes('..') &&
    !WINDOWS_DEVICE.test(name)
  );
}

/** A name as it is compared: without accents, capitals and blanks at its ends. */
export function foldName(name: string): string {
  return name
    .normalize('NFD')
    .replace(/[\u0300-\u036f]/g, '')
    .toLowerCase()
    .replaceAll('đ', 'd')
    .trim();
}

/** A file's name without its last extension. */
export function stemOf(name: string): string {
  return name.replace(/\.[^.]*$/, '');
}
