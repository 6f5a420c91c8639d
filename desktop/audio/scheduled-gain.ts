/** How many frames the rendering thread works on at once. */
const BLOCK_FRAMES = 128;
/** How far ahead of the rendering thread everything is timed. */
const LEAD_SEC = 0.006;
/** How often the clock must read the same before it counts as standing still. A block with all voices takes less. */
const STEADY_READS = 15_000;

/** Where each clock was last seen to stand still. Until it moves on, nothing renders. */
const restingAt = new WeakMap<BaseAudioContext, number>();

/**
 * The moment for whatever is to happen now. The rendering thread works in bursts: it runs ahead by up to a fifth of a
 * second within a few milliseconds, then rests. What is scheduled for a time already rendered begins with a step, and so
 * does what changes a gain's way while a block reads it. So this waits until the clock stands still. The moment falls on
 * a whole frame, as a source that starts between two frames is interpolated and loses treble.
 */
export function nextMoment(context: BaseAudioContext): number {
  const { sampleRate } = context;
  let time = context.currentTime;
  for (let reads = 0; reads < STEADY_READS && time !== restingAt.get(context); reads++) {
    const now = context.currentTime;
    if (now !== time) reads = 0;
    time = now;
  }
  restingAt.set(context, time);
  // At low rates a block lasts longer than the lead.
  const lead = Math.max(LEAD_SEC, (2 * BLOCK_FRAMES) / sampleRate);
  return Math.ceil((time + lead) * sampleRate) / sampleRate;
}

/** Whether there is still time to schedule something for this moment: its block isn't being rendered yet. */
export function isAhead(context: BaseAudioContext, moment: number): boolean {
  return moment - context.currentTime >= BLOCK_FRAMES / context.sampleRate;
}

/** A corner of a gain's way, which is made of straight lines. */
interface Corner {
  /** Seconds of the context's clock. */
  time: number;
  value: number;
}

/**
 * A gain that never jumps. It remembers what it was told, because a parameter's own value is old by the time the page
 * reads it.
 */
export class ScheduledGain {
  readonly node: GainNode;
  #corners: Corner[];

  constructor(context: BaseAudioContext, value: number) {
    this.node = new GainNode(context, { gain: value });
    this.#corners = [{ time: 0, value }];
  }

  /** Goes to `value` within `seconds`, from wherever it is. When it is on its way there already, it goes on. */
  rampTo(value: number, seconds: number): void {
    if (value === this.#corners.at(-1)?.value) return;
    const { gain, context } = this.node;
    let moment: number;
    do {
      moment = nextMoment(context);
      const from = this.#valueAt(moment);
      // The line under way gets its new end before it loses the old one: a block rendered in between would jump back to
      // its beginning.
      gain.linearRampToValueAtTime(from, moment);
      gain.cancelScheduledValues(moment + 1e-6);
      this.#corners = [{ time: moment, value: from }];
    } while (!isAhead(context, moment));
    gain.linearRampToValueAtTime(value, moment + seconds);
    this.#corners.push({ time: moment + seconds, value });
  }

  #valueAt(time: number): number {
    const next = this.#corners.findIndex((corner) => corner.time > time);
    const start = this.#corners[next - 1];
    const end = this.#corners[next];
    if (!start || !end) return this.#corners.at(next === 0 ? 0 : -1)!.value;
    return start.value + ((end.value - start.value) * (time - start.time)) / (end.time - start.time);
  }
}
