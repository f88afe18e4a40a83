import type { HttpBindings } from "@hono/node-server";
import type { Account } from "./accounts.ts";

/** What every request carries: Node's own objects, and the account that its token belongs to. */
export interface Env {
  Bindings: HttpBindings;
  Variables: { account?: Account };
}

/** Behind `signedInOnly`. */
export interface SignedInEnv extends Env {
  Variables: { account: Account };
}
