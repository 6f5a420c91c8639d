/*
 * Checks the part of a manifest that belongs to solo packs and builds a new object from it, with
 * defaults filled in. The first fault ends the check through `refuse`, with a Vietnamese sentence
 * that names the place. `checkSolo` goes from the canvas to layers and then states, because states
 * name layers; slots come before the slots of single states, which build on them. Values pass
 * through the range and type checks before they are copied, so keys unknown to this code don't get
 * into the result.
 */
import {
  type ManifestHead,
  type SkinLayer,
  SLOTS,
  type Slot,
  type SlotName,
  type SoloManifest,
} from '../../../common/live/packs/manifest.ts';
import { validKey } from '../../../common/live/packs/names.ts';
import { isRecord, isWhole, isWithin } from '../../../common/record-checks.ts';
import { flag, isText, oneOf, refuse, whole } from '../checks.ts';
import { boxInside, hundredths, isAbsent, isColor, listedFile, mapValues, pair, shown } from './manifest-values.ts';

/**
 * Accepts `t3`, `cuoi` or `fever@stage`, but not `t8` or two suffixes. Phases are a separate
 * pattern because only `hide` and `stateSlots` take them as keys.
 */
const STATE = /^(t[1-7]|cuoi|fever)(@free|@stage)?$/;
const PHASE = /^(prep|paused|after|done)$/;

export function checkSolo(
  given: Record<string, unknown>,
  head: ManifestHead,
): Omit<SoloManifest, keyof ManifestHead | 'kind'> {
  const canvas =
    pair(given.canvas, 64, 4096, isWhole) ?? refuse('canvas phải là [rộng, cao], số nguyên từ 64 đến 4096.');
  // Falls back to the canvas, whose range of 64 to 4096 lies within the one allowed here.
  const suggest =
    pair(given.suggest ?? canvas, 16, 8192, isWhole) ??
    refuse('suggest phải là [rộng, cao], số nguyên từ 16 đến 8192.');
  const tiers = whole(given.tiers, 1, 7, 'tiers (số bậc) phải là số nguyên từ 1 đến 7.');
  const layers = checkLayers(given.layers, head);
  const states = checkStates(given.states, layers);
  // A table that is left out or null counts as empty; anything else that isn't a record is
  // refused.
  const table = (field: string) => {
    const value = given[field] ?? {};
    return isRecord(value) ? value : refuse(`${field} không hợp lệ.`);
  };
  // Kept without defaults. `checkStateSlots` must see whether a slot gave its own font size, which
  // can't be told once `withDefaults` has filled one in.
  const ownSlots = mapValues(table('slots'), (slot, name) =>
    isSlotName(name) ? checkSlot(slot, `Ô ${name}`, true) : refuse(`Ô không hợp lệ: ${shown(name)}.`),
  );
  return {
    canvas,
    suggest,
    tiers,
    layers,
    states,
    slots: mapValues(ownSlots, withDefaults),
    stateSlots: mapValues(table('stateSlots'), (slots, key) => checkStateSlots(slots, key, ownSlots)),
    hide: mapValues(table('hide'), checkHidden),
    titleInArt: mapValues(table('titleInArt'), (value, key) => {
      if (!STATE.test(key)) refuse(`titleInArt: khóa không hợp lệ: ${shown(key)}.`);
      return flag(value, `titleInArt.${key} phải là true hoặc false.`);
    }),
  };
}

function checkLayers(given: unknown, head: ManifestHead): Record<string, SkinLayer> {
  if (!isRecord(given) || !isWithin(Object.keys(given).length, 1, 64)) refuse('layers cần từ 1 đến 64 lớp.');
  const layers = mapValues(given, (layer, key) => checkLayer(layer, key, head));
  // Gathered after all layers are read, so a layer may follow one that comes later in the
  // manifest. A target needs a `clip` of its own: with `a` clipped, `b` may follow `a`, but
  // neither itself nor an unclipped `c`.
  const clipped = Object.keys(layers).filter((key) => layers[key]?.clip);
  for (const [key, { follow }] of Object.entries(layers)) {
    if (follow && (follow === key || !clipped.includes(follow))) {
      refuse(`Lớp ${key}: follow phải trỏ tới một lớp khác có clip.`);
    }
  }
  return layers;
}

