import { Readable } from 'node:stream';
import { buffer } from 'node:stream/consumers';
import { crc32, createDeflateRaw } from 'node:zlib';

export interface ZipEntry {
  name: string;
  /** The text, in pieces that are taken one after the other while the archive is written. */
  data: Iterable<string>;
}

/** Bit 11: names are UTF-8. */
const FLAGS = 0x0800;
const DEFLATE = 8;
/** The version that can extract DEFLATE. */
const VERSION = 20;

/**
 * The bytes of a ZIP archive, its entries in the order given and stamped with the local time of `when`. Other work of
 * the process goes on between two pieces.
 */
export async function zip(entries: readonly ZipEntry[], when = new Date()): Promise<Buffer> {
  const { time, date } = stamp(when);
  const bodies: Buffer[] = [];
  const directory: Buffer[] = [];
  let offset = 0;

  for (const { name, data } of entries) {
    const { packed, size, checksum } = await pack(data);
    const path = Buffer.from(name);
    // The fields that both headers of an entry share, from "version needed" to "extra field length".
    const shared = fields(
      [2, VERSION],
      [2, FLAGS],
      [2, DEFLATE],
      [2, time],
      [2, date],
      [4, checksum],
      [4, packed.length],
      [4, size],
      [2, path.length],
      [2, 0],
    );
    const local = Buffer.concat([fields([4, 0x04034b50]), shared, path, packed]);
    // After the shared fields: comment length, disk, internal and external attributes, place of the entry.
    const rest = fields([2, 0], [2, 0], [2, 0], [4, 0], [4, offset]);
    directory.push(fields([4, 0x02014b50], [2, VERSION]), shared, rest, path);
    bodies.push(local);
    offset += local.length;
  }

  const central = Buffer.concat(directory);
  const end = fields(
    [4, 0x06054b50],
    [2, 0],
    [2, 0],
    [2, entries.length],
    [2, entries.length],
    [4, central.length],
    [4, offset],
    [2, 0],
  );
  return Buffer.concat([...bodies, central, end]);
}

async function pack(data: Iterable<string>): Promise<{ packed: Buffer; size: number; checksum: number }> {
  let size = 0;
  let checksum = 0;
  function* bytes(): Generator<Buffer> {
    for (const piece of data) {
      const part = Buffer.from(piece);
      size += part.length;
      checksum = crc32(part, checksum);
      yield part;
    }
  }
  const packed = await buffer(Readable.from(bytes()).compose(createDeflateRaw()));
  return { packed, size, checksum };
}

/** Little-endian fields of a header, each as its size in bytes and its value. A value that doesn't fit is an error. */
function fields(...list: [size: 2 | 4, value: number][]): Buffer {
  const bytes = Buffer.alloc(list.reduce((sum, [size]) => sum + size, 0));
  let at = 0;
  for (const [size, value] of list) at = bytes.writeUIntLE(value, at, size);
  return bytes;
}

function stamp(when: Date): { time: number; date: number } {
  const year = when.getFullYear() - 1980;
  if (!(year >= 0 && year < 128)) throw new RangeError('A ZIP archive holds dates from 1980 to 2107.');
  return {
    time: when.getHours() * 2048 + when.getMinutes() * 32 + Math.floor(when.getSeconds() / 2),
    date: year * 512 + (when.getMonth() + 1) * 32 + when.getDate(),
  };
}
