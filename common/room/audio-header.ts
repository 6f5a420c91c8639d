/** The library's audio formats: media type by lower-case file extension. */
export const MIME: ReadonlyMap<string, string> = new Map([
  ['.wav', 'audio/wav'],
  ['.mp3', 'audio/mpeg'],
  ['.ogg', 'audio/ogg'],
  ['.flac', 'audio/flac'],
  ['.m4a', 'audio/mp4'],
  ['.mp4', 'video/mp4'],
]);

/** Bytes of the largest audio file. */
export const MAX_AUDIO = 100 * 1024 * 1024;

/** How many of a file's first bytes the check below needs. */
export const HEADER_BYTES = 128;

/**
 * Whether a file's first bytes fit its lower-case extension. Whether it can be decoded shows only when it is played.
 * `fileSize` is that of the whole file, in bytes.
 */
export function hasAudioMagic(head: Uint8Array, extension: string, fileSize: number): boolean {
  switch (extension) {
    case '.wav':
      return ['RIFF', 'RF64'].includes(word(head, 0)) && word(head, 8) === 'WAVE';
    case '.ogg':
      return head.length >= 27 && word(head, 0) === 'OggS' && head[4] === 0;
    case '.flac':
      return head.length >= 8 && word(head, 0) === 'fLaC';
    case '.mp3':
      return head.length >= 10 && (hasId3Tag(head) || hasMpegFrame(head));
    case '.m4a':
    case '.mp4':
      return mp4Header(head, fileSize);
    default:
      return false;
  }
}

/** Four bytes as text; shorter where the bytes end. */
function word(bytes: Uint8Array, offset: number): string {
  return String.fromCharCode(...bytes.subarray(offset, offset + 4));
}

function hasId3Tag(head: Uint8Array): boolean {
  return /^ID3[\u0002-\u0004]$/.test(word(head, 0));
}

function hasMpegFrame([sync = 0, version = 0, rates = 0]: Uint8Array): boolean {
  return (
    sync === 0xff &&
    (version & 0xe0) === 0xe0 &&
    (version & 0x18) !== 0x08 &&
    (version & 0x06) !== 0 &&
    (rates & 0xf0) !== 0xf0 &&
    (rates & 0x0c) !== 0x0c
  );
}

const MP4_BRAND = /^(M4[ABV] |iso[m2-9]|mp4[12]|avc1|dash|qt {2})$/;

/** Whether a file begins with a file-type box that names a known brand. */
export function mp4Header(head: Uint8Array, fileSize: number): boolean {
  if (head.length < 16 || word(head, 4) !== 'ftyp') return false;
  const view = new DataView(head.buffer, head.byteOffset, head.byteLength);
  let boxSize = view.getUint32(0);
  let brands = 8;
  if (boxSize === 1) {
    if (head.length < 24) return false;
    boxSize = Number(view.getBigUint64(8));
    brands = 16;
  }
  if (boxSize < brands + 8 || boxSize > fileSize || (boxSize - brands) % 4 !== 0) return false;

  const minorVersion = brands + 4;
  for (let offset = brands; offset + 4 <= Math.min(head.length, boxSize); offset += 4) {
    if (offset !== minorVersion && MP4_BRAND.test(word(head, offset))) return true;
  }
  return false;
}
