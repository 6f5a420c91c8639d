import { useLayoutEffect, useRef } from 'preact/hooks';
import type { Box, Size } from '../../../../common/live/packs/manifest.ts';
import { THUMB_RATIO, THUMB_SIZE } from './analysis.ts';
import type { AvatarHole } from './avatar-hole.ts';

/** The legends name these colours, so they are the same in every theme. */
const PENS = {
  hole: { color: '#22c55e', width: 2, dash: [] },
  noHole: { color: '#f5b014', width: 2, dash: [4, 3] },
  text: { color: '#4f8cff', width: 1.5, dash: [3, 2] },
};

/** Circle and box are in the pixels of `size`. */
interface Preview {
  size: Size | null;
  thumb?: ImageBitmap | null | undefined;
  circle?: AvatarHole | undefined;
  box?: Box | undefined;
}

/** A small picture, with the place of a frame's avatar or of a plate's text. It is drawn once. */
export function ThumbCanvas(preview: Preview) {
  const ref = useRef<HTMLCanvasElement>(null);
  useLayoutEffect(() => {
    if (ref.current) draw(ref.current, preview);
  }, []);
  return <canvas ref={ref} class="picture-thumb" />;
}

function draw(canvas: HTMLCanvasElement, { size, thumb, circle, box }: Preview): void {
  // A list may have a thousand rows: a canvas takes no memory until it is drawn on.
  if (!size || !(thumb || circle || box)) return;
  const [width, height] = THUMB_SIZE;
  const ratio = Math.min(devicePixelRatio, THUMB_RATIO);
  canvas.width = Math.round(width * ratio);
  canvas.height = Math.round(height * ratio);
  const context = canvas.getContext('2d');
  if (!context) return;
  const scale = Math.min(width / size[0], height / size[1]);
  const stroke = (pen: (typeof PENS)[keyof typeof PENS]) => {
    context.strokeStyle = pen.color;
    context.lineWidth = pen.width;
    context.setLineDash(pen.dash);
    context.stroke();
  };
  context.scale(ratio, ratio);
  context.translate((width - size[0] * scale) / 2, (height - size[1] * scale) / 2);
  if (thumb) context.drawImage(thumb, 0, 0, size[0] * scale, size[1] * scale);
  if (circle) {
    const [x, y, d] = circle.avatar;
    context.arc(x * scale, y * scale, Math.max(2, (d * scale) / 2), 0, 2 * Math.PI);
    stroke(circle.hole ? PENS.hole : PENS.noHole);
  } else if (box) {
    const [x, y, w, h] = box;
    context.rect(x * scale, y * scale, w * scale, h * scale);
    stroke(PENS.text);
  }
}
