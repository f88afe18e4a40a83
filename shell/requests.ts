import type { OnHeadersReceivedListenerDetails } from "electron";
import { fromWeb, interceptedPatterns, isCustom, originOf, schemeOf, toWeb } from "./addresses.ts";
import type { DevTools, Protocol } from "./browser/DevTools.ts";
import { answerAddress } from "./protocol.ts";
import type { WebRequest } from "./WebRequest.ts";

type Paused = Protocol.Fetch.requestPausedPayload;
type Headers = Record<string, string[]>;

/** What has to be known of the windows to decide about a request. */
export interface Windows {
  /** The address that a window was told to load, if the frame is its main one. */
  pageAddress(frameId: string): string | undefined;
  /** Whether a page may be left for another address. */
  allowsNavigation(frameId: string, url: string, redirected: boolean): boolean;
}

const RESOURCE_TYPES: Record<string, OnHeadersReceivedListenerDetails["resourceType"]> = {
  Document: "mainFrame",
  Stylesheet: "stylesheet",
  Image: "image",
  Media: "media",
  Font: "font",
  Script: "script",
  XHR: "xhr",
  Fetch: "xhr",
  Ping: "ping",
  WebSocket: "webSocket",
};

/**
 * Stands between the browser and the network: answers the program's own schemes, asks the `webRequest` hook, and keeps
 * pages from leaving. Works on the whole browser at once, since requests of workers belong to no page.
 */
export class Requests {
  #devTools: DevTools;
  #webRequest: WebRequest;
  #windows: Windows;
  #pageAddress: string | undefined;

  constructor(devTools: DevTools, webRequest: WebRequest, windows: Windows) {
    this.#devTools = devTools;
    this.#webRequest = webRequest;
    this.#windows = windows;
    devTools.on("Fetch.requestPaused", (request) => {
      const answered = request.responseStatusCode === undefined ? this.#atRequest(request) : this.#atResponse(request);
      // The page may have given the request up meanwhile.
      answered.catch(() => {});
    });
  }

  /** Tells the browser which requests to pause. To be called whenever there is a new page or hook. */
  intercept(pageAddress = this.#pageAddress): void {
    this.#pageAddress = pageAddress;
    const urls = new Set([...interceptedPatterns(pageAddress), ...this.#webRequest.patterns]);
    const patterns = [...urls].map((urlPattern): Protocol.Fetch.RequestPattern => ({ urlPattern }));
    this.#devTools.tell("Fetch.enable", { patterns: [...patterns, { urlPattern: "*", resourceType: "Document" }] });
  }

  async #atRequest(paused: Paused): Promise<void> {
    const { requestId, request, resourceType, frameId } = paused;
    const url = fromWeb(request.url);
    const redirected = paused.redirectedRequestId !== undefined;
    if (resourceType === "Document" && !this.#windows.allowsNavigation(frameId, url, redirected)) {
      await this.#devTools.send("Fetch.failRequest", { requestId, errorReason: "Aborted" });
      return;
    }
    if (isCustom(url)) {
      const answer = await answerAddress(schemeOf(url), url);
      if (answer) await this.#devTools.send("Fetch.continueRequest", { requestId, url: answer });
      else await this.#devTools.send("Fetch.failRequest", { requestId, errorReason: "AddressUnreachable" });
      return;
    }
    const interceptResponse = this.#webRequest.hears(url);
    if (interceptResponse && request.method === "OPTIONS" && (await this.#answerPreflight(paused))) return;
    await this.#devTools.send("Fetch.continueRequest", { requestId, interceptResponse });
  }

  /**
   * Answers a pre-flight request in the server's place if the hook allows it whatever the server says. To find that
   * out, the hook is shown an empty answer: if it makes a permission of that, the page gets it at once.
   */
  async #answerPreflight(paused: Paused): Promise<boolean> {
    const details = { ...this.#details(paused), statusCode: 204, statusLine: "HTTP/1.1 204 No Content" };
    const { statusLine, responseHeaders } = await this.#webRequest.ask({ ...details, responseHeaders: {} });
    const headers = headerEntries(responseHeaders ?? {});
    if (!statusLine || !headers.some(({ name }) => isAllowOrigin(name))) return false;
    await this.#devTools.send("Fetch.fulfillRequest", {
      requestId: paused.requestId,
      responseCode: statusOf(statusLine) ?? 204,
      responseHeaders: headers,
    });
    return true;
  }

  async #atResponse(paused: Paused): Promise<void> {
    const { requestId, responseStatusCode = 200, responseStatusText = "", responseHeaders = [] } = paused;
    const given: Headers = {};
    for (const { name, value } of responseHeaders) given[name] = [...(given[name] ?? []), value];
    const answer = await this.#webRequest.ask({
      ...this.#details(paused),
      statusCode: responseStatusCode,
      statusLine: `HTTP/1.1 ${responseStatusCode} ${responseStatusText}`,
      responseHeaders: given,
    });
    if (answer.cancel) {
      await this.#devTools.send("Fetch.failRequest", { requestId, errorReason: "BlockedByClient" });
      return;
    }
    await this.#devTools.send("Fetch.continueResponse", {
      requestId,
      responseCode: (answer.statusLine && statusOf(answer.statusLine)) || responseStatusCode,
      responseHeaders: answer.responseHeaders ? headerEntries(answer.responseHeaders) : responseHeaders,
    });
  }

  #details({ requestId, request, resourceType, frameId }: Paused) {
    const page = this.#windows.pageAddress(frameId);
    return {
      id: Number(/\d+/.exec(requestId)?.[0] ?? 0),
      url: request.url,
      method: request.method,
      resourceType: RESOURCE_TYPES[resourceType] ?? ("other" as const),
      referrer: fromWeb(request.headers.Referer ?? ""),
      timestamp: Date.now(),
      initiatorOrigin: page && originOf(page),
    };
  }
}

function headerEntries(headers: Record<string, string | string[]>): Protocol.Fetch.HeaderEntry[] {
  return Object.entries(headers).flatMap(([name, value]) =>
    [value].flat().map((one) => ({ name, value: isAllowOrigin(name) ? toWeb(one) : one })),
  );
}

function isAllowOrigin(name: string): boolean {
  return name.toLowerCase() === "access-control-allow-origin";
}

function statusOf(statusLine: string): number | undefined {
  const code = /^HTTP\/\S+ (\d{3})/.exec(statusLine)?.[1];
  return code ? Number(code) : undefined;
}
