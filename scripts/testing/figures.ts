/** What a figure should be. */
export type Aim = { under: number } | { atMost: number } | { atLeast: number };

/** Begins the line of a figure that misses its aim; `npm run bench` lists those lines at its end. */
export const MISSED = '✖';

/** Prints one figure of a benchmark, marked by whether it meets its aim. `note` follows it. */
export function figure(what: string, value: number, unit: string, aim?: Aim, note = ''): void {
  const amount = (figure: number) => `${round(figure)} ${unit}`.trim();
  const [isMet, wanted] = aim ? judge(value, aim, amount) : [];
  const mark = aim ? (isMet ? '✔' : MISSED) : ' ';
  console.log(`${mark} ${what}: ${amount(value)}${note && `, ${note}`}${aim ? ` (aim: ${wanted})` : ''}`);
}

export function median(values: readonly number[]): number {
  return values.toSorted((a, b) => a - b)[values.length >> 1] ?? Number.NaN;
}

/** Three significant digits, and every whole one. */
export function round(value: number): number {
  return Math.abs(value) >= 100 ? Math.round(value) : Number(value.toPrecision(3));
}

function judge(value: number, aim: Aim, amount: (figure: number) => string): [isMet: boolean, wanted: string] {
  if ('under' in aim) return [value < aim.under, `under ${amount(aim.under)}`];
  if ('atMost' in aim) return [value <= aim.atMost, `at most ${amount(aim.atMost)}`];
  return [value >= aim.atLeast, `at least ${amount(aim.atLeast)}`];
}
