import { type AnalyticsClient, NoopClient } from "#core/base/analytics/analyticsClient.ts";
import { UmamiClient, type UmamiTracker } from "#core/base/analytics/UmamiClient.ts";

const UMAMI_BEFORE_SEND = "corvaneUmamiBeforeSend";

type Payload = { url?: string; referrer?: string; [field: string]: unknown };

declare global {
  interface Window {
    umami?: UmamiTracker;
    [UMAMI_BEFORE_SEND]?: (type: string, payload: Payload) => Payload;
  }
}

/**
 * The tracker of a build. Its script runs in the page that holds the session, so it is loaded only when the build says
 * which bytes it must have; with any of the three missing there is no tracker.
 */
function trackerSettings() {
  const host: string | undefined = import.meta.env.VITE_ANALYTICS_HOST;
  const siteId: string | undefined = import.meta.env.VITE_ANALYTICS_SITE_ID;
  const integrity: string | undefined = import.meta.env.VITE_ANALYTICS_INTEGRITY;
  return host && siteId && integrity ? { host, siteId, integrity } : null;
}

let client: AnalyticsClient | undefined;

export function desktopAnalyticsClient(): AnalyticsClient {
  client ??=
    typeof window !== "undefined" && trackerSettings()
      ? new UmamiClient(() => window.umami, window.sessionStorage)
      : new NoopClient();
  return client;
}

const withoutBookId = (address: string) => address.replace(/\/(read|vocabulary|books)\/[^/?#]+/g, "/$1/:id");

/** Which book somebody reads is nobody's business: the tracker sees the route without its id. */
export function installUmamiBeforeSend(target: Window): void {
  target[UMAMI_BEFORE_SEND] = (_type, payload) => ({
    ...payload,
    ...(payload.url !== undefined && { url: withoutBookId(payload.url) }),
    ...(payload.referrer !== undefined && { referrer: withoutBookId(payload.referrer) }),
  });
}

export function injectAnalyticsScript(): void {
  const settings = trackerSettings();
  if (!settings || document.querySelector('script[data-corvane-umami="true"]')) return;

  const prefetch = document.createElement("link");
  prefetch.rel = "dns-prefetch";
  prefetch.href = settings.host;
  document.head.append(prefetch);

  installUmamiBeforeSend(window);

  const script = document.createElement("script");
  script.defer = true;
  script.src = `${settings.host}/script.js`;
  script.integrity = settings.integrity;
  // Without this, the browser can't compare a foreign script with its digest.
  script.crossOrigin = "anonymous";
  script.dataset.websiteId = settings.siteId;
  script.dataset.tag = "desktop";
  script.dataset.beforeSend = UMAMI_BEFORE_SEND;
  script.dataset.corvaneUmami = "true";
  document.head.append(script);
}
