/*
 * Shows a sign-in form for a provider named in the path, and turns a successful post into a link
 * that opens the program again. The form posts to its own address, so `challenge` and `state` stay
 * in the query from the first request to the last. The account code vouches for email and
 * password, and what it returns goes into the link together with the unchanged `state`. Refusals
 * that the reader can correct lead back to the form.
 */
import { type Context, Hono } from "hono";
import { html } from "hono/html";
import { HTTPException } from "hono/http-exception";
import type { Accounts } from "../accounts.ts";
import type { Env } from "../Env.ts";
import { refuse } from "../refuse.ts";
import { errorLine, showPage } from "./layout.ts";
import { pageTexts } from "./texts.ts";

const PROVIDERS = new Map([["google", "Google"]]);

/**
 * Takes the place of an outside provider, whose real page needs a registered program and the network. Ends like the
 * real one: with a link that hands a one-time secret to the program that began the sign-in.
 */
export function providerSignInPage(accounts: Accounts, returnScheme: string): Hono<Env> {
  const page = new Hono<Env>();

  // An unknown provider ends the request with 404 here, before the form is shown or a body is
  // read.
  function textsFor(c: Context) {
    const provider = PROVIDERS.get(c.req.param("provider") ?? "") ?? refuse(404);
    const t = pageTexts(c.req.header("Accept-Language"));
    const named = (text: string) => text.replaceAll("{provider}", provider);
    return { ...t, signIn: named(t.signIn), standIn: named(t.standIn) };
  }

  // The refusal picks the message and is also the status of the page. Without one, `showPage`
  // falls back to 200.
  function showForm(c: Context, email = "", refusal?: 400 | 401 | 429) {
    const t = textsFor(c);
    const form = html`<p>${t.standIn}</p>
${errorLine(refusal && (refusal === 400 ? t.tooShort : t.refused))}
<form method="post">
<label>${t.email}
<input name="email" type="email" autocomplete="off" value="${email}" required autofocus></label>
<label>${t.password}
<input name="password" type="password" autocomplete="off" minlength="6" required></label>
<button>${t.continue}</button>
</form>`;
    return showPage(c, t.locale, t.signIn, form, refusal);
  }

  page.get("/:provider", (c) => showForm(c));

  page.post("/:provider", async (c) => {
    const t = textsFor(c);
    const { email, password } = await c.req.parseBody();
    if (typeof email !== "string" || typeof password !== "string") refuse(400);
    try {
      const answer = await accounts.vouch(c.req.param("provider"), email, password, c.req.query("challenge"));
      const link = `${returnScheme}://oauth?${new URLSearchParams({ ...answer, state: c.req.query("state") ?? "" })}`;
      // The browser follows the link at once. The button below serves where it doesn't.
      c.header("Refresh", `0; url=${link}`);
      return showPage(
        c,
        t.locale,
        t.signIn,
        html`<p>${t.signedIn}</p><p><a class="button" href="${link}">${t.open}</a></p>`,
      );
    } catch (error) {
      // `false` for errors of another kind, which are thrown on like refusals with another status.
      // The form returns with the email filled in, but not the password.
      const status = error instanceof HTTPException && error.status;
      if (status === 400 || status === 401 || status === 429) return showForm(c, email, status);
      throw error;
    }
  });

  return page;
}
