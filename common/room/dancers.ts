/*
 * Turns untrusted Dancer data into complete records, or refuses it with status 400 at the first
 * fault. `validateDancers` walks from Dancer to lists to tracks and hands one `RoomNames` down the
 * way, which collects the ids, prefixes, track count and shortcuts seen so far. Clashes that
 * depend on the whole room are looked for after that walk. `roomAssetIds` stands apart: it refuses
 * nothing and skips whatever it can't read.
 */
import { fail } from '../http-error.ts';
import { isAccelerator, shortcutKey } from '../keys/accelerator.ts';
import { type Fields, hasOnly, isHexColor, isId, isPlainText, isRecord, isWithin } from '../record-checks.ts';
import type { Dancer, DancerIcon, DancerListKey, DancerOptions, DancerTrack, PlaybackSettings } from './room.ts';

/**
 * Also the members allowed in `lists` and `listNames`, and the order in which `roomAssetIds` reads
 * the lists.
 */
export const DANCER_LIST_KEYS: readonly DancerListKey[] = ['s15', 's30', 's60', 'special'];
export const DANCER_ICONS: readonly DancerIcon[] = ['letter', 'star', 'music', 'heart', 'bolt', 'flower'];
export const DEFAULT_DANCER_OPTIONS: Readonly<DancerOptions> = { showIcons: true };
export const DEFAULT_DANCER_PLAYBACK: Readonly<PlaybackSettings> = {
  playbackRate: 1,
  trimStart: 0,
  trimEnd: null,
  fadeInMs: 0,
};
export const DANCER_LIMITS = {
  dancers: 24,
  tracksPerList: 500,
  tracksPerRoom: 2000,
  /** Characters of the whole data address. */
  avatarBytes: 51_200,
  nameLength: 80,
} as const;

/** A pad or a playlist track's settings, as far as its key matters here; or the shortcut's text alone. */
export type OtherBinding = string | { readonly id?: string; readonly shortcut?: string };

/** Whether a text is a Dancer's chord as stored: hold the letter, type the number, release the letter ("B+10"). */
export function isChord(text: string): boolean {
  // Numbers run from 1 to 999 without leading zeros: "B+10" fits, while "B+0", "B+01", "B+1000"
  // and "b+1" don't.
  return /^[A-Z]\+[1-9]\d{0,2}$/.test(text);
}

export { shortcutKey as normalizeDancerShortcut } from '../keys/accelerator.ts';

/**
 * Checks the Dancers of a room as a whole and answers them with every default filled in. `assets` are the audio files
 * that tracks may refer to, `legacyBindings` the room's pads and playlist track settings.
 */
export function validateDancers(
  input: unknown = [],
  assets: readonly (string | { readonly id: string })[] = [],
  { legacyBindings = [] }: { legacyBindings?: readonly OtherBinding[] } = {},
): Dancer[] {
  // Left out, the input counts as an empty room; null is refused like anything else that is no
  // array.
  if (!Array.isArray(input) || input.length > DANCER_LIMITS.dancers) {
    fail(400, `A room can contain at most ${DANCER_LIMITS.dancers} dancers.`);
  }
  // Made anew for each call, so nothing is remembered from one validation to the next.
  const room = new RoomNames(assets, legacyBindings);
  const dancers = input.map((dancer: unknown) => checkDancer(dancer, room));
  // Has to wait for the last Dancer: its prefix may clash with a key that an earlier track has
  // bound.
  room.checkStandaloneKeys();
  return dancers;
}

export function validateDancerOptions(value: unknown = {}): DancerOptions {
  const { showIcons = DEFAULT_DANCER_OPTIONS.showIcons } = checkFields(value, ['showIcons']);
  if (typeof showIcons !== 'boolean') fail(400, 'Dancer showIcons must be a boolean.');
  return { showIcons };
}

