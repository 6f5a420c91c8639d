import type { GameplayGiftView } from '../../../common/overlay-state.ts';
import { el, format, picture } from '../elements.ts';
import { clockText, ticking } from '../ticking.ts';

/** The round picture of a gift that orders a performance, with the look and the effect that the room chose for it. */
export function playRing({ giftId, icon, name, giftName, look }: GameplayGiftView, clipKey: string): HTMLElement {
  const image = icon
    ? picture('play-icon', icon)
    : el('span', 'play-icon letters', firstLetters(name || giftName || '') || '?');
  if (look === 'vong') return el('span', 'play-ring', el('i', 'rays'), image);
  if (look === 'khoi' || look === 'phale')
    return el('span', 'play-ring', clip(`${clipKey}${giftId}:${look}`, look), image);
  return el('span', 'play-ring', ...bubble(), image);
}

/** The classes that give an element the look, the colours and the glow of such a gift. */
export function playClasses({ effect, glow, look }: GameplayGiftView): string {
  const lookClass = {
    vong: 'look-vong',
    khoi: 'look-video look-khoi',
    phale: 'look-video look-phale',
    bong: 'look-bong',
  }[look];
  return `fx-${effect} ${glow === 'nhe' ? 'nhe' : 'manh'} ${lookClass ?? 'look-bong'}`;
}

/** Shows on `info` the time left of the performance that the gift ordered, else how many came; `item` is on meanwhile. */
export function followPerformance(item: HTMLElement, info: HTMLElement, gift: GameplayGiftView): void {
  const { count, endsAt, durationSec } = gift;
  ticking(item, (now) => {
    const left = endsAt === null ? 0 : Math.max(0, endsAt - now);
    const text = left > 0 ? clockText(left) : count > 0 ? `×${format(count)}` : '';
    if (info.textContent !== text) info.textContent = text;
    item.classList.toggle('on', left > 0);
    item.classList.toggle('blank', text === '');
    if (left > 0) item.style.setProperty('--left', String(Math.min(1, left / (durationSec * 1000))));
  });
}

export function firstLetters(name: string): string {
  return Array.from(name).slice(0, 2).join('');
}

const BUBBLE = ['halo', 'ball', 'caustic', 'rim', 'gloss', 'glint', 'bwave'];
const PIECES = 10;

/** Layers of glass, and the paper that flies when another gift comes. */
function bubble(): HTMLElement[] {
  const paper = Array.from({ length: PIECES }, (_, index) => {
    const angle = (index / PIECES) * 2 * Math.PI;
    const distance = 46 + (index % 3) * 12;
    const turn = (160 + 24 * index) * (index % 2 === 1 ? 1 : -1);
    const piece = el('i');
    piece.style.setProperty('--x', `calc(${Math.round(Math.cos(angle) * distance)} * var(--u))`);
    piece.style.setProperty('--y', `calc(${Math.round(Math.sin(angle) * distance)} * var(--u))`);
    piece.style.setProperty('--turn', `${turn}deg`);
    return piece;
  });
  return [...BUBBLE.map((part) => el('i', `bub ${part}`)), el('span', 'bub-conf', ...paper)];
}

/** Made once each, so that a clip plays on when its tile is drawn anew. */
const clips = new Map<string, HTMLVideoElement>();

function clip(key: string, look: 'khoi' | 'phale'): HTMLVideoElement {
  const known = clips.get(key);
  if (known) return known;
  const video = el('video', 'play-clip');
  Object.assign(video, {
    muted: true,
    loop: true,
    autoplay: true,
    playsInline: true,
    preload: 'auto',
    ariaHidden: 'true',
  });
  video.addEventListener('error', () => video.classList.add('off'));
  // The browser pauses a clip that leaves the page, also for the moment of a redraw.
  ticking(video, () => {
    if (video.paused && !video.classList.contains('off')) video.play().catch(() => {});
  });
  video.src = `fx-${look}.webm`;
  clips.set(key, video);
  return video;
}
