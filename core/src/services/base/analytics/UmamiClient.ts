/*
 * Passes events and user changes to a tracker whose script may load late or not at all. An entry
 * goes straight through when the tracker is there and nothing is queued; otherwise it joins a
 * queue that is mirrored in `store`, and a poll started by `wait` hands the queue over or drops
 * it.
 */
import { clientLogger } from "../logging/clientLogger.ts";
import type { AnalyticsClient, AnalyticsProperties } from "./analyticsClient.ts";
import type { AnalyticsType } from "./analyticsRegistry.ts";

/** The object that the tracker's script puts on the page. */
export interface UmamiTracker {
  track(name: string, data?: AnalyticsProperties): void;
  identify(id: string): void;
}

type Entry = { kind: "track"; name: string; data?: AnalyticsProperties } | { kind: "identify"; id: string | null };

const PENDING_KEY = "corvane.umami.pending";
const POLL_MS = 200;
const GIVE_UP_MS = 30_000;

/** Hands events to the Umami tracker, in order; keeps them while its script has not loaded. */
export class UmamiClient implements AnalyticsClient {
  readonly name = "umami";
  private readonly tracker: () => UmamiTracker | undefined;
  private readonly store: Storage | undefined;
  private queue: Entry[];
  /**
   * True while a poll is scheduled, so that further entries join the running wait instead of
   * starting timers of their own.
   */
  private waiting = false;

  constructor(tracker: () => UmamiTracker | undefined, store: Storage | undefined) {
    this.tracker = tracker;
    this.store = store;
    this.queue = this.readQueue();
    // Entries left by an earlier page load get a fresh waiting time, even if nothing new is sent.
    if (this.queue.length > 0) this.wait();
  }

  track(type: AnalyticsType, properties?: AnalyticsProperties): void {
    this.send({ kind: "track", name: type.name, data: properties });
  }

  identify(uid: string | null): void {
    this.send({ kind: "identify", id: uid });
  }

  private send(entry: Entry): void {
    const tracker = this.tracker();
    // A tracker that has just appeared is not enough: while older entries wait for the next poll,
    // a new one must queue behind them to keep the order.
    if (tracker && this.queue.length === 0) {
      deliver(tracker, entry);
      return;
    }
    this.queue.push(entry);
    this.storeQueue();
    this.wait();
  }

  private wait(): void {
    if (this.waiting) return;
    this.waiting = true;
    const startedAt = Date.now();
    const check = () => {
      const tracker = this.tracker();
      // Counts from the start of this wait. With polls on time, the one at 30,000 ms still waits
      // and the one at 30,200 ms gives up.
      const gaveUp = !tracker && Date.now() - startedAt > GIVE_UP_MS;
      if (!tracker && !gaveUp) {
        setTimeout(check, POLL_MS);
        return;
      }
      // Memory and store are emptied before delivery, so a reload afterwards does not send these
      // entries again.
      const entries = this.queue;
      this.queue = [];
      this.storeQueue();
      this.waiting = false;
      if (tracker) for (const entry of entries) deliver(tracker, entry);
      else clientLogger.info("[analytics] umami never loaded, dropping queued events", { count: entries.length });
    };
    setTimeout(check, POLL_MS);
  }

  private readQueue(): Entry[] {
    try {
      return JSON.parse(this.store?.getItem(PENDING_KEY) ?? "[]");
    } catch (err) {
      clientLogger.report.warn("[analytics] reading the persisted umami queue failed", err);
      return [];
    }
  }

  private storeQueue(): void {
    try {
      if (this.queue.length > 0) this.store?.setItem(PENDING_KEY, JSON.stringify(this.queue));
      else this.store?.removeItem(PENDING_KEY);
    } catch (err) {
      clientLogger.report.warn("[analytics] persisting the umami queue failed", err);
    }
  }
}

function deliver(tracker: UmamiTracker, entry: Entry): void {
  try {
    // The tracker takes only a string, so a user who is gone is passed on as an empty id.
    if (entry.kind === "identify") tracker.identify(entry.id ?? "");
    else tracker.track(entry.name, entry.data);
  } catch (err) {
    clientLogger.report.warn("[analytics] umami call threw", err, { kind: entry.kind });
  }
}
