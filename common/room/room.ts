// The sound configuration of one live room, as the company server stores it and every side reads it.

export interface Room {
  id: string;
  name: string;
  /** Raised by one on every accepted change; a change names the version it was made from. */
  version: number;
  categories: Category[];
  pads: Pad[];
  /** Audio ids in playing order; an id may stand more than once. */
  playlist: string[];
  trackSettings: Record<string, TrackSettings>;
  dancers: Dancer[];
  dancerOptions: DancerOptions;
  settings: RoomSettings;
  appearance?: RoomAppearance;
}

export interface Category {
  id: string;
  name: string;
  slots: number;
}

export interface PlaybackSettings {
  /** 0.25 to 2. */
  playbackRate: number;
  /** Seconds from the start of the file. */
  trimStart: number;
  /** Seconds from the start of the file; null: to its end. */
  trimEnd: number | null;
  fadeInMs: number;
}

export interface Pad {
  id: string;
  label: string;
  assetId: string | null;
  /** An accelerator text, empty for none. */
  shortcut: string;
  /** A hex colour or one of the colour names. */
  color: string;
  /** 0 to 2; 1 is the file's own level. */
  volume: number;
  categoryId: string;
  slot: number;
  playback: PlaybackSettings;
}

export interface TrackSettings extends PlaybackSettings {
  volume: number;
  label?: string;
  color?: string;
  shortcut?: string;
}

export interface RoomSettings {
  musicVolume: number;
  effectsVolume: number;
  duckLevel: number;
  threshold: number;
  releaseMs: number;
  attackMs: number;
}

export interface RoomAppearance {
  color: string | null;
}

export interface DancerOptions {
  showIcons: boolean;
}

export type DancerListKey = 's15' | 's30' | 's60' | 'special';
export type DancerIcon = 'letter' | 'star' | 'music' | 'heart' | 'bolt' | 'flower';

/** A performer, or a music board that all of them share. */
export interface Dancer {
  id: string;
  name: string;
  color: string;
  /** Empty, or a PNG picture as a data address. */
  avatar: string;
  /** Empty, or the upper-case letter held for this Dancer's chords. */
  prefix: string;
  hidden: boolean;
  pinned: boolean;
  icon: DancerIcon;
  lists: Record<DancerListKey, DancerTrack[]>;
  kind?: 'dancer' | 'board';
  listNames?: Partial<Record<DancerListKey, string>>;
}

export interface DancerTrack {
  id: string;
  label: string;
  assetId: string | null;
  /** Empty, an accelerator text, or a chord such as "B+10". */
  shortcut: string;
  volume: number;
  playback: PlaybackSettings;
  color?: string;
}

/** A change of a room: only what it names changes. */
export type RoomPatch = { version: number } & Partial<Omit<Room, 'id' | 'version'>>;
