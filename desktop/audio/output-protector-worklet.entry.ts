import { OutputProtector } from './output-protector.ts';

// The audio rendering thread's own globals, which TypeScript's libraries don't know.
declare const sampleRate: number;
declare class AudioWorkletProcessor {
  readonly port: MessagePort;
}
declare function registerProcessor(name: string, processor: new () => AudioWorkletProcessor): void;

const METERS_PER_SEC = 4;

/** Runs the limiter on the rendering thread and tells the page what it did, four times a second. */
class KestruneOutputProcessor extends AudioWorkletProcessor {
  readonly #protector = new OutputProtector(sampleRate);
  #framesSinceMeter = 0;

  process(inputs: readonly (readonly Float32Array[])[], outputs: readonly (readonly Float32Array[])[]): boolean {
    // Not taken apart in the parameters: that makes an iterator each, for every block.
    const input = inputs[0];
    const output = outputs[0];
    if (input && output?.[0]) {
      this.#protector.process(input, output);
      this.#framesSinceMeter += output[0].length;
      if (this.#framesSinceMeter >= sampleRate / METERS_PER_SEC) {
        this.#framesSinceMeter = 0;
        this.port.postMessage(this.#protector.takeMeter());
      }
    }
    return true;
  }
}

registerProcessor('kestrune-output-protector', KestruneOutputProcessor);
