import { fail } from '../common/http-error.ts';
import { checkText, isId, isRecord, isWhole } from '../common/record-checks.ts';
import { MAX_AUDIO, MIME } from '../common/room/audio-header.ts';
import type { Asset } from '../common/room/library.ts';
import { DEFAULT_SETTINGS, migrateRoom, validateRoomPatch } from '../common/room/room-rules.ts';
import { type StoredRoom, validateAuth } from './room-access.ts';

/** An audio file as the state file lists it. */
export interface StoredAsset extends Asset {
  /** Lower case, with its dot. */
  extension: string;
}

/** The whole library. Its records are never changed in place: a change puts new ones in their place. */
export interface ServerState {
  rooms: readonly StoredRoom[];
  assets: readonly StoredAsset[];
  /** Raised by one by every change. */
  revision: number;
}

export const MAX_ROOMS = 100;
export const MAX_ASSETS = 10_000;

/** Reads the content of a state file of any age; a refusal means that a backup has to be restored. */
export function validateStoredState(value: unknown): ServerState {
  if (!isRecord(value)) fail(400, BAD_STATE);
  const { rooms, assets, revision } = value;
  const isState =
    Array.isArray(rooms) &&
    isWhole(rooms.length, 1, MAX_ROOMS) &&
    Array.isArray(assets) &&
    assets.length <= MAX_ASSETS &&
    isWhole(revision, 1, Number.MAX_SAFE_INTEGER);
  if (!isState) fail(400, BAD_STATE);

  const assetIds = new Set<string>();
  const checkedAssets = assets.map((asset: unknown) => {
    if (!isStoredAsset(asset) || assetIds.has(asset.id)) fail(400, 'Invalid audio metadata in state file.');
    assetIds.add(asset.id);
    checkText(asset.name, 'Audio name', 160);
    return asset;
  });

  const roomIds = new Set<string>();
  const checkedRooms = rooms.map((room: unknown) => {
    if (!isRoomRecord(room) || roomIds.has(room.id)) fail(400, 'Invalid room id in state file.');
    roomIds.add(room.id);
    return validateStoredRoom(room, checkedAssets);
  });
  return { rooms: checkedRooms, assets: checkedAssets, revision };
}

const BAD_STATE = 'Invalid state file; restore a backup.';

function isStoredAsset(value: unknown): value is StoredAsset {
  return (
    isRecord(value) &&
    isId(value.id) &&
    typeof value.extension === 'string' &&
    MIME.has(value.extension) &&
    value.mime === MIME.get(value.extension) &&
    isWhole(value.size, 12, MAX_AUDIO) &&
    (value.category === 'music' || value.category === 'effect')
  );
}

/** Whether a value may be a room of any age. Its parts are still to be checked. */
function isRoomRecord(value: unknown): value is StoredRoom {
  return isRecord(value) && isId(value.id);
}

function validateStoredRoom(room: StoredRoom, assets: readonly StoredAsset[]): StoredRoom {
  const { settings, auth } = room;
  if (!isRecord(settings) || !Object.keys(DEFAULT_SETTINGS).every((member) => member in settings)) {
    fail(400, 'Incomplete room settings in state file.');
  }
  const checkedAuth = auth === undefined ? {} : { auth: validateAuth(auth) };

  const { version, name, categories, pads, playlist, trackSettings, dancers, dancerOptions } = migrateRoom(room);
  // A missing part must be refused, not taken for one that the change leaves alone.
  const itself = {
    version,
    name: name ?? null,
    categories,
    pads: pads ?? null,
    playlist: playlist ?? null,
    trackSettings,
    dancers,
    dancerOptions,
    settings,
  };
  return { ...validateRoomPatch(room, itself, assets), ...checkedAuth, version };
}
