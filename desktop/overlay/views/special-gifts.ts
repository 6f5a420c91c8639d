/*
 * Draws a list of gifts with their prices and counts, under an optional title. The widget's
 * elements are made once per view; each draw merges the settings with their defaults, passes every
 * gift to its own SpecialGift and returns the widget, or nothing when there are no gifts. A
 * SpecialGift rebuilds its inner elements when its look changes, and otherwise updates price,
 * count and time left. Rebuilding also yields the moves that are played as the count grows.
 */
import type { GameplayGiftView } from '../../../common/live/overlay-state.ts';
import { SPECIAL_DEFAULTS, type SpecialSettings } from '../../../common/live/sticker-board.ts';
import { isHexColor } from '../../../common/record-checks.ts';
import { el, firstLetters, formatWithCommas, setOptionalText, setProperty, setShown, setText } from '../elements.ts';
import { fitted, fittedFigures, runningLabel } from '../fitting.ts';
import { Growth, type Moving } from '../motion.ts';
import { type Move, swell } from '../moves.ts';
import { elementsOf, Parts, setChildren, whenChanged } from '../parts.ts';
import { retriedGift } from '../pictures.ts';
import { createSourceFit } from '../source-fit.ts';
import type { ViewKind } from '../view.ts';
import { followPerformance, type GiftLook, playClasses, playLayers, shockwave } from './gameplay-gift.ts';
import { testBadge } from './round-header.ts';

const ORBS_IN_A_ROW = 5;
const JUMP = swell(1.25, 800);
/**
 * Shared by the shockwave and the play layers, so that both last equally long.
 */
const WAVE_MS = 1000;
/**
 * The percentages are of the beam's own width: it starts one width to the left of its place and
 * ends one width to the right.
 */
const SWEEP: Move = {
  frames: [{ transform: 'translateX(-100%)' }, { transform: 'translateX(100%)' }],
  lengthMs: 1000,
  easing: 'ease-out',
};

/** The gifts that order a performance: what each costs, and how many came or how long its performance goes on. */
export const specialGifts: ViewKind = {
  hidesAs: 'special',
  create(options) {
    const title = fitted(el('span', 'sp-title'));
    const badge = testBadge();
    const head = el('div', 'sp-head', title, badge);
    const list = el('div', 'sp-items');
    const widget = el('div', '', head, list);
    const items = new Parts(() => new SpecialGift());
    const drawLook = whenChanged(({ style, panel, color }: Pick<SpecialSettings, 'style' | 'panel' | 'color'>) => {
      widget.className = `sp ${style}${panel ? ' panel' : ''}`;
      setProperty(widget, '--label', isHexColor(color) ? color : SPECIAL_DEFAULTS.color);
    });
    return {
      draw({ extras, simulated }) {
        // The room's settings lie over the defaults, so a setting that is left out keeps its
        // default value.
        const settings = { ...SPECIAL_DEFAULTS, ...extras?.special };
        const gifts = extras?.groupGifts ?? [];
        const shown = gifts.map((gift) => ({ ...gift, hasPrice: settings.price, hasCount: settings.count }));
        // Comes before the early return, so that an empty list also clears the gifts of the last
        // draw.
        setChildren(list, elementsOf(items.show(shown.map((gift) => [gift.giftId, gift]))));
        if (gifts.length === 0) return [];

        // The style from the options goes before the one in the settings; panel and colour come
        // from the settings alone.
        drawLook({ style: options.style ?? settings.style, panel: settings.panel, color: settings.color });
        // Three gifts get three columns, eight get five and wrap into a second row.
        setProperty(list, '--cols', String(Math.min(ORBS_IN_A_ROW, gifts.length)));
        const words = firstLetters(options.title ?? settings.title, 24);
        setText(title, words);
        setShown(badge, Boolean(simulated));
        // The badge sits inside the head, so a simulated state opens the head even without a
        // title. Without hasHeader in the options both stay hidden.
        setShown(head, options.hasHeader && Boolean(words || simulated));
        return [widget];
      },
      fit: createSourceFit(options),
    };
  },
};

class SpecialGift {
  readonly element = el('div');
  readonly #price = el('span', 'sp-price');
  readonly #count = el('b', 'sp-count');
  readonly #timeLeft = el('i', 'time-left');
  readonly #info = fittedFigures(el('span', 'sp-info', this.#price, this.#count));
  readonly #growth = new Growth(this.element, { hasSum: true, write: formatWithCommas });
  /**
   * Returns the moves for the elements it has just made. They belong together: moves kept from an
   * earlier look would play on elements no longer on the page.
   */
  readonly #drawLook = whenChanged((gift: GiftLook): Moving[] => {
    const wave = gift.look === 'vong' ? shockwave(WAVE_MS) : null;
    // With a wave there are three extra lights, which go in first and so lie before the other
    // layers in the ring.
    const light = wave ? [el('i', 'sp-glow'), el('i', 'sp-rays'), wave[0]] : [];
    const { layers, burst } = playLayers(gift, WAVE_MS);
    const image = retriedGift('play-icon', gift.icon, firstLetters(gift.name, 2));
    const ring = el('span', 'play-ring', ...light, ...layers, image, this.#timeLeft, el('i', 'sparkles'));
    const beam = el('i');
    this.element.className = `sp-item ${playClasses(gift)}`;
    this.element.title = gift.name;
    this.element.replaceChildren(el('i', 'sweep', beam), ring, runningLabel('sp-name', gift.name), this.#info);
    // A wave takes the place of the bursts from playLayers; the layers themselves are in the ring
    // either way.
    return [[beam, SWEEP], [image, JUMP], ...(wave ? [wave] : burst)];
  });

  show(gift: GameplayGiftView & { hasPrice: boolean; hasCount: boolean }): void {
    const { giftId, icon, name, giftName, effect, glow, look, diamonds, count, hasPrice, hasCount } = gift;
    // Count and price are left out on purpose: with them, each new gift would rebuild the item and
    // cut off moves under way. A gift without a name is shown by its number, as '#' and its
    // giftId.
    const burst = this.#drawLook({ icon, name: name || `#${giftId}`, giftName, effect, glow, look });
    setOptionalText(this.#price, hasPrice && diamonds ? `💎 ${formatWithCommas(diamonds)}` : '');
    const parts = { item: this.element, info: this.#count, timeLeft: this.#timeLeft };
    // A hidden count is passed on as 0, while the growth below follows the real one, so the item
    // still moves when a gift comes.
    followPerformance(parts, { ...gift, count: hasCount ? count : 0 }, formatWithCommas);
    this.#growth.follow(count, ...burst);
  }
}
