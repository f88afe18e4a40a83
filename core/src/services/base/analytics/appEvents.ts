import { messageOf } from "../logging/messageOf.ts";
import { platform } from "../registry/platform.ts";
import { analytics } from "./analytics.ts";
import { AppError, AppOpen } from "./analyticsEvents.ts";

const FIRST_OPEN_KEY = "corvane.analytics.opened";
const MAX_ERRORS = 5;
const MESSAGE_LENGTH = 120;

/** Tracks a start of the program; to be called once, after everything is registered. */
export function trackAppOpen(): void {
  if (platform.readerOnly) return;
  const first = platform.storage.get(FIRST_OPEN_KEY) === null;
  platform.storage.set(FIRST_OPEN_KEY, "1");
  analytics.track(AppOpen, { first });
  installErrorListeners();
}

/** Counts the first few different uncaught errors, so that a burst of them can't flood the tracker. */
export function installErrorListeners(): void {
  if (typeof globalThis.addEventListener !== "function") return;
  const seen = new Set<string>();
  const track = (kind: "error" | "rejection", message: string) => {
    if (seen.has(message) || seen.size >= MAX_ERRORS) return;
    seen.add(message);
    analytics.track(AppError, { kind, message: message.slice(0, MESSAGE_LENGTH) });
  };
  globalThis.addEventListener("error", (event) => track("error", event.message || "unknown"));
  globalThis.addEventListener("unhandledrejection", ({ reason }) => {
    track("rejection", messageOf(reason));
  });
}
