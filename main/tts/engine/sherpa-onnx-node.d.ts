/** The part that we use of a library without types. */
declare module "sherpa-onnx-node" {
  export interface OfflineTtsConfig {
    model: {
      vits: {
        model: string;
        tokens: string;
        dataDir: string;
        noiseScale: number;
        noiseScaleW: number;
        lengthScale: number;
      };
      numThreads: number;
      debug: number;
      provider: string;
    };
    maxNumSentences: number;
  }

  export interface TtsRequest {
    text: string;
    enableExternalBuffer: boolean;
    /**
     * Required here, so that a call without it, which can end the process, doesn't compile.
     */
    generationConfig: { sid: number; speed: number };
  }

  class OfflineTts {
    constructor(config: OfflineTtsConfig);
    /**
     * Can be read without generating anything, as `realSynthCore` does for texts it doesn't speak.
     */
    readonly sampleRate: number;
    generate(request: TtsRequest): { samples: Float32Array; sampleRate: number };
  }

  const sherpa: { OfflineTts: typeof OfflineTts };

  // Exported by name as a type only; the constructor is reached through the default export.
  export type { OfflineTts };
  export default sherpa;
}
