import type { LayerView } from '../../../../common/live/packs/views.ts';
import { el, setProperty } from '../../elements.ts';
import { whenChanged } from '../../parts.ts';
import { addressOfTry, picture, RETRIES, RETRY_MS } from '../../pictures.ts';

/** The pictures of a pack. Each is made when a state first needs it, and stays: an animated one plays on. */
export class SkinLayers {
  readonly element = el('div', 'sk-layers');
  readonly #views: Readonly<Record<string, LayerView>>;
  readonly #made = new Map<string, Layer>();
  readonly #onChange: () => void;

  /** `onChange`: a picture has come, has been given up, or may be asked for again. */
  constructor(views: Readonly<Record<string, LayerView>>, onChange: () => void) {
    this.#views = views;
    this.#onChange = onChange;
  }

  /** Asks for what is missing of these layers, and tells how they stand. */
  load(keys: readonly string[]): 'ok' | 'loading' | 'failed' {
    const layers = keys.flatMap((key) => this.#layer(key) ?? []);
    for (const layer of layers) layer.load();
    if (layers.some(({ gaveUp }) => gaveUp)) return 'failed';
    return layers.every(({ status }) => status === 'ok') ? 'ok' : 'loading';
  }

  /** Shows these alone, the first at the bottom. */
  readonly show = whenChanged((keys: readonly string[]) => {
    for (const [key, { image }] of this.#made) {
      image.classList.toggle('off', !keys.includes(key));
      image.style.zIndex = String(keys.indexOf(key));
    }
  });

  /** Fills the bars of one kind to a share, from 0 to 1, and takes along what follows their ends. */
  cut(kind: NonNullable<LayerView['clip']>, share: number): void {
    for (const { image, view } of this.#made.values()) {
      const bar = view.follow === undefined ? undefined : this.#made.get(view.follow)?.view;
      if (view.clip === kind) cutBar(image, view, share);
      else if (bar?.clip === kind) followBar(image, view, bar, share);
    }
  }

  close(): void {
    for (const layer of this.#made.values()) layer.close();
  }

  #layer(key: string): Layer | undefined {
    const view = this.#views[key];
    if (view && !this.#made.has(key)) {
      const followed = view.follow === undefined ? undefined : this.#views[view.follow]?.clip;
      const follows = followed === 'fever' ? 'sk-follow sk-follow-fever' : followed ? 'sk-follow' : '';
      const layer = new Layer(view, view.clip ? `sk-clip-${view.clip}` : follows, this.#onChange);
      this.#made.set(key, layer);
      this.element.append(layer.image);
    }
    return this.#made.get(key);
  }
}

const px = (length: number) => `${Math.round(length * 10) / 10}px`;

function cutBar(image: HTMLElement, { size: [width], box: [x, , w], dir, anchor }: LayerView, share: number): void {
  const gone = (1 - share) * w;
  const losesItsRight = (dir === 'ltr') === (anchor === 'start');
  const [right, left] = losesItsRight ? [width - (x + w - gone), 0] : [0, x + gone];
  const shift = anchor === 'start' ? 0 : dir === 'ltr' ? -gone : gone;
  setProperty(image, '--cut', `inset(0 ${px(Math.max(0, right))} 0 ${px(Math.max(0, left))})`);
  setProperty(image, '--shift', px(shift));
}

/** Such as a glowing tip: it sits on the bar's moving end, once the bar is long enough to carry it. */
function followBar(image: HTMLElement, { at, size }: LayerView, bar: LayerView, share: number): void {
  const [x, , w] = bar.box;
  const end = bar.at[0] + x + (bar.dir === 'rtl' ? 1 - share : share) * w;
  setProperty(image, '--shift', px(end - size[0] / 2 - at[0]));
  image.classList.toggle('carried', share * w >= size[0]);
}

/** A source that is not being drawn may never finish decoding. */
const DECODE_LIMIT_MS = 1000;
const REST_AFTER_FAILURE_MS = 30_000;

class Layer {
  readonly view: LayerView;
  readonly image: HTMLImageElement;
  status: 'new' | 'loading' | 'ok' | 'failed' = 'new';
  /** From its last retry until it has come after all. */
  gaveUp = false;
  readonly #onChange: () => void;
  #retries = 0;
  #timer: ReturnType<typeof setTimeout> | undefined;
  #isClosed = false;

  constructor(view: LayerView, className: string, onChange: () => void) {
    this.view = view;
    this.#onChange = onChange;
    this.image = picture(className);
    this.image.classList.add('off');
    const [left, top, width, height] = [...view.at, ...view.size].map((length) => `${length}px`);
    Object.assign(this.image.style, { left, top, width, height });
    this.image.addEventListener('load', () => {
      this.#after(DECODE_LIMIT_MS, () => this.#ready());
      this.image
        .decode()
        .catch(() => {})
        .then(() => this.#ready());
    });
    this.image.addEventListener('error', () => this.#failed());
  }

  load(): void {
    if (this.status !== 'new') return;
    this.status = 'loading';
    this.#retries = 0;
    this.image.src = this.view.url;
  }

  close(): void {
    this.#isClosed = true;
    clearTimeout(this.#timer);
  }

  #ready(): void {
    if (this.#isClosed || this.status === 'ok') return;
    clearTimeout(this.#timer);
    this.status = 'ok';
    this.gaveUp = false;
    this.#onChange();
  }

  #failed(): void {
    if (this.#isClosed) return;
    if (this.#retries < RETRIES) {
      this.#after(RETRY_MS, () => {
        this.image.src = addressOfTry(this.view.url, ++this.#retries);
      });
      return;
    }
    console.warn(`Bộ hình: không tải được ${this.view.url}`);
    this.status = 'failed';
    this.gaveUp = true;
    this.#onChange();
    this.#after(REST_AFTER_FAILURE_MS, () => {
      this.status = 'new';
      this.#onChange();
    });
  }

  #after(delayMs: number, run: () => void): void {
    if (!this.#isClosed) this.#timer = setTimeout(run, delayMs);
  }
}
