/*
 * Decides whether a change of a room may be stored and works out the record that results.
 * validateRoomPatch first settles the version, has migrateRoom complete the stored record, and
 * then checks categories, pads, playlist, track settings and Dancers in that order, since later
 * checks compare against the results of earlier ones. A fault ends the run through fail, which
 * throws with a status and a sentence, so no partly checked room is returned. mapRoomForPublish
 * goes the other way: from a room kept on a PC it makes the patch that validateRoomPatch then
 * judges.
 */
import { fail } from '../http-error.ts';
import { shortcutKey, validShortcut } from '../keys/accelerator.ts';
import {
  checkObject,
  checkRange,
  checkText,
  isHexColor,
  isId,
  isPlainText,
  isRecord,
  isWhole,
} from '../record-checks.ts';
import { DEFAULT_DANCER_OPTIONS, validateDancerOptions, validateDancers } from './dancers.ts';
import type {
  Category,
  Dancer,
  DancerListKey,
  Pad,
  PlaybackSettings,
  Room,
  RoomAppearance,
  RoomPatch,
  RoomSettings,
  TrackSettings,
} from './room.ts';

/** The refusal of a change that was made to an older version of the room. */
export const STALE_ROOM = 'Room changed on another computer. Reload and try again.';

export const DEFAULT_SETTINGS: Readonly<RoomSettings> = {
  musicVolume: 1,
  effectsVolume: 1,
  duckLevel: 0.2,
  threshold: 0.04,
  releaseMs: 700,
  attackMs: 100,
};

/** Lowest and highest value of each mixer setting. */
export const LIMITS: Readonly<Record<keyof RoomSettings, readonly [minimum: number, maximum: number]>> = {
  musicVolume: [0, 1],
  effectsVolume: [0, 1],
  duckLevel: [0, 1],
  threshold: [0.001, 1],
  releaseMs: [50, 5000],
  attackMs: [5, 2000],
};

export const COLORS = ['violet', 'blue', 'cyan', 'green', 'amber', 'orange', 'red', 'pink'] as const;
/**
 * Names the members of a pad's playback object and also those that a track's settings hold
 * directly, beside label and volume.
 */
export const PLAYBACK_KEYS = ['playbackRate', 'trimStart', 'trimEnd', 'fadeInMs'] as const;

/** The reserved category of the gifts dock, the only one that may have no slots. */
export const GIFT_CATEGORY_ID = 'tolvrin-gifts-v1';

function defaultCategory(slots = 40): Category {
  return { id: 'default', name: 'Mặc định', slots };
}

/** A new, unprotected room. The caller has checked its name. */
export function makeRoom(name: string): Room {
  return {
    id: crypto.randomUUID(),
    name,
    version: 1,
    categories: [defaultCategory()],
    pads: [],
    playlist: [],
    trackSettings: {},
    dancers: [],
    dancerOptions: { ...DEFAULT_DANCER_OPTIONS },
    settings: { ...DEFAULT_SETTINGS },
  };
}

const PATCH_MEMBERS = [
  'version',
  'name',
  'categories',
  'pads',
  'playlist',
  'trackSettings',
  'dancers',
  'dancerOptions',
  'settings',
  'appearance',
] as const satisfies readonly (keyof RoomPatch)[];

/**
 * The room with a change applied, as a new record one version higher, or the refusal of the first fault. What the change
 * doesn't name stays, and is checked again where another part of the change can make it wrong. `assets` are the audio
 * files that the room may refer to. Members that belong to other parts of the system are carried over.
 */
