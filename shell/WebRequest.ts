/*
 * Keeps one listener for response headers, together with the URL patterns it was set for. Setting
 * or clearing it stores both and then calls `onChange`, so its owner can read `patterns` afresh.
 * `hears` tests a URL against these patterns, whereas `ask` passes its details on without such a
 * test.
 */
import type {
  WebRequest as ElectronWebRequest,
  HeadersReceivedResponse,
  OnHeadersReceivedListenerDetails,
  WebRequestFilter,
} from "electron";

type Listener = (
  details: OnHeadersReceivedListenerDetails,
  callback: (answer: HeadersReceivedResponse) => void,
) => void;

/** The hook on the answers to the pages' requests. Like Electron's, it holds one listener, and a new one replaces it. */
export class WebRequest implements Pick<ElectronWebRequest, "onHeadersReceived"> {
  readonly #onChange: () => void;
  #urls: string[] = [];
  #listener: Listener | undefined;

  constructor(onChange: () => void) {
    this.#onChange = onChange;
  }

  onHeadersReceived(...parts: [WebRequestFilter, Listener | null] | [Listener | null]): void {
    // A call with one argument gives a listener for all URLs, or `null` to clear it.
    const [filter, listener] = parts.length === 2 ? parts : [{ urls: ["*"] }, parts[0]];
    this.#urls = listener ? filter.urls : [];
    this.#listener = listener ?? undefined;
    this.#onChange();
  }

  get patterns(): readonly string[] {
    return this.#urls;
  }

  hears(url: string): boolean {
    return this.#urls.some((pattern) => matches(pattern, url));
  }

  async ask(details: OnHeadersReceivedListenerDetails): Promise<HeadersReceivedResponse> {
    const listener = this.#listener;
    // The promise waits until the listener calls back. Without a listener the answer is empty at
    // once.
    return listener ? new Promise((resolve) => listener(details, resolve)) : {};
  }
}

function matches(pattern: string, url: string): boolean {
  const expression = pattern.split("*").map((part) => part.replace(/[.+?^${}()|[\]\\]/g, "\\$&"));
  return new RegExp(`^${expression.join(".*")}$`).test(url);
}
