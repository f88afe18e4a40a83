/*
 * Checks what the program keeps and what it lets through, from its first start to crashes and
 * foreign addresses. Each test starts a program with a profile of its own, acts inside its page
 * through the bridge, and then looks from outside at the database, the log, the files or the
 * opened addresses. Many tests write marked rows into one table and end a page or a process at an
 * awkward moment; the rows that are left show which writes were committed. They wait for schema
 * version 6 before such writes, because the table has to exist.
 */
import { once } from "node:events";
import { chmodSync, copyFileSync, readFileSync, statSync, writeFileSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { join } from "node:path";
import Database from "better-sqlite3";
import { expect, test } from "vitest";
import type { CorvaneBridge } from "#bridge/CorvaneBridge.ts";
import { PNG } from "#core/text/import/testing/bookFiles.ts";
import { startProgram } from "./driver.ts";

/**
 * Exists only in the page, so it can be used only inside functions given to evaluate. Those
 * functions can't see variables of the test, which is why INSERT and the like are handed over as
 * arguments.
 */
declare const corvane: CorvaneBridge;

/**
 * Leaves out SQLite's own entries, such as the automatic indexes behind primary keys, so that only
 * what the schema names is counted.
 */
const countOf = (type: string) =>
  `SELECT count(*) AS n FROM sqlite_master WHERE type = '${type}' AND name NOT LIKE 'sqlite_%'`;

/**
 * Takes the book, the number of the paragraph and its new text; the other two columns stay empty.
 */
const INSERT = "INSERT INTO paragraph_overrides VALUES (?, ?, ?, '', '')";

test("an empty profile gets its database; a second start changes nothing and keeps what was written", async () => {
  const program = await startProgram();
  expect(await program.page.title()).toContain("Corvane");
  // Read anew at each poll, as the program is still building the schema when the first poll asks.
  const shape = () => {
    const database = program.database();
    return {
      version: database.pragma("user_version", { simple: true }),
      tables: database.prepare(countOf("table")).pluck().get(),
      indexes: database.prepare(countOf("index")).pluck().get(),
    };
  };
  await expect.poll(shape).toEqual({ version: 6, tables: 20, indexes: 10 });
  await program.page.evaluate(async (sql) => {
    localStorage.setItem("kept", "yes");
    await corvane.sqlite.run(sql, ["local_1", 3, "Mended."]);
  }, INSERT);

  await program.kill();
  // A folder that was copied from elsewhere may be open to others.
  chmodSync(program.profile, 0o755);
  await program.start();
  // The mask drops the bits for the file type: a folder with mode 0o40700 gives 0o700. Windows has
  // no such permissions to compare.
  if (process.platform !== "win32") expect(statSync(program.profile).mode & 0o777).toBe(0o700);
  expect(await program.page.evaluate(() => localStorage.getItem("kept"))).toBe("yes");
  await expect.poll(shape).toEqual({ version: 6, tables: 20, indexes: 10 });
  expect(program.database().prepare("SELECT text FROM paragraph_overrides").pluck().all()).toEqual(["Mended."]);

  // Both sources have to have written something before the form of the lines is checked.
  await expect.poll(() => program.log()).toContain("[main] page did-finish-load");
  await expect.poll(() => program.log()).toContain("[sqliteHost]");
  const lines = program.log().trim().split("\n");
  // Collects the lines that break the form, so a failure shows them. A message that ran over
  // several lines without a prefix on each would be among them.
  expect(lines.filter((line) => !/^\[\d{4}-\d\d-\d\dT[\d:.]+Z\]\[(DEBUG|INFO|WARN|ERROR)\] /.test(line))).toEqual([]);
});

test("a build started by the tests is the one that readers get, without the development form of React", async () => {
  const { page } = await startProgram();
  const scripts = await page.evaluate(() =>
    Promise.all(Array.from(document.scripts, async ({ src }) => (await fetch(src)).text())),
  );
  // Makes sure that real scripts were fetched, since the next check would also pass on an empty
  // list.
  expect(scripts.join("").length).toBeGreaterThan(100_000);
  // The text belongs to a warning that React carries only in its development form.
  expect(scripts.some((script) => script.includes("React does not recognize"))).toBe(false);
});

test("what the page stores while the program quits is kept, in the one file that a reader may copy", async () => {
  const program = await startProgram();
  await expect.poll(() => program.database().pragma("user_version", { simple: true })).toBe(6);
  await program.page.evaluate(async (sql) => {
    addEventListener("pagehide", () => void corvane.sqlite.run(sql, ["b", 1, "last words"]));
    // A transaction is left open, as while the pages of a long book are being stored.
    await corvane.sqlite.txRun(await corvane.sqlite.txBegin(), sql, ["b", 2, "half"]);
  }, INSERT);
  await program.restart();
  const copy = join(program.profile, "copy.db");
  // Copies the main file alone. A write that still lay in a journal beside it would be missing
  // from the copy, and so would fail the check.
  copyFileSync(join(program.profile, "corvane.db"), copy);
  const database = new Database(copy);
  expect(database.prepare("SELECT text FROM paragraph_overrides").pluck().all()).toEqual(["last words"]);
  database.close();
});

test("a damaged database is put aside, the reader is told, and the program goes on", async () => {
  const program = await startProgram();
  // The program has to be down while its file is overwritten, or it would go on with the database
  // it holds open.
  await program.kill();
  const path = join(program.profile, "corvane.db");
  const damaged = "no database ".repeat(1000);
  writeFileSync(path, damaged);
  await program.start();
  await program.page.getByTestId("toast").waitFor();
  await expect.poll(() => program.log()).toContain("[sqlite] the database can't be opened");
  await expect.poll(() => program.database().pragma("user_version", { simple: true })).toBe(6);
  // The damaged file keeps its 12,000 characters unchanged under the new name, while a fresh
  // database has taken the old path.
  expect(readFileSync(`${path}.damaged-1`, "utf8")).toBe(damaged);
});

test("what the page stored a moment before a crash is there afterwards", async () => {
  const program = await startProgram();
  await program.page.evaluate(() => localStorage.setItem("session", "a moment ago"));
  // Waits until the value has reached some file, as nothing that lives only in memory can outlast
  // the crash.
  await expect.poll(() => program.filesHolding("a moment ago")).not.toEqual([]);
  const browser = await program.page.context().browser()!.newBrowserCDPSession();
  // The browser goes down before it can answer, so the failed call is expected.
  await browser.send("Browser.crash").catch(() => {});
  await program.kill();
  await program.start();
  // When only the copy has reached the disk, the page begins anew with it.
  const read = () => program.page.evaluate(() => localStorage.getItem("session")).catch(() => null);
  await expect.poll(read).toBe("a moment ago");
});

test("a page whose process ends comes back, and what it left open is rolled back", async () => {
  const program = await startProgram();
  await expect.poll(() => program.database().pragma("user_version", { simple: true })).toBe(6);
  await program.page.evaluate(async (sql) => {
    // This write is finished before the transaction begins, so the rollback doesn't touch it.
    await corvane.sqlite.run(sql, ["b", 1, "kept"]);
    await corvane.sqlite.txRun(await corvane.sqlite.txBegin(), sql, ["b", 2, "half"]);
  }, INSERT);
  const browser = program.page.context().browser()!;
  const { processInfo } = await (await browser.newBrowserCDPSession()).send("SystemInfo.getProcessInfo");
  // The page can't be reached from here on, so the rest is judged by the log and the database.
  await browser.close();
  for (const { id, type } of processInfo) if (type === "renderer") process.kill(id, "SIGKILL");
  // Splitting gives one piece more than there are matches: two messages make three pieces, and 3 -
  // 1 is 2. The second message comes from the page that came back.
  await expect.poll(() => program.log().split("[sqliteHost] schema applied").length - 1).toBe(2);
  expect(program.database().prepare("SELECT text FROM paragraph_overrides").pluck().all()).toEqual(["kept"]);
});

test("a reload frees the transaction that the old page left open, without its write", async () => {
  const program = await startProgram();
  await expect.poll(() => program.database().pragma("user_version", { simple: true })).toBe(6);
  const first = await program.page.evaluate(async (sql) => {
    const id = await corvane.sqlite.txBegin();
    await corvane.sqlite.txRun(id, sql, ["b", 1, "lost"]);
    return id;
  }, INSERT);
  await program.page.reload();
  const second = await program.page.evaluate(async () => {
    const id = await corvane.sqlite.txBegin();
    const rows = await corvane.sqlite.txSelect(id, "SELECT * FROM paragraph_overrides", []);
    await corvane.sqlite.txCommit(id);
    return { id, rows };
  });
  // A higher number shows that the new page got a transaction of its own and not the one left
  // open.
  expect(second.id).toBeGreaterThan(first);
  expect(second.rows).toEqual([]);

  const kept = await program.page.evaluate(async (sql) => {
    const id = await corvane.sqlite.txBegin();
    await corvane.sqlite.txRun(id, sql, ["b", 1, "lost"]);
    // Issued while the transaction is open, but awaited only after the rollback, so that it may
    // wait for its turn without blocking the test. Had it run inside the transaction, the rollback
    // would have taken it along.
    const single = corvane.sqlite.run(sql, ["b", 2, "single"]);
    await corvane.sqlite.txRollback(id);
    await single;
    return corvane.sqlite.select("SELECT text FROM paragraph_overrides", []);
  }, INSERT);
  expect(kept).toEqual([{ text: "single" }]);
});

test("media files answer byte ranges, and no path leads out of their folder", async () => {
  const program = await startProgram();
  // Goes over as a plain list of numbers and becomes bytes again in the page, because arguments of
  // evaluate are serialized.
  await program.page.evaluate((png) => corvane.covers.save("local_b", new Uint8Array(png), "png"), [...PNG]);
  const answers = await program.page.evaluate(async () => {
    const ask = async (range?: string) => {
      const headers: HeadersInit = range ? { Range: range } : {};
      const answer = await fetch("media://corvane/covers/local_b.png", { headers });
      return [range, answer.status, answer.headers.get("content-range"), (await answer.arrayBuffer()).byteLength];
    };
    return [await ask(), await ask("bytes=0-99"), await ask("bytes=-100")];
  });
  // Both ends of a range are included, so 0-99 is 100 bytes. A range of -100 means the last 100 of
  // 1024, from 1024 - 100 = 924 to 1023.
  expect(answers).toEqual([
    [undefined, 200, null, 1024],
    ["bytes=0-99", 206, "bytes 0-99/1024", 100],
    ["bytes=-100", 206, "bytes 924-1023/1024", 100],
  ]);
  const outside = await program.page.evaluate(async () => {
    // The slash is written as %2F because a plain "../" would be resolved by the URL parser and
    // never be sent.
    const media = await fetch("media://corvane/covers/..%2F..%2Fcorvane.db");
    const app = await fetch("/assets/..%2F..%2Fpackage.json");
    return { media: media.status, app: (await app.text()).slice(0, 15) };
  });
  // The app's own address answers with the start page instead of the file, so its text is compared
  // and not its status.
  expect(outside).toEqual({ media: 404, app: "<!doctype html>" });
});

test("the window stays on its own origin, and a second start hands its sign-in link to the first", async () => {
  const program = await startProgram();
  const home = program.page.url();
  // The back button leads nowhere.
  await expect.poll(() => program.page.evaluate(() => history.length)).toBe(1);
  const foreignScriptRan = await program.page.evaluate(() => {
    document.body.insertAdjacentHTML("beforeend", '<img src="/none" onerror="window.foreign = 1">');
    // An inline script runs the moment it is appended, if it may run at all, so the result can be
    // read straight away.
    document.body.append(Object.assign(document.createElement("script"), { text: "window.foreign = 1" }));
    return "foreign" in window;
  });
  expect(foreignScriptRan).toBe(false);
  await program.page.evaluate(() => {
    window.open("https://opened.example/");
    location.href = "https://left.example/";
  });
  await expect.poll(() => program.openedAddresses()).toEqual(["https://opened.example/", "https://left.example/"]);
  // Both addresses went outside, and the window itself has not left its origin.
  expect(new URL(program.page.url()).origin).toBe(new URL(home).origin);

  await program.page.evaluate(() => corvane.oauth.start("https://books.example/api/v1/auth/oauth/google"));
  await expect.poll(() => program.openedAddresses().length).toBe(3);
  // The third address carries the state that a returning link must bring back.
  const state = new URL(program.openedAddresses()[2]!).searchParams.get("state");
  await program.page.evaluate(() => {
    const received: string[] = [];
    // Kept on the window, so that a later evaluate can read what has arrived in the meantime.
    Object.assign(window, { received });
    corvane.oauth.onReturn((link) => received.push(link));
  });
  // The right link, the same one again, and one with a state that was never given out; only the
  // first may arrive.
  const links = [state, state, "forged"].map((given) => `corvane-test://oauth?userId=u&secret=hush&state=${given}`);
  for (const link of links) {
    // Each start has to end before the next begins, so the state is used up by the first link when
    // the second comes.
    const [code] = await once(program.launch(link), "exit");
    expect(code).toBe(0);
  }
  const received = () => program.page.evaluate(() => (window as unknown as { received: string[] }).received);
  await expect.poll(received).toEqual([links[0]]);
  expect(program.log()).not.toContain("hush");
});

test("the page reaches the backend without the backend's leave, and only with its own requests", async () => {
  const asked: string[] = [];
  const backend = createServer((request, response) => {
    asked.push(`${request.method} ${request.url}`);
    // Sends no CORS headers, so an ordinary page on another origin could not read this answer.
    response.end('{"ok":true}');
  }).listen(0, "127.0.0.1");
  await once(backend, "listening");
  const origin = `http://127.0.0.1:${(backend.address() as AddressInfo).port}`;
  const program = await startProgram({ env: { CORVANE_BACKEND_ORIGIN: origin } });
  const answer = await program.page.evaluate(async (address) => {
    const headers = { Authorization: "Bearer x", "Content-Type": "application/json", "X-Request-Id": "1" };
    return (
      await fetch(`${address}/api/v1/x`, { method: "PATCH", credentials: "include", headers, body: "{}" })
    ).json();
  }, origin);
  expect(answer).toEqual({ ok: true });
  expect(asked).toContain("PATCH /api/v1/x");
  // A PATCH with these headers would normally be preceded by an OPTIONS request that asks for
  // leave.
  expect(asked.filter((line) => line.startsWith("OPTIONS"))).toEqual([]);
  backend.close();
});
