import type { Speech } from "./messages.ts";
import { piperEngine } from "./piperEngine.ts";

/** Speaks a text. Runs in the synthesis process. */
export function realSynthCore(text: string, voiceDir: string, espeakDir: string): Speech {
  const engine = piperEngine(voiceDir, espeakDir);
  // Books have paragraphs of dots, dashes and stars alone. The engine fails on some and reads others out: "asterisk".
  if (!/[\p{L}\p{N}]/u.test(text)) return { pcm: new Uint8Array(), sampleRate: engine.sampleRate };
  const { samples, sampleRate } = engine.generate({
    text,
    enableExternalBuffer: false,
    // Without `generationConfig`, a text like "…" ends the process.
    generationConfig: { sid: 0, speed: 1.0 },
  });
  return { pcm: floatToPcm16(samples), sampleRate };
}

/** Converts samples from -1 to 1 into signed 16-bit little-endian numbers. */
export function floatToPcm16(samples: ArrayLike<number>): Uint8Array {
  const pcm = new Uint8Array(samples.length * 2);
  const view = new DataView(pcm.buffer);
  for (let index = 0; index < samples.length; index += 1) {
    const sample = Math.max(-1, Math.min(1, samples[index] || 0));
    view.setInt16(index * 2, Math.round(sample * 32767), true);
  }
  return pcm;
}
