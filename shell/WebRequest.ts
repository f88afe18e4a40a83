import type {
  BeforeSendResponse,
  CallbackResponse,
  HeadersReceivedResponse,
  OnBeforeRequestListenerDetails,
  OnBeforeSendHeadersListenerDetails,
  OnHeadersReceivedListenerDetails,
  WebRequestFilter,
} from "electron";

type Listener<Details, Answer> = (details: Details, callback: (answer: Answer) => void) => void;

/** One kind of hook: like Electron's, it holds one listener, and a new one replaces it. */
class Hook<Details extends { url: string }, Answer extends object> {
  #filter: WebRequestFilter = { urls: [] };
  #listener: Listener<Details, Answer> | undefined;
  #onChange: () => void;

  constructor(onChange: () => void) {
    this.#onChange = onChange;
  }

  set(...parts: [WebRequestFilter, Listener<Details, Answer> | null] | [Listener<Details, Answer> | null]): void {
    const listener = parts.at(-1) as Listener<Details, Answer> | null;
    this.#filter = parts.length === 2 ? (parts[0] as WebRequestFilter) : { urls: ["<all_urls>"] };
    this.#listener = listener ?? undefined;
    this.#onChange();
  }

  get patterns(): string[] {
    return this.#listener ? this.#filter.urls.map((pattern) => (pattern === "<all_urls>" ? "*" : pattern)) : [];
  }

  hears(url: string): boolean {
    return this.patterns.some((pattern) => matches(pattern, url));
  }

  async ask(details: Details): Promise<Partial<Answer>> {
    const listener = this.#listener;
    if (!listener || !this.hears(details.url)) return {};
    return new Promise((resolve) => listener(details, resolve));
  }
}

/** Electron's hooks on the requests of the window's pages. */
export class WebRequest {
  readonly before: Hook<OnBeforeRequestListenerDetails, CallbackResponse>;
  readonly sending: Hook<OnBeforeSendHeadersListenerDetails, BeforeSendResponse>;
  readonly received: Hook<OnHeadersReceivedListenerDetails, HeadersReceivedResponse>;
  readonly onBeforeRequest: Hook<OnBeforeRequestListenerDetails, CallbackResponse>["set"];
  readonly onBeforeSendHeaders: Hook<OnBeforeSendHeadersListenerDetails, BeforeSendResponse>["set"];
  readonly onHeadersReceived: Hook<OnHeadersReceivedListenerDetails, HeadersReceivedResponse>["set"];

  constructor(onChange: () => void) {
    this.before = new Hook(onChange);
    this.sending = new Hook(onChange);
    this.received = new Hook(onChange);
    this.onBeforeRequest = (...parts) => this.before.set(...parts);
    this.onBeforeSendHeaders = (...parts) => this.sending.set(...parts);
    this.onHeadersReceived = (...parts) => this.received.set(...parts);
  }

  get patterns(): string[] {
    return [...this.before.patterns, ...this.sending.patterns, ...this.received.patterns];
  }
}

function matches(pattern: string, url: string): boolean {
  const expression = pattern.split("*").map((part) => part.replace(/[.+?^${}()|[\]\\]/g, "\\$&"));
  return new RegExp(`^${expression.join(".*")}$`).test(url);
}
