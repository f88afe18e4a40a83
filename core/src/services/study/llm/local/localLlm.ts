import type { LocalLlmBridge, LocalModel, LocalRuntime, LocalVerifyResult } from "#bridge/CorvaneBridge.ts";
import { shellBridge } from "#core/base/registry/shellBridge.ts";

export type { LocalModel, LocalRuntime, LocalVerifyResult };

function localLlmBridge(): LocalLlmBridge | undefined {
  return shellBridge()?.localLlm;
}

/** The model runtimes of this computer, or those at the address. */
export async function scanLocalRuntimes(address?: string): Promise<LocalRuntime[]> {
  return (await localLlmBridge()?.discover(address)) ?? [];
}

/** Has a model translate a sentence. */
export async function testLocalModel(
  baseUrl: string,
  model: string,
  sourceLang: string,
  targetLang: string,
): Promise<LocalVerifyResult> {
  const result = await localLlmBridge()?.verify(baseUrl, model, sourceLang, targetLang);
  return result ?? { ok: false, latencyMs: 0, sourceText: "", translation: "", error: "NO_HOST" };
}

/** Embedding and reranking models can't answer. */
export function chatModelsOf(runtime: LocalRuntime): LocalModel[] {
  return runtime.models.filter(({ chat }) => chat);
}
