// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from "vitest";
import { injectAnalyticsScript } from "./desktopAnalyticsClient.ts";

const settings = {
  VITE_ANALYTICS_HOST: "https://stats.corvane.test",
  VITE_ANALYTICS_SITE_ID: "site",
  VITE_ANALYTICS_INTEGRITY: "sha384-abc",
};
const use = (values: Record<string, string>) => {
  for (const [name, value] of Object.entries(values)) vi.stubEnv(name, value);
};

afterEach(() => void vi.unstubAllEnvs());

test("the tracker's script is loaded once, and never unchecked", () => {
  // Only what is put into the page matters here: nothing may be fetched.
  const added: Element[] = [];
  // Because the nodes never get into the document, the check for a script that is already there
  // finds none in any round.
  vi.spyOn(document.head, "append").mockImplementation((...nodes) => void added.push(...(nodes as Element[])));
  // Each round blanks one of the three settings; an empty string counts as missing, so no round
  // may add anything.
  for (const missing of Object.keys(settings)) {
    use({ ...settings, [missing]: "" });
    injectAnalyticsScript();
  }
  expect(added).toEqual([]);

  use(settings);
  injectAnalyticsScript();
  expect(added.map((element) => element.outerHTML)).toEqual([
    '<link rel="dns-prefetch" href="https://stats.corvane.test">',
    expect.stringMatching(
      /^<script .*src="https:\/\/stats\.corvane\.test\/script\.js" integrity="sha384-abc" crossorigin="anonymous"/,
    ),
  ]);
  expect((added[1] as HTMLElement).dataset).toMatchObject({
    websiteId: "site",
    tag: "desktop",
    beforeSend: "corvaneUmamiBeforeSend",
  });
});

// Only the path segment right after read, vocabulary or books is replaced. The query and later
// segments stay, and /vocabulary alone has no id to hide.
test.each([
  ["https://x.test/read/b7?page=2", "https://x.test/read/:id?page=2"],
  ["/books/b7/settings", "/books/:id/settings"],
  ["/vocabulary/b7", "/vocabulary/:id"],
  ["/vocabulary", "/vocabulary"],
])("the tracker sees %s as %s", (url, shown) => {
  // The hook is on the window because the test above has injected the script, so these cases need
  // that one to run first.
  const seen = window.corvaneUmamiBeforeSend?.("event", { url, referrer: url, title: "t" });
  expect(seen).toEqual({ url: shown, referrer: shown, title: "t" });
});
