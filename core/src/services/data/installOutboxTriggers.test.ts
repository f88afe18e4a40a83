import { expect, test, vi } from "vitest";
import { installOutboxTriggers } from "./installOutboxTriggers.ts";
import { setMirrorOwner } from "./mirror/owner.ts";
import { getOutboxProcessor } from "./outbox/OutboxProcessor.ts";

test("what waits is sent soon after the start, when the network is back, and when its writer is signed in again", () => {
  vi.useFakeTimers();
  const page = new EventTarget();
  vi.stubGlobal("window", page);
  const send = vi.spyOn(getOutboxProcessor(), "trigger").mockReturnValue();
  installOutboxTriggers();
  const occasions = [
    () => vi.advanceTimersByTime(2000),
    () => page.dispatchEvent(new Event("online")),
    () => setMirrorOwner("ann", true),
  ];
  for (const [at, happens] of occasions.entries()) {
    happens();
    expect(send).toHaveBeenCalledTimes(at + 1);
  }
  vi.useRealTimers();
  vi.unstubAllGlobals();
});