export function validateRoomPatch<R extends Room>(
  room: R,
  patch: unknown,
  assets: readonly { readonly id: string }[],
): R {
  const change = checkObject(patch, PATCH_MEMBERS);
  if (!Number.isSafeInteger(change.version) || Number(change.version) < 1) {
    fail(400, 'A positive room version is required.');
  }
  if (change.version !== room.version) fail(409, STALE_ROOM);

  const kept = migrateRoom(room);
  const assetIds = new Set(assets.map(({ id }) => id));
  const name = change.name === undefined ? kept.name : checkText(change.name, 'Room name', 80);
  // Only a missing appearance falls back to the stored one; null in a change goes on to the check
  // and is refused. A stored null counts as none.
  const { appearance = kept.appearance ?? undefined } = change;
  const checkedAppearance = appearance === undefined ? {} : { appearance: validateRoomAppearance(appearance) };

  // Kept categories go through the check as well, which returns new objects; the slots can
  // therefore be raised below without touching the stored room.
  const categories = validateCategories(change.categories === undefined ? kept.categories : change.categories);
  let pads = kept.pads;
  if (change.pads !== undefined) {
    const checked = validatePads(change.pads, assetIds);
    pads = checked.pads;
    const byDefault = categories.find(({ id }) => id === 'default');
    // Pads that name no slot may enlarge the default category: 50 of them raise 40 slots to 50. A
    // change that names categories gets exactly the slots it states.
    if (byDefault && change.categories === undefined) byDefault.slots = Math.max(byDefault.slots, checked.impliedSlots);
  }
  // Needed even when only the categories change, because a pad that stays may lose its category or
  // its slot.
  checkPlaces(pads, categories);

  // A kept playlist isn't compared with the assets, so a track whose file has gone doesn't make
  // this step refuse an unrelated change.
  const playlist = change.playlist === undefined ? [...kept.playlist] : validatePlaylist(change.playlist, assetIds);
  // Stored settings are cut down to the tracks still listed, or removing a track would fail in
  // validateTrackSettings. Settings named by the change aren't cut, so a stray id there is
  // refused.
  const { trackSettings: tracks = onlyOf(playlist, kept.trackSettings) } = change;
  const trackSettings = validateTrackSettings(tracks, playlist);
  checkTrackShortcuts(pads, trackSettings);

  const { dancerOptions = kept.dancerOptions, dancers = kept.dancers, settings = {} } = change;
  // kept comes first, so members unknown to these rules survive and the checked values below
  // replace the rest. The mixer settings merge member by member, whereas a list in a change
  // replaces the old one whole.
  return {
    ...kept,
    name,
    version: room.version + 1,
    categories,
    pads,
    playlist,
    trackSettings,
    dancerOptions: validateDancerOptions(dancerOptions),
    dancers: validateDancers(dancers, assets, { legacyBindings: [...pads, ...Object.values(trackSettings)] }),
    settings: { ...kept.settings, ...checkSettings(settings) },
    ...checkedAppearance,
  };
}

/** Fills in what records of older versions lack. */
export function migrateRoom<R extends Room>(room: R): R {
  // Defaults fill only members that are undefined. Without stored categories, the default one gets
  // enough slots for the pads, so that checkPlaces finds a place for them.
  const {
    pads,
    categories = [defaultCategory(slotsInUse(pads))],
    trackSettings = {},
    dancers = [],
    dancerOptions = { ...DEFAULT_DANCER_OPTIONS },
  } = room;
  return {
    ...room,
    categories,
    pads: Array.isArray(pads) ? pads.map(migratePad) : pads,
    trackSettings,
    dancers,
    dancerOptions,
  };
}

function migratePad(pad: Pad, index: number): Pad {
  if (!isRecord(pad)) return pad;
  const { categoryId = 'default', slot = index, playback } = pad;
  return { ...pad, categoryId, slot, playback: validatePlaybackSettings(playback) };
}

function slotsInUse(pads: readonly Pad[]): number {
  if (!Array.isArray(pads)) return 40;
  // Slots count from 0, hence the added 1: a highest slot of 59 needs 60 slots. Pads without a
  // slot count with their index, as in migratePad, and the result is at least 40.
  return Math.max(40, ...pads.map((pad, index) => (Number.isInteger(pad?.slot) ? pad.slot : index) + 1));
}

