/*
 * Draws the two kinds of cell in a sticker grid: a Dancer's with her score, and a gift's with its
 * count or performance. Both work alike: show passes the look to a whenChanged drawing, which
 * rebuilds the inner elements when needed and returns what should move, and then Growth follows
 * the number. A Dancer's score also depends on the time, so it is drawn through ticking.
 */
import type { GameplayGiftView, StickerTile } from '../../../common/live/overlay-state.ts';
import { el, firstLetters, format, setColor, setFigure } from '../elements.ts';
import { runningLabel } from '../fitting.ts';
import { Growth, type Moving } from '../motion.ts';
import { swell } from '../moves.ts';
import { whenChanged } from '../parts.ts';
import { giftPicture } from '../pictures.ts';
import { ticking } from '../ticking.ts';
import { followPerformance, type GiftLook, playClasses, playLayers } from './gameplay-gift.ts';

const JUMP = swell(1.25, 600);
const WAVE_MS = 900;

export interface DancerCell extends StickerTile {
  /** Nobody in the grid has more. */
  isBest: boolean;
  /** After how long without a gift her score drops back to 0; 0: never. */
  fadesAfterMs: number;
}

/** A Dancer's own gift, her name and her score. */
export class DancerSticker {
  readonly element = el('div', 'sticker');
  readonly #score = el('span', 'sticker-score');
  readonly #growth: Growth;
  readonly #drawLook = whenChanged(({ icon, giftName, label }: Pick<StickerTile, 'icon' | 'giftName' | 'label'>) => {
    // Falls back to a present when the gift's name yields no letters.
    const image = giftPicture('sticker-icon', icon, firstLetters(giftName, 2) || '🎁');
    this.element.replaceChildren(image, runningLabel('sticker-label', label), this.#score);
    return image;
  });

  constructor(isInFirstDrawing: boolean) {
    // A cell that joins after the first drawing starts from 0, so the number it arrives with
    // counts as growth. Cells of the first drawing have no such start.
    this.#growth = new Growth(this.element, { hasSum: true, from: isInFirstDrawing ? undefined : 0 });
  }

  show({ icon, giftName, label, color, score, lastAt, isBest, fadesAfterMs }: DancerCell): void {
    const image = this.#drawLook({ icon, giftName, label });
    setColor(this.element, color);
    // Follows the real score, not the faded 0, so fading doesn't count as a change.
    this.#growth.follow(score, [image, JUMP]);
    const drawScore = (now: number) => {
      // With a fade of 60000 ms and a last gift at 1000, the score still stands at 61000 and drops
      // just after. A Dancer without any gift yet has a null lastAt and doesn't fade.
      const hasFaded = fadesAfterMs > 0 && lastAt !== null && lastAt < now - fadesAfterMs;
      setFigure(this.#score, hasFaded ? '0' : format(score));
      // At 0 points everyone is level with the best, so a positive score is needed too.
      this.element.classList.toggle('top', !hasFaded && score > 0 && isBest);
    };
    // The last argument is true when nothing fades, as the drawing then doesn't depend on the
    // time.
    ticking(this.#score, drawScore, fadesAfterMs === 0);
  }
}

/** A gift that orders a performance. */
export class GiftSticker {
  readonly element = el('div');
  readonly #info = el('span', 'play-info');
  readonly #timeLeft = el('i', 'time-left');
  readonly #growth: Growth;
  readonly #drawLook = whenChanged((gift: GiftLook): Moving[] => {
    this.element.className = `sticker play ${playClasses(gift)}`;
    const image = giftPicture('play-icon', gift.icon, firstLetters(gift.name || gift.giftName, 2) || '?');
    const { layers, burst } = playLayers(gift, WAVE_MS);
    const ring = el('span', 'play-ring', ...layers, image, this.#timeLeft);
    this.element.replaceChildren(ring, runningLabel('sticker-label play-name', gift.name), this.#info);
    return [[image, JUMP], ...burst];
  });

  constructor(isInFirstDrawing: boolean) {
    this.#growth = new Growth(this.element, { hasSum: true, from: isInFirstDrawing ? undefined : 0 });
  }

  show(gift: GameplayGiftView): void {
    const { icon, name, giftName, effect, glow, look } = gift;
    // Picks out the look alone, so that a new count doesn't rebuild the sticker.
    const burst = this.#drawLook({ icon, name, giftName, effect, glow, look });
    followPerformance({ item: this.element, info: this.#info, timeLeft: this.#timeLeft }, gift, format);
    this.#growth.follow(gift.count, ...burst);
  }
}
