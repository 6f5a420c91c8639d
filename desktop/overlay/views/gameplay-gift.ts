import type { GameplayGiftView } from '../../../common/live/overlay-state.ts';
import { el, scaled, setFigure, setProperty } from '../elements.ts';
import { clockText, ticking } from '../ticking.ts';

/** How a gift that orders a performance looks: its picture, and what the room chose for it. */
export type GiftLook = Pick<GameplayGiftView, 'icon' | 'name' | 'giftName' | 'effect' | 'glow' | 'look'>;

/** The classes that give an element the look, the colours and the glow of such a gift. */
export function playClasses({ effect, glow, look }: GiftLook): string {
  const kind = isClip(look) ? `look-video look-${look}` : look === 'vong' ? 'look-vong' : 'look-bong';
  return `fx-${effect} ${glow === 'nhe' ? 'nhe' : 'manh'} ${kind}`;
}

/** What lies round its picture. */
export function playLayers({ look }: GiftLook): HTMLElement[] {
  return isClip(look) ? [clip(look)] : look === 'vong' ? [el('i', 'rays')] : bubble();
}

/** Shows on `info` the time left of the performance that the gift ordered, else how many came; `item` is on meanwhile. */
export function followPerformance(
  item: HTMLElement,
  info: HTMLElement,
  { count, endsAt, durationSec }: Pick<GameplayGiftView, 'count' | 'endsAt' | 'durationSec'>,
  write: (count: number) => string,
): void {
  ticking(item, (now) => {
    const left = endsAt === null || durationSec <= 0 ? 0 : Math.max(0, endsAt - now);
    const text = left > 0 ? clockText(left) : count > 0 ? `×${write(count)}` : '';
    setFigure(info, text);
    item.classList.toggle('on', left > 0);
    item.classList.toggle('blank', text === '');
    // In hundredths: each new value has the browser style the whole item.
    if (left > 0) setProperty(item, '--left', Math.min(1, left / (durationSec * 1000)).toFixed(2));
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
    piece.style.setProperty('--x', scaled(Math.round(Math.cos(angle) * distance)));
    piece.style.setProperty('--y', scaled(Math.round(Math.sin(angle) * distance)));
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
