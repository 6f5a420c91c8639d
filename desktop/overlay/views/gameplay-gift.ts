import type { GameplayGiftView } from '../../../common/live/overlay-state.ts';
import { el, scaled, setFigure, setProperty } from '../elements.ts';
import type { Moving } from '../motion.ts';
import type { Move } from '../moves.ts';
import { clockText, ticking } from '../ticking.ts';

/** How a gift that orders a performance looks: its picture, and what the room chose for it. */
export type GiftLook = Pick<GameplayGiftView, 'icon' | 'name' | 'giftName' | 'effect' | 'glow' | 'look'>;

/** The classes that give an element the look, the colours and the glow of such a gift. */
export function playClasses({ effect, glow, look }: GiftLook): string {
  const kind = isClip(look) ? `look-video look-${look}` : look === 'vong' ? 'look-vong' : 'look-bong';
  return `fx-${effect} ${glow === 'nhe' ? 'nhe' : 'manh'} ${kind}`;
}

/** What lies round its picture, and what of that moves when another gift comes. */
export function playLayers({ look }: GiftLook, waveMs: number): { layers: HTMLElement[]; burst: Moving[] } {
  if (isClip(look)) return { layers: [clip(look)], burst: [] };
  return look === 'vong' ? { layers: [el('i', 'rays')], burst: [] } : bubble(waveMs);
}

/** A ring that leaves the picture. */
export function shockwave(lengthMs: number): readonly [HTMLElement, Move] {
  const frames = [
    { opacity: 1, transform: 'none' },
    { opacity: 0, transform: 'scale(1.4)' },
  ];
  return [el('i', 'bub bwave'), { frames, lengthMs, easing: 'ease-out' }];
}

interface PerformanceParts {
  /** Is on while the performance runs. */
  item: HTMLElement;
  info: HTMLElement;
  /** Runs down with it. An element of its own: the browser styles all that lies below a new value. */
  timeLeft: HTMLElement;
}

/** Shows the time left of the performance that the gift ordered, else how many came. */
export function followPerformance(
  { item, info, timeLeft }: PerformanceParts,
  { count, endsAt, durationSec }: Pick<GameplayGiftView, 'count' | 'endsAt' | 'durationSec'>,
  write: (count: number) => string,
): void {
  const draw = (now: number) => {
    const left = endsAt === null || durationSec <= 0 ? 0 : Math.max(0, endsAt - now);
    const text = left > 0 ? clockText(left) : count > 0 ? `×${write(count)}` : '';
    setFigure(info, text);
    item.classList.toggle('on', left > 0);
    item.classList.toggle('blank', text === '');
    if (left > 0) setProperty(timeLeft, '--left', Math.min(1, left / (durationSec * 1000)).toFixed(2));
  };
  ticking(item, draw, endsAt === null);
}

const LAYERS = ['halo', 'ball', 'caustic', 'rim', 'gloss', 'glint'];
const PIECES = 10;

const FLIGHTS = Array.from({ length: PIECES }, (_, index): Move => {
  const angle = (index / PIECES) * 2 * Math.PI;
  const distance = 46 + (index % 3) * 12;
  const [x, y] = [Math.cos(angle), Math.sin(angle)].map((share) => scaled(Math.round(share * distance)));
  const turn = (160 + 24 * index) * (index % 2 === 1 ? 1 : -1);
  const frames = [
    { opacity: 1, transform: 'none' },
    { opacity: 1, offset: 0.6 },
    { opacity: 0, transform: `translate(${x}, ${y}) rotate(${turn}deg)` },
  ];
  return { frames, lengthMs: 1000, easing: 'cubic-bezier(0.1, 0.7, 0.4, 1)' };
});

/** Layers of glass, and the paper that flies when another gift comes. */
function bubble(waveMs: number): { layers: HTMLElement[]; burst: Moving[] } {
  const wave = shockwave(waveMs);
  const paper = FLIGHTS.map((flight) => [el('i'), flight] as const);
  const holder = el('span', 'bub-conf', ...paper.map(([piece]) => piece));
  return { layers: [...LAYERS.map((layer) => el('i', `bub ${layer}`)), wave[0], holder], burst: [wave, ...paper] };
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
