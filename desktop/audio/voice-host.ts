/** What the voices need of the engine that they belong to. */
export interface VoiceHost {
  /** Answers whether sound can play now; from then on the buses exist. */
  unlock(): Promise<boolean>;
  /** The decoded file, shared by all who play it. */
  bufferFor(assetId: string): Promise<AudioBuffer>;
  /** The same for a voice that will hold it for long before it sounds. */
  lendBuffer(assetId: string): Promise<AudioBuffer>;
  /** Tells the page what has changed, and lets ducking follow it. */
  reportStatus(): void;
  /** Answers false, the result of the operation that failed. `assetId`: the file at fault, which is named. */
  reportError(prefix: string, cause?: unknown, assetId?: string): false;
}
