/*
 * The artwork of the two clips that glow round the pictures of gameplay gifts. `scripts/draw-clips.ts` films it, frame by
 * frame. The picture lies over the middle, and the style sheet tints the rest.
 */

const SIZE = 288;
const TURN = 2 * Math.PI;

const PAINTERS = { khoi: paintSmoke, phale: paintGlass };

/** A moment of a clip as a PNG picture, 0 to 1 through its loop. */
export function drawFrame(look: keyof typeof PAINTERS, moment: number): string {
  const canvas = document.createElement('canvas');
  canvas.width = SIZE;
  canvas.height = SIZE;
  const pen = canvas.getContext('2d');
  if (!pen) throw new Error('This browser draws nothing.');
  pen.translate(SIZE / 2, SIZE / 2);
  PAINTERS[look](pen, moment);
  return canvas.toDataURL('image/png');
}

/** Puffs that rise from a ring, drift along it and thin out. Each lives one loop, and begins at its own moment. */
function paintSmoke(pen: CanvasRenderingContext2D, moment: number): void {
  const puffs = 220;
  for (let index = 0; index < puffs; index++) {
    const age = (moment + scatter(index, 1)) % 1;
    const angle = TURN * (index / puffs + 0.16 * age + 0.02 * scatter(index, 2));
    const distance = 88 + 10 * scatter(index, 3) + 18 * age;
    const size = 13 + 9 * scatter(index, 4) + 16 * age;
    const strength = 0.5 * Math.sin(Math.PI * age) ** 1.4;
    pen.save();
    pen.rotate(angle);
    pen.translate(distance, 0);
    blot(pen, size, `rgb(${60 + 120 * (1 - age)} ${140 + 80 * (1 - age)} 255`, strength);
    pen.restore();
  }
}

/** A sphere of glass, lit from the upper left, with a light that runs round its rim and sparks that flash. */
function paintGlass(pen: CanvasRenderingContext2D, moment: number): void {
  const radius = 108;
  const body = pen.createRadialGradient(0, 0, radius * 0.6, 0, 0, radius);
  body.addColorStop(0, 'rgb(255 255 255 / 0)');
  body.addColorStop(0.7, 'rgb(225 240 255 / 0.28)');
  body.addColorStop(1, 'rgb(255 255 255 / 0.85)');
  pen.fillStyle = body;
  pen.beginPath();
  pen.arc(0, 0, radius, 0, TURN);
  pen.fill();

  const light = pen.createConicGradient(TURN * moment, 0, 0);
  for (const [at, strength] of [
    [0, 0],
    [0.12, 0.95],
    [0.24, 0],
    [0.5, 0],
    [0.62, 0.6],
    [0.74, 0],
    [1, 0],
  ] as const) {
    light.addColorStop(at, `rgb(255 255 255 / ${strength})`);
  }
  pen.strokeStyle = light;
  pen.lineWidth = 9;
  pen.beginPath();
  pen.arc(0, 0, radius - 7, 0, TURN);
  pen.stroke();

  pen.save();
  pen.rotate(-0.7);
  pen.scale(1, 0.42);
  pen.translate(0, -190);
  blot(pen, 52, 'rgb(255 255 255', 0.9);
  pen.restore();

  for (let index = 0; index < 9; index++) {
    const age = (moment + index / 9) % 1;
    const angle = TURN * scatter(index, 5);
    const size = 17 * Math.sin(Math.PI * Math.min(1, age * 3)) ** 2;
    spark(pen, (radius + 4) * Math.cos(angle), (radius + 4) * Math.sin(angle), size);
  }
}

/** A soft round spot; `color` lacks its strength and the closing bracket. */
function blot(pen: CanvasRenderingContext2D, size: number, color: string, strength: number): void {
  const fill = pen.createRadialGradient(0, 0, 0, 0, 0, size);
  fill.addColorStop(0, `${color} / ${strength})`);
  fill.addColorStop(1, `${color} / 0)`);
  pen.fillStyle = fill;
  pen.fillRect(-size, -size, 2 * size, 2 * size);
}

function spark(pen: CanvasRenderingContext2D, x: number, y: number, size: number): void {
  pen.fillStyle = '#fff';
  pen.beginPath();
  for (let corner = 0; corner < 8; corner++) {
    const distance = corner % 2 === 0 ? size : size * 0.18;
    pen.lineTo(x + distance * Math.cos((TURN * corner) / 8), y + distance * Math.sin((TURN * corner) / 8));
  }
  pen.fill();
}

/** Looks like chance, and is the same at every drawing: 0 to 1. */
function scatter(index: number, kind: number): number {
  const value = Math.sin(index * 127.1 + kind * 311.7) * 43758.5453;
  return value - Math.floor(value);
}
