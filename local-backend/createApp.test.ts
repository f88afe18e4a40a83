/*
 * Sends requests straight to the app that createApp builds, without a network port, on a new
 * in-memory database for each test. Since the tests hold that database themselves, they can limit
 * its size, drop a table or plant rows before a route is asked. The language choice and the
 * password check need no app and are called directly.
 */
import { scryptSync } from "node:crypto";
import { beforeEach, expect, test, vi } from "vitest";
import { createApp } from "./createApp.ts";
import { type Db, openDatabase } from "./database.ts";
import { pageTexts } from "./pages/texts.ts";
import { passwordMatches } from "./secrets.ts";

let db: Db;
let start: () => ReturnType<typeof createApp>;
beforeEach(() => {
  db = openDatabase();
  // A function rather than an app, so that a test can build a second app on the same database.
  start = () => createApp({ db, sendMail() {}, returnScheme: "corvane-test" });
});

async function send(app: ReturnType<typeof start>, path: string, body?: object, token = "") {
  const headers = { Authorization: `Bearer ${token}` };
  const request = path.includes("?") ? { headers } : { method: "POST", headers, body: JSON.stringify(body ?? {}) };
  const answer = await app.request(`http://127.0.0.1/api/v1/${path}`, request);
  // A 204 has no body, and parsing one as JSON would throw.
  return { status: answer.status, body: answer.status === 204 ? undefined : await answer.json() };
}

test("a full disk is told as one, and of any other fault only that there was one", async () => {
  const app = start();
  vi.spyOn(console, "error").mockReturnValue();
  // The database may not grow beyond its present pages, so the report of 500,000 characters finds
  // no room.
  db.pragma(`max_page_count = ${db.pragma("page_count", { simple: true })}`);
  const report = { message: "long ".repeat(100_000) };
  expect(await send(app, "client-logs", report)).toEqual({ status: 507, body: { error: "internal" } });
  db.exec("DROP TABLE sessions");
  expect(await send(app, "auth/guest")).toEqual({ status: 500, body: { error: "internal" } });
});

test("a site whose name was pointed at this computer learns nothing", async () => {
  // Without an Origin header, only the host name in the address is left to give the request away.
  const answer = await start().request("http://elsewhere.example/api/v1/auth/guest", { method: "POST" });
  expect(answer.status).toBe(403);
});

test.each([
  ["la, de-AT;q=0.9, en", "de"],
  ["zh-Hant", "zh-HK"],
  ["zh-TW", "zh-HK"],
  ["zh-CN", "zh"],
  ["la", "en"],
])("whoever asks for %s is answered in %s", (wanted, locale) => {
  expect(pageTexts(wanted).locale).toBe(locale);
});

test("a password stays good when new ones are kept at a higher price", async () => {
  const salt = Buffer.from("salt");
  const hash = scryptSync("secret", salt, 32, { N: 1024, r: 8, p: 1 });
  const stored = ["scrypt", 1024, 8, 1, salt.toString("base64url"), hash.toString("base64url")].join("$");
  expect([await passwordMatches("secret", stored), await passwordMatches("Secret", stored)]).toEqual([true, false]);
});

test("of the failures that programs report, the last thousand are kept", async () => {
  const app = start();
  const add = db.prepare("INSERT INTO client_logs (id, received_at, record) VALUES (?, '', '')");
  // The new row gets id 2001, and ids up to 2001 - 1000 = 1001 go. The limit follows the ids, not
  // the number of rows.
  for (const id of [1000, 1001, 2000]) add.run(id);
  expect((await send(app, "client-logs", { message: "a slip" })).status).toBe(204);
  expect(db.prepare("SELECT id, record FROM client_logs").all()).toEqual([
    { id: 2000, record: "" },
    { id: 2001, record: '{"message":"a slip"}' },
  ]);
});

test("what a reader's model says of a word stays, also if the dictionary came with it", async () => {
  const app = start();
  const { sessionToken } = (await send(app, "auth/guest")).body;
  const key = { word: "Ungeziefer", language: "de", targetLang: "en" };
  await send(app, "dictionary/entries", { ...key, meaning: "creepy-crawlies" }, sessionToken);
  // The second app runs the whole setup again on the same database, which must not undo the
  // reader's entry.
  const found = await send(start(), `dictionary/entries?${new URLSearchParams(key)}`, undefined, sessionToken);
  expect(found.body.entry).toMatchObject({ word: "Ungeziefer", meaning: "creepy-crawlies" });
});
