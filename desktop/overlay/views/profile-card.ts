import { BLANK_FRAME, type CardPart, cardGeometry, type NamePill } from '../../../common/live/card-geometry.ts';
import type { CardFrameView } from '../../../common/live/packs/views.ts';
import type { ProfileCardView } from '../../../common/live/profile-card.ts';
import { el, firstLetters, scaled, setColor, setProperty } from '../elements.ts';
import { fitLines, fitted } from '../fitting.ts';
import { whenChanged } from '../parts.ts';
import { picture, retriedGift, retryPic } from '../pictures.ts';
import { Face } from './faces.ts';

/** Her picture in a frame, her name on its lower edge, and a text beside or under it. */
export class ProfileCard {
  readonly element = el('div');
  /** A card whose data stay keeps its pictures, and an animated frame plays on. */
  readonly show = whenChanged((card: ProfileCardView) => this.#build(card));
  readonly #scale: number;
  #unplaced: (() => void) | null = null;

  constructor(scale: number) {
    this.#scale = scale;
  }

  /** Runs once the card is on the page: where its parts lie depends on how high its text is. */
  place(): void {
    this.#unplaced?.();
    this.#unplaced = null;
  }

  #build(card: ProfileCardView): void {
    const { frame } = card;
    const portrait = framedFace(card);
    const fallBackTo = (rest: CardFrameView | null) => () => {
      // A late failure of a card that has been built anew since.
      if (portrait.parentElement !== this.element) return;
      this.#build({ ...card, frame: rest });
    };
    if (frame) portrait.append(retryPic(picture('pf-frame'), frame.url, fallBackTo(null)));
    const estimate = cardGeometry(card);
    const text = estimate.P && cardText(card, estimate.P, fallBackTo(frame && { ...frame, plate: null }));
    const pill = estimate.pill && namePill(card, estimate.pill);
    const tag = frame?.reference ? el('span', 'pf-tag', 'MẪU THỬ') : null;

    this.element.className = `pf-card ${card.layout === 'doc' ? 'doc' : 'ngang'}${frame ? '' : ' blank'}`;
    setColor(this.element, card.avatar.color);
    this.element.replaceChildren(...[portrait, text?.element, pill, tag].flatMap((part) => part ?? []));
    this.#unplaced = () => {
      text?.fit();
      // Without the rounding of `offsetHeight`, and whatever the page is fitted to.
      const height = text && Number.parseFloat(getComputedStyle(text.element).height) / this.#scale;
      const geometry = cardGeometry(card, height);
      setSize(this.element, geometry.w, geometry.h);
      setBox(portrait, geometry.F);
      if (text && geometry.P) setBox(text.element, geometry.P);
      if (pill && geometry.pill) setBox(pill, geometry.pill);
    };
  }
}

function framedFace({ frame, avatar, name }: ProfileCardView): HTMLElement {
  const [cx, cy, d] = (frame ?? BLANK_FRAME).avatar;
  const face = new Face();
  face.show({ name: avatar.letter || name, avatar: avatar.url });
  setProperty(face.element, '--face', scaled(d));
  setBox(face.element, { x: cx - d / 2, y: cy - d / 2, w: d, h: d });
  return el('div', 'pf-portrait', face.element);
}

function namePill({ name, gifts, frame }: ProfileCardView, { icon, icons, nSize, room }: NamePill): HTMLElement {
  const pictures = gifts.slice(0, icons).map((gift) => {
    const image = retriedGift('pf-gift', gift.icon, firstLetters(gift.name, 2) || '?');
    image.title = gift.name ?? '';
    return image;
  });
  const pill = el('div', 'pf-pill', ...pictures, ...(name ? [fitted(el('span', 'pf-name name', name))] : []));
  setProperty(pill, '--icon', scaled(icon));
  setProperty(pill, '--room', scaled(room));
  pill.style.fontSize = scaled(nSize);
  return inColorsOf(frame, pill);
}

const BOX_TEXT_SIZE = 30;
const LINE_HEIGHT = 1.12;
/** A plate may be high and narrow, and its full size goes by its height. */
const PLATE_SIZES = [1, 0.9, 0.8, 0.7, 0.62, 0.54, 0.47, 0.41, 0.36, 0.31, 0.27, 0.23, 0.2, 0.17, 0.15, 0.13, 0.11];

/** On the frame's plate, else in a box that is as high as the text. */
function cardText({ text, frame }: ProfileCardView, { w }: CardPart, onPlateLost: () => void) {
  const words = el('div', 'pf-text', text);
  if (!frame?.plate) {
    const element = inColorsOf(frame, el('div', 'pf-box', words));
    element.style.width = scaled(w);
    element.style.fontSize = scaled(BOX_TEXT_SIZE);
    return { element, fit: () => fitWhole(words, [1, 0.9, 0.8, 0.7], 2 * LINE_HEIGHT) };
  }

  const [x, y, width, height] = frame.plate.text;
  const isOneLine = !text.includes('\n');
  const share = isOneLine ? 0.6 : 0.4;
  const area = el('div', 'pf-area', words);
  setBox(area, { x, y, w: width, h: height });
  area.style.fontSize = scaled(height * share);
  area.style.color = frame.color ?? '';
  const fit = () => {
    if (isOneLine) {
      fitted(words, 0.5);
      fitLines(area);
      if (!words.classList.contains('clipped')) return;
      words.classList.remove('fitted', 'clipped');
    }
    fitWhole(words, PLATE_SIZES, 1 / share);
  };
  return { element: el('div', 'pf-plate', retryPic(picture('pf-frame'), frame.plate.url, onPlateLost), area), fit };
}

/**
 * Sets a text in the first of these sizes in which it takes no more height than `room` times its full size. In the last
 * one words are broken, and what still doesn't fit is left out at the end.
 */
function fitWhole(words: HTMLElement, sizes: readonly number[], room: number): void {
  const text = words.textContent ?? '';
  const fits = (size = 1) => {
    setProperty(words, '--fit', String(size));
    const lines = Math.round(words.offsetHeight / Number.parseFloat(getComputedStyle(words).lineHeight));
    return words.scrollWidth <= words.clientWidth + 1 && lines * size * LINE_HEIGHT <= room + 0.01;
  };
  if (sizes.some(fits)) return;
  words.classList.add('broken');
  for (let end = text.length; !fits(sizes.at(-1)) && end > 0; end--) {
    words.textContent = `${firstLetters(text, end - 1).trimEnd()}…`;
  }
}

/** A pack's colours are set one by one: what the browser doesn't take for a colour leaves ours in place. */
function inColorsOf(frame: CardFrameView | null, element: HTMLElement): HTMLElement {
  element.style.color = frame?.color ?? '';
  element.style.backgroundColor = frame?.nameBox.bg ?? '';
  element.style.borderColor = frame?.nameBox.border ?? '';
  return element;
}

function setBox(element: HTMLElement, { x, y, w, h }: CardPart): void {
  Object.assign(element.style, { left: scaled(x), top: scaled(y) });
  setSize(element, w, h);
}

function setSize(element: HTMLElement, width: number, height: number): void {
  Object.assign(element.style, { width: scaled(width), height: scaled(height) });
}
