import { join } from 'node:path';
import type { Locator } from 'playwright-core';
import sharp from 'sharp';
import type { ProfileCardConfig } from '../../common/live/extras-settings.ts';
import { picture, writeBytes } from '../../desktop/live/testing/packs.ts';
import type { Panel } from './panel.ts';

// Frames, drops and cards for the tests and the benchmark of the card editor.

/** A frame with a round hole of diameter `d` in its middle. One wider than the frame isn't closed. */
export function framePicture(width: number, height: number, d: number, color = '#f2a516'): Promise<Buffer> {
  const hole = `M${(width - d) / 2} ${height / 2}a${d / 2} ${d / 2} 0 1 0 ${d} 0a${d / 2} ${d / 2} 0 1 0 ${-d} 0`;
  const path = `<path fill="${color}" fill-rule="evenodd" d="M0 0H${width}V${height}H0z${hole}"/>`;
  return sharp(Buffer.from(`<svg width="${width}" height="${height}">${path}</svg>`))
    .png()
    .toBuffer();
}

/** 400 files, as many as one import takes: `khung-1` to `khung-300`, the first hundred with a plate. Answers the folder. */
export async function writeManyFrames(folder: string, side: number): Promise<string> {
  const write = async (number: number) => {
    const color = `#${(0x402000 + number * 40_503).toString(16).padStart(7, '0').slice(1)}`;
    const hole = (number % 2 ? 0.5 : 0.75) * side;
    writeBytes(join(folder, `khung-${number}.png`), await framePicture(side, side, hole, color));
    if (number <= 100) writeBytes(join(folder, 'chữ', `chu-ngang-${number}.png`), await picture(300, 100, color));
  };
  await Promise.all(Array.from({ length: 300 }, (_, index) => write(index + 1)));
  return folder;
}

/** Drops files and folders as the file manager does. */
export async function dropFiles(place: Locator, files: string[]): Promise<void> {
  const page = place.page();
  await place.scrollIntoViewIfNeeded();
  const { x, y, width, height } = (await place.boundingBox())!;
  const browser = await page.context().newCDPSession(page);
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const) {
    const data = { items: [], files, dragOperationsMask: 1 };
    await browser.send('Input.dispatchDragEvent', { type, x: x + width / 2, y: y + height / 2, data });
  }
  await browser.detach();
}

/** `card0001`, `card0002` and so on. */
export function testCard(number: number, changes: Partial<ProfileCardConfig> = {}): ProfileCardConfig {
  return {
    id: `card${String(number).padStart(4, '0')}`,
    label: `Thẻ ${number}`,
    visible: true,
    layout: 'ngang',
    frame: null,
    avatar: { source: 'none', ref: '' },
    text: '',
    name: '',
    showGifts: true,
    ...changes,
  };
}

export async function showCardEditor(panel: Panel): Promise<void> {
  await panel.show('extras');
  await panel.page.click('[data-tab="profileBorder"]');
  await panel.page.waitForSelector('.card-editor');
}
