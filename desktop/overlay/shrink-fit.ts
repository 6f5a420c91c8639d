import { byId } from '../../common/page/by-id.ts';

const MARGIN = 10;

/**
 * Keeps a content that is wider or higher than its source inside it, centred and from the top; it never grows. Answers
 * how to follow the sizes: cheap while they stand still.
 */
export function createShrinkFit(scale: number): () => void {
  const root = byId('root');
  document.body.classList.add('shrink-fit');
  const margin = MARGIN * scale;
  let last = '';
  return () => {
    const { offsetWidth: width, offsetHeight: height } = root;
    const { innerWidth, innerHeight } = window;
    const sizes = [width, height, innerWidth, innerHeight];
    if (last === sizes.join()) return;
    last = sizes.join();
    if (sizes.includes(0)) {
      root.style.transform = '';
      return;
    }
    const room = Math.min((innerWidth - 2 * margin) / width, (innerHeight - 2 * margin) / height);
    const factor = Math.max(0.05, Math.min(1, room));
    const x = Math.round((innerWidth - width * factor) / 2);
    root.style.transform = `translate(${x}px, ${Math.round(margin)}px) scale(${factor.toFixed(4)})`;
  };
}
