import type { HttpBindings } from "@hono/node-server";
import type { Context } from "hono";
import type { Account } from "./accounts.ts";

/** What every request carries: Node's own objects, and the account that its token belongs to. */
export interface Env {
  Bindings: HttpBindings;
  Variables: { account?: Account };
}

/** The origin of this server, by its port. The address in a request is only what its sender claims. */
export function ownOrigin(c: Context<Env>): string {
  return `http://127.0.0.1:${c.env.incoming.socket.localPort}`;
}

/** What requests carry once they are known to come from a signed-in account. */
export interface SignedInEnv extends Env {
  Variables: { account: Account };
}
