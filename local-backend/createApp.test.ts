import { expect, test, vi } from "vitest";
import { createApp } from "./createApp.ts";
import { openDatabase } from "./database.ts";

test("a full disk is told as one, and of any other fault only that there was one", async () => {
  const db = openDatabase();
  const app = createApp({ db, sendMail() {}, returnScheme: "corvane-test" });
  const send = async (path: string, body?: object) => {
    const request = { method: "POST", body: body && JSON.stringify(body) };
    const answer = await app.request(`http://127.0.0.1/api/v1/${path}`, request);
    return [answer.status, await answer.json()];
  };
  vi.spyOn(console, "error").mockReturnValue();
  db.pragma(`max_page_count = ${db.pragma("page_count", { simple: true })}`);
  expect(await send("client-logs", { message: "long ".repeat(100_000) })).toEqual([507, { error: "internal" }]);
  db.exec("DROP TABLE sessions");
  expect(await send("auth/guest")).toEqual([500, { error: "internal" }]);
});