function checkLayer(layer: unknown, key: string, { sha256 }: ManifestHead): SkinLayer {
  if (!validKey(key)) refuse(`Tên lớp không hợp lệ: ${shown(key)}.`);
  if (!isRecord(layer)) refuse(`Lớp ${key} không hợp lệ.`);
  const { clip, follow } = layer;
  const file = listedFile(layer.file, sha256);
  const at = pair(layer.at, -8192, 8192) ?? refuse(`Lớp ${key}: at phải là [x, y].`);
  const size = pair(layer.size, 1, 8192) ?? refuse(`Lớp ${key}: size phải là [rộng, cao] dương.`);
  // `clip` and `follow` are left out altogether when absent, while `dir`, `anchor` and `box` get
  // defaults. Without a `box` the whole layer counts, so a size of 200 × 50 gives [0, 0, 200, 50].
  return {
    file,
    at,
    size,
    ...(!isAbsent(clip) && {
      clip: oneOf(clip, ['score', 'fever'] as const, `Lớp ${key}: clip phải là "score" hoặc "fever".`),
    }),
    dir: oneOf(layer.dir ?? 'ltr', ['ltr', 'rtl'], `Lớp ${key}: dir phải là "ltr" hoặc "rtl".`),
    anchor: oneOf(layer.anchor ?? 'start', ['start', 'end'], `Lớp ${key}: anchor phải là "start" hoặc "end".`),
    box:
      boxInside(layer.box ?? [0, 0, ...size], size) ??
      refuse(`Lớp ${key}: box phải là [x, y, rộng, cao] nằm trong size của lớp.`),
    ...(!isAbsent(follow) && {
      follow: validKey(follow) ? follow : refuse(`Lớp ${key}: follow phải là tên một lớp.`),
    }),
  };
}

function checkStates(states: unknown, layers: Record<string, SkinLayer>): Record<string, string[]> {
  if (!isRecord(states) || !Object.hasOwn(states, 't1')) refuse('states phải có trạng thái t1.');
  return mapValues(states, (list, key) => {
    if (!STATE.test(key)) {
      refuse(`Trạng thái không hợp lệ: ${shown(key)} (t1–t7, cuoi, fever, có thể kèm @free hoặc @stage).`);
    }
    if (!Array.isArray(list) || !isWithin(list.length, 1, 16)) refuse(`Trạng thái ${key} cần từ 1 đến 16 lớp.`);
    // A layer named twice is kept once, at its first place. The limit of 16 is applied before
    // that, so 17 names are refused even if they are all the same. `hasOwn` keeps inherited names
    // such as `constructor` from passing as layers.
    return [...new Set<unknown>(list)].map((layer) =>
      typeof layer === 'string' && Object.hasOwn(layers, layer)
        ? layer
        : refuse(`Trạng thái ${key} dùng lớp không có trong layers: ${shown(layer)}.`),
    );
  });
}

function checkHidden(names: unknown, key: string): SlotName[] {
  if (!STATE.test(key) && !PHASE.test(key)) refuse(`hide: khóa không hợp lệ: ${shown(key)}.`);
  const isList = Array.isArray(names) && names.length <= SLOTS.length && names.every(isSlotName);
  return isList ? [...new Set(names)] : refuse(`hide.${key} phải là danh sách tên ô.`);
}

/** `ownSlots`: the pack's slots with only what they give themselves. */
function checkStateSlots(slots: unknown, key: string, ownSlots: Record<string, Partial<Slot>>) {
  if (!STATE.test(key) && !PHASE.test(key)) refuse(`stateSlots: khóa không hợp lệ: ${shown(key)}.`);
  if (!isRecord(slots)) refuse(`stateSlots.${key} không hợp lệ.`);
  return mapValues(slots, (given, name): Partial<Slot> => {
    if (!isSlotName(name)) refuse(`stateSlots.${key}: ô không hợp lệ: ${shown(name)}.`);
    const base = ownSlots[name];
    // A slot that the pack doesn't define must be whole here and gets the defaults. For one that
    // it does define, only the differences are returned.
    const slot = checkSlot(given, `stateSlots.${key}.${name}`, !base);
    if (!base) return withDefaults(slot);
    // A font that followed the slot's height goes on following it.
    return slot.h && !base.size ? { size: fontFor(slot.h), ...slot } : slot;
  });
}

