/*
 * Connects three channels of the page with the search, the trial translation and the chat proxy.
 * The handlers drop the event and pass arguments and results on unchanged.
 */
import { handleChannel } from "../ipc/handleChannel.ts";
import { discoverLocalRuntimes } from "./discoverLocalRuntimes.ts";
import { proxyChat } from "./proxyChat.ts";
import { verify } from "./verify.ts";

export function registerLocalLlmHandlers(): void {
  handleChannel("localLlm:discover", (_event, userAddress) => discoverLocalRuntimes(userAddress));
  handleChannel("localLlm:verify", (_event, baseUrl, model, sourceLang, targetLang) =>
    verify(baseUrl, model, sourceLang, targetLang),
  );
  handleChannel("localLlm:chat", (_event, url, init, timeoutMs) => proxyChat(url, init, timeoutMs));
}
