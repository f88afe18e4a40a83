// @vitest-environment happy-dom
import { expect, test } from "vitest";
import { installAnalyticsClient } from "../analytics/analyticsClient.ts";
import { createLogger, setLogger } from "../logging/clientLogger.ts";
import { reportFailure, trackApiError } from "./failures.ts";

test("a request that breaks off because the page goes away is nobody's failure, unless the page comes back", () => {
  const heard: string[] = [];
  setLogger(
    createLogger(
      () => heard.push("logged"),
      () => heard.push("reported"),
    ),
  );
  installAnalyticsClient({ name: "test", track: () => heard.push("counted"), identify() {} });
  // The events run in sequence against one module-wide flag, so the order matters: each `pageshow`
  // undoes the event before it, and the last one leaves the flag cleared.
  const after = (event: string) => {
    dispatchEvent(new Event(event));
    reportFailure("fetch error", {});
    trackApiError("GET", "/api/v1/books", "network");
    // Returns what was heard and empties the list, so one event's entries don't show up under the
    // next.
    return heard.splice(0);
  };
  expect(["pagehide", "pageshow", "beforeunload", "pageshow"].map(after)).toEqual([
    ["logged"],
    ["reported", "counted"],
    ["logged"],
    ["reported", "counted"],
  ]);
});
