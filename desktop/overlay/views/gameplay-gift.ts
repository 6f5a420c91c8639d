import type { GameplayGiftView } from '../../../common/live/overlay-state.ts';
import { el, firstLetters, format, picture, setProperty, setText } from '../elements.ts';
import { clockText, ticking } from '../ticking.ts';

/** How a gift that orders a performance looks: its picture, and what the room chose for it. */
export type GiftLook = Pick<GameplayGiftView, 'icon' | 'name' | 'giftName' | 'effect' | 'glow' | 'look'>;

/** The classes that give an element the look, the colours and the glow of such a gift. */
export function playClasses({ effect, glow, look }: GiftLook): string {
  return `fx-${effect} ${glow === 'nhe' ? 'nhe' : 'manh'} look-${look === 'vong' || isClip(look) ? look : 'bong'}`;
}

/** Its round picture. */
export function playRing({ icon, name, giftName, look }: GiftLook): HTMLElement {
  const image = icon
    ? picture('play-icon', icon)
    : el('span', 'play-icon letters', firstLetters(name || giftName || '') || '?');
  const around = isClip(look) ? [clip(look)] : look === 'vong' ? [el('i', 'rays')] : bubble();
  return el('span', 'play-ring', ...around, image);
}

/** Shows on `info` the time left of the performance that the gift ordered, else how many came; `item` is on meanwhile. */
export function followPerformance(item: HTMLElement, info: HTMLElement, gift: GameplayGiftView): void {
  const { count, endsAt, durationSec } = gift;
  ticking(item, (now) => {
    const left = endsAt === null ? 0 : Math.max(0, endsAt - now);
    const text = left > 0 ? clockText(left) : count > 0 ? `×${format(count)}` : '';
    setText(info, text);
    item.classList.toggle('on', left > 0);
    item.classList.toggle('blank', text === '');
    if (left > 0) setProperty(item, '--left', String(Math.min(1, left / (durationSec * 1000))));
  });
}

const LAYERS = ['halo', 'ball', 'caustic', 'rim', 'gloss', 'glint', 'bwave'];
const PIECES = 10;

/** Layers of glass, and the paper that flies when another gift comes. */
function bubble(): HTMLElement[] {
  const paper = Array.from({ length: PIECES }, (_, index) => {
    const angle = (index / PIECES) * 2 * Math.PI;
    const distance = 46 + (index % 3) * 12;
    const turn = (160 + 24 * index) * (index % 2 === 1 ? 1 : -1);
    const piece = el('i');
    piece.style.setProperty('--x', `${Math.round(Math.cos(angle) * distance) / 100}rem`);
    piece.style.setProperty('--y', `${Math.round(Math.sin(angle) * distance) / 100}rem`);
    piece.style.setProperty('--turn', `${turn}deg`);
    return piece;
  });
  return [...LAYERS.map((layer) => el('i', `bub ${layer}`)), el('span', 'bub-conf', ...paper)];
}

type ClipLook = 'khoi' | 'phale';

function isClip(look: GiftLook['look']): look is ClipLook {
  return look === 'khoi' || look === 'phale';
}

function clip(look: ClipLook): HTMLVideoElement {
  const video = el('video', 'play-clip');
  Object.assign(video, { muted: true, loop: true, autoplay: true, playsInline: true, preload: 'auto' });
  video.ariaHidden = 'true';
  video.addEventListener('error', () => video.classList.add('off'));
  // The browser may pause a clip, for instance while its source is hidden.
  ticking(video, () => {
    if (video.paused && !video.classList.contains('off')) video.play().catch(() => {});
  });
  video.src = `fx-${look}.webm`;
  return video;
}