/** Only what the slot gives. A whole one must give its box. */
function checkSlot(given: unknown, place: string, isWholeSlot: boolean): Partial<Slot> {
  if (!isRecord(given)) refuse(`${place} không hợp lệ.`);
  const slot: Partial<Slot> = {};
  const within = (value: unknown, least: number, most: number, refusal: string) =>
    isWithin(value, least, most) ? value : refuse(refusal);
  // In a partial slot only `undefined` counts as left out; a null reaches the range check.
  const has = (field: string) => isWholeSlot || given[field] !== undefined;
  for (const axis of ['x', 'y'] as const) {
    if (has(axis)) slot[axis] = within(given[axis], -8192, 8192, `${place}: ${axis} phải là số.`);
  }
  for (const side of ['w', 'h'] as const) {
    if (has(side)) slot[side] = within(given[side], 1, 8192, `${place}: ${side} phải là số dương.`);
  }
  const { size, weight, color, stroke, shadow, align, minScale } = given;
  if (!isAbsent(size)) slot.size = within(size, 1, 4096, `${place}: size phải là số dương.`);
  if (!isAbsent(weight)) {
    const refusal = `${place}: weight phải là 100–900, "normal" hoặc "bold".`;
    // Any whole number in the range passes, 650 as well as 700.
    slot.weight = isWhole(weight, 100, 900) ? weight : oneOf(weight, ['normal', 'bold'] as const, refusal);
  }
  if (!isAbsent(color)) slot.color = isColor(color) ? color : refuse(`${place}: màu không hợp lệ (${shown(color)}).`);
  if (!isAbsent(stroke)) slot.stroke = checkStroke(stroke, place);
  if (!isAbsent(shadow)) {
    slot.shadow = typeof shadow === 'string' ? shadow.trim() : '';
    // The pattern wants 1 to 200 characters, which also turns away a value that isn't text. It has
    // no room for a semicolon, quotes or a slash.
    if (!/^[A-Za-z0-9 #().,%-]{1,200}$/.test(slot.shadow)) refuse(`${place}: shadow phải dạng "0 2px 4px #000".`);
  }
  if (!isAbsent(align)) {
    slot.align = oneOf(align, ['left', 'center', 'right'] as const, `${place}: align phải là left, center hoặc right.`);
  }
  if (!isAbsent(minScale)) slot.minScale = within(minScale, 0.3, 1, `${place}: minScale từ 0,3 đến 1.`);
  return slot;
}

/**
 * Both forms end as one string: `{ width: 2, color: '#000' }` becomes `2px #000`, just as the text
 * form is written.
 */
function checkStroke(stroke: unknown, place: string): string {
  if (isRecord(stroke)) {
    const { width, color } = stroke;
    if (!isWithin(width, 0, 64) || !isColor(color)) refuse(`${place}: stroke cần { width, color } hợp lệ.`);
    return `${width}px ${color}`;
  }
  const line = isText(stroke, 80) ? stroke.trim() : '';
  // Only the colour is tested, but the whole line is returned: `2px #000` is judged by `#000`. A
  // width of three digits isn't cut off and so stays in what must be a colour.
  const color = line.replace(/^\d{1,2}(\.\d{1,2})?px +/, '');
  return isColor(color) ? line : refuse(`${place}: stroke phải dạng "2px #000" hoặc một màu.`);
}

/** For a slot that was checked as a whole one, and so has its box. */
function withDefaults({ x = 0, y = 0, w = 0, h = 0, ...look }: Partial<Slot>): Slot {
  // The slot's own look comes last and replaces the defaults. This relies on `checkSlot` setting
  // only keys that were given, as a key holding `undefined` would wipe out its default. A height
  // of 50 gives a font of 30.
  return { x, y, w, h, size: fontFor(h), color: '#fff', minScale: 0.7, ...look };
}

function fontFor(height: number): number {
  return hundredths(0.6 * height);
}

function isSlotName(name: unknown): name is SlotName {
  return SLOTS.some((slot) => slot === name);
}
