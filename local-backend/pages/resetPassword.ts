/*
 * Lets a reader choose a new password through a link whose query names the user and a secret. Both
 * requests take these two from the address, and the form adds only the password, typed twice.
 * Showing the form checks the link first, so a link that no longer holds ends in the expired note
 * on either path.
 */
import { type Context, Hono } from "hono";
import { html } from "hono/html";
import type { Accounts } from "../accounts.ts";
import type { Env } from "../Env.ts";
import { errorLine, showPage } from "./layout.ts";
import { pageTexts } from "./texts.ts";

/** Where a reset link leads when it is opened in a browser. The form goes to the address of the page itself. */
export function resetPasswordPage(accounts: Accounts): Hono<Env> {
  const page = new Hono<Env>();

  function showForm(c: Context, problem?: "mismatch" | "tooShort") {
    const t = pageTexts(c.req.header("Accept-Language"));
    const { userId = "", secret = "" } = c.req.query();
    if (!accounts.canReset(userId, secret)) {
      return showPage(c, t.locale, t.newPassword, html`<p>${t.expired}</p>`, 400);
    }
    // The names of the problems are also keys of the page texts, so a new problem needs a text of
    // the same name.
    const form = html`${errorLine(problem && t[problem])}
<form method="post">
<label>${t.newPassword}
<input name="password" type="password" autocomplete="new-password" minlength="6" required autofocus></label>
<label>${t.repeatPassword}
<input name="repeated" type="password" autocomplete="new-password" minlength="6" required></label>
<button>${t.save}</button>
</form>`;
    return showPage(c, t.locale, t.newPassword, form, problem ? 400 : 200);
  }

  page.get("/", (c) => showForm(c));

  page.post("/", async (c) => {
    const { password, repeated } = await c.req.parseBody();
    // A missing password or an uploaded file counts as a mismatch too. After this line, `password`
    // is a string.
    if (typeof password !== "string" || password !== repeated) return showForm(c, "mismatch");
    // The browser's `minlength` doesn't bind other clients, so the same limit of 6 is checked
    // again.
    if (password.length < 6) return showForm(c, "tooShort");
    const { userId = "", secret = "" } = c.req.query();
    // The link may have expired while the form was open. `showForm` then shows the expired note
    // instead of the fields.
    if (!accounts.canReset(userId, secret)) return showForm(c);
    await accounts.resetPassword(userId, secret, password);
    const t = pageTexts(c.req.header("Accept-Language"));
    return showPage(c, t.locale, t.newPassword, html`<p>${t.saved}</p>`);
  });

  return page;
}
