/*
 * Defines what a client must offer and puts a proxy before the one in use. Until a client is
 * installed, the proxy remembers the user and the first events in a window;
 * `installAnalyticsClient` then replays them.
 */
import type { AnalyticsType } from "./analyticsRegistry.ts";

export type AnalyticsProperties = Record<string, string | number | boolean>;

export interface AnalyticsClient {
  readonly name: string;
  track(type: AnalyticsType, properties?: AnalyticsProperties): void;
  identify(uid: string | null): void;
}

export class NoopClient implements AnalyticsClient {
  readonly name = "noop";
  track(): void {}
  identify(): void {}
}

const EARLY_MAX = 50;

let active: AnalyticsClient = new NoopClient();
let installed = false;
let identity: string | null = null;
const early: [AnalyticsType, AnalyticsProperties | undefined][] = [];

/** Stands for the host's client, keeping what is tracked while the page's modules load. */
const proxyClient: AnalyticsClient = {
  get name() {
    return active.name;
  },
  track(type, properties) {
    // A background worker never gets a client, so it keeps nothing either.
    if (!installed && typeof window !== "undefined" && early.length < EARLY_MAX) early.push([type, properties]);
    // Before installation this reaches the client that does nothing, so replaying the event later
    // does not count it twice.
    active.track(type, properties);
  },
  identify(uid) {
    identity = uid;
    active.identify(uid);
  },
};

export function getAnalyticsClient(): AnalyticsClient {
  return proxyClient;
}

export function installAnalyticsClient(client: AnalyticsClient): void {
  active = client;
  installed = true;
  // The user goes first, so that the replayed events follow the identity. `splice(0)` also empties
  // the list, so another installation replays nothing.
  if (identity !== null) client.identify(identity);
  for (const [type, properties] of early.splice(0)) client.track(type, properties);
}
