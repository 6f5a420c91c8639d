import { hash } from 'node:crypto';
import { mkdirSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import sharp from 'sharp';

// Folders for `importFolder`, with pictures that a browser can draw.

export const CONSENT = { uploader: 'Lan', rightsConfirmed: true };

/** A picture of one colour. */
export function picture(
  width: number,
  height: number,
  color = '#2989ed',
  type: 'png' | 'gif' | 'webp' = 'png',
): Promise<Buffer> {
  return sharp({ create: { width, height, channels: 4, background: color } })
    .toFormat(type)
    .toBuffer();
}

/** Answers the path. */
export function writeBytes(path: string, bytes: Uint8Array | string): string {
  mkdirSync(dirname(path), { recursive: true });
  writeFileSync(path, bytes);
  return path;
}

/** Writes the files and a manifest that lists them. Answers the folder. */
export function writePack(folder: string, manifest: object, files: Record<string, Uint8Array>): string {
  const sha256 = Object.entries(files).map(([name, bytes]) => {
    writeBytes(join(folder, name), bytes);
    return [name, hash('sha256', bytes)];
  });
  writeBytes(join(folder, 'manifest.json'), JSON.stringify({ sha256: Object.fromEntries(sha256), ...manifest }));
  return folder;
}

/** The pack `san-khau`: two tiers and Fever, with a bar and a spark that follows it. */
export const SOLO_MANIFEST = {
  id: 'san-khau',
  kind: 'solo',
  name: 'Sân khấu',
  version: 1,
  canvas: [400, 200],
  tiers: 2,
  layers: {
    'nen-t1': { file: 'nen-t1.png', at: [0, 0], size: [400, 200] },
    'nen-t2': { file: 'nen-t2.png', at: [0, 0], size: [400, 200] },
    thanh: { file: 'thanh.png', at: [40, 150], size: [320, 20], clip: 'score', box: [10, 0, 300, 20] },
    'thanh-fever': { file: 'thanh.png', at: [40, 150], size: [320, 20], clip: 'fever' },
    sao: { file: 'sao.png', at: [30, 140], size: [40, 40], follow: 'thanh' },
  },
  states: { t1: ['nen-t1', 'thanh', 'sao'], t2: ['nen-t2', 'thanh', 'sao'], fever: ['nen-t2', 'thanh-fever'] },
  slots: {
    name: { x: 40, y: 20, w: 320, h: 45 },
    score: { x: 40, y: 80, w: 200, h: 50, size: 40 },
    clock: { x: 260, y: 80, w: 100, h: 50 },
  },
};

/** The pack `khung-mau`: `khung-1` has both plates, `khung-2` none. */
export const FRAME_MANIFEST = {
  id: 'khung-mau',
  kind: 'frame',
  name: 'Khung mẫu',
  version: 1,
  frames: [
    {
      id: 'khung-1',
      file: 'khung-1.png',
      size: [180, 150],
      avatar: [90, 75, 100],
      color: '#ffe14d',
      plate: {
        h: { file: 'chu-ngang.png', size: [300, 100], text: [15, 14, 228, 72] },
        v: { file: 'chu-doc.png', size: [100, 300], text: [15, 18, 70, 264] },
      },
    },
    { id: 'khung-2', file: 'khung-2.png', size: [160, 160], avatar: [80, 80, 96], tags: ['vàng'] },
  ],
};

/** `changes` are laid over the manifest, `files` over the pictures. Answers the folder. */
export async function writeSoloPack(folder: string, changes = {}, files = {}): Promise<string> {
  const pictures = {
    'nen-t1.png': await picture(400, 200, '#1d2a55'),
    'nen-t2.png': await picture(400, 200, '#551d4a'),
    'thanh.png': await picture(320, 20, '#f2a516'),
    'sao.png': await picture(40, 40, '#ffffff'),
  };
  return writePack(folder, { ...SOLO_MANIFEST, ...changes }, { ...pictures, ...files });
}

/** The same for the frame pack. Its frames let the avatar shine through. */
export async function writeFramePack(folder: string, changes = {}, files = {}): Promise<string> {
  const pictures = {
    'khung-1.png': await picture(180, 150, '#f2a51655'),
    'khung-2.png': await picture(160, 160, '#e5395055'),
    'chu-ngang.png': await picture(300, 100, '#1d2a55'),
    'chu-doc.png': await picture(100, 300, '#1d2a55'),
  };
  return writePack(folder, { ...FRAME_MANIFEST, ...changes }, { ...pictures, ...files });
}
