/** What the main process asks the synthesis process for. */
export interface SynthRequest {
  id: number;
  text: string;
  voiceDir: string;
  espeakDir: string;
}

export interface Speech {
  /** Mono, signed 16-bit little-endian. */
  pcm: Uint8Array;
  /** Samples a second. */
  sampleRate: number;
}

export type SynthReply = ({ id: number } & Speech) | { id: number; error: string };
