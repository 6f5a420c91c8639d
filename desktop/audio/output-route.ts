import type { OutputMeter } from './output-protector.ts';

export interface ProtectorNode {
  readonly node: AudioNode;
  dispose(): void;
}

export interface ProtectorOptions {
  /** Address of the script that holds the limiter's processor. */
  workletUrl: string;
  onMeter?: (meter: OutputMeter) => void;
  /** The processor has stopped; nothing passes any more. */
  onError?: (error: Error) => void;
}

const METER_FIELDS = ['inputPeak', 'outputPeak', 'reductionDb', 'invalidSamples', 'safetyClamps'] as const;

/** A context may register the processor's name only once. */
const registrations = new WeakMap<BaseAudioContext, Promise<void>>();

function register(context: BaseAudioContext, workletUrl: string): Promise<void> {
  let registration = registrations.get(context);
  if (!registration) {
    registration = context.audioWorklet.addModule(workletUrl);
    registrations.set(context, registration);
  }
  return registration;
}

function isMeter(message: unknown): message is OutputMeter {
  return (
    typeof message === 'object' &&
    message !== null &&
    METER_FIELDS.every((field) => Number.isFinite((message as Record<string, unknown>)[field]))
  );
}

/** Makes the limiter that every sound of the context passes on its way out. */
export async function createOutputProtector(
  context: BaseAudioContext,
  { workletUrl, onMeter = () => {}, onError = () => {} }: ProtectorOptions,
): Promise<ProtectorNode> {
  // Absent on pages that aren't a secure context.
  if (!context.audioWorklet) throw new Error('Không mở được bộ bảo vệ âm thanh. Hãy mở lại app.');
  await register(context, workletUrl);

  const node = new AudioWorkletNode(context, 'kestrune-output-protector', {
    numberOfInputs: 1,
    numberOfOutputs: 1,
    outputChannelCount: [2],
    channelCount: 2,
    channelCountMode: 'explicit',
    channelInterpretation: 'speakers',
  });
  node.port.onmessage = ({ data }: MessageEvent<unknown>) => {
    if (isMeter(data)) onMeter(data);
  };
  node.onprocessorerror = () => {
    onError(new Error('Bộ xử lý đầu ra bị gián đoạn. Âm thanh đã dừng; hãy mở lại app.'));
  };

  return {
    node,
    dispose() {
      node.port.onmessage = null;
      node.port.close();
      node.onprocessorerror = null;
      node.disconnect();
    },
  };
}
