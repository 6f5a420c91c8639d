/*
 * Runs `hasAudioMagic` over a table of hand-made file beginnings, each with the answer expected
 * for its extension. Most rows differ from an accepted one in a single detail, so a failure points
 * at the rule that broke.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { hasAudioMagic } from './audio-header.ts';

/** Bytes written as text, or numbers for the bytes that are none. */
const bytes = (...parts: (string | number[])[]) =>
  Buffer.concat(parts.map((part) => (typeof part === 'string' ? Buffer.from(part, 'latin1') : Buffer.from(part))));

test('the first bytes of a file have to fit its extension', () => {
  // Carries the short headers past the least lengths of 27 bytes for `.ogg` and 10 for `.mp3`, and
  // gives "OggS" the zero that must follow it.
  const zeros = '\0'.repeat(24);
  const cases: [fits: boolean, extension: string, head: Buffer, fileSize?: number][] = [
    [true, '.wav', bytes('RIFF....WAVE')],
    [true, '.wav', bytes('RF64....WAVE')],
    [false, '.wav', bytes('RIFX....WAVE')],
    [false, '.wav', bytes('RIFF....WAV')],
    [true, '.ogg', bytes('OggS', zeros)],
    [false, '.ogg', bytes('OggS\u0001', zeros)],
    [true, '.flac', bytes('fLaC....')],
    [true, '.mp3', bytes('ID3\u0003', zeros)],
    [false, '.mp3', bytes('ID3\u0005', zeros)],
    [true, '.mp3', bytes([0xff, 0xfb, 0x90], zeros)],
    [false, '.mp3', bytes([0xff, 0xeb, 0x90], zeros)],
    [false, '.mp3', bytes([0xff, 0xf9, 0x90], zeros)],
    [false, '.mp3', bytes([0xff, 0xfb, 0xf0], zeros)],
    [false, '.mp3', bytes([0xff, 0xfb, 0x9c], zeros)],
    [true, '.m4a', bytes([0, 0, 0, 16], 'ftypM4A \0\0\0\0')],
    [true, '.mp4', bytes([0, 0, 0, 20], 'ftyp????\0\0\0\0isom')],
    [false, '.mp4', bytes([0, 0, 0, 16], 'ftyp????isom')],
    [false, '.mp4', bytes([0, 0, 0, 16], 'ftyp????\0\0\0\0isom')],
    [false, '.mp4', bytes([0, 0, 0, 18], 'ftypisom\0\0\0\0isom')],
    [false, '.mp4', bytes([0, 0, 1, 0], 'ftypisom\0\0\0\0')],
    [true, '.mp4', bytes([0, 0, 1, 0], 'ftypisom\0\0\0\0'), 256],
    [true, '.mp4', bytes([0, 0, 0, 1], 'ftyp', [0, 0, 0, 0, 0, 0, 0, 24], 'qt  \0\0\0\0')],
    [false, '.mp4', bytes([0, 0, 0, 1], 'ftyp', [255, 0, 0, 0, 0, 0, 0, 24], 'qt  \0\0\0\0')],
    [false, '.exe', bytes('RIFF....WAVE')],
  ];
  // Without a size of its own a row counts as a whole file. The box of 256 bytes is therefore
  // refused at 16 bytes and accepted once the file size is given as 256.
  for (const [fits, extension, head, fileSize = head.length] of cases) {
    assert.equal(
      hasAudioMagic(head, extension, fileSize),
      fits,
      `${extension} ${JSON.stringify(head.toString('latin1'))}`,
    );
  }
});
