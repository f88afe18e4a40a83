import { type ChildProcess, fork } from "node:child_process";
import { mainLogger } from "../../log/mainLogger.ts";
import { SYNTHESIS_SCRIPT } from "../../programFiles.ts";
import { espeakDir } from "./espeakDir.ts";
import type { Speech, SynthReply, SynthRequest } from "./messages.ts";

const LAST_WORDS_CHARS = 1000;

let seq = 0;

/**
 * A process that speaks. The engine is unstable inside the main process, and a model that it can't use ends the process
 * it runs in. A new one starts with the next request then.
 */
export class SynthesisProcess {
  #child: ChildProcess | undefined;
  readonly #pending = new Map<number, PromiseWithResolvers<Speech>>();

  async synth(text: string, voiceDir: string): Promise<Speech> {
    const request: SynthRequest = { id: ++seq, text, voiceDir, espeakDir: espeakDir() };
    const answer = Promise.withResolvers<Speech>();
    this.#pending.set(request.id, answer);
    this.#ensureWorker().send(request);
    return answer.promise;
  }

  end(): void {
    this.#child?.kill();
  }

  #ensureWorker(): ChildProcess {
    if (this.#child) return this.#child;
    const child = fork(SYNTHESIS_SCRIPT, {
      serialization: "advanced",
      execArgv: [],
      stdio: ["ignore", "ignore", "pipe", "ipc"],
    });
    this.#child = child;
    // The engine's last complaint, which tells why it has ended the process.
    let lastWords = "";
    child.stderr?.setEncoding("utf8").on("data", (text: string) => {
      lastWords = (lastWords + text).slice(-LAST_WORDS_CHARS);
    });
    child.stderr?.once("close", () => {
      if (child.exitCode) mainLogger.warn("[tts] synth process exited", { code: child.exitCode, lastWords });
    });
    child.on("message", (reply: SynthReply) => this.#take(reply));
    // A process that can't be started gives an error but never exits.
    child.once("error", () => this.#exited(child));
    child.once("exit", () => this.#exited(child));
    return child;
  }

  #take(reply: SynthReply): void {
    const answer = this.#pending.get(reply.id);
    this.#pending.delete(reply.id);
    if ("error" in reply) answer?.reject(new Error(reply.error));
    else if (reply.pcm && reply.sampleRate) answer?.resolve({ pcm: reply.pcm, sampleRate: reply.sampleRate });
    else answer?.reject(new Error("tts synth process returned an incomplete result"));
  }

  #exited(child: ChildProcess): void {
    if (this.#child !== child) return;
    this.#child = undefined;
    for (const answer of this.#pending.values()) answer.reject(new Error("tts synth process exited"));
    this.#pending.clear();
  }
}
