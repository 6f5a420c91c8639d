/*
 * Unpacks a zip archive held in memory into a map from entry name to text. On the way it asserts
 * that the directory ends right where the end record begins and that each entry's checksum fits.
 */
import assert from 'node:assert/strict';
import { crc32, inflateRawSync } from 'node:zlib';

/** Reads an archive as every program does: from its end record to the directory to the entries. */
export function unzip(archive: Buffer): Map<string, string> {
  // The end record takes 22 bytes only without an archive comment; with one, the signature check
  // fails.
  const end = archive.length - 22;
  assert.equal(archive.readUInt32LE(end), 0x06054b50);
  const entries = new Map<string, string>();
  let at = archive.readUInt32LE(end + 16);
  assert.equal(at + archive.readUInt32LE(end + 12), end);
  for (let left = archive.readUInt16LE(end + 10); left > 0; left--) {
    assert.equal(archive.readUInt32LE(at), 0x02014b50);
    const nameLength = archive.readUInt16LE(at + 28);
    const name = archive.toString('utf8', at + 46, at + 46 + nameLength);
    const local = archive.readUInt32LE(at + 42);
    assert.deepEqual(archive.subarray(local + 4, local + 30), archive.subarray(at + 6, at + 32), 'headers differ');
    const from = local + 30 + nameLength;
    const data = inflateRawSync(archive.subarray(from, from + archive.readUInt32LE(at + 20)));
    assert.equal(crc32(data), archive.readUInt32LE(at + 16));
    entries.set(name, data.toString());
    at += 46 + nameLength;
  }
  return entries;
}
