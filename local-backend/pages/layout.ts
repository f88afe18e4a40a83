/*
 * Builds the complete HTML document around the markup that the server's browser pages hand over. A
 * page passes its locale, heading, content and status, and puts the result of the error line into
 * its content beforehand. Style and headers are the same for each caller, so the answer needs no
 * second file.
 */
import type { Context } from "hono";
import { html, raw } from "hono/html";

type Markup = ReturnType<typeof html>;

const STYLE = `
:root { color-scheme: light dark; --page: #faf9f6; --card: #fffef9; --ink: #1c1814; --soft: #655b51; --line: #d5cdbf;
  --primary: #23364d; --on-primary: #fdfbf5; --error: #9a3328 }
@media (prefers-color-scheme: dark) { :root { --page: #14263d; --card: #1a2e47; --ink: #f2ede3; --soft: #b4bec9;
  --line: #3a4d66; --primary: #dccba8; --on-primary: #14263d; --error: #e6a79d } }
* { box-sizing: border-box }
body { margin: 0; min-height: 100vh; display: grid; place-items: center; padding: 24px; background: var(--page);
  color: var(--ink); font: 17px/1.55 "EB Garamond", Garamond, "Iowan Old Style", Georgia, "Noto Serif", serif }
main { width: min(25rem, 100%); padding: 36px 36px 40px; background: var(--card); border: 1px solid var(--line);
  border-radius: 4px; box-shadow: 0 1px 2px rgb(60 44 24 / .05), 0 12px 32px rgb(60 44 24 / .06) }
.brand { margin: 0 0 22px; color: var(--soft); font-size: 12px; letter-spacing: .22em; text-transform: uppercase }
h1 { margin: 0 0 14px; font-size: 27px; font-weight: 400; line-height: 1.2; text-wrap: balance }
p { margin: 0 0 18px; color: var(--soft) }
p:last-child { margin-bottom: 0 }
label { display: block; margin-bottom: 16px; color: var(--soft); font-size: 14px }
input { display: block; width: 100%; margin-top: 4px; padding: 8px 10px; font: inherit; font-size: 17px;
  color: var(--ink); background: var(--page); border: 1px solid var(--line); border-radius: 2px }
button, .button { display: inline-block; margin-top: 6px; padding: 9px 20px; font: inherit; text-decoration: none;
  color: var(--on-primary); background: var(--primary); border: 0; border-radius: 2px; cursor: pointer }
:focus-visible { outline: 2px solid var(--primary); outline-offset: 2px }
[role=alert] { color: var(--error) }
`;

/** One sheet of paper with a heading. It needs no script, and no other site can frame it or read its address. */
export function showPage(
  c: Context,
  locale: string,
  title: string,
  content: Markup,
  status: 200 | 400 | 401 | 429 = 200,
) {
  c.header("Cache-Control", "no-store");
  // The address of a reset page has its secret in the query, so other origins get no referrer at
  // all.
  c.header("Referrer-Policy", "same-origin");
  // What isn't named here is forbidden: no script, image or web font loads, so the fonts of the
  // style must be installed. Inline styles stay allowed for the one style element.
  c.header(
    "Content-Security-Policy",
    "default-src 'none'; style-src 'unsafe-inline'; form-action 'self'; base-uri 'none'; frame-ancestors 'none'",
  );
  // Plain strings such as the title are escaped by the template. The style goes in raw, since a
  // style element wouldn't decode the entities that its quotes would become.
  return c.html(
    html`<!doctype html>
<html lang="${locale}">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>${title} · Corvane</title>
<style>${raw(STYLE)}</style>
</head>
<body>
<main>
<p class="brand">Corvane</p>
<h1>${title}</h1>
${content}
</main>
</body>
</html>`,
    status,
  );
}

/**
 * A missing or empty message gives an empty string, so a form can place the result without a
 * check.
 */
export function errorLine(message: string | undefined): Markup | "" {
  return message ? html`<p role="alert">${message}</p>` : "";
}
