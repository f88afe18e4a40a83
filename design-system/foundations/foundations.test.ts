// @vitest-environment happy-dom
import { expect, test, vi } from "vitest";
import { iconUrlFor } from "./icons.ts";
import { localizedLanguageName } from "./localizedLanguageName.ts";

test("an icon is put into the document once, and a missing one takes no screen down", () => {
  const said = vi.spyOn(console, "error").mockReturnValue();
  const urls = ["cloud", "lock", "cloud", "nothing"].map(iconUrlFor);
  expect(urls).toEqual(["#icon-cloud", "#icon-lock", "#icon-cloud", "#icon-circle"]);
  expect(Array.from(document.querySelectorAll("mask"), ({ id }) => id)).toEqual([
    "icon-cloud",
    "icon-lock",
    "icon-circle",
  ]);
  expect(document.querySelector("#icon-lock path")).not.toBeNull();
  expect(said).toHaveBeenCalledOnce();
});

test.each([
  ["en", "zh", "Chinese (Simplified)"],
  ["en", "zh-HK", "Chinese (Traditional)"],
  ["de", "fr", "Französisch"],
  ["en", "tlh-nowhere-x", "tlh-nowhere-x"],
])("in %s, %s is called %s", (uiLocale, id, name) => {
  expect(localizedLanguageName(uiLocale, id)).toBe(name);
});
