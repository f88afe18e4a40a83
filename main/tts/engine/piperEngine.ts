import { readdirSync } from "node:fs";
import { join } from "node:path";
import sherpa, { type OfflineTts } from "sherpa-onnx-node";

const engines = new Map<string, OfflineTts>();

/** The engine that speaks with a voice. Loading its model takes long, so it is kept. */
export function piperEngine(voiceDir: string, espeakDir: string): OfflineTts {
  // The model is looked up each time, so that a voice that was removed meanwhile doesn't speak.
  const model = readdirSync(voiceDir).find((name) => name.endsWith(".onnx"));
  if (!model) throw new Error(`no Piper .onnx model in voice dir: ${voiceDir}`);
  const key = `${voiceDir}|${espeakDir}`;
  const known = engines.get(key);
  if (known) return known;
  const engine = new sherpa.OfflineTts({
    model: {
      vits: {
        model: join(voiceDir, model),
        tokens: join(voiceDir, "tokens.txt"),
        dataDir: espeakDir,
        noiseScale: 0.667,
        noiseScaleW: 0.8,
        lengthScale: 1.0,
      },
      numThreads: 1,
      debug: 0,
      provider: "cpu",
    },
    maxNumSentences: 1,
  });
  engines.set(key, engine);
  return engine;
}
