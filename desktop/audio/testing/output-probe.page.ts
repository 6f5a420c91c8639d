declare const currentFrame: number;
declare const sampleRate: number;
declare class AudioWorkletProcessor {
  readonly port: MessagePort;
}
declare function registerProcessor(name: string, processor: new () => AudioWorkletProcessor): void;

export interface Observation {
  type: 'onset' | 'click';
  /** Seconds of the context's clock. */
  at: number;
}

const CLICK = 0.01;

/** Tells when silence turns into sound, and where the wave makes a step. */
class OutputProbe extends AudioWorkletProcessor {
  #last = 0;
  #lastClick = Number.NEGATIVE_INFINITY;

  process([input]: readonly (readonly Float32Array[])[]): boolean {
    input?.[0]?.forEach((sample, i) => {
      const at = (currentFrame + i) / sampleRate;
      if (this.#last === 0 && sample !== 0) this.#tell({ type: 'onset', at });
      // What rings after a click belongs to it.
      if (Math.abs(sample - this.#last) > CLICK && at - this.#lastClick > 0.001) {
        this.#lastClick = at;
        this.#tell({ type: 'click', at });
      }
      this.#last = sample;
    });
    return true;
  }

  #tell(observation: Observation): void {
    this.port.postMessage(observation);
  }
}

registerProcessor('output-probe', OutputProbe);
