import { expect, test } from "vitest";
import { installMemoryDatabase } from "../../data/sqlite/testing/memoryBridge.ts";
import { HttpError } from "../http/HttpError.ts";
import { isDiskFull } from "./isDiskFull.ts";

test("a database without room and a backend without room say that the disk is full", async () => {
  const { database, close } = installMemoryDatabase();
  await database.exec("CREATE TABLE t (a)");
  await database.select("PRAGMA max_page_count = 10", []);
  const failure = await database.run("INSERT INTO t VALUES (zeroblob(1000000))", []).catch((error) => error);
  expect([failure, new HttpError(507, "{}", "/"), new HttpError(500, "{}", "/")].map(isDiskFull)).toEqual([
    true,
    true,
    false,
  ]);
  close();
});
