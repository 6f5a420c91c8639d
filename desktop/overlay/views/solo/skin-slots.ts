/*
 * Fills a pack's text boxes for a Solo and keeps them current. Each show first lays out the boxes
 * for the art on screen, then writes the texts, then hands a callback to ticking for what depends
 * on the time: clock, urgency and countdown. Slot elements are made on first request and kept in a
 * map, so a text can be written whether or not the pack draws its box. Layout, avatar and
 * countdown are wrapped in whenChanged, so that repeated shows with the same input don't rebuild
 * them.
 */
import type { SoloView } from '../../../../common/live/format-views.ts';
import type { SlotName } from '../../../../common/live/packs/manifest.ts';
import { type FoundArt, stateKey, tierCount } from '../../../../common/live/packs/solo-art.ts';
import type { SoloSkinView } from '../../../../common/live/packs/views.ts';
import { isWithin } from '../../../../common/record-checks.ts';
import { el, format, initial, setColor, setProperty } from '../../elements.ts';
import { fitted, fittedFigures } from '../../fitting.ts';
import { Growth } from '../../motion.ts';
import { setChildren, whenChanged } from '../../parts.ts';
import { picture } from '../../pictures.ts';
import { clockText, isUrgent, ticking } from '../../ticking.ts';
import { type LayoutKeys, type SlotBox, slotLayout } from './slot-layout.ts';
import { countText, deadline, goalText, levelColor, readyText, type Scene, statusText } from './solo-facts.ts';

/** They are set as small as it takes, whatever the pack says. */
const FIGURES: ReadonlySet<SlotName> = new Set(['score', 'goal', 'overflow', 'clock', 'bump']);

/** The texts of a Solo, and her picture, in the boxes that a pack gives them. */
export class SkinSlots {
  readonly element = el('div', 'sk-slots');
  readonly #pack: SoloSkinView;
  readonly #slots = new Map<SlotName, HTMLElement>();
  readonly #texts = new Map<SlotName, string>();
  /**
   * Calls #slot while the fields are still being set up, so it has to stay below #slots.
   */
  readonly #growth = new Growth(this.#slot('bump'), { hasSum: true });
  readonly #failedPictures = new Set<string>();

  constructor(pack: SoloSkinView) {
    this.#pack = pack;
  }

