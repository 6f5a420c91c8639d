import type { AutoHideSettings } from './auto-hide.ts';
import type { ExtrasSettings } from './extras-settings.ts';
import type { DuelSettings, GiaiSetup, MultiPkSettings, SoloSettings, TudoSettings } from './game-settings.ts';
import type { GiftMusicSettings } from './gift-music.ts';
import type { PresetFor } from './presets.ts';
import type { GameplayGift, SpecialSettings, StickerSettings, TeamSettings } from './sticker-board.ts';

/** How a room goes live from this PC. Maps are plain objects; their keys come from outside. */
export interface RoomLiveConfig {
  /** The TikTok account without the @; empty: none yet. */
  account: string;
  /** The Dancers whom the widgets know, in the order of the room. */
  roster: RosterEntry[];
  /** Whoever rests or has left the roster, as last known there: results and reports go on naming them. */
  formerDancers: RosterEntry[];
  /** Ids of those who rest: they come back. */
  onBreak: string[];
  roomName: string;
  sticker: StickerSettings;
  teams: TeamSettings;
  duel: DuelSettings;
  solo: SoloSettings;
  multipk: MultiPkSettings;
  tudo: TudoSettings;
  giai: GiaiSetup;
  extras: ExtrasSettings;
  special: SpecialSettings;
  giftMusic: GiftMusicSettings;
  /** TikTok's member id of a guest of the live → the Dancer she is. */
  receivers: Record<string, IdolReceiver>;
  /** The guests whom the MC has taken off a Dancer: until they go by another name, theirs pairs them with nobody. */
  takenOff: string[];
  idolLook: IdolLook;
  /** Dancer id → her own choice over `idolLook`. */
  widgetPictures: Record<string, DancerPicture>;
  autoHide: AutoHideSettings;
  /** A guest whose name fits one Dancer alone is paired with her. */
  idolAuto: boolean;
  /** When a round ends, its gifts that wait for the MC are split over the Dancers on stage. */
  splitOnEnd: boolean;
  /** Gift id → the Dancer whose own gift it is. */
  giftDancers: Record<string, string>;
  gameplayGifts: GameplayGift[];
  /** The gameplay gifts that count for the Dancers on stage. */
  groupGifts: string[];
}

/** A change of a room: only what it names changes, most of it field by field. */
export type RoomLivePatch = {
  [Key in keyof RoomLiveConfig]?: Partial<RoomLiveConfig[Key]>;
} & {
  presetFor?: PresetFor;
};

export interface RosterEntry {
  id: string;
  name: string;
  color: string;
}

export interface IdolReceiver {
  dancerId: string;
  /** Her name on TikTok when she was picked. */
  nickname: string;
}

export interface IdolLook {
  /** Whether a guest's TikTok picture stands for her Dancer: when she has none, always, or never. */
  picture: 'missing' | 'always' | 'off';
  /** Whose name the widgets show. */
  name: 'dancer' | 'tiktok';
}

export const IDOL_LOOK: Readonly<IdolLook> = { picture: 'always', name: 'dancer' };

export type DancerPicture =
  | { source: 'tiktok' | 'dancer' }
  /** `ref`: the SHA-256 of the uploaded picture. */
  | { source: 'upload'; ref: string };

/** Everybody whom results and reports may name. Who may play is the roster's to say. */
export function everyDancer({
  roster,
  formerDancers,
}: Pick<RoomLiveConfig, 'roster' | 'formerDancers'>): readonly RosterEntry[] {
  return [...roster, ...formerDancers];
}

/** TikTok's account names know no capitals. */
export function isSameAccount(one: string, other: string): boolean {
  return one.toLowerCase() === other.toLowerCase();
}

/** A Dancer's own gifts. The first is the one that her sticker shows. */
export function ownGifts({ giftDancers }: Pick<RoomLiveConfig, 'giftDancers'>, dancerId: string): string[] {
  return Object.keys(giftDancers).filter((giftId) => giftDancers[giftId] === dancerId);
}
