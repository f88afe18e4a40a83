import { setGlobalProxyFromEnv } from "node:http";
import { mainLogger } from "./log/mainLogger.ts";

/** Where many readers work or study, only a proxy leads to the internet. Model runtimes are on this side of it. */
export function followProxy(env: NodeJS.ProcessEnv = process.env): void {
  const direct = [env.no_proxy ?? env.NO_PROXY, "localhost", "127.0.0.1", "::1"].filter(Boolean).join();
  try {
    setGlobalProxyFromEnv({ ...env, no_proxy: direct });
  } catch (error) {
    // A slip in its address. Reading needs no network.
    mainLogger.warn("[main] the proxy can't be used", error);
  }
}
