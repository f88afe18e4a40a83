import type { HostLlmTransport } from "#core/base/registry/hostLlmTransport.ts";
import { shellBridge } from "#core/base/registry/shellBridge.ts";

/** Requests to models on this computer leave from the main process: the runtimes admit no page. */
export const desktopLlmTransport: HostLlmTransport = async (url, { method, headers, body }, timeoutMs) => {
  const bridge = shellBridge();
  if (!bridge) throw new Error("LLM_HOST_TRANSPORT_MISSING");
  const answer = await bridge.localLlm.chat(url, { method, headers, body }, timeoutMs);
  return { status: answer.status, ok: answer.status >= 200 && answer.status < 300, text: async () => answer.body };
};
