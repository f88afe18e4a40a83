/*
 * Translates JSON requests for signing in, registering, recovery and the profile into calls of the
 * account code, and its results into answers. Each handler reads its fields through the request
 * body, which refuses a wrong kind or size with 400 before the account code is called. The profile
 * paths work on the account found in the request's context. Two helpers, for the session token and
 * for local host names, are exported for use elsewhere.
 */
import { type Context, Hono } from "hono";
import type { Accounts } from "../accounts.ts";
import { type Env, ownOrigin } from "../Env.ts";
import { pageTexts } from "../pages/texts.ts";
import { refuse } from "../refuse.ts";
import { readBody } from "../requestBody.ts";

/** All paths under `/auth` that answer with JSON. */
export function accountRoutes(accounts: Accounts): Hono<Env> {
  const routes = new Hono<Env>();
  // Gives the account of the request, or ends the request with 401, so what follows can rely on
  // it.
  const signedIn = (c: Context<Env>) => c.var.account ?? refuse(401);

  routes.post("/login", async (c) => {
    const body = await readBody(c);
    const result = await accounts.signIn(body.text("email"), body.text("password"));
    // A sign-in that waits for verification is answered with 403, but still carries the result, so
    // the program can go on from there.
    return c.json(result, "pendingVerification" in result ? 403 : 200);
  });

  routes.post("/register", async (c) => {
    const body = await readBody(c);
    // A name of nothing but spaces is trimmed to an empty string, which `||` refuses as well.
    const username = body.text("username").trim() || refuse(400, "A name is missing.");
    return c.json(await accounts.register(username, body.text("email"), body.text("password")));
  });

  routes.post("/register/verify", async (c) => {
    const body = await readBody(c);
    return c.json(accounts.verifyCode(body.text("userId"), body.text("code").trim()));
  });

  routes.post("/register/resend", async (c) => c.json(accounts.resendCode((await readBody(c)).text("userId"))));

  routes.post("/recovery", async (c) => {
    const body = await readBody(c);
    // The link carries a secret, so it leads to this server, whatever host the request names.
    accounts.requestReset(body.text("email"), `${ownOrigin(c)}/reset-password`);
    // The answer has no body, so it passes on nothing of what the request for a reset found.
    return c.body(null, 204);
  });

  routes.post("/recovery/reset", async (c) => {
    const body = await readBody(c);
    await accounts.resetPassword(body.text("userId"), body.text("secret"), body.text("password"));
    return c.body(null, 204);
  });

  routes.post("/guest", (c) => c.json(accounts.startGuest(pageTexts(c.req.header("Accept-Language")).guest)));

  routes.post("/oauth/exchange", async (c) => {
    const body = await readBody(c);
    return c.json(accounts.exchange(body.text("userId"), body.text("secret"), body.optionalText("verifier")));
  });

  routes.post("/logout", (c) => {
    // Without a usable token, the empty string stands in for it, so signing out needs no session.
    accounts.signOut(bearerToken(c) ?? "");
    return c.body(null, 204);
  });

  routes.get("/me", (c) => {
    const { id, signIn, email, emailVerified, username, nickname } = signedIn(c);
    // The row holds `emailVerified` as a number, where 1 means yes. The program gets a boolean.
    const user = { id, isGuest: signIn === "guest", nickname, username, email, emailVerified: emailVerified === 1 };
    return c.json({ user });
  });

  routes.put("/me", async (c) => {
    const nickname = (await readBody(c)).text("nickname", 200).trim() || refuse(400, "A name is missing.");
    accounts.rename(signedIn(c).id, nickname);
    return c.body(null, 204);
  });

  routes.delete("/me", (c) => {
    accounts.remove(signedIn(c).id);
    return c.body(null, 204);
  });

  return routes;
}

/**
 * Takes exactly one space and a token without white space: `Bearer abc` gives `abc`, while `bearer
 * abc` or `Bearer a b` gives undefined.
 */
export function bearerToken(c: Context): string | undefined {
  return /^Bearer (\S+)$/.exec(c.req.header("Authorization") ?? "")?.[1];
}

export function isLoopback(hostname: string): boolean {
  return ["127.0.0.1", "localhost", "[::1]"].includes(hostname);
}
