/** How far ahead of the rendering thread everything is timed: about two of its blocks. */
const LEAD_SEC = 0.006;
/** How often the clock must read the same before it counts as standing still: longer than a block takes to render. */
const STEADY_READS = 200;

/**
 * The moment for whatever is to happen now. What is scheduled for a time already rendered begins with a step, and the
 * rendering thread works in bursts: it runs ahead by up to a tenth of a second within a millisecond, then rests. So this
 * waits until the clock stands still. The moment falls on a whole frame, as a source that starts between two frames is
 * interpolated and loses treble.
 */
export function nextMoment(context: BaseAudioContext): number {
  let time = context.currentTime;
  for (let reads = 0; reads < STEADY_READS; reads++) {
    const now = context.currentTime;
    if (now !== time) reads = 0;
    time = now;
  }
  return Math.ceil((time + LEAD_SEC) * context.sampleRate) / context.sampleRate;
}

/** Whether there is still time to schedule something for this moment. */
export function isAhead(context: BaseAudioContext, moment: number): boolean {
  return moment - context.currentTime > LEAD_SEC / 2;
}

/** A corner of a gain's way, which is made of straight lines. */
export interface Corner {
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

  /** Lays down the whole way anew, for a gain that isn't heard yet. */
  draw(corners: Corner[]): void {
    this.node.gain.cancelScheduledValues(0);
    for (const { value, time } of corners) this.node.gain.linearRampToValueAtTime(value, time);
    this.#corners = corners;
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
