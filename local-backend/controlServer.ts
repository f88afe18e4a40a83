/*
 * Wraps a control and a list of mails in a small Hono app. The handlers pass each request straight
 * on and keep no state of their own, so a test in another process acts on the very objects that
 * the backend uses.
 */
import { Hono } from "hono";
import type { Control, OutageMode } from "./Control.ts";
import type { Mail } from "./mail.ts";

/** The control over HTTP, for tests that run in another process. */
export function createControlApp(control: Control, mails: readonly Mail[]): Hono {
  const app = new Hono();
  app.post("/answers", async (c) => {
    control.answerNext(await c.req.json());
    return c.body(null, 204);
  });
  app.post("/outage", async (c) => {
    const { mode } = await c.req.json<{ mode: OutageMode | null }>();
    await control.setOutage(mode);
    return c.body(null, 204);
  });
  app.post("/reset", async (c) => {
    await control.reset();
    return c.body(null, 204);
  });
  app.get("/requests", (c) => c.json(control.requests));
  app.get("/mails", (c) => c.json(mails));
  return app;
}
