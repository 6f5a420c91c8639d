import type { OverlayState } from '../../../common/live/overlay-state.ts';
import type { ProfileCardView } from '../../../common/live/profile-card.ts';
import type { PictureKind } from '../../../common/live/widget-push.ts';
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
): { state: OverlayState; assets: PictureUpload[] } {
  const assets = new Map<string, PictureUpload>();
  const shown = withPictures(state, listingIn(assets, pictures));
  return { state: shown, assets: [...assets.values()] };
}

/** A public state that names only the pictures which its server has. */
export function onlyPictures(state: OverlayState, sent: ReadonlySet<string>): OverlayState {
  return withPictures(state, (_kind, url) => (sent.has(keyOf(url)) ? url : null));
}

/** Without `pictures` every card is blank. */
export function publicCards(cards: readonly ProfileCardView[], pictures: PublicPictures | null): ProfileCardView[] {
  const replace = pictures ? listingIn(new Map(), pictures) : () => null;
  return cards.map((card) => cardWithPictures(card, replace));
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
  const dancers = state.dancers.map((dancer) => withAvatar(dancer, replace));
  return { ...state, dancers, extras: { ...extras, profileBorder: { cards } } };
}

function cardWithPictures(card: ProfileCardView, replace: Replace): ProfileCardView {
  const { avatar } = card;
  return { ...card, avatar: { ...avatar, url: avatar.url && replace('avatar', avatar.url) } };
}

function withAvatar<Person extends { avatar?: string }>(person: Person, replace: Replace): Person {
  const { avatar: url, ...others } = person;
  const avatar = url && replace('avatar', url);
  return { ...others, ...(avatar && { avatar }) } as Person;
}
