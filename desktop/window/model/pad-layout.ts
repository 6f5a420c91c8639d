import { isRecord } from '../../../common/record-checks.ts';
import type { Asset } from '../../../common/room/library.ts';
import type { Category, Pad, PlaybackSettings, Room } from '../../../common/room/room.ts';
import { GIFT_CATEGORY_ID } from '../../../common/room/room-rules.ts';
import { DEFAULT_COLOR } from './pad-colors.ts';

/** Slots of a category that names no valid number, and the step by which a full one grows. */
export const DEFAULT_SLOTS = 40;
export const MAX_SLOTS = 96;
/** In a room, over all its categories. */
const MAX_PADS = 96;

const MAX_CATEGORIES = 200;
const LABEL_LENGTH = 80;

export type NamedAsset = Pick<Asset, 'id' | 'name'>;

export interface FillResult<R extends Room> {
  room: R;
  placed: NamedAsset[];
  /** What found no slot. */
  remaining: NamedAsset[];
}

/**
 * The room with every pad in a slot of its own, however old the record is. Positions that the record names win over
 * pads without one; a full category grows rather than lose a sound.
 */
export function normalizeRoomLayout<R extends Room>(room: R): R {
  if (!isRecord(room)) throw new Error('Cấu hình phòng không hợp lệ.');
  const storedCategories: unknown = room.categories ?? [];
  const storedPads = room.pads ?? [];
  if (!Array.isArray(storedCategories)) throw new Error('Danh mục không hợp lệ.');
  if (!Array.isArray(storedPads)) throw new Error('Danh sách nút hiệu ứng không hợp lệ.');
  if (storedCategories.length > MAX_CATEGORIES || storedPads.length > MAX_PADS) {
    throw new Error('Danh mục hoặc số nút vượt giới hạn.');
  }
  const categories = readCategories(storedCategories);
  return { ...room, categories, pads: placePads(storedPads, categories) };
}

function readCategories(entries: readonly unknown[]): Category[] {
  const categories = new Map<string, Category>();
  for (const [index, entry] of entries.entries()) {
    const stored = typeof entry === 'string' ? { name: entry } : entry;
    if (!isRecord(stored)) continue;
    let id = `category_${index + 1}`;
    if (isLayoutId(stored.id)) {
      if (categories.has(stored.id)) continue;
      id = stored.id;
    }
    while (categories.has(id)) id += '_';
    const name = typeof stored.name === 'string' && stored.name.trim() ? stored.name : `Danh mục ${index + 1}`;
    categories.set(id, { ...stored, id, name, slots: readSlots(id, stored) });
  }
  if (categories.size === 0) return [{ id: 'default', name: 'Hiệu ứng', slots: DEFAULT_SLOTS }];
  return [...categories.values()];
}

function readSlots(id: string, { slots, slotCount }: Record<string, unknown>): number {
  const count = slots === undefined || slots === null || slots === '' ? slotCount : slots;
  const least = id === GIFT_CATEGORY_ID ? 0 : 1;
  return isWhole(count) && count >= least && count <= MAX_SLOTS ? count : DEFAULT_SLOTS;
}

/** Gives each pad its place, and grows the categories where they have too few. */
function placePads(stored: readonly Pad[], categories: Category[]): Pad[] {
  const byId = new Map(categories.map((category) => [category.id, { category, held: new Set<number>() }]));
  const [fallback] = byId.values();
  const ids = new Set<string>();
  const waiting: Pad[] = [];

  const pads = stored.map((entry) => {
    if (!isRecord(entry)) throw new Error('Nút hiệu ứng không hợp lệ.');
    const id = isLayoutId(entry.id) && !ids.has(entry.id) ? entry.id : crypto.randomUUID();
    ids.add(id);
    const place = byId.get(entry.categoryId) ?? fallback!;
    const pad: Pad = { ...entry, id, categoryId: place.category.id };
    if (isSlotOf(place.category, pad.slot) && !place.held.has(pad.slot)) place.held.add(pad.slot);
    else waiting.push(pad);
    return pad;
  });

  for (const pad of waiting) {
    const { category, held } = byId.get(pad.categoryId)!;
    pad.slot = 0;
    while (held.has(pad.slot)) pad.slot += 1;
    held.add(pad.slot);
    if (pad.slot >= category.slots) {
      category.slots = Math.min(MAX_SLOTS, (Math.floor(pad.slot / DEFAULT_SLOTS) + 1) * DEFAULT_SLOTS);
    }
    if (pad.slot >= category.slots) throw new Error('Danh mục không đủ chỗ để giữ các nút hiện có.');
  }
  return pads;
}

/**
 * Puts audio files into the slots of a category, from `startSlot` to the right and wrapping once. Only `replace`, with
 * one file, changes a slot that holds a sound; the pad there keeps its key, colour and volume.
 */
