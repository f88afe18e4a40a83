import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { requireTtsBridge } from "../requireTtsBridge.ts";

/** Lets a voice say something. Resolves when it has spoken. */
export async function previewPiperVoice(voiceId: string, text: string): Promise<void> {
  clientLogger.info("[tts] previewPiperVoice enter", { voiceId, chars: text.length });
  const bytes = await requireTtsBridge().previewVoice(voiceId, text);
  clientLogger.info("[tts] previewPiperVoice synthesized", { voiceId, bytes: bytes.byteLength });
  await playWavBlob(bytes);
  clientLogger.info("[tts] previewPiperVoice done", { voiceId });
}

async function playWavBlob(bytes: Uint8Array): Promise<void> {
  const url = URL.createObjectURL(new Blob([bytes as Uint8Array<ArrayBuffer>], { type: "audio/wav" }));
  const audio = new Audio(url);
  try {
    await new Promise<void>((resolve, reject) => {
      const fail = () => reject(new Error("audio playback failed"));
      audio.onended = () => resolve();
      audio.onerror = fail;
      audio.play().catch(fail);
    });
  } finally {
    URL.revokeObjectURL(url);
  }
}