/** Every audio id that a room refers to, once, in the order of first appearance. Takes records of any age. */
export function roomAssetIds(room: unknown): string[] {
  // `members` and `list` put an empty value in place of anything of the wrong shape, so old or
  // damaged records yield fewer ids instead of an error.
  const { pads, playlist, dancers } = members(room);
  const ids = [
    ...list(pads).map((pad) => members(pad).assetId),
    ...list(playlist),
    ...list(dancers).flatMap((dancer) => {
      const lists = members(members(dancer).lists);
      return DANCER_LIST_KEYS.flatMap((key) => list(lists[key]).map((track) => members(track).assetId));
    }),
  ];
  // A Set keeps the place of the first insertion: c, a, b, a becomes c, a, b. Tracks and pads
  // without audio drop out here.
  return [...new Set(ids.filter((id): id is string => typeof id === 'string' && id !== ''))];
}

const members = (value: unknown): Record<string, unknown> => (isRecord(value) ? value : {});
const list = (value: unknown): readonly unknown[] => (Array.isArray(value) ? value : []);

/** What must be unique across the Dancers of one room, filled while they are read. */
class RoomNames {
  readonly assetIds: ReadonlySet<string>;
  readonly dancerIds = new Set<string>();
  readonly prefixes = new Set<string>();
  /**
   * Starts with the ids of pads and playlist tracks, so a Dancer's track can't take one of those
   * either.
   */
  readonly trackIds: Set<string>;
  trackCount = 0;
  /**
   * The shortcuts as written, for the rules about chords and single keys; `#shortcutKeys` holds
   * them in the form in which two spellings of one key are equal. `bind` must fill both.
   */
  readonly #bindings: string[];
  readonly #shortcutKeys: Set<string>;

  constructor(assets: readonly (string | { readonly id: string })[], others: readonly OtherBinding[]) {
    this.assetIds = new Set(assets.map((asset) => (typeof asset === 'string' ? asset : asset.id)));
    this.trackIds = new Set(others.flatMap((other) => (typeof other === 'string' ? [] : other.id || [])));
    // The empty array makes `flatMap` drop bindings that have no shortcut.
    this.#bindings = others.flatMap((other) => (typeof other === 'string' ? other : other.shortcut) || []);
    // Two equal keys among the others merge silently; only a key added through `bind` is refused
    // as a duplicate.
    this.#shortcutKeys = new Set(this.#bindings.map(shortcutKey));
  }

