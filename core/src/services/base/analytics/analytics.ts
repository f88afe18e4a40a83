/*
 * Spreads events and user changes over the registered clients, catching each client's errors
 * separately so that the others still get their turn. The shared instance at the end starts with
 * the proxy from `getAnalyticsClient`, so a client installed later is reached without registering
 * again.
 */
import { clientLogger } from "../logging/clientLogger.ts";
import { type AnalyticsClient, type AnalyticsProperties, getAnalyticsClient } from "./analyticsClient.ts";
import { AuthReady } from "./analyticsEvents.ts";
import type { AnalyticsType } from "./analyticsRegistry.ts";

/** Hands every event to its clients. Nothing that fails in here reaches the caller. */
export class AnalyticsService {
  private clients: AnalyticsClient[] = [];
  private currentUid: string | null = null;

  register(client: AnalyticsClient): void {
    if (!this.registered().includes(client.name)) this.clients.push(client);
  }

  unregister(name: string): void {
    this.clients = this.clients.filter((client) => client.name !== name);
  }

  registered(): string[] {
    return this.clients.map((client) => client.name);
  }

  identify(user: { id: string; isGuest: boolean } | null): void {
    const uid = user?.id ?? null;
    // A repeated id is dropped here, and so is a null before anyone has signed in, because null is
    // the starting value.
    if (uid === this.currentUid) return;
    this.currentUid = uid;
    clientLogger.info("[analytics] identify", { uid });
    for (const client of this.clients) {
      try {
        client.identify(uid);
      } catch (err) {
        clientLogger.report.warn(`[analytics] ${client.name}.identify threw`, err);
      }
    }
    // Comes after the loop, so that clients know the user before the event arrives; signing out
    // sends none.
    if (user) this.track(AuthReady, { is_guest: user.isGuest, has_cloud: false });
  }

  track(type: AnalyticsType, properties?: AnalyticsProperties): void {
    try {
      for (const client of this.clients) {
        try {
          client.track(type, properties);
        } catch (err) {
          clientLogger.report.warn(`[analytics] ${client.name}.track threw`, err, { event: type.name });
        }
      }
    } catch (err) {
      // The inner handler reads `type.name` and would itself throw if `type` were missing; that
      // error ends here, hence the `?.`.
      clientLogger.report.warn("[analytics] track outer guard caught", err, { event: type?.name });
    }
  }
}

export const analytics = new AnalyticsService();
analytics.register(getAnalyticsClient());
