/** The synthesis process: takes one request after another and answers each. */
import { describeError, type SynthReply, type SynthRequest } from "./messages.ts";
import { realSynthCore } from "./realSynthCore.ts";

process.on("message", (request: SynthRequest) => process.send?.(answer(request)));

function answer({ id, text, voiceDir, espeakDir }: SynthRequest): SynthReply {
  try {
    return { id, ...realSynthCore(text, voiceDir, espeakDir) };
  } catch (error) {
    return { id, error: describeError(error) };
  }
}