/**
 * null is the stored form of no colour, while a missing color is refused. Hex digits are lowered:
 * #AABBCC becomes #aabbcc.
 */
export function validateRoomAppearance(value: unknown): RoomAppearance {
  const { color } = checkObject(value, ['color']);
  if (color !== null && !isHexColor(color)) fail(400, 'Invalid room color.');
  return { color: color === null ? null : color.toLowerCase() };
}

/**
 * Missing members, or a missing value altogether, give normal speed and the whole file without a
 * fade. trimEnd must lie strictly after trimStart, so 3 and 3 is refused.
 */
export function validatePlaybackSettings(value: unknown = {}): PlaybackSettings {
  const { playbackRate = 1, trimStart = 0, trimEnd = null, fadeInMs = 0 } = checkObject(value, PLAYBACK_KEYS);
  const rate = checkRange(playbackRate, 'Playback rate', 0.25, 2);
  const start = checkRange(trimStart, 'Trim start', 0, 86_400);
  const end = trimEnd === null ? null : checkRange(trimEnd, 'Trim end', 0, 86_400);
  if (end !== null && end <= start) fail(400, 'Trim end must be later than trim start.');
  return {
    playbackRate: rate,
    trimStart: start,
    trimEnd: end,
    fadeInMs: checkRange(fadeInMs, 'Fade-in duration', 0, 10_000),
  };
}

function validateCategories(value: unknown): Category[] {
  if (!Array.isArray(value) || value.length < 1 || value.length > 20) {
    fail(400, 'A room must contain between 1 and 20 categories.');
  }
  const ids = new Set<string>();
  return value.map((entry: unknown) => {
    const { id, name, slots } = checkObject(entry, ['id', 'name', 'slots']);
    if (!isId(id) || ids.has(id)) fail(400, 'Category ids must be valid and unique within a room.');
    ids.add(id);
    if (!isWhole(slots, id === GIFT_CATEGORY_ID ? 0 : 1, 96)) {
      fail(400, 'Category slots must be an integer between 1 and 96.');
    }
    return { id, name: checkText(name, 'Category name', 40), slots };
  });
}

/** `impliedSlots`: how many slots the default category needs for the pads of older clients, which know no slots. */
function validatePads(value: unknown, assetIds: ReadonlySet<string>): { pads: Pad[]; impliedSlots: number } {
  if (!Array.isArray(value) || value.length > 96) fail(400, 'A room can contain at most 96 pads.');
  const ids = new Set<string>();
  const shortcuts = new Set<string>();
  let impliedSlots = 0;

  const pads = value.map((entry: unknown, index): Pad => {
    const pad = checkObject(entry, PAD_MEMBERS);
    // A pad without a slot takes its position in the list. 96 pads thus reach slot 95, the highest
    // allowed.
    const { id, categoryId = 'default', slot = index, volume = 1 } = pad;
    if (!isId(id) || ids.has(id)) fail(400, 'Pad ids must be valid and unique within a room.');
    ids.add(id);

    const assetId = pad.assetId ?? '';
    if (typeof assetId !== 'string') fail(400, 'Pad assetId must be an audio id or null.');
    if (assetId && !assetIds.has(assetId)) fail(400, 'Pad references an unknown audio file.');

    const shortcut = validShortcut(pad.shortcut);
    // shortcutKey gives a form for comparison, in which F1 and f1 are equal; the pad keeps the
    // text as validShortcut returned it.
    if (shortcut && shortcuts.has(shortcutKey(shortcut))) fail(400, 'Shortcuts must be unique within a room.');
    if (shortcut) shortcuts.add(shortcutKey(shortcut));

    const color = pad.color ?? 'violet';
    if (!isHexColor(color) && !isColorName(color)) fail(400, 'Invalid pad color.');
    if (!isId(categoryId)) fail(400, 'Pad categoryId must be a valid category id.');
    if (!isWhole(slot, 0, 95)) fail(400, 'Pad slot must be an integer between 0 and 95.');
    // A pad naming both its category and its slot doesn't ask for growth, so slot 45 of a default
    // category with 40 slots is refused later by checkPlaces.
    const isOlder = pad.categoryId === undefined || pad.slot === undefined;
    if (isOlder && categoryId === 'default') impliedSlots = Math.max(impliedSlots, slot + 1);

    return {
      id,
      label: checkText(pad.label, 'Pad label', 80),
      assetId: assetId || null,
      shortcut,
      color,
      volume: checkRange(volume, 'Pad volume', 0, 2),
      categoryId,
      slot,
      playback: validatePlaybackSettings(pad.playback),
    };
  });
  return { pads, impliedSlots };
}

