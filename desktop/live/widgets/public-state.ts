import type { SoloView } from '../../../common/live/format-views.ts';
import type { GiaiPerson, WidgetGiaiView } from '../../../common/live/giai.ts';
import type { OverlayState } from '../../../common/live/overlay-state.ts';
import { soloShown } from '../../../common/live/packs/solo-art.ts';
import type { CardFrameView, SoloSkinView } from '../../../common/live/packs/views.ts';
import type { ProfileCardView } from '../../../common/live/profile-card.ts';
import type { PictureKind } from '../../../common/live/widget-push.ts';
import type { RelaySolo } from '../../../common/live/widget-server.ts';
import type { PictureUpload, PublicPictures } from './public-pictures.ts';

/** Answers the address that takes the place of a picture's own; null: the widget does without it. */
type Replace = (kind: PictureKind, url: string, frameUrl?: string) => string | null;

const ASSET = 'asset/';

/**
 * The widget state as it may leave this PC: its pictures are named by their content, and listed in the order in which
 * they are to be sent.
 */
export function publicOverlayState(
  state: OverlayState,
  pictures: PublicPictures,
  { skins }: { skins: boolean },
): { state: OverlayState; assets: PictureUpload[] } {
  const assets = new Map<string, PictureUpload>();
  const shown = withPictures(state, listingIn(assets, pictures));
  const pack = skins ? publicPack(state.skins.solo, pictures, state.solo) : null;
  return {
    state: { ...shown, skins: { ...state.skins, solo: pack?.skin ?? null } },
    assets: [...assets.values(), ...(pack?.files ?? [])],
  };
}

/**
 * A public state that names only the pictures which its server has. A Solo pack shows whole or not at all; until then
 * `soloFiles` names what has arrived of it, so that the server keeps that.
 */
export function onlyPictures(state: OverlayState, sent: ReadonlySet<string>): OverlayState {
  const isThere = (url: string) => sent.has(keyOf(url));
  const shown = withPictures(state, (_kind, url) => (isThere(url) ? url : null));
  const layerUrls = Object.values(state.skins.solo?.layers ?? {}).map(({ url }) => url);
  if (layerUrls.every(isThere)) return shown;
  const soloFiles = [...new Set(layerUrls.filter(isThere))];
  return { ...shown, skins: { ...state.skins, solo: null, ...(soloFiles.length > 0 && { soloFiles }) } };
}

/** Null for a pack that stays on this PC, or of which the server refuses a picture. */
export function publicSolo(
  skin: SoloSkinView | null,
  pictures: PublicPictures,
  refused: ReadonlyMap<string, string> = new Map(),
): RelaySolo | null {
  const pack = publicPack(skin, pictures, null);
  if (!pack || pack.files.some(({ key }) => refused.has(key))) return null;
  const bytes = pack.files.reduce((sum, file) => sum + file.bytes, 0);
  return { id: pack.skin.id, version: pack.skin.version, files: pack.files.length, bytes };
}

/** Without `pictures` every card is blank. */
export function publicCards(
  cards: readonly ProfileCardView[],
  pictures: PublicPictures | null,
  refused: ReadonlyMap<string, string>,
): ProfileCardView[] {
  const find = pictures ? listingIn(new Map(), pictures) : () => null;
  return cards.map((card) =>
    cardWithPictures(card, (...picture) => {
      const url = find(...picture);
      return url && !refused.has(keyOf(url)) ? url : null;
    }),
  );
}

/** A pack with its files, first those that a widget shows now. Null unless every one of them may go. */
function publicPack(skin: SoloSkinView | null, pictures: PublicPictures, solo: SoloView | null) {
  const found = skin && pictures.findLayers(skin);
  if (!found) return null;
  const layers = Object.fromEntries(found.map(({ key, layer, file }) => [key, { ...layer, url: ASSET + file.key }]));
  const shown = soloShown(skin, solo);
  const inOrder = [...found.filter(({ key }) => shown.includes(key)), ...found];
  const files = new Map(inOrder.map(({ file }) => [file.key, file]));
  return { skin: { ...skin, layers }, files: [...files.values()] };
}

function listingIn(assets: Map<string, PictureUpload>, pictures: PublicPictures): Replace {
  return (kind, url, frameUrl) => {
    const picture = pictures.find(kind, url);
    if (!picture) return null;
    const frames = assets.has(picture.key) ? assets.get(picture.key)?.after : [];
    const after = frames && frameUrl ? [...frames, keyOf(frameUrl)] : null;
    assets.set(picture.key, { ...picture, after });
    return ASSET + picture.key;
  };
}

function keyOf(url: string): string {
  return url.slice(ASSET.length);
}

/** Every place of a state that shows a person or a frame. */
function withPictures(state: OverlayState, replace: Replace): OverlayState {
  const { extras } = state;
  const cards = extras.profileBorder.cards.map((card) => cardWithPictures(card, card.visible ? replace : () => null));
  return {
    ...state,
    extras: { ...extras, profileBorder: { cards } },
    solo: state.solo && soloWithPicture(state.solo, replace),
    dancers: state.dancers.map((dancer) => withAvatar(dancer, replace)),
    giai: state.giai && giaiWithPictures(state.giai, replace),
  };
}

function cardWithPictures(card: ProfileCardView, replace: Replace): ProfileCardView {
  const { frame, avatar } = card;
  return {
    ...card,
    frame: frame && frameWithPictures(frame, replace),
    avatar: { ...avatar, url: avatar.url && replace('avatar', avatar.url) },
  };
}

/** Without its plate a card draws a text box of its own; without its frame it is blank. */
function frameWithPictures({ plate, ...frame }: CardFrameView, replace: Replace): CardFrameView | null {
  const url = replace('frame', frame.url);
  if (!url) return null;
  const plateUrl = plate && replace('frame', plate.url, url);
  return { ...frame, url, plate: plateUrl ? { ...plate, url: plateUrl } : null, reference: false };
}

function soloWithPicture(solo: SoloView, replace: Replace): SoloView {
  const { avatar } = solo.performer;
  return { ...solo, performer: { ...solo.performer, avatar: avatar && replace('avatar', avatar) } };
}

/** A tournament may have more people than a server keeps pictures: only those whom a scene shows keep theirs. */
function giaiWithPictures(giai: WidgetGiaiView, replace: Replace): WidgetGiaiView {
  const { turn, next, advanced, ranking, queue, rows } = giai;
  const shown = <Person extends GiaiPerson>(person: Person, isShown = true) =>
    withAvatar(person, isShown ? replace : () => null);
  return {
    ...giai,
    turn: turn && { ...turn, contestant: shown(turn.contestant) },
    next: next && shown(next),
    advanced: advanced?.map((person) => shown(person)) ?? null,
    ranking: ranking.map((row, index) => shown(row, index < rows || row.now)),
    queue: queue.map((person) => shown(person, false)),
  };
}

function withAvatar<Person extends { avatar?: string }>(person: Person, replace: Replace): Person {
  const { avatar: url, ...others } = person;
  const avatar = url && replace('avatar', url);
  return { ...others, ...(avatar && { avatar }) } as Person;
}
