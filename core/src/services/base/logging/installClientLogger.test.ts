// @vitest-environment happy-dom
import { expect, test, vi } from "vitest";
import { setApiOrigin } from "../registry/apiOrigin.ts";
import { setSessionProvider } from "../registry/sessionProvider.ts";
import { installClientLogger } from "./installClientLogger.ts";
import { sendClientLogs } from "./sendClientLogs.ts";

test("what nobody has caught is reported once", () => {
  const reports: unknown[] = [];
  // Keeps only the first argument, which is the message; both sinks write to the same list.
  const note = (_level: string, args: unknown[]) => reports.push(args[0]);
  const logger = { sendToServer: note, side: note };
  // The second call returns at the flag on `window`, so no second pair of listeners is added.
  for (let times = 0; times < 2; times += 1) installClientLogger(logger);
  window.dispatchEvent(new ErrorEvent("error", { message: "gone" }));
  window.dispatchEvent(Object.assign(new Event("unhandledrejection"), { reason: "lost" }));
  // Two entries for each event, one from `sendToServer` and one from `side`. Listeners added twice
  // would make it four.
  expect(reports).toEqual(["gone", "gone", "Unhandled promise rejection", "Unhandled promise rejection"]);
});

test("a report goes out in its reader's name, and one that can't be sent is no fault of its own", async () => {
  setApiOrigin("https://backend.test");
  setSessionProvider({
    getRequestHeaders: () => ({ Authorization: "Bearer t" }),
    onSessionEstablished: () => {},
    onSessionCleared: () => {},
  });
  // Every request fails, as it would without a network.
  const fetch = vi.fn((_url: string, _init: RequestInit) => Promise.reject(new TypeError("offline")));
  vi.stubGlobal("fetch", fetch);
  sendClientLogs({ message: "gone" });
  // Read without waiting: `sendClientLogs` has to call `fetch` before it returns.
  const [url, init] = fetch.mock.calls[0]!;
  expect([url, init.body]).toEqual(["https://backend.test/api/v1/client-logs", '{"message":"gone"}']);
  expect(init).toMatchObject({ keepalive: true, credentials: "include", headers: { Authorization: "Bearer t" } });
  // Lets the rejected request settle while the test still runs, as Vitest fails a run on a
  // rejection that nobody handles.
  await new Promise((resolve) => setTimeout(resolve));
  vi.unstubAllGlobals();
});