const PAD_MEMBERS = [
  'id',
  'label',
  'assetId',
  'shortcut',
  'color',
  'volume',
  'categoryId',
  'slot',
  'playback',
] as const satisfies readonly (keyof Pad)[];

/**
 * Holds each pad to an existing category, a slot from 0 to slots - 1 and a place of its own. A
 * category with 0 slots therefore takes no pads.
 */
function checkPlaces(pads: readonly Pad[], categories: readonly Category[]): void {
  const places = new Set<string>();
  for (const { categoryId, slot } of pads) {
    const category = categories.find(({ id }) => id === categoryId);
    if (!category) {
      fail(
        400,
        'Pad references an unknown category. Reassign or remove its pads in the same update before deleting a category.',
      );
    }
    if (!isWhole(slot, 0, category.slots - 1)) {
      fail(400, 'Pad slot is outside its category. Move or remove affected pads before reducing slots.');
    }
    // The slot is a whole number here, so the part after the last space is always the slot and two
    // different places can't give the same text.
    const place = `${categoryId} ${slot}`;
    if (places.has(place)) fail(400, 'Pad slots must be unique within each category.');
    places.add(place);
  }
}

function validatePlaylist(value: unknown, assetIds: ReadonlySet<string>): string[] {
  const isKnown = (id: unknown): id is string => typeof id === 'string' && assetIds.has(id);
  if (!Array.isArray(value) || value.length > 500 || !value.every(isKnown)) {
    fail(400, 'Playlist must contain at most 500 known audio ids.');
  }
  return [...value];
}

function validateTrackSettings(value: unknown, playlist: readonly string[]): Record<string, TrackSettings> {
  if (!isRecord(value)) fail(400, 'Track settings must be an object keyed by playlist audio id.');
  const entries = Object.entries(value);
  if (entries.length > 500) fail(400, 'Too many track settings.');
  const listed = new Set(playlist);
  return Object.fromEntries(
    entries.map(([assetId, entry]) => {
      if (!listed.has(assetId)) fail(400, 'Track settings reference audio outside the playlist.');
      return [assetId, validateTrack(entry)];
    }),
  );
}

function validateTrack(value: unknown): TrackSettings {
  const entry = checkObject(value, ['label', 'color', 'shortcut', 'volume', ...PLAYBACK_KEYS]);
  const { label, color, shortcut, volume = 1, ...playback } = entry;
  const track: TrackSettings = {
    volume: checkRange(volume, 'Track volume', 0, 2),
    ...validatePlaybackSettings(playback),
  };
  // Label, colour and shortcut stay absent when not given, whereas a given label of blanks is
  // stored as an empty text.
  if (label !== undefined) {
    if (!isPlainText(label, 80)) fail(400, 'Track label must be at most 80 characters without control characters.');
    track.label = label.trim();
  }
  if (color !== undefined) {
    if (!isHexColor(color)) fail(400, 'Track color must be #RRGGBB.');
    track.color = color;
  }
  if (shortcut !== undefined) {
    if (typeof shortcut !== 'string') fail(400, 'Track shortcut must be a string.');
    track.shortcut = validShortcut(shortcut);
  }
  return track;
}

