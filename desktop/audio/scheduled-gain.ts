/** How far ahead of the page's clock everything is timed. The clock may lag the rendering thread by a few blocks. */
const LEAD_SEC = 0.006;

/**
 * The moment for whatever is to happen now: each start, stop and ramp takes its times from one such moment. It falls on
 * a whole frame; a source that starts between two would be interpolated and lose treble.
 */
export function nextMoment(context: BaseAudioContext): number {
  return Math.ceil((context.currentTime + LEAD_SEC) * context.sampleRate) / context.sampleRate;
}

/**
 * A gain that moves in straight lines and never jumps. It remembers what it was told, because a parameter's own value
 * is old by the time the page reads it.
 */
export class ScheduledGain {
  readonly node: GainNode;
  /** The corners of its way, in order of time. */
  #corners: { time: number; value: number }[];

  constructor(context: BaseAudioContext, value: number) {
    this.node = new GainNode(context, { gain: value });
    this.#corners = [{ time: 0, value }];
  }

  /** Adds a straight line from the end of the last one. */
  lineTo(value: number, time: number): void {
    this.node.gain.linearRampToValueAtTime(value, time);
    this.#corners.push({ time, value });
  }

  /** From `moment` on, goes to `value` within `seconds`, from wherever it is then. On its way there it changes nothing. */
  rampTo(value: number, moment: number, seconds: number): void {
    if (value === this.#corners.at(-1)?.value) return;
    const from = this.#valueAt(moment);
    // The line under way gets its new end before it loses the old one: a block rendered in between would jump back to
    // its beginning.
    this.node.gain.linearRampToValueAtTime(from, moment);
    this.node.gain.cancelScheduledValues(moment + 1e-6);
    this.#corners = [{ time: moment, value: from }];
    this.lineTo(value, moment + seconds);
  }

  #valueAt(time: number): number {
    const [last] = this.#corners.slice(-1);
    const next = this.#corners.findIndex((corner) => corner.time > time);
    const start = this.#corners[next - 1];
    const end = this.#corners[next];
    if (!start || !end) return last?.value ?? 0;
    return start.value + ((end.value - start.value) * (time - start.time)) / (end.time - start.time);
  }
}
