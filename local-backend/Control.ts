import { setTimeout as sleep } from "node:timers/promises";
import type { MiddlewareHandler } from "hono";
import type { Env } from "./Env.ts";

/** What happens to the next requests in a test. */
export interface PlannedAnswer {
  /** A path without its query; `*` stands for any characters. */
  path: string;
  method?: string;
  /** This status is answered, and the request isn't carried out. */
  status?: number;
  body?: unknown;
  /** How long the request waits. Then it is only carried out if the client still waits for it. */
  delayMs?: number;
  /** Carries the request out and cuts the connection before the answer. */
  lose?: boolean;
  /** How many requests this is for; one by default. */
  times?: number;
}

export interface LoggedRequest {
  /** When the request was carried out, after any delay. */
  at: string;
  method: string;
  /** The path with its query. */
  path: string;
  /** Null for an answer that was lost. */
  status: number | null;
  headers: Record<string, string>;
  /** The account whose token the request carried. */
  accountId: string | null;
  body: string;
}

/** "refuse": nobody listens on the port. "drop": connections open and break. */
export type OutageMode = "refuse" | "drop";

/** Faults on demand, and a log of what arrived. Exists only where a test asked for it. */
export class Control {
  /** The address at which another process can ask for the same over HTTP. */
  address = "";
  readonly requests: LoggedRequest[] = [];
  readonly setOutage: (mode: OutageMode | null) => Promise<void>;
  readonly #plans: (PlannedAnswer & { pattern: RegExp; left: number })[] = [];

  constructor(setOutage: (mode: OutageMode | null) => Promise<void>) {
    this.setOutage = setOutage;
  }

  answerNext(plan: PlannedAnswer): void {
    const parts = plan.path.split("*").map((part) => part.replace(/[.+?^${}()|[\]\\]/g, "\\$&"));
    this.#plans.push({ ...plan, pattern: new RegExp(`^${parts.join(".*")}$`), left: plan.times ?? 1 });
  }

  /** Drops all planned faults and empties the log. */
  async reset(): Promise<void> {
    this.#plans.length = 0;
    this.requests.length = 0;
    await this.setOutage(null);
  }

  #takePlan(method: string, path: string): PlannedAnswer | undefined {
    const plan = this.#plans.find(
      (candidate) => candidate.pattern.test(path) && (candidate.method ?? method).toUpperCase() === method,
    );
    if (plan && --plan.left <= 0) this.#plans.splice(this.#plans.indexOf(plan), 1);
    return plan;
  }

  readonly middleware: MiddlewareHandler<Env> = async (c, next) => {
    const { method, path } = c.req;
    const { pathname, search } = new URL(c.req.url);
    const body = method === "GET" ? "" : await c.req.text();
    const logged: LoggedRequest = {
      at: new Date().toISOString(),
      method,
      path: pathname + search,
      status: null,
      headers: c.req.header(),
      accountId: c.var.account?.id ?? null,
      body,
    };
    this.requests.push(logged);
    const plan = this.#takePlan(method, path);
    if (plan?.delayMs) await sleep(plan.delayMs);
    logged.at = new Date().toISOString();
    // A client that gave up may have sent something newer since, so the old request isn't carried out.
    if (c.env.outgoing.destroyed) return c.body(null, 408);
    if (plan?.status) {
      logged.status = plan.status;
      const text = plan.body === undefined ? null : JSON.stringify(plan.body);
      return new Response(text, { status: plan.status, headers: { "Content-Type": "application/json" } });
    }
    await next();
    if (plan?.lose) c.env.outgoing.destroy();
    else logged.status = c.res.status;
  };
}