function onlyOf(
  playlist: readonly string[],
  trackSettings: Readonly<Record<string, TrackSettings>>,
): Record<string, TrackSettings> {
  const listed = new Set(playlist);
  return Object.fromEntries(Object.entries(trackSettings).filter(([assetId]) => listed.has(assetId)));
}

/**
 * Empty shortcuts don't count. Each track's key joins the set, so two tracks clash with each other
 * just as a track does with a pad; a track listed twice has one entry and can't clash with itself.
 */
function checkTrackShortcuts(pads: readonly Pad[], trackSettings: Readonly<Record<string, TrackSettings>>): void {
  const keys = new Set(pads.flatMap(({ shortcut }) => (shortcut ? shortcutKey(shortcut) : [])));
  for (const { shortcut } of Object.values(trackSettings)) {
    if (!shortcut) continue;
    const key = shortcutKey(shortcut);
    if (keys.has(key)) fail(400, 'Shortcuts must be unique across pads and playlist tracks.');
    keys.add(key);
  }
}

/**
 * Members given as undefined are dropped; otherwise the spread in validateRoomPatch would
 * overwrite a stored setting with undefined.
 */
function checkSettings(value: unknown): Partial<RoomSettings> {
  const members = Object.keys(LIMITS) as (keyof RoomSettings)[];
  const given = Object.entries(checkObject(value, members)).filter(([, setting]) => setting !== undefined);
  return Object.fromEntries(
    given.map(([member, setting]) => [member, checkRange(setting, member, ...LIMITS[member as keyof RoomSettings])]),
  );
}

function isColorName(value: unknown): value is string {
  return COLORS.some((name) => name === value);
}

/**
 * The change that shares a PC's copy of a room. `assetMapping` gives the server's ids of audio files that existed only
 * on the PC; the server checks the whole change again.
 */
export function mapRoomForPublish(
  room: Room & { readonly baseVersion?: number },
  assetMapping: Readonly<Record<string, string>> = {},
): RoomPatch {
  // Ids absent from the mapping are kept as they are. Object.hasOwn keeps an id such as
  // constructor from finding an inherited member.
  const mapped = (assetId: string): string => {
    const published = Object.hasOwn(assetMapping, assetId) ? assetMapping[assetId] : assetId;
    if (!isId(published)) fail(400, 'Invalid published audio id.');
    return published;
  };
  const mapDancer = (dancer: Dancer): Dancer => {
    const tracksOf = (key: DancerListKey) =>
      (dancer.lists[key] ?? []).map((track) => ({
        ...track,
        assetId: track.assetId === null ? null : mapped(track.assetId),
      }));
    const lists = { s15: tracksOf('s15'), s30: tracksOf('s30'), s60: tracksOf('s60'), special: tracksOf('special') };
    return { ...dancer, lists };
  };
  // Members are picked one by one because validateRoomPatch refuses others, such as id or
  // baseVersion. The clone keeps the patch from sharing categories, tracks or settings with the
  // room on the PC. The version is the one the copy started from: with version 9 and baseVersion 7
  // it is 7.
  return structuredClone({
    version: room.baseVersion ?? room.version,
    name: room.name,
    ...(room.appearance && { appearance: validateRoomAppearance(room.appearance) }),
    categories: room.categories,
    pads: room.pads.map((pad) => ({ ...pad, assetId: pad.assetId ? mapped(pad.assetId) : null })),
    playlist: room.playlist.map(mapped),
    dancerOptions: validateDancerOptions(room.dancerOptions),
    dancers: (room.dancers ?? []).map(mapDancer),
    trackSettings: Object.fromEntries(
      Object.entries(room.trackSettings ?? {}).map(([assetId, track]) => [mapped(assetId), track]),
    ),
    settings: room.settings,
  });
}
