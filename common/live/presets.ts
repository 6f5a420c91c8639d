// A phần chơi is a named copy of one game mode's settings. Of each mode at most one is in use.

export const PRESET_MODES = ['sticker', 'duel', 'solo', 'multipk', 'tudo', 'giai', 'free'] as const;
export type PresetMode = (typeof PRESET_MODES)[number];

/** The keys of a room's live configuration that a phần chơi of each mode holds. */
export const PRESET_KEYS = {
  sticker: ['sticker', 'teams'],
  duel: ['duel'],
  solo: ['solo'],
  multipk: ['multipk'],
  tudo: ['tudo'],
  giai: ['giai'],
  free: [],
} as const satisfies Record<PresetMode, readonly string[]>;

/** Of those that a room has until the MC first changes them. */
export const PRESET_NAMES: Readonly<Record<PresetMode, string>> = {
  sticker: 'Sticker Dance',
  duel: 'Duel Dance',
  solo: 'Solo Stage',
  multipk: 'Multi-PK',
  tudo: 'Chế độ tự do',
  giai: 'Giải đấu',
  free: 'Vòng thường',
};

export const MAX_PRESETS = 40;
export const MAX_PRESET_NAME = 40;

export interface PresetsView {
  /** In the MC's order. */
  list: PresetView[];
  /** The modes whose round runs: their pages hold a save back until it ends. */
  locked: PresetMode[];
}

export interface PresetView {
  id: string;
  name: string;
  mode: PresetMode;
  /** It is the one in use of its mode. */
  active: boolean;
}

/** The phần chơi whose settings a page shows; `id` is null when the mode has none in use. */
export interface PresetFor {
  mode: PresetMode;
  id: string | null;
}

/** What can be done with a room's phần chơi: by action, its payload and its answer. */
export interface PresetActions {
  /** A copy of another one, or of the mode's settings in use. Answers its id. */
  add(payload: { name: string; mode?: PresetMode; copyOf?: string | null }): string;
  rename(payload: { id: string; name: string }): PresetsView;
  delete(payload: { id: string }): PresetsView;
  /** Every id of the room, once. */
  reorder(payload: { ids: readonly string[] }): PresetsView;
  /** Puts it in use; `changed` is false when it was already. */
  apply(payload: { id: string }): { mode: PresetMode; changed: boolean };
}
