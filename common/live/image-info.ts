/** An animated PNG is a `png`. */
export type ImageType = 'png' | 'gif' | 'webp';

/**
 * Checking `error` tells the two apart: without it, width and height are numbers.
 */
export type ImageInfo =
  | { type: ImageType; width: number; height: number; animated: boolean; error?: undefined }
  | { type: ImageType; width: null; height: null; animated: false; error: string };

type Header = { width: number; height: number; animated: boolean } | null;

const FORMATS = {
  png: { label: 'PNG', read: pngHeader },
  gif: { label: 'GIF', read: gifHeader },
  webp: { label: 'WebP', read: webpHeader },
};

/** What a file is by its signature, whatever its name says. */
export function imageType(bytes: Uint8Array): ImageType | null {
  if (standsAt(bytes, 0, '\x89PNG\r\n\x1a\n')) return 'png';
  if (standsAt(bytes, 0, 'GIF87a') || standsAt(bytes, 0, 'GIF89a')) return 'gif';
  return standsAt(bytes, 0, 'RIFF') && standsAt(bytes, 8, 'WEBP') ? 'webp' : null;
}

/** Measures a picture from its header, without decoding it. Null for anything but a PNG, a GIF or a WebP. */
export function imageInfo(bytes: Uint8Array): ImageInfo | null {
  const type = imageType(bytes);
  if (!type) return null;
  const { label, read } = FORMATS[type];
  // The view takes over the offset, as `bytes` may be a slice of a larger buffer.
  const header = read(bytes, new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength));
  if (header) return { type, ...header };
  return { type, width: null, height: null, animated: false, error: `Ảnh ${label} hỏng hoặc thiếu phần đầu tệp.` };
}

function pngHeader(bytes: Uint8Array, view: DataView): Header {
  if (bytes.length < 24 || !standsAt(bytes, 12, 'IHDR')) return null;
  const size = { width: view.getUint32(16), height: view.getUint32(20) };
  // A step is the data plus 12 bytes for length, type and checksum: IHDR with 13 bytes leads from
  // 8 to 33. It is never zero, so the loop ends even on broken lengths.
  for (let chunk = 8; chunk + 8 <= bytes.length; chunk += 12 + view.getUint32(chunk)) {
    if (standsAt(bytes, chunk + 4, 'acTL')) return { ...size, animated: true };
    if (standsAt(bytes, chunk + 4, 'IDAT') || standsAt(bytes, chunk + 4, 'IEND')) break;
  }
  return { ...size, animated: false };
}

function gifHeader(bytes: Uint8Array, view: DataView): Header {
  if (bytes.length < 13) return null;
  return { width: view.getUint16(6, true), height: view.getUint16(8, true), animated: hasTwoImages(bytes) };
}

function hasTwoImages(gif: Uint8Array): boolean {
  // The top bit says that a table follows, the low three its size: 0x87 gives 3 << 8, or 768
  // bytes. Past the end `packed` falls back to 0.
  const colorTable = (packed = 0) => (packed & 0x80 ? 3 << ((packed & 7) + 1) : 0);
  let images = 0;
  let at = 13 + colorTable(gif[10]);
  while (at < gif.length) {
    if (gif[at] === 0x2c && at + 10 <= gif.length) {
      if (++images === 2) return true;
      // Ten bytes of descriptor and one code size stand before the data blocks, besides a colour
      // table of the image's own.
      at += 11 + colorTable(gif[at + 9]);
    } else if (gif[at] === 0x21) at += 2;
    else break;
    // Data follows in blocks, each behind its length, up to an empty one.
    for (let length = gif[at]; length; length = gif[at]) at += 1 + length;
    // Steps over the empty block. In a cut file `length` was undefined, which ends both loops.
    at++;
  }
  return false;
}

function webpHeader(bytes: Uint8Array, view: DataView): Header {
  if (standsAt(bytes, 12, 'VP8X') && bytes.length >= 30) {
    // Sides are stored less one in 24 bits, low byte first: 299 means 300.
    const side = (at: number) => 1 + view.getUint16(at, true) + (view.getUint8(at + 2) << 16);
    return { width: side(24), height: side(27), animated: (view.getUint8(20) & 2) !== 0 };
  }
  if (standsAt(bytes, 12, 'VP8 ') && bytes.length >= 30) {
    const isKeyFrame = (view.getUint8(20) & 1) === 0 && standsAt(bytes, 23, '\x9d\x01\x2a');
    // The upper two bits aren't part of the size.
    const side = (at: number) => view.getUint16(at, true) & 0x3fff;
    return isKeyFrame ? { width: side(26), height: side(28), animated: false } : null;
  }
  if (standsAt(bytes, 12, 'VP8L') && bytes.length >= 25 && bytes[20] === 0x2f) {
    // Two sides less one share this number, 14 bits each: 300 by 70 is 299 + (69 << 14).
    const sides = view.getUint32(21, true);
    return { width: (sides & 0x3fff) + 1, height: ((sides >>> 14) & 0x3fff) + 1, animated: false };
  }
  return null;
}

/**
 * Past the end a byte is undefined and equals no character code, so a short file gives false
 * instead of throwing.
 */
function standsAt(bytes: Uint8Array, at: number, mark: string): boolean {
  for (let index = 0; index < mark.length; index++) {
    if (bytes[at + index] !== mark.charCodeAt(index)) return false;
  }
  return true;
}
