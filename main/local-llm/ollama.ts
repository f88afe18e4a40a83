/** Where Ollama was found since the program started. */
const ollamaBases = new Set<string>();

export function rememberOllama(baseUrl: string): void {
  ollamaBases.add(baseUrl);
}

/**
 * Switches the thinking of Ollama's models off, unless the caller asks for it: they would take a minute over a word
 * that they explain as well in a second without. Other runtimes may not know the switch.
 */
export function withoutThinking(url: string, body: string | undefined): string | undefined {
  const isOllama = [...ollamaBases].some((base) => url.startsWith(`${base}/v1/chat/completions`));
  return isOllama && body ? JSON.stringify({ reasoning_effort: "none", ...JSON.parse(body) }) : body;
}
