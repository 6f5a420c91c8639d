import { el } from './elements.ts';

// A picture may reach a widget server only after the state that names it, so a first failure means little.

export const RETRIES = 3;
export const RETRY_MS = 5000;

/** A picture that has no address yet. */
export function picture(className = ''): HTMLImageElement {
  return Object.assign(el('img', className), { alt: '', draggable: false });
}

/** Each retry has an address of its own, which no cache has seen fail. */
export function addressOfTry(address: string, retry: number): string {
  return retry === 0 ? address : `${address}${address.includes('?') ? '&' : '?'}r=${retry}`;
}

/** Loads a picture, hidden while it fails. After the last retry it leaves the page, and `fallback` runs. */
export function retryPic(image: HTMLImageElement, address: string, fallback?: () => void): HTMLImageElement {
  let retries = 0;
  image.addEventListener('load', () => {
    image.hidden = false;
  });
  image.addEventListener('error', () => {
    image.hidden = true;
    if (retries === RETRIES) {
      image.remove();
      fallback?.();
      return;
    }
    setTimeout(() => {
      if (image.isConnected) image.src = addressOfTry(address, ++retries);
    }, RETRY_MS);
  });
  image.src = address;
  return image;
}

/** A gift's picture with its retries; the letters stand in when there is none, or it never comes. */
export function retriedGift(className: string, address: string | null, letters: string): HTMLElement {
  const holder = el('span', `${className} gift`);
  const fallback = () => showLetters(holder, letters);
  if (address) holder.append(retryPic(picture(), address, fallback));
  else fallback();
  return holder;
}

const missing = new WeakMap<Element, { failedAt: number; ask: () => void }>();

/** A gift's picture. The letters stand in while there is none; one that failed is asked for again with later states. */
export function giftPicture(className: string, address: string | null, letters: string): HTMLElement {
  const holder = el('span', `${className} gift`);
  if (!address) {
    showLetters(holder, letters);
    return holder;
  }
  const image = picture();
  let retries = 0;
  const ask = () => {
    missing.delete(holder);
    image.src = addressOfTry(address, retries++);
  };
  image.addEventListener('load', () => {
    if (image.parentElement) return;
    holder.classList.remove('letters');
    holder.replaceChildren(image);
  });
  image.addEventListener('error', () => {
    showLetters(holder, letters);
    missing.set(holder, { failedAt: Date.now(), ask });
  });
  holder.append(image);
  ask();
  return holder;
}

export function askForMissingGifts(): void {
  for (const holder of document.querySelectorAll('.letters')) {
    const gift = missing.get(holder);
    if (gift && Date.now() - gift.failedAt >= RETRY_MS) gift.ask();
  }
}

function showLetters(holder: HTMLElement, letters: string): void {
  holder.classList.add('letters');
  holder.replaceChildren(letters);
}