  /** The boxes are those of the art on screen; the texts are those of now. */
  show({ solo, simulated }: Scene, { key, art }: FoundArt): void {
    const { performer, phase, submode, total, stages } = solo;
    this.#layOut({ key, art, submode, phase });
    // Points above the last target: a total of 1250 with a last target of 1000 gives 250. Without
    // stages the total is taken from itself, which gives 0 and therefore no overflow text.
    const surplus = Math.round(total - (stages.at(-1)?.target ?? total));
    this.#write('title', phase === 'fever' ? 'FEVER TIME' : 'SOLO');
    this.#write('name', performer.name);
    this.#write('level', solo.stageName ?? '');
    this.#write('score', format(total));
    this.#write('goal', goalText(solo));
    // slotLayout may put the status in the clock's box. The two don't cover each other: statusText
    // is empty in 'base' and 'fever', the phases in which deadline can give a time.
    this.#write('status', statusText(solo));
    this.#write('ready', readyText(solo));
    this.#write('badge', simulated ? 'THỬ' : '');
    this.#write('overflow', stateKey(this.#pack, solo) === 'cuoi' && surplus > 0 ? `VƯỢT +${format(surplus)}` : '');
    this.#write('tag', this.#pack.reference > 0 ? 'MẪU THỬ' : '');
    // Where several levels share one art, the colour tells them apart.
    this.#slot('level').classList.toggle('lv', stages.length + 1 > tierCount(this.#pack));
    setColor(this.#slot('level'), levelColor(solo));
    this.#drawAvatar(performer);
    this.#growth.follow(total);

    // Read once per show and held by the callback, so a changed deadline takes effect with the
    // next show. Null leaves both the clock and the count empty.
    const endsAt = deadline(solo);
    ticking(this.element, (now) => {
      this.#write('clock', endsAt === null ? '' : clockText(endsAt - now));
      this.#slot('clock').classList.toggle('urgent', endsAt !== null && isUrgent(endsAt - now));
      this.#drawCount(countText(endsAt, now));
    });
  }

  readonly #layOut = whenChanged((keys: LayoutKeys) => {
    const boxes = [...slotLayout(this.#pack, keys)];
    for (const [name, box] of boxes) {
      const slot = this.#slot(name);
      place(slot, box);
      if (FIGURES.has(name)) fittedFigures(slot);
      else if (name !== 'avatar') fitted(slot, isWithin(box.minScale, 0.3, 1) ? box.minScale : undefined);
    }
    // A slot without a box leaves the page but stays in #slots and is still written to, so it
    // returns with its current text when a later layout draws it.
    setChildren(
      this.element,
      boxes.map(([name]) => this.#slot(name)),
    );
  });

  #slot(name: SlotName): HTMLElement {
    const slot = this.#slots.get(name) ?? el('div', `sk-slot sk-${name}${name === 'name' ? ' name' : ''}`);
    this.#slots.set(name, slot);
    return slot;
  }

  #write(name: SlotName, text: string): void {
    // Compares with the remembered text. The first write of an empty text still goes through,
    // because undefined is not '', and so the slot gets its 'off' class.
    if (this.#texts.get(name) === text) return;
    this.#texts.set(name, text);
    const slot = this.#slot(name);
    slot.textContent = text;
    slot.dataset.text = text;
    slot.classList.toggle('off', text === '');
  }

  /** Each number is a new element, which lands once. */
  readonly #drawCount = whenChanged((text: string) => {
    const number = el('span', '', text);
    number.dataset.text = text;
    this.#slot('count').replaceChildren(number);
    this.#slot('count').classList.toggle('off', text === '');
  });

  /**
   * Kept apart from #showAvatar, because a failed picture has to be redrawn for the same
   * performer, which whenChanged would see as no change.
   */
  readonly #drawAvatar = whenChanged((performer: SoloView['performer']) => this.#showAvatar(performer));

  /** Her photo, else her gift, else her letter. */
  #showAvatar(performer: SoloView['performer']): void {
    const { avatar, icon, name, color } = performer;
    const slot = this.#slot('avatar');
    // Takes the first address that is filled in and hasn't failed. If the photo has failed and the
    // gift's icon has not, the icon is chosen and the slot gets the class 'icon'.
    const address = [avatar, icon].find((address) => address && !this.#failedPictures.has(address));
    setColor(slot, color);
    slot.classList.toggle('icon', Boolean(address) && address !== avatar);
    if (!address) {
      slot.replaceChildren(initial(name));
      return;
    }
    const image = picture();
    image.addEventListener('error', () => {
      // Remembered for as long as this object lives, so each redraw has one address fewer to try
      // and ends at the letter after two failures at most.
      this.#failedPictures.add(address);
      // A picture that has since been replaced must not draw its old performer over the new one.
      if (image.parentElement) this.#showAvatar(performer);
    });
    image.src = address;
    slot.replaceChildren(image);
  }
}

/**
 * Matches a colour standing alone: hex digits, rgb() or rgba(), or a single word. inFull puts
 * lengths before such a value, so a stroke of 'red' becomes '.12em red', while '1px red' passes
 * unchanged. The word 'none' would match too, hence the check before it.
 */
const BARE_COLOR = /^(#[0-9a-f]{3,8}|rgba?\([^)]*\)|[a-z]+)$/i;

/** A pack's values are set one by one, on a clean slate: what the browser refuses leaves the style sheet's in place. */
function place(slot: HTMLElement, box: SlotBox): void {
  const { x, y, w, h, size, color, weight, align, stroke, shadow } = box;
  const inFull = (value: string | undefined, lengths: string) =>
    value && value !== 'none' && BARE_COLOR.test(value) ? `${lengths} ${value}` : value;
  // A line as high as the box centres a single line of text in it. Without a positive size the
  // text takes 0.6 of the height: a box 50 high gives 30px.
  const style = {
    left: `${x}px`,
    top: `${y}px`,
    width: `${w}px`,
    height: `${h}px`,
    'line-height': `${h}px`,
    '--size': `${size && size > 0 ? size : 0.6 * h}px`,
    color,
    'font-weight': weight,
    'text-align': align,
    '-webkit-text-stroke': inFull(stroke, '.12em'),
    'text-shadow': shadow === '' ? 'none' : inFull(shadow, '0 .05em .14em'),
  };
  for (const [name, value] of Object.entries(style)) {
    slot.style.removeProperty(name);
    setProperty(slot, name, String(value ?? ''));
  }
  slot.classList.toggle('stroked', Boolean(stroke));
}
