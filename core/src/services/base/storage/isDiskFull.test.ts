import { expect, test } from "vitest";
import { installMemoryDatabase } from "../../data/sqlite/testing/memoryBridge.ts";
import { HttpError } from "../http/HttpError.ts";
import { isDiskFull } from "./isDiskFull.ts";

test("a database, a folder and a backend without room say that the disk is full", async () => {
  const { database, close } = installMemoryDatabase();
  await database.exec("CREATE TABLE t (a)");
  await database.select("PRAGMA max_page_count = 10", []);
  const failure = await database.run("INSERT INTO t VALUES (zeroblob(1000000))", []).catch((error) => error);
  const ofFolder = new Error("ENOSPC: no space left on device, write");
  expect([failure, ofFolder, new HttpError(507, "{}", "/")].map(isDiskFull)).toEqual([true, true, true]);
  expect(isDiskFull(new HttpError(500, "{}", "/"))).toBe(false);
  close();
});
