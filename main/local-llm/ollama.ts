/** Where Ollama was found since the program started. */
const ollamaBases = new Set<string>();

export function rememberOllama(baseUrl: string): void {
  ollamaBases.add(baseUrl);
}

/**
 * A thinking model takes a minute over a word that it explains as well in a second without. Other runtimes don't all know
 * the switch. A caller's own wish holds.
 */
export function withoutThinking(url: string, body: string | undefined): string | undefined {
  const isOllama = [...ollamaBases].some((base) => url.startsWith(`${base}/v1/chat/completions`));
  return isOllama && body ? JSON.stringify({ reasoning_effort: "none", ...JSON.parse(body) }) : body;
}
