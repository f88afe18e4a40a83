// @vitest-environment happy-dom
import { expect, test, vi } from "vitest";
import { setApiOrigin } from "#core/base/registry/apiOrigin.ts";
import { desktopLogger } from "./adapters/desktopLogger.ts";
import { installFetchLogging } from "./installFetchLogging.ts";

test("requests to the backend and failures are logged, and pass unchanged", async () => {
  setApiOrigin("https://books.test");
  vi.stubGlobal("corvane", { log: { write() {} } });
  const logged: unknown[] = [];
  for (const level of ["info", "error"] as const) {
    vi.spyOn(desktopLogger, level).mockImplementation((what, fields) => {
      const { url, method, inFlight, status, error } = fields as Record<string, unknown>;
      logged.push([level, what, method, url, inFlight, status ?? error]);
    });
  }
  const answer = new Response("{}", { status: 201 });
  window.fetch = async (input) => {
    if (`${input}`.includes("gone")) throw new TypeError("Failed to fetch");
    return answer;
  };
  installFetchLogging();
  installFetchLogging();
  const [books, model, gone] = ["https://books.test/api/v1/books", "https://model.test/chat", "https://gone.test/"];
  expect(await fetch(books, { method: "post" })).toBe(answer);
  expect(await fetch(new Request(books, { method: "PUT" }))).toBe(answer);
  expect(await fetch(model)).toBe(answer);
  await expect(fetch(gone)).rejects.toThrow("Failed to fetch");
  expect(logged).toEqual([
    ["info", "[fetch:start]", "POST", books, 1, undefined],
    ["info", "[fetch]", "POST", books, 0, 201],
    ["info", "[fetch:start]", "PUT", books, 1, undefined],
    ["info", "[fetch]", "PUT", books, 0, 201],
    ["error", "[fetch:error]", "GET", gone, 0, "Failed to fetch"],
  ]);
});
