// @vitest-environment happy-dom
import { expect, test, vi } from "vitest";
import { setApiOrigin } from "#core/base/registry/apiOrigin.ts";

test("what is logged is in the log file, what is reported also with the backend, and nothing twice on the console", async () => {
  setApiOrigin("https://books.test");
  const write = vi.fn();
  const sent: string[] = [];
  vi.stubGlobal("corvane", { log: { write } });
  vi.stubGlobal("fetch", async (url: string, { body }: { body: string }) => {
    sent.push(`${url} ${body}`);
    return new Response(null, { status: 204 });
  });
  const shown = vi.spyOn(console, "error").mockReturnValue();
  // Imported only now, because loading the module also installs the logger for uncaught errors;
  // the origin, the bridge and fetch are in place by then.
  const { desktopLogger } = await import("./desktopLogger.ts");
  desktopLogger.error("[a] plain");
  desktopLogger.report.error("[b] reported");
  // The console shows uncaught errors by itself.
  window.dispatchEvent(Object.assign(new Event("unhandledrejection"), { reason: "[c] a slip" }));
  // Lines are written when the page is idle, hence the polling. The text is the first of the
  // arguments that follow the level.
  await expect
    .poll(() => write.mock.calls.map(([, [text]]) => text))
    .toEqual(["[a] plain", "[b] reported", "Unhandled promise rejection"]);
  expect(shown.mock.calls.map(([, text]) => text)).toEqual(["[a] plain", "[b] reported"]);
  // Sorted, so that it doesn't matter which request leaves first. The plain error must not be
  // among them.
  await expect
    .poll(() => sent.toSorted())
    .toEqual([/\[c\] a slip/, /\[b\] reported/].map((text) => expect.stringMatching(text)));
});
