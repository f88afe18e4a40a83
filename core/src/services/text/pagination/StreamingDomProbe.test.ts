// @vitest-environment happy-dom
import { expect, test, vi } from "vitest";
import { StreamingDomProbe } from "./StreamingDomProbe.ts";

test("a layout that has ended leaves nothing on the reader's screen", () => {
  vi.stubGlobal("document", Object.assign(document, { fonts: [] }));
  document.body.innerHTML = '<div lang="en"><div class="reader-page"></div><div data-reader-probe></div></div>';
  const probe = new StreamingDomProbe(document.querySelector(".reader-page") as HTMLElement);
  probe.addBlock();
  const host = document.querySelector("[data-reader-probe]");
  expect(host?.children).not.toHaveLength(0);
  probe.remove();
  expect(host?.children).toHaveLength(0);
});