export function fillSlots<R extends Room>(
  room: R,
  categoryId: string,
  assets: readonly NamedAsset[],
  { startSlot, replace = false }: { startSlot?: number; replace?: boolean } = {},
): FillResult<R> {
  if (!Array.isArray(assets) || !assets.every((asset) => isRecord(asset) && isLayoutId(asset.id))) {
    throw new Error('Danh sách âm thanh không hợp lệ.');
  }
  if (replace && (assets.length !== 1 || startSlot === undefined)) {
    throw new Error('Chỉ thay một âm thanh tại một ô đã chọn.');
  }
  const layout = normalizeRoomLayout(room);
  const first = startSlot ?? 0;
  const { slots } = destination(layout, categoryId, first);
  const pads = [...layout.pads];
  const indexBySlot = new Map(
    pads.flatMap((pad, index) => (pad.categoryId === categoryId ? [[pad.slot, index] as const] : [])),
  );

  const free: number[] = [];
  let newPads = MAX_PADS - pads.length;
  for (const slot of replace ? [first] : Array.from({ length: slots }, (_, step) => (first + step) % slots)) {
    const index = indexBySlot.get(slot);
    if (index === undefined ? newPads-- > 0 : replace || !pads[index]?.assetId) free.push(slot);
  }
  const placed = assets.slice(0, free.length);
  for (const [order, asset] of placed.entries()) {
    const slot = free[order]!;
    const index = indexBySlot.get(slot);
    if (index === undefined) pads.push(newPad(asset, categoryId, slot));
    else pads[index] = withAsset(pads[index]!, asset);
  }
  return { room: { ...layout, pads }, placed, remaining: assets.slice(free.length) };
}

/** The wanted slot of a category when none of the pads holds it, else the first free one; undefined when it is full. */
export function freeSlot({ id, slots }: Category, pads: readonly Pad[], wanted?: number): number | undefined {
  const held = new Set(pads.flatMap((pad) => (pad.categoryId === id ? pad.slot : [])));
  const free = Array.from({ length: slots }, (_, slot) => slot).filter((slot) => !held.has(slot));
  return free.find((slot) => slot === wanted) ?? free[0];
}

/** Moves a pad; one that stands at the destination takes its old place. */
export function movePad<R extends Room>(room: R, padId: string, categoryId: string, slot: number): R {
  const layout = normalizeRoomLayout(room);
  destination(layout, categoryId, slot);
  const moved = layout.pads.find(({ id }) => id === padId);
  if (!moved) throw new Error('Không tìm thấy nút cần di chuyển.');
  const pads = layout.pads.map((pad) => {
    if (pad === moved) return { ...pad, categoryId, slot };
    const isThere = pad.categoryId === categoryId && pad.slot === slot;
    return isThere ? { ...pad, categoryId: moved.categoryId, slot: moved.slot } : pad;
  });
  return { ...layout, pads };
}

function destination({ categories }: Room, categoryId: string, slot: number): Category {
  const category = categories.find(({ id }) => id === categoryId);
  if (!category) throw new Error('Không tìm thấy danh mục.');
  if (!isSlotOf(category, slot)) throw new Error('Vị trí nằm ngoài số ô của danh mục.');
  return category;
}

function withAsset(pad: Pad, asset: NamedAsset): Pad {
  const playback = pad.assetId === asset.id ? pad.playback : plainPlayback();
  return { ...pad, assetId: asset.id, label: assetLabel(asset), playback };
}

function newPad(asset: NamedAsset, categoryId: string, slot: number): Pad {
  return {
    id: crypto.randomUUID(),
    label: assetLabel(asset),
    assetId: asset.id,
    shortcut: '',
    color: DEFAULT_COLOR,
    volume: 1,
    categoryId,
    slot,
    playback: plainPlayback(),
  };
}

function plainPlayback(): PlaybackSettings {
  return { playbackRate: 1, trimStart: 0, trimEnd: null, fadeInMs: 0 };
}

/** What a pad or track made from a file is called: the file's name without its extension. */
export function assetLabel({ name }: NamedAsset): string {
  const file = typeof name === 'string' ? name.trim() : '';
  const label = file.replace(/\.[^./\\]+$/, '') || file || 'Âm thanh';
  return label.slice(0, LABEL_LENGTH).replace(/[\uD800-\uDBFF]$/, '');
}

/** Wider than the rule for new ids: older records must load. */
function isLayoutId(value: unknown): value is string {
  return typeof value === 'string' && /^[A-Za-z0-9_-]{1,100}$/.test(value);
}

function isSlotOf({ slots }: Category, slot: unknown): boolean {
  return isWhole(slot) && slot >= 0 && slot < slots;
}

function isWhole(value: unknown): value is number {
  return Number.isInteger(value);
}
