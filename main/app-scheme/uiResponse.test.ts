/*
 * Requests addresses from a small UI folder on disk and checks which give a file and which the
 * entry page. Further tests cover the content types, the security policy, and how the backend's
 * origin is written into the page. The folder is made once before the tests and removed after
 * them.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { contentType } from "../files/contentType.ts";
import { entryPage } from "./entryPage.ts";
import { uiResponse } from "./uiResponse.ts";

const root = mkdtempSync(join(tmpdir(), "corvane-ui-"));
const folder = join(root, "dist");

beforeAll(() => {
  mkdirSync(join(folder, "assets"), { recursive: true });
  // This folder lies beside the served one, so that a path leading out of it has a real file to
  // hit.
  mkdirSync(join(root, "dist-main"));
  writeFileSync(join(folder, "index.html"), '<meta name="corvane-backend-origin" content="" />');
  // The space in the name shows that `%20` is decoded before the file is looked up.
  writeFileSync(join(folder, "assets", "a b.js"), "run()");
  writeFileSync(join(root, "dist-main", "main.js"), "main process");
});
afterAll(() => rmSync(root, { recursive: true }));

const ENTRY = '<meta name="corvane-backend-origin" content="https://books.example" />';

// Host and query make no difference to the file found. A folder, a path below a file and an
// unknown path give the entry page with status 200. The URL parser leaves `%2F` encoded, so
// `..%2Fdist-main%2Fmain.js` reaches the lookup with its dots intact.
test.each([
  ["app://corvane/assets/a%20b.js", "run()"],
  ["app://other/assets/a%20b.js?v=2", "run()"],
  ["app://corvane/", ENTRY],
  ["app://corvane/index.html", ENTRY],
  ["app://corvane/read/local_1", ENTRY],
  ["app://corvane/assets/", ENTRY],
  ["app://corvane/assets/a%20b.js/deeper", ENTRY],
  ["app://corvane/..%2Fdist-main%2Fmain.js", ENTRY],
])("%s answers %s", async (address, body) => {
  const answer = await uiResponse(address, folder, async () => "https://books.example");
  expect([answer.status, await answer.text()]).toEqual([200, body]);
  // The body is plain ASCII, so its length in characters equals its bytes.
  if (body !== ENTRY) expect(answer.headers.get("Content-Length")).toBe(`${body.length}`);
});

// `Logo.SVG` shows that case is ignored, and `de.traineddata` that an unknown ending falls back to
// plain bytes.
test.each([
  ["main.js", "text/javascript; charset=utf-8"],
  ["pdf.worker.mjs", "text/javascript; charset=utf-8"],
  ["main.css", "text/css; charset=utf-8"],
  ["recognizer.wasm", "application/wasm"],
  ["Logo.SVG", "image/svg+xml"],
  ["serif.woff2", "font/woff2"],
  ["ch-0.wav", "audio/wav"],
  ["cover.jpg", "image/jpeg"],
  ["de.traineddata", "application/octet-stream"],
])("the browser takes %s for %s", (name, type) => {
  expect(contentType(name)).toBe(type);
});

test("the page runs the program's own scripts only", async () => {
  const { headers } = await uiResponse("app://corvane/", folder, async () => "");
  expect(headers.get("Content-Type")).toBe("text/html; charset=utf-8");
  const policy = headers.get("Content-Security-Policy")?.split("; ");
  // Whole directives are compared, so another script source would fail this, while further
  // directives may be added.
  expect(policy).toEqual(expect.arrayContaining(["script-src 'self' 'wasm-unsafe-eval'", "object-src 'none'"]));
});

test("the backend's origin can't break out of the entry page's setting", () => {
  const html = '<meta name="corvane-backend-origin" content="" />';
  expect(entryPage(html, '"><script>')).toBe('<meta name="corvane-backend-origin" content="&quot;>&lt;script>" />');
  // In a replacement string `$'` would insert the text after the match; the replacer function in
  // `entryPage` keeps it literal.
  expect(entryPage(html, "$'")).toContain(`content="$'"`);
  expect(entryPage(html, "")).toBe(html);
  // An undefined origin is marked as missing, whereas the empty one above is a valid setting.
  expect(entryPage(html, undefined)).toContain('data-state="missing"');
  expect(() => entryPage("<html></html>", "")).toThrow("no place");
});
