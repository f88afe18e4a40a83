import type { Speech } from "./messages.ts";
import { SynthesisProcess } from "./SynthesisProcess.ts";

const shared = new SynthesisProcess();

/** Speaks a text with the voice of a folder. All callers share one process, which answers them in turn. */
export function synth(text: string, voiceDir: string): Promise<Speech> {
  return shared.synth(text, voiceDir);
}
