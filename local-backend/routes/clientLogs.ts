import { Hono } from "hono";
import { type Db, nowIso } from "../database.ts";
import type { Env } from "../Env.ts";
import { readBody } from "../requestBody.ts";

const KEPT_LINES = 1000;

/** Failures that the program reports, for whoever maintains it: the newest ones, without the account they came from. */
export function clientLogRoutes(db: Db): Hono<Env> {
  const routes = new Hono<Env>();
  const insert = db.prepare("INSERT INTO client_logs (received_at, record) VALUES (?, ?)");
  const forgetOld = db.prepare("DELETE FROM client_logs WHERE id <= ?");
  routes.post("/", async (c) => {
    const record = (await readBody(c)).toString();
    const { lastInsertRowid } = insert.run(nowIso(), record);
    forgetOld.run(Number(lastInsertRowid) - KEPT_LINES);
    return c.body(null, 204);
  });
  return routes;
}
