// @vitest-environment happy-dom
import { expect, test } from "vitest";
import { loadMessages } from "./messages.ts";
import { useLocaleStore } from "./useLocaleStore.ts";

// Alone in its file: the texts of "it" must not have been read yet.
test("of two languages picked in a row the last one stays, though its texts are there first", async () => {
  const { setLocale } = useLocaleStore.getState();
  await loadMessages("de");
  await Promise.all([setLocale("it"), setLocale("de")]);
  expect(useLocaleStore.getState().locale).toBe("de");
});
