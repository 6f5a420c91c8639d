/*
 * Checks type, size and animation on pictures that sharp encodes afresh, so no sample files are
 * needed. Each one is then cut at every length, where a reader that runs past the end would throw
 * and fail the test.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import sharp from 'sharp';
import { imageInfo } from './image-info.ts';

const plain = (channels: 3 | 4) => sharp({ create: { width: 300, height: 70, channels, background: '#f008' } });
const chunk = (type: string) => Buffer.concat([Buffer.alloc(4), Buffer.from(type), Buffer.alloc(4)]);

test('pictures are measured from their headers, and no beginning of one makes that fail', async () => {
  const png = await plain(4).png().toBuffer();
  // A function, because `mirrored` is assigned only on the next line; it is read when the cases
  // call this.
  const moving = () => sharp([png, mirrored], { join: { animated: true } });
  const mirrored = await sharp(png).negate().png().toBuffer();
  // Byte 33 is where IHDR ends, and the last 12 bytes are IEND: an `acTL` behind the image data
  // doesn't count.
  const cases: [Buffer, string, boolean][] = [
    [png, 'png', false],
    [Buffer.concat([png.subarray(0, 33), chunk('acTL'), png.subarray(33)]), 'png', true],
    [Buffer.concat([png.subarray(0, -12), chunk('acTL'), png.subarray(-12)]), 'png', false],
    [await plain(3).gif().toBuffer(), 'gif', false],
    [await moving().gif().toBuffer(), 'gif', true],
    [await plain(3).webp().toBuffer(), 'webp', false],
    [await plain(3).webp({ lossless: true }).toBuffer(), 'webp', false],
    [await plain(4).webp().toBuffer(), 'webp', false],
    [await moving().webp().toBuffer(), 'webp', true],
  ];
  for (const [bytes, type, animated] of cases) {
    assert.deepEqual(imageInfo(bytes), { type, width: 300, height: 70, animated });
    for (let length = 0; length < bytes.length; length++) imageInfo(bytes.subarray(0, length));
    // Twelve bytes keep each signature but not the size.
    assert.match(imageInfo(bytes.subarray(0, 12))?.error ?? '', /^Ảnh (PNG|GIF|WebP) hỏng hoặc thiếu phần đầu tệp\.$/);
  }
  assert.equal(imageInfo(Buffer.from('RIFF....WAVEfmt ')), null);
});