  bind(shortcut: string): void {
    const key = shortcutKey(shortcut);
    if (this.#shortcutKeys.has(key)) fail(400, 'Shortcuts must be unique across every track and pad in a room.');
    this.#shortcutKeys.add(key);
    this.#bindings.push(shortcut);
  }

  /** Typing a chord presses its letter and digits, so none of them can be a key of its own. */
  checkStandaloneKeys(): void {
    const hasChords = this.#bindings.some(isChord);
    for (const binding of this.#bindings) {
      // Compares the whole binding, so "a" clashes with the prefix "A" but "Ctrl+A" and the chord
      // "A+1" don't.
      if (this.prefixes.has(binding.toUpperCase())) {
        fail(400, 'A dancer prefix conflicts with a standalone letter shortcut.');
      }
      // Digits stay free while the room has no chord. With "A+1" bound, both "5" and "Num5" are
      // refused, but not "Ctrl+5".
      if (hasChords && /^(num)?\d$/i.test(binding)) {
        fail(400, 'Dancer number shortcuts conflict with standalone digit shortcuts.');
      }
    }
  }
}

const DANCER_MEMBERS = [
  'id',
  'name',
  'color',
  'avatar',
  'prefix',
  'lists',
  'hidden',
  'pinned',
  'icon',
  'kind',
  'listNames',
] as const;

// The order of the checks decides which of several faults the user reads about.
function checkDancer(value: unknown, room: RoomNames): Dancer {
  const dancer = checkFields(value, DANCER_MEMBERS);
  const { id, color, hidden = false, pinned = false, icon = 'letter', kind, prefix = '' } = dancer;

  if (!isId(id) || room.dancerIds.has(id)) fail(400, 'Dancer IDs must be valid and unique within a room.');
  // Recorded before the remaining checks; that does no harm, as a later fault ends the whole
  // validation and `room` goes with it.
  room.dancerIds.add(id);
  if (!isHexColor(color)) fail(400, 'Dancer color must be #RRGGBB.');
  if (typeof hidden !== 'boolean' || typeof pinned !== 'boolean') {
    fail(400, 'Dancer hidden and pinned must be booleans.');
  }
  if (!isIcon(icon)) fail(400, 'Invalid dancer icon.');
  if (kind !== undefined && kind !== 'dancer' && kind !== 'board') fail(400, 'Invalid board kind.');
  const listNames = dancer.listNames === undefined ? undefined : checkListNames(dancer.listNames);

  // Any number of Dancers may go without a prefix, because the empty one is never added to the
  // set.
  if (typeof prefix !== 'string' || !/^[A-Z]?$/.test(prefix) || room.prefixes.has(prefix)) {
    fail(400, 'Dancer prefixes must be unique uppercase letters A–Z or empty.');
  }
  if (prefix) room.prefixes.add(prefix);

  // `lists` itself is required, though each list in it may be left out. The prefix must have been
  // checked by now, since the tracks' chords are compared with it.
  const given = checkFields(dancer.lists, DANCER_LIST_KEYS);
  const lists = {
    s15: checkTracks(given.s15, prefix, room),
    s30: checkTracks(given.s30, prefix, room),
    s60: checkTracks(given.s60, prefix, room),
    special: checkTracks(given.special, prefix, room),
  };
  // Read after the tracks, so a Dancer with a bad name and a bad track is refused for the track.
  const name = checkName(dancer.name, 'Dancer name');
  const avatar = checkAvatar(dancer.avatar);
  // Builds a new object and leaves `kind` and `listNames` out when they weren't given, rather than
  // storing them as undefined.
  return {
    id,
    name,
    color,
    avatar,
    prefix,
    hidden,
    pinned,
    icon,
    lists,
    ...(kind && { kind }),
    ...(listNames && { listNames }),
  };
}

function isIcon(value: unknown): value is DancerIcon {
  return DANCER_ICONS.some((icon) => icon === value);
}

function checkListNames(value: unknown): Dancer['listNames'] {
  const names = Object.entries(checkFields(value, DANCER_LIST_KEYS));
  return Object.fromEntries(names.map(([key, name]) => [key, checkName(name, 'List name')]));
}

function checkTracks(value: unknown = [], prefix: string, room: RoomNames): DancerTrack[] {
  const { tracksPerList, tracksPerRoom } = DANCER_LIMITS;
  // Counts the whole list before reading any track of it. With 1999 tracks in the room, a list of
  // two is refused for its length, whatever the two contain.
  if (!Array.isArray(value) || value.length > tracksPerList || room.trackCount + value.length > tracksPerRoom) {
    fail(400, `Dancer lists allow ${tracksPerList} tracks each and ${tracksPerRoom} tracks per room.`);
  }
  room.trackCount += value.length;
  return value.map((track: unknown) => checkTrack(track, prefix, room));
}

function checkTrack(value: unknown, prefix: string, room: RoomNames): DancerTrack {
  const track = checkFields(value, ['id', 'label', 'assetId', 'shortcut', 'volume', 'playback', 'color']);
  const { id, assetId, color } = track;

  // Ids are shared by the whole room, not by one list: moving a track means removing it from its
  // old list in the same input.
  if (!isId(id) || id.startsWith('__') || room.trackIds.has(id)) {
    fail(400, 'Dancer track IDs must be valid and unique across the room.');
  }
  room.trackIds.add(id);
  // Null is a track without audio and passes; a missing `assetId` is refused, as it has no
  // default.
  if (assetId !== null && !(isId(assetId) && room.assetIds.has(assetId))) {
    fail(400, 'Dancer track references unknown audio.');
  }
  const shortcut = checkTrackShortcut(track.shortcut, prefix);
  // Tracks without a shortcut aren't bound, or the second of them would clash with the first.
  if (shortcut) room.bind(shortcut);
  const label = checkName(track.label, 'Track label');
  const volume = checkNumber(track.volume, 'track volume', 1, 0, 2);
  const playback = checkPlayback(track.playback);
  if (color !== undefined && !isHexColor(color)) fail(400, 'Track color must be #RRGGBB.');
  return { id, label, assetId, shortcut, volume, playback, ...(color && { color }) };
}

function checkTrackShortcut(value: unknown = '', prefix: string): string {
  if (typeof value !== 'string' || value.length > 80) fail(400, 'Invalid dancer track shortcut.');
  // Chords come first because they have a rule of their own. A Dancer without a prefix can't have
  // any, since no letter equals the empty text.
  if (isChord(value)) {
    if (value[0] !== prefix) fail(400, 'A dancer number shortcut must use its dancer prefix.');
  } else if (value && !isAccelerator(value)) {
    fail(400, 'Invalid dancer track shortcut.');
  }
  return value;
}

function checkPlayback(value: unknown = {}): PlaybackSettings {
  const fields = checkFields(value, ['playbackRate', 'trimStart', 'trimEnd', 'fadeInMs']);
  const byDefault = DEFAULT_DANCER_PLAYBACK;
  const playbackRate = checkNumber(fields.playbackRate, 'playback rate', byDefault.playbackRate, 0.25, 2);
  const trimStart = checkNumber(fields.trimStart, 'trim start', byDefault.trimStart, 0, 86_400);
  // Null and left out both mean that the track plays to its end, so the default passed here never
  // takes effect.
  const trimEnd = fields.trimEnd == null ? null : checkNumber(fields.trimEnd, 'trim end', 0, 0, 86_400);
  // Equal ends are refused too, as nothing would be left to play. The end isn't compared with the
  // length of the audio, which isn't known here.
  if (trimEnd !== null && trimEnd <= trimStart) fail(400, 'Trim end must be later than trim start.');
  return {
    playbackRate,
    trimStart,
    trimEnd,
    fadeInMs: checkNumber(fields.fadeInMs, 'fade-in duration', byDefault.fadeInMs, 0, 10_000),
  };
}

/** Simple, as it reads every picture of a room at each of its changes; the length must be that of whole groups as well. */
const PNG_ADDRESS = /^data:image\/png;base64,[A-Za-z0-9+/]*={0,2}$/;
/** The eight bytes that every PNG begins with, in base64; the last character holds bits of the byte after them. */
const PNG_SIGNATURE = /^iVBORw0KGg[o-r]/;

function checkAvatar(value: unknown = ''): string {
  if (value === '') return value;
  // The length is tested before the pattern, so an oversized text is never scanned. The limit
  // applies to the address as text, not to the decoded picture.
  const isPicture = typeof value === 'string' && value.length <= DANCER_LIMITS.avatarBytes && PNG_ADDRESS.test(value);
  const bytes = isPicture ? value.slice(value.indexOf(',') + 1) : '';
  // The pattern accepts any number of characters, so incomplete base64 groups are caught here.
  if (!isPicture || bytes.length % 4 !== 0) {
    fail(400, 'Dancer avatar must be a PNG data URL no larger than 50 KiB.');
  }
  // 44 characters of base64 hold at most 33 bytes. Only the length and the signature are looked
  // at; whether the picture can be decoded stays open.
  if (bytes.length < 44 || !PNG_SIGNATURE.test(bytes)) fail(400, 'Invalid PNG avatar.');
  return value;
}

/**
 * Returns the same object, its values still unchecked; a non-object and an unknown member get the
 * same sentence.
 */
function checkFields<Member extends string>(value: unknown, members: readonly Member[]): Fields<Member> {
  if (!isRecord(value) || !hasOnly(value, members)) fail(400, 'Invalid dancer or track fields.');
  return value;
}

/**
 * The limit counts white space at the ends: 80 letters and a space are refused, although 80 would
 * remain.
 */
function checkName(value: unknown, name: string): string {
  if (!isPlainText(value, DANCER_LIMITS.nameLength) || !value.trim()) {
    fail(400, `${name} must contain 1–${DANCER_LIMITS.nameLength} characters without control characters.`);
  }
  return value.trim();
}

function checkNumber(value: unknown, name: string, byDefault: number, minimum: number, maximum: number): number {
  // Only undefined takes the default. Null stays as it is and is refused, and NaN fails the
  // comparison with the bounds, which themselves are allowed.
  const number = value === undefined ? byDefault : value;
  if (!isWithin(number, minimum, maximum)) fail(400, `Invalid ${name}.`);
  return number;
}
