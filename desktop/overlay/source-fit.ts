import { byId } from '../../common/page/by-id.ts';
import { setProperty } from './elements.ts';
import type { Options } from './options.ts';

/** Lets the content fill its source, unless the link gives a scale. Answers how to follow the sizes. */
export function createSourceFit({ autoFit }: Pick<Options, 'autoFit'>): () => void {
  const root = byId('root');
  document.body.classList.add('source-fit');
  return () => {
    if (autoFit) contain(root);
  };
}

/** Makes an element as large as the source holds, in its middle. It must stand in the source's top left corner. */
export function contain(element: HTMLElement): void {
  const { offsetWidth: width, offsetHeight: height } = element;
  if (width === 0 || height === 0) return;
  const factor = Math.min(innerWidth / width, innerHeight / height);
  const [x, y] = [innerWidth - width * factor, innerHeight - height * factor].map((rest) => Math.round(rest / 2));
  setProperty(element, 'transform', `translate(${x}px, ${y}px) scale(${Number(factor.toFixed(4))})`);
}
