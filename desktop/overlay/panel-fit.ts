import { byId } from '../../common/page/by-id.ts';
import { setProperty } from './elements.ts';
import { fitLines } from './fitting.ts';

const LEAST_SIZE = 0.5;
const STEP = 0.03;

/** Sets a panel smaller when long texts would take its last lines out of the source. Answers how to follow both. */
export function createPanelFit(): () => void {
  const root = byId('root');
  let last = '';
  return () => {
    const panel = root.firstElementChild;
    if (!(panel instanceof HTMLElement)) return;
    // All digits are equally wide.
    const key = `${innerWidth} ${innerHeight} ${panel.textContent?.replace(/\d/g, '0')}`;
    if (key === last) return;
    last = key;
    // Unlike a transform it lets the texts take the whole width, and fewer lines.
    for (let size = 1; size >= LEAST_SIZE; size -= STEP) {
      setProperty(panel, 'zoom', size === 1 ? '' : size.toFixed(2));
      // Its lines have another length to stand in.
      fitLines(panel);
      if (root.getBoundingClientRect().bottom <= innerHeight) return;
    }
  };
}
