/*
 * Damages or alters real database files in a temporary folder and checks what opening and mending
 * make of them. A test closes its backend before it touches the file from outside. The backends
 * run in this process, except for the one that has to end itself over the damage, which is started
 * as a child process. After each step, the token or the book from before shows what was saved.
 */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { mkdtempSync, readdirSync, readFileSync, renameSync, rmSync, statSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { createInterface } from "node:readline";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { mendDatabaseIn, openDatabase } from "./database.ts";
import { type LocalBackend, startLocalBackend } from "./startLocalBackend.ts";

const BOOKS = "/users/me/books";
const PAGE = 4096;

let dataDir: string;
beforeEach(() => {
  dataDir = mkdtempSync(join(tmpdir(), "local-backend-"));
  vi.spyOn(console, "error").mockReturnValue();
});
afterEach(() => rmSync(dataDir, { recursive: true }));

/**
 * Fills one page of the closed file with the byte 7. At offset 0 this destroys the header by which
 * SQLite knows its files.
 */
function overwrite(from: number): void {
  const path = join(dataDir, "backend.db");
  writeFileSync(path, readFileSync(path).fill(7, from, from + PAGE));
}

async function ask({ origin }: LocalBackend, path: string, body?: object, token = "") {
  const request = { method: body ? "POST" : "GET", body: JSON.stringify(body) };
  const response = await fetch(`${origin}/api/v1${path}`, {
    ...request,
    headers: { Authorization: `Bearer ${token}` },
  });
  return response.json();
}

test("a damaged database loses what can't be read, and nobody is signed out", async () => {
  const first = await startLocalBackend({ dataDir });
  const { sessionToken: token } = await ask(first, "/auth/guest", {});
  const add = async (title: string, word: string) => {
    // Five characters times 9000 make 45,000 bytes, about eleven pages, so the text has pages that
    // hold nothing else.
    const body = { action: "create", title, language: "en", contentHash: title, toc: [], text: word.repeat(9000) };
    return `${BOOKS}?id=${(await ask(first, BOOKS, body, token)).book.id}`;
  };
  const [lost, kept] = [await add("Lost", "rain "), await add("Kept", "wind ")];
  await first.close();

  // In WAL mode the last connection to close moves the log into the main file, so the text can be
  // looked for there only after the close.
  const end = readFileSync(join(dataDir, "backend.db")).lastIndexOf("rain rain");
  // This damages a page in the middle of the long text.
  overwrite((Math.floor(end / PAGE) - 3) * PAGE);
  const server = spawn(process.execPath, [join(import.meta.dirname, "server.ts"), `--data-dir=${dataDir}`], {
    stdio: ["pipe", "pipe", "ignore"],
  });
  // Listening starts before any request is sent, as the exit event would otherwise be missed if it
  // came early.
  const ended = once(server, "exit");
  const [whereItListens] = await once(createInterface({ input: server.stdout }), "line");
  const damaged: LocalBackend = JSON.parse(whereItListens);
  expect(await ask(damaged, kept, undefined, token)).toMatchObject({ book: { title: "Kept" } });
  // The server ends with the first answer that it can't give, and is then started again.
  await ask(damaged, lost, undefined, token).catch(() => {});
  // The pair is exit code and signal: the server ended by itself with 1 and wasn't killed.
  expect(await ended).toEqual([1, null]);

  const mended = await startLocalBackend({ dataDir });
  expect(await ask(mended, kept, undefined, token)).toMatchObject({ book: { title: "Kept" } });
  expect(await ask(mended, lost, undefined, token)).toEqual({ error: "There is no such book." });
  await mended.close();
});

test("a database that can't be opened makes room for another one", async () => {
  await (await startLocalBackend({ dataDir })).close();
  overwrite(0);
  const backend = await startLocalBackend({ dataDir });
  expect(await ask(backend, "/auth/guest", {})).toMatchObject({ sessionToken: expect.any(String) });
  await backend.close();
});

test("a mending that was cut off is done again, and nobody is signed out", async () => {
  const first = await startLocalBackend({ dataDir });
  const { sessionToken: token } = await ask(first, "/auth/guest", {});
  await first.close();
  // Leaves the folder as if a mending had stopped right after the old file was set aside. A plain
  // opening would create an empty database here and lose the account.
  renameSync(join(dataDir, "backend.db"), join(dataDir, "backend.db.damaged-1"));
  const mended = await startLocalBackend({ dataDir });
  expect(await ask(mended, "/auth/me", undefined, token)).toMatchObject({ user: { isGuest: true } });
  await mended.close();
});

test("a database that is whole is never mended, whatever else keeps it from opening", () => {
  const db = openDatabase(dataDir);
  // The schema creates the dropped index again on opening, but its column now has another name.
  // That is an error of SQL, not damage, so it has to reach the caller.
  db.exec("DROP INDEX sessions_by_user; ALTER TABLE sessions RENAME COLUMN user_id TO owner");
  db.close();
  const files = readdirSync(dataDir);
  expect(() => openDatabase(dataDir)).toThrow("user_id");
  // A connection whose drive was away reports damage where there is none.
  mendDatabaseIn(dataDir);
  // A mending would have left a second file beside the first.
  expect(readdirSync(dataDir)).toEqual(files);
  expect(console.error).not.toHaveBeenCalled();
});

test("the accounts are for nobody else's eyes, and what is accepted is on the disk", () => {
  const folder = join(dataDir, "accounts");
  const db = openDatabase(folder);
  const FULL = 2;
  expect(db.pragma("synchronous", { simple: true })).toBe(FULL);
  // Windows doesn't keep these permission bits, so they are compared elsewhere only.
  if (process.platform !== "win32") expect(statSync(folder).mode & 0o777).toBe(0o700);
  db.close();
});
